#include "station/console/reports/report_dialog.h"

#include "station/console/reports/period_panel.h"
#include "station/core/operator_interface.h"
#include "station/database/console_rights.h"
#include "station/editors/filter/filter_dialog.h"
#include "station/editors/notifications/send_way_lists.h"
#include "station/objects/reference_data.h"
#include "station/widgets/prompts.h"

#include <QKeyEvent>
#include <QScopedValueRollback>

namespace {

constexpr int kMaxDays = 99;
constexpr int kMaxUser = 99;
constexpr int kMaxByte = 255;
constexpr int kIndent = 20;
constexpr int kLineSpacing = 3;

/// The controls can be used only while the box is checked. Returns the box.
QCheckBox* Enabling(QCheckBox* box, std::initializer_list<QWidget*> controls)
{
    for (QWidget* control : controls) {
        control->setEnabled(box->isChecked());
        QObject::connect(box, &QCheckBox::toggled, control, &QWidget::setEnabled);
    }
    return box;
}

QLayout* Indented(QLayout* layout)
{
    layout->setContentsMargins(kIndent, 0, 0, 0);
    return layout;
}

bool MayReport(QWidget* parent, const StationState& state)
{
    const Permission rights = CheckRights(state, Action::MakeReports);
    if (!rights)
        ShowWarning(parent, rights.Reason());
    return bool(rights);
}

} // namespace

CFlexReportNewDialog::CFlexReportNewDialog(QWidget* parent, ReportSettings& settings, const ReportSources& sources,
                                           OperatorInterface& ui)
    : FormDialog(parent, "flexReport", "Окно создания отчётов"), m_settings(settings), m_sources(sources), m_ui(ui),
      m_period(new ReportPeriodPanel)
{
    Add(InRow({MakeFormatGroup(), MakeSimpleGroup()}));
    auto* conditions = InColumn({MakeMessageConditions(), m_period, MakeObjectConditions()});
    Add(MakeGroup("ГИБКИЙ ОТЧЁТ по дате и по объектам", InRow({conditions, MakeJournalGroup(), MakeSmsGroup()})), 1);
    ContentToControls();
}

void CFlexReportNewDialog::done(int result)
{
    m_closed.request_stop();
    ControlsToContent();
    FormDialog::done(result);
}

void CFlexReportNewDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        ControlsToContent();
    else
        FormDialog::keyPressEvent(event);
}

QGroupBox* CFlexReportNewDialog::MakeFormatGroup()
{
    return MakeGroup(
        "Формат файла (для любых отчётов)",
        InRow({m_html, m_excel, AddFlag("useColor", "Использовать цвет", m_settings.m_bUseColor), Stretch{}}));
}

QGroupBox* CFlexReportNewDialog::MakeSimpleGroup()
{
    return MakeGroup("ПРОСТОЙ ОТЧЁТ за последние 1...99 дней (начиная с сегодняшнего дня)",
                     InRow({"Количество дней для отчёта", AddNumber("days", kMaxDays, m_settings.m_bySimpleDays),
                            Stretch{}, MakeReportButton("simpleReport", "Сделать ПРОСТОЙ ОТЧЁТ", ReportKind::Simple)}));
}

QLayout* CFlexReportNewDialog::MakeMessageConditions()
{
    auto* user = AddNumber("user", kMaxUser, m_settings.m_byUserNumber);
    auto* editFilter = MakeButton("editFilter", "Задать фильтр сообщений", [this] {
        WithContent([this] { EditMessageFilter(this, m_settings.m_MessFilter); });
    });
    auto* column = InColumn({
        AddFlag("allowOffed", "Разрешить добавлять в отчёт отключенные объекты", m_settings.m_bAllowOffedObjects),
        AddFlag("addPeriodics", "Добавить периодику (тестовые, охранные, пропадание, контроль)",
                m_settings.m_bAddPeriodics),
        AddFlag("onlyNeedQuit", "Вывести ТОЛЬКО сообщения, требовавшие квитирование", m_settings.m_bOnlyNeedQuit),
        Enabling(AddFlag("onlyUser", "Вывести ТОЛЬКО сообщения с пользователем (доступ, снятие, постановка) :",
                         m_settings.m_dwOnlyWithUser),
                 {user}),
        Indented(InRow({user, "(номер пользователя)", Stretch{}})),
        InRow({Enabling(AddFlag("useFilter", {}, m_settings.m_bUseMessFilter), {editFilter}), editFilter, Stretch{}}),
        Enabling(AddFlag("useFragment", "Вывести сообщения ОБЪЕКТОВ, в описании которых есть фрагмент текста",
                         m_settings.m_bUseDescrFragment),
                 {m_fragment}),
        Indented(InRow({m_fragment})),
    });
    column->setSpacing(kLineSpacing);
    return column;
}

QLayout* CFlexReportNewDialog::MakeObjectConditions()
{
    auto* perObject = AddFlag("filePerObject", "Свой файл для каждого объекта", m_settings.m_bFilePerObject);
    auto* partition = AddNumber("partition", kMaxByte, m_settings.m_ObjNumbers.m_byRazdel);
    auto* panel = MakeButton("panelNumber", "задать в окне номер ПКП", [this] {
        WithContent([this] { m_settings.m_ObjNumbers.SetOneAddr(kControlPanelAddr); });
    });
    auto* useNumbers = Enabling(AddFlag("useNumbers", "Учесть номер объекта", m_settings.m_ObjNumbers.m_bUse),
                                {perObject, m_objectList, partition, panel});
    auto* fields = InRow({InColumn({"Номер или диапазон (пример: 1,7-10,15,20-100).", m_objectList}),
                          InColumn({"Раздел (общий для всего диапазона)", partition})});
    fields->insertSpacing(1, kIndent);
    auto* column =
        InColumn({InRow({useNumbers, perObject, Stretch{}}), Indented(fields), Indented(InRow({panel, Stretch{}}))});
    column->setSpacing(kLineSpacing);
    return column;
}

QGroupBox* CFlexReportNewDialog::MakeJournalGroup()
{
    auto* number = AddNumber("operator", kMaxByte, m_settings.m_byOperatorNumber);
    auto* onlyOperator = AddFlag("onlyOperator", "Только оператор с номером:", m_settings.m_bOnlyOperator);
    return MakeGroup(
        "Колонки отчёта по объектам",
        InColumn(
            {AddColumnFlags("journalColumn", m_settings.m_ColsOBJmess), Stretch{},
             MakeReportButton("objectsReport", "Сделать ОТЧЁТ по объектам", ReportKind::Flexible),
             MakeReportButton(
                 "armedTimeReport",
                 "ОТЧЁТ только о времени охраны\nза указанный в календаре\nпромежуток для указанного объекта",
                 ReportKind::ArmedTime),
             MakeReportButton("operatorReport", "Сделать ОТЧЁТ\nпо действиям оператора", ReportKind::OperatorActions),
             InRow({Enabling(onlyOperator, {number}), number})}));
}

QGroupBox* CFlexReportNewDialog::MakeSmsGroup()
{
    // A long name of a way must not widen the window.
    m_sendWay->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    return MakeGroup(
        "Колонки отчёта по СМС",
        InColumn({AddColumnFlags("smsColumn", m_settings.m_ColsForSMS), Stretch{}, "Фильтр по способу отправки:",
                  m_sendWay, MakeReportButton("smsReport", "ОТЧЁТ по отправленным СМС", ReportKind::SentSms),
                  MakeReportButton("smsCountReport", "КОЛИЧЕСТВО отправленных СМС", ReportKind::SmsCount)}));
}

QCheckBox* CFlexReportNewDialog::AddFlag(const QString& name, const QString& caption, bool& flag)
{
    return m_flags.emplace_back(MakeCheck(name, caption), &flag).first;
}

NumberField* CFlexReportNewDialog::AddNumber(const QString& name, int maximum, quint8& number)
{
    auto* field = new NumberField(name, 0, maximum);
    field->setMaxLength(QString::number(maximum).size());
    m_numbers.emplace_back(field, &number);
    return field;
}

QLayout* CFlexReportNewDialog::AddColumnFlags(const QString& name, s_RepColsList& columns)
{
    auto* list = InColumn({});
    list->setSpacing(kLineSpacing);
    for (s_RepCol& column : columns)
        list->addWidget(AddFlag(name + QString::number(list->count()), column.m_csCaption, column.m_bOn));
    return list;
}

QPushButton* CFlexReportNewDialog::MakeReportButton(const QString& name, const QString& caption, ReportKind kind)
{
    return m_reportButtons.emplace_back(MakeButton(name, caption, [this, kind] { RunReport(kind); }));
}

void CFlexReportNewDialog::RunReport(ReportKind kind)
{
    if (!MayReport(this, m_sources.state))
        return;
    ControlsToContent();
    ContentToControls();
    QWidget* focused = focusWidget();
    for (QPushButton* button : m_reportButtons)
        button->setEnabled(false);
    setCursor(Qt::BusyCursor);
    // A copy, because the operator may already set up the next report.
    const Result<QString> report = FlexReport_Write(kind, ReportSettings(m_settings), m_sources, m_closed.get_token());
    unsetCursor();
    for (QPushButton* button : m_reportButtons)
        button->setEnabled(true);
    if (focused)
        focused->setFocus();
    if (report)
        m_ui.Open(*report);
    else if (!m_closed.stop_requested())
        ShowWarning(this, "Отчёт не построен: " + report.Reason());
}

void CFlexReportNewDialog::ContentToControls()
{
    for (const auto& [box, flag] : m_flags)
        box->setChecked(*flag);
    for (const auto& [field, number] : m_numbers)
        field->SetValue(*number);
    m_html->setChecked(m_settings.m_nFileFormat == ReportFormat::Html);
    m_excel->setChecked(m_settings.m_nFileFormat == ReportFormat::Excel);
    m_fragment->setText(m_settings.m_csDescrFragment);
    m_objectList->setText(m_settings.m_ObjNumbers.m_csList);
    m_period->SetPeriod(m_settings.m_Period);
    m_a_SendWays_FillCombo(m_sources.data.m_a_SendWays, m_sendWay,
                           {.selected = m_settings.m_guidSendWay, .withByAddress = false});
}

void CFlexReportNewDialog::ControlsToContent()
{
    for (const auto& [box, flag] : m_flags)
        *flag = box->isChecked();
    for (const auto& [field, number] : m_numbers)
        *number = static_cast<quint8>(field->Clamped());
    m_settings.m_nFileFormat = m_excel->isChecked() ? ReportFormat::Excel : ReportFormat::Html;
    m_settings.m_csDescrFragment = m_fragment->text().toUpper();
    m_settings.m_ObjNumbers.SetText(m_objectList->text());
    m_settings.m_ObjNumbers.SetPartition(m_settings.m_ObjNumbers.m_byRazdel);
    m_settings.m_Period = m_period->Period();
    m_settings.m_guidSendWay = m_a_SendWays_GetGuidOfComboSelection(m_sources.data.m_a_SendWays, m_sendWay);
    m_settings.m_MessFilter.on = m_settings.m_bUseMessFilter;
}

void CFlexReportNewDialog::WithContent(const std::function<void()>& action)
{
    ControlsToContent();
    action();
    ContentToControls();
}

void ReportLauncher::FlexReport_RunDialog(QWidget* parent, const JournalRowSource& rows)
{
    if (m_open || !MayReport(parent, m_state))
        return;
    const QScopedValueRollback open(m_open, true);
    CFlexReportNewDialog(parent, m_settings, {m_state, m_data, rows}, m_ui).exec();
}
