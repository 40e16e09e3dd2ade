#include "station/editors/configurator/configurator_dialog.h"

#include "platform/storage/settings_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/core/text/text_helpers.h"
#include "station/database/station_state.h"
#include "station/editors/configurator/export_commands.h"
#include "station/editors/configurator/objects_table.h"
#include "station/editors/configurator/split_panes.h"
#include "station/editors/journals/joining_dialog.h"
#include "station/editors/messagetypes/message_types_editor.h"
#include "station/editors/settings/settings_sheet.h"
#include "station/events/actions/operator_actions.h"
#include "station/events/journal/journal.h"
#include "station/objects/reference_data.h"
#include "station/runtime/console_interface.h"
#include "station/runtime/operations.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/station_runtime.h"
#include "station/widgets/controls/text_panes.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"
#include "station/widgets/widget_tools.h"
#include "station/widgets/window_layout.h"

#include <QKeyEvent>
#include <QMenuBar>
#include <QScopedValueRollback>

namespace {

constexpr QSize kFirstSize(1120, 640);
constexpr int kFirstTableWidth = 730;
constexpr int kDescriptionFontPixels = 16;
constexpr int kNumberLength = 5;
constexpr auto kDescriptionFontValue = "m_cfForObjectDescribe";

constexpr auto kSearchHelp =
    "Номер объекта: находятся объекты с точно таким номером во всех разделах.\n\n"
    "Адрес: находятся объекты, в адресе которых есть все введённые слова или их части, в любом порядке.\n\n"
    "Глобальный поиск: то же по адресу, краткому наименованию, описанию, ответственным лицам, телефонам и IMEI.\n\n"
    "Слова разделяются пробелами и знаками \" # : , * . - ( )\n"
    "Большие и маленькие буквы, «е» и «ё» не различаются. Пустое поле находит все объекты.\n\n"
    "Enter: найти (когда автопоиск выключен)\n"
    "Esc: закрыть окно поиска\n"
    "Ctrl+Ins: скопировать выделенный текст описания";

constexpr std::pair<SpecialSymbolsCommand, const char*> kLampsCommands[] = {
    {kHideOnAll, "Скрыть специальные символы на ВСЕХ объектах"},
    {kHideWhereZonesOff, "Скрыть спецсимволы там, где отключены ЗОНЫ"},
    {kHideWherePeriodicsOff, "Скрыть спецсимволы там, где отключ. ПЕРИОДИКА"},
    {kShowOnAll, "Показать специальные символы на ВСЕХ объектах"},
    {kShowWhereZonesOff, "Показать спецсимволы там, где отключены ЗОНЫ"},
    {kShowWherePeriodicsOff, "Показать спецсимволы там, где отключ. ПЕРИОДИКА"},
};

QString TitleOf(CPConfDialog::Mode mode, int objects)
{
    return QString("%1 ( %2 объектов зарегистрировано)")
        .arg(mode == CPConfDialog::Mode::Configurator ? "Конфигуратор" : "Поиск объекта")
        .arg(objects);
}

} // namespace

CPConfDialog::CPConfDialog(QWidget* parent, StationRuntime& runtime, SettingsWindows& windows,
                           ObjectCardMemory& cardMemory, Mode mode)
    : FormDialog(parent, mode == Mode::Configurator ? "configurator" : "objectSearch", TitleOf(mode, 0)),
      m_runtime(runtime), m_windows(windows), m_mode(mode),
      m_objects(*this, runtime, windows, cardMemory, [this](s_ObjAddr address) { emit PictureWanted(address); })
{
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    if (mode == Mode::Configurator) {
        IgnoreEscape();
        MakeMenu();
    }
    MakePanes();
    Add(m_panes, 1);
    Add(MakeFilters());
    setFocusProxy(m_numberFilter);
    RestoreLayout();

    connect(&runtime.Refresh(), &DataRefresh::ObjectsChanged, this, [this] {
        if (isVisible())
            m_RefillTable();
    });
}

CPConfDialog::~CPConfDialog()
{
    SaveGridLayout(LayoutKey("Grid"), *m_table);
    SaveWindowPlacement(LayoutKey("WPM"), *this);
    m_panes->SaveBar(LayoutKey("VbarWPM"));
    platform::s_RegistryKey(kSettingsStoreKey + LayoutKey("ObjDescr"))
        .WriteBinary(kDescriptionFontValue, DescriptionFont().toString().toUtf8());
    hide();
}

QString CPConfDialog::LayoutKey(const QString& name) const
{
    return (m_mode == Mode::Configurator ? R"(PConf\)" : R"(FindObj\)") + name;
}

void CPConfDialog::RestoreLayout()
{
    RestoreGridLayout(LayoutKey("Grid"), *m_table);
    if (!RestoreWindowPlacement(LayoutKey("WPM"), *this))
        resize(kFirstSize);
    m_panes->RestoreBar(LayoutKey("VbarWPM"));

    QFont font = SerifFont(kDescriptionFontPixels);
    const platform::s_RegistryKey key(kSettingsStoreKey + LayoutKey("ObjDescr"));
    if (const auto stored = key.ReadBinary(kDescriptionFontValue))
        font.fromString(QString::fromUtf8(*stored));
    m_description->setFont(font);
}

void CPConfDialog::MakePanes()
{
    m_table = new ObjectsTable(m_mode == Mode::Configurator);
    connect(m_table, &ObjectsTable::CurrentObjectChanged, this, &CPConfDialog::ShowDescription);
    connect(m_table, &ObjectsTable::Chosen, this, &CPConfDialog::AnnounceChoice);
    connect(m_table, &ObjectsTable::Opened, this, &CPConfDialog::OpenCurrentObject);
    connect(m_table, &ObjectsTable::PointedAt, this, &CPConfDialog::ShowObjectElsewhere);

    m_description = new CRichEditVyx;
    m_description->setObjectName("description");
    connect(m_description, &CRichEditVyx::CallRequested, this,
            [this](const QString& number) { StartConfiguredProgram(m_runtime.Context(), number); });

    m_panes = new SplitPanes(m_table, m_description, kFirstTableWidth);
}

QLayout* CPConfDialog::MakeFilters()
{
    m_numberFilter = MakeEdit("number", kNumberLength);
    m_numberFilter->setMaximumWidth(fontMetrics().horizontalAdvance("Номер объекта"));
    m_addressFilter = MakeEdit("address");
    m_textFilter = MakeEdit("anyText");
    connect(m_numberFilter, &QLineEdit::textEdited, this, [this] { ClearAndSearch({m_addressFilter, m_textFilter}); });
    for (QLineEdit* words : {m_addressFilter, m_textFilter})
        connect(words, &QLineEdit::textEdited, this, [this] { ClearAndSearch({m_numberFilter}); });

    m_autoSearch = MakeCheck("autoSearch", "Авто поиск", true);
    connect(m_autoSearch, &QCheckBox::clicked, this, [this] { m_numberFilter->setFocus(); });
    QPushButton* find = MakeButton("find", "Найти", [this] { Search(); });
    find->setDefault(true);

    QPushButton* close = MakeButton("close", "Закрыть");
    close->setEnabled(false);

    auto* fields = InRow({InColumn({"Номер объекта", m_numberFilter})});
    fields->addLayout(InColumn({"Адрес", m_addressFilter}), 1);
    fields->addLayout(InColumn({"Глобальный поиск (разделители: пробелы, знаки препинания)", m_textFilter}), 1);
    return InColumn(
        {fields, InRow({find, m_autoSearch, MakeButton("clear", "Очистить фильтр", [this] { SetFilters({}); }),
                        Stretch{}, MakeButton("help", "Помощь", [this] { ShowInfo(this, kSearchHelp); }), close})});
}

void CPConfDialog::MakeMenu()
{
    QMenuBar* bar = MenuBar();
    AddTool(bar, "new", "Новый", [this] { NewObject(); });
    AddCommand(bar, "edit", "Правка", [this] { OpenCurrentObject(); });
    AddTool(bar, "delete", "Удалить", [this] { m_objects.Delete(m_table->CurrentObject()); });
    AddTool(bar, "settings", "СПРАВОЧНИКИ", [this] { OpenSettings(false); });

    QMenu* base = bar->addMenu("База");
    AddTool(base, "export", "Экспорт", [this] { m_objects.ExportAll(); });
    AddTool(base, "import", "Импорт", [this] {
        m_objects.Import();
        SetFilters({});
    });
    AddTool(base, "excel", "Excel", [this] {
        SetFilters({});
        ShowObjectsSpreadsheet(this, m_runtime.Data(), m_runtime.Ui());
    });
    base->addSeparator();
    AddTool(base, "multiEdit", "Мультиредактирование", [this] { m_objects.EditAll(); });
    AddTool(base, "databaseOperations", "Операции с базой", [this] { OpenSettings(true); });
    AddTool(base, "joinJournals", "Слияние журналов (ws)",
            [this] { CJournalsJoiningDialog(this, m_runtime.State().Workstation()).exec(); });

    AddTool(bar, "messageTypes", "Редактирование сообщений", [this] {
        CEditWatcherMess_Dialog(this, m_runtime.State(), m_runtime.Data(), m_runtime.Sounds()).exec();
        m_windows.RedrawMainWindow();
    });
    AddTool(bar, "contactId", "сигналы CONTACT ID", [this] { m_objects.EditContactIdSignals(); });
    AddTool(bar, "levels", "Уровень сигнала", [this] {
        const s_ObjAddr address = m_table->CurrentObject();
        emit LevelsDiagramWanted(address.IsNull() ? s_ObjAddr{0, 1} : address);
    });
    AddLampsMenu();
    // The other workstations fetch every change by themselves.
    AddCommand(bar, "refreshStations", "ОБНОВИТЬ СТАНЦИИ", [] {})->setEnabled(false);
}

void CPConfDialog::AddLampsMenu()
{
    QMenu* menu = MenuBar()->addMenu("Лампочки >>");
    for (const auto& [command, caption] : kLampsCommands) {
        if (command == kShowOnAll)
            menu->addSeparator();
        AddTool(menu, QString("specialSymbols%1").arg(command), caption, [this, chosen = command] {
            const WaitCursor wait;
            ChangeSpecialSymbols(m_runtime.Context(), chosen);
        });
    }
}

void CPConfDialog::AddTool(QWidget* menu, const QString& name, const QString& caption, std::function<void()> run)
{
    AddCommand(menu, name, caption, [this, run = std::move(run)] { RunBusy(run); });
}

void CPConfDialog::RunBusy(const std::function<void()>& command)
{
    if (m_busy || !m_runtime.State().IsDataReady())
        return;
    {
        const QScopedValueRollback busy(m_busy, true);
        command();
    }
    // A window manager may give the keyboard to the main window instead.
    if (isVisible())
        activateWindow();
    m_RefillTable();
}

void CPConfDialog::m_RefillTable()
{
    const CZV3ObjectsList& objects = m_runtime.Data().m_Objects;
    const ObjectSearch search{m_numberFilter->text(), m_addressFilter->text(), m_textFilter->text()};
    m_table->SetRows(m_a_ConditionsNP_CPConfDialog_PrintTableData(
        objects, objects.m_a_ConditionsNP_GetSortedNPs_notfast(), search, m_current));
    setWindowTitle(TitleOf(m_mode, objects.m_a_ConditionsNP_size()));
    ShowDescription();
}

void CPConfDialog::m_FindByNP(s_ObjAddr address)
{
    if (address.IsValid())
        m_FindByText(QString::number(address.NOMER), address, false);
    else
        SetFilters({});
}

bool CPConfDialog::m_FindByText(const QString& number, s_ObjAddr wanted, bool closeIfSame)
{
    const bool closes = closeIfSame && isVisible() && TextToInt64(number) == TextToInt64(m_numberFilter->text());
    m_current = wanted;
    if (closes)
        close();
    else
        SetFilters(number);
    // Where the object is not registered, the list has its cursor on a neighbour, which must get no commands.
    emit ObjectChosen(wanted);
    return closes;
}

void CPConfDialog::SetFilters(const QString& number)
{
    m_numberFilter->setText(number);
    m_autoSearch->setChecked(true);
    ClearAndSearch({m_addressFilter, m_textFilter});
}

void CPConfDialog::ClearAndSearch(const std::vector<QLineEdit*>& otherFilters)
{
    for (QLineEdit* filter : otherFilters)
        filter->clear();
    if (m_autoSearch->isChecked())
        Search();
}

void CPConfDialog::Search()
{
    m_RefillTable();
    AnnounceChoice();
}

void CPConfDialog::AnnounceChoice()
{
    if (const s_ObjAddr address = m_table->CurrentObject(); !address.IsNull())
        emit ObjectChosen(address);
}

void CPConfDialog::ShowDescription()
{
    const s_ObjAddr address = m_table->CurrentObject();
    const CObjectCondition* object = m_runtime.Data().m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (object)
        m_current = address;
    m_description->SetFormattedText(object ? ObjCond_DescriptionText(*object) : QString());
}

void CPConfDialog::ShowObjectElsewhere()
{
    const s_ObjAddr address = m_table->CurrentObject();
    if (address.IsNull() || !m_runtime.State().IsDataReady())
        return;
    emit ObjectChosen(address);
    Journal& journal = m_runtime.EventJournal();
    journal.Rows().SetFilterObject(address, !journal.Rows().ShowsOnly(address));
    journal.safe_LoadNewWatcherMessagesFromBase();
}

GridBase& CPConfDialog::Table() const
{
    return *m_table;
}

QFont CPConfDialog::DescriptionFont() const
{
    return m_description->font();
}

void CPConfDialog::SetDescriptionFont(const QFont& font)
{
    m_description->setFont(font);
    ShowDescription();
}

void CPConfDialog::OpenCurrentObject()
{
    const s_ObjAddr address = m_table->CurrentObject();
    if (address.IsNull())
        return;
    RunBusy([&] {
        if (m_mode == Mode::Configurator)
            m_current = m_objects.Edit(address);
        else
            m_objects.View(address);
    });
}

void CPConfDialog::NewObject()
{
    if (const s_ObjAddr created = m_objects.Create(m_table->CurrentObject()); !created.IsNull())
        m_current = created;
}

void CPConfDialog::OpenSettings(bool databaseOperations)
{
    using SheetMode = CProp_ertiesTabDialog::Mode;
    const SheetMode mode = databaseOperations ? SheetMode::DatabaseOperations : SheetMode::AllSettings;
    CProp_ertiesTabDialog(this, m_runtime, m_windows, mode).Run();
    if (m_runtime.IsRestartPending())
        m_runtime.Context().console.RequestExit();
}

void CPConfDialog::keyPressEvent(QKeyEvent* event)
{
    FormDialog::keyPressEvent(event);
    if (event->key() == Qt::Key_Escape && isHidden())
        emit Dismissed();
}

void CPConfDialog::showEvent(QShowEvent* event)
{
    FormDialog::showEvent(event);
    if (m_mode == Mode::Configurator)
        m_runtime.State().m_bConfiguratorVisible = true;
    m_RefillTable();
    m_numberFilter->setFocus();
}

void CPConfDialog::hideEvent(QHideEvent* event)
{
    FormDialog::hideEvent(event);
    // A window that is only minimised is still open for its operator.
    if (m_mode == Mode::Configurator && !event->spontaneous())
        m_runtime.State().m_bConfiguratorVisible = false;
}
