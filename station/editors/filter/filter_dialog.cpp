#include "station/editors/filter/filter_dialog.h"

#include "common/device_codes.h"
#include "platform/storage/installation.h"
#include "station/core/text/number_lists.h"
#include "station/events/reports/filter_file.h"
#include "station/widgets/prompts.h"

#include <QGridLayout>

namespace {

constexpr int kLineSpacing = 1;

FileFilter FilterFiles()
{
    return {"файл фильтра сообщений  (*.smsftr)", "*.smsftr"};
}

/// The codes that have a box of their own, group by group. "4+2" signals are chosen by their type instead.
std::vector<DeviceCode> FilterCodes()
{
    std::vector<DeviceCode> codes;
    std::ranges::copy_if(DeviceCodes(), std::back_inserter(codes),
                         [](const DeviceCode& code) { return code.filter.groups != 0; });
    std::ranges::stable_sort(codes, {}, [](const DeviceCode& code) { return code.filter.groups; });
    return codes;
}

/// Fills row after row.
QGridLayout* Grid(std::span<QCheckBox* const> boxes, int columns)
{
    auto* grid = new QGridLayout;
    grid->setVerticalSpacing(kLineSpacing);
    for (int index = 0; index < int(boxes.size()); ++index)
        grid->addWidget(boxes[index], index / columns, index % columns);
    return grid;
}

} // namespace

CEnterFilterDialog::CEnterFilterDialog(QWidget* parent, const s_MessFilter& filter)
    : FormDialog(parent, "messageFilter", "Фильтр сообщений"), m_filter(filter)
{
    m_cidCodes->setPlaceholderText("например 100,300-330,200");
    auto* contactId =
        MakeGroup("Contact ID", FormRows({{"фильтр кодов", m_cidCodes}, {"фильтр разделов", m_cidParts}}));
    auto* mainCodes =
        InColumn({MakeCodeGroup("Тревоги", kFilterAlarms, 1), MakeCodeGroup("Неисправности", kFilterFaults, 1),
                  MakeCodeGroup("Контроль доступа", kFilterAccess, 1)});
    auto* otherCodes = InColumn({MakeCodeGroup("Прочие сообщения", kFilterOther, 2), m_schedule, m_otherMessages});
    Add(MakeScrolled(InRow({mainCodes, otherCodes})), 1);
    Add(InRow({MakeGroupButtons(), InColumn({MakeKindGroup(), contactId}), MakeZoneGroup()}));
    Add(MakeCommandRows());
    LoadToControls(m_filter);
    resize(sizeHint());
}

void CEnterFilterDialog::reject()
{
    done(m_saved ? Accepted : Rejected);
}

QGroupBox* CEnterFilterDialog::MakeCodeGroup(const QString& title, unsigned group, int columns)
{
    std::vector<QCheckBox*> boxes;
    for (const DeviceCode& row : FilterCodes()) {
        // A code of two groups is shown in the first.
        if ((row.filter.groups & group) != 0 && !m_codes.contains(row.code))
            boxes.push_back(m_codes[row.code] = MakeCheck(QString("code%1").arg(row.code), row.filter.caption));
    }
    // Down the columns, so that related codes stay together.
    const int rows = (int(boxes.size()) + columns - 1) / columns;
    auto* grid = new QGridLayout;
    grid->setVerticalSpacing(kLineSpacing);
    for (int index = 0; index < int(boxes.size()); ++index)
        grid->addWidget(boxes[index], index % rows, index / rows);
    return MakeGroup(title, grid);
}

QGroupBox* CEnterFilterDialog::MakeGroupButtons()
{
    const auto pair = [this](const QString& name, unsigned groups) {
        return InRow({MakeSmallButton(name + "On", "+", [this, groups] { CheckGroups(groups, true); }),
                      MakeSmallButton(name + "Off", "—", [this, groups] { CheckGroups(groups, false); })});
    };
    return MakeGroup("Выбрать сразу", FormRows({{"все сигналы", pair("all", kFilterAllGroups)},
                                                {"тревоги", pair("alarms", kFilterAlarms)},
                                                {"неисправности", pair("faults", kFilterFaults)},
                                                {"контроль доступа", pair("access", kFilterAccess)}}));
}

QGroupBox* CEnterFilterDialog::MakeKindGroup()
{
    for (int kind = 1; kind <= s_MessFilter::kKindCount; ++kind)
        m_kinds[kind - 1] = MakeCheck(QString("kind%1").arg(kind), QString("тип %1").arg(kind));
    auto* column = InColumn({Grid(m_kinds, s_MessFilter::kKindCount), m_commonKind});
    column->setSpacing(kLineSpacing);
    return MakeGroup("Сигналы 4+2", column);
}

QGroupBox* CEnterFilterDialog::MakeZoneGroup()
{
    for (int zone = 1; zone <= s_MessFilter::kZoneCount; ++zone)
        m_zones[zone - 1] = MakeCheck(QString("zone%1").arg(zone), QString::number(zone));
    return MakeGroup("Зоны", InColumn({m_zonesOn, Grid(m_zones, 4), m_otherZones}));
}

QLayout* CEnterFilterDialog::MakeCommandRows()
{
    const auto saveAndClose = [this] {
        OnSave();
        accept();
    };
    return InColumn(
        {InRow({MakeButton("showCurrent", "Показать текущие настройки", [this] { LoadToControls(m_filter); }),
                MakeButton("saveToFile", "Сохранить шаблон в файл", [this] { OnSaveToFile(); }),
                MakeButton("loadFromFile", "Загрузить шаблон из файла", [this] { OnLoadFromFile(); }), Stretch{}}),
         InRow({Stretch{}, MakeButton("save", "СОХРАНИТЬ ИЗМЕНЕНИЯ", [this] { OnSave(); }),
                MakeButton("ok", "СОХРАНИТЬ ИЗМЕНЕНИЯ и закрыть", saveAndClose),
                MakeButton("cancel", "Закрыть БЕЗ СОХРАНЕНИЯ изменений", [this] { reject(); })})});
}

void CEnterFilterDialog::CheckGroups(unsigned groups, bool on)
{
    for (const DeviceCode& row : FilterCodes()) {
        if ((row.filter.groups & groups) != 0)
            m_codes.at(row.code)->setChecked(on);
    }
    if (groups == kFilterAllGroups) {
        for (QCheckBox* box : {m_otherMessages, m_commonKind, m_schedule})
            box->setChecked(on);
    }
    // A "4+2" signal of any type may belong to the group, so no type is ever cleared with it.
    if (on) {
        for (QCheckBox* box : m_kinds)
            box->setChecked(true);
    }
}

void CEnterFilterDialog::LoadToControls(const s_MessFilter& filter)
{
    for (const auto& [code, box] : m_codes)
        box->setChecked(MessFilter_TestClassBit(filter, code, false));
    for (std::size_t bit = 0; bit < m_kinds.size(); ++bit)
        m_kinds[bit]->setChecked(filter.kinds[bit]);
    for (std::size_t bit = 0; bit < m_zones.size(); ++bit)
        m_zones[bit]->setChecked(filter.zones[bit]);
    m_otherMessages->setChecked(filter.classOption);
    m_commonKind->setChecked(filter.commonKind);
    m_schedule->setChecked(filter.withCode275);
    m_zonesOn->setChecked(filter.zonesOn);
    m_otherZones->setChecked(filter.zoneOption);
    m_cidCodes->setText(filter.cidCodesText);
    m_cidParts->setText(filter.cidPartsText);
}

s_MessFilter CEnterFilterDialog::SaveFromControls() const
{
    s_MessFilter filter;
    filter.on = m_filter.on;
    for (const auto& [code, box] : m_codes)
        filter.classes[code - 1] = box->isChecked();
    for (std::size_t bit = 0; bit < m_kinds.size(); ++bit)
        filter.kinds[bit] = m_kinds[bit]->isChecked();
    for (std::size_t bit = 0; bit < m_zones.size(); ++bit)
        filter.zones[bit] = m_zones[bit]->isChecked();
    filter.classOption = m_otherMessages->isChecked();
    filter.commonKind = m_commonKind->isChecked();
    // The types are looked at only in a filter that lets "4+2" signals through at all.
    filter.classes[kMessCode4p2 - 1] = filter.kinds.any() || filter.commonKind;
    filter.withCode275 = m_schedule->isChecked();
    filter.zonesOn = m_zonesOn->isChecked();
    filter.zoneOption = m_otherZones->isChecked();
    MessFilter_SetCidTexts(filter, AsNumberList(m_cidCodes->text()), AsNumberList(m_cidParts->text()));
    return filter;
}

void CEnterFilterDialog::OnSave()
{
    m_filter = SaveFromControls();
    m_saved = true;
    LoadToControls(m_filter);
}

void CEnterFilterDialog::OnSaveToFile()
{
    const auto path =
        ChooseFileToSave(this, "Сохранить файл фильтра смс", platform::InstallationFolder(), {FilterFiles()});
    if (!path)
        return;
    if (const Status written = SaveFilterFile(*path, SaveFromControls()); !written)
        ShowWarning(this, "Не удалось сохранить шаблон\n" + written.Reason());
}

void CEnterFilterDialog::OnLoadFromFile()
{
    const auto path =
        ChooseFileToOpen(this, "Загрузить файл фильтра смс", platform::InstallationFolder(), {FilterFiles()});
    if (!path)
        return;
    if (const auto filter = LoadFilterFile(*path))
        LoadToControls(*filter);
    else
        ShowWarning(this, "Не удалось загрузить шаблон\n" + filter.Reason());
}

bool EditMessageFilter(QWidget* parent, s_MessFilter& filter)
{
    CEnterFilterDialog dialog(parent, filter);
    if (!dialog.Run())
        return false;
    filter = dialog.Filter();
    return true;
}
