#include "station/console/view/main_view.h"

#include "station/console/dialogs/about_dialog.h"
#include "station/console/journal/journal_models.h"
#include "station/console/lamps/lamp_panel.h"
#include "station/console/loader/loader_dialog.h"
#include "station/console/view/journal_panes.h"
#include "station/console/view/object_pane.h"
#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/runtime/operations.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/parts/links/station_network.h"
#include "station/runtime/shift/operator_shift.h"
#include "station/runtime/station_runtime.h"
#include "station/runtime/supervisor.h"

namespace {

constexpr int kLampsMargin = 14;
constexpr int kTitleBarRoom = 24;

} // namespace

CZorvanNView::CZorvanNView(StationRuntime& runtime, QWidget* frame)
    : QWidget(frame), m_runtime(runtime), m_panes(new JournalPanes(runtime.Processor(), this)),
      m_lamps(std::make_unique<CNewLampDialog>(runtime.Processor(), this)),
      m_loader(std::make_unique<CLoaderDialog>(this))
{
    setObjectName("view");
    setLayout(InColumn({m_panes}));
    layout()->setContentsMargins({});
    setFocusProxy(&m_panes->TopGrid());

    BindCommands();
    ConnectJournal();
    ConnectLamps();
    ConnectRuntime();
    m_tools = MakeViewTools(*this);
    m_commands.Refresh();
}

CZorvanNView::~CZorvanNView()
{
    // A tool may use those that were made before it.
    while (!m_tools.empty())
        m_tools.pop_back();
}

bool CZorvanNView::IsReady() const
{
    return m_runtime.State().IsDataReady();
}

ObjectPane& CZorvanNView::Description() const
{
    return m_panes->Description();
}

void CZorvanNView::BindCommands()
{
    const StationState& state = m_runtime.State();
    Journal& journal = m_runtime.EventJournal();
    const auto changeOperator = [this] { AskWithLampsHidden([this] { return m_runtime.Shift().ChangeOperator(); }); };

    m_commands.Bind(Command::About, {.run = [this, &state] { CAboutDlg(this, state).Run(); }});
    m_commands.Bind(Command::ChangeOperator, {.run = changeOperator, .isEnabled = [&state] {
                                                  return state.IsDataReady() && !state.m_bConfiguratorVisible;
                                              }});
    m_commands.Bind(Command::Loader, {.run = [this] { BringToFront(*m_loader); },
                                      .isPressed = [this] { return m_loader->isVisible(); }});
    m_commands.Bind(Command::GroupFilter, {.run = [&journal] { journal.SetGroupFilter(!journal.IsGroupFilterOn()); },
                                           .isPressed = [&journal] { return journal.IsGroupFilterOn(); }});
}

void CZorvanNView::ConnectJournal()
{
    CWatcherGridModel& journal = m_panes->TopModel();
    ConnectRowActions(journal);
    ConnectRowActions(m_panes->BottomModel());
    connect(&journal, &CWatcherGridModel::SchemeRequested, this, [this] { m_commands.Run(Command::ObjectPicture); });
    connect(&journal, &CWatcherGridModel::SearchRequested, this, [this](s_ObjAddr address) {
        for (const auto& tool : m_tools)
            tool->OnSearchRequested(address);
    });
    connect(&journal, &CWatcherGridModel::LoaderRequested, m_loader.get(), &CLoaderDialog::ShowObject);
    connect(&journal, &CWatcherGridModel::PressedWithoutAcknowledging, this, &CZorvanNView::BringLampsBack);

    connect(&Description(), &ObjectPane::Clicked, m_lamps.get(), &CNewLampDialog::StepAside);
    connect(&Description(), &ObjectPane::CallRequested, this,
            [this](const QString& number) { StartConfiguredProgram(m_runtime.Context(), number); });
    connect(&Description(), &ObjectPane::LinkRequested, this, [this](const QString& url) { m_runtime.Ui().Open(url); });
}

void CZorvanNView::ConnectRowActions(JournalGridModel& model)
{
    connect(&model, &JournalGridModel::ObjectSelected, this, &CZorvanNView::SelectObject);
    connect(&model, &JournalGridModel::ObjectMenuRequested, this,
            [this](s_ObjAddr address, QPoint point) { m_lamps->LampsMenu_ShowObjectMenu(address, point); });
}

void CZorvanNView::ConnectLamps()
{
    // The panel comes back after many a question, and must not take the keyboard from the window that asked it.
    m_lamps->setAttribute(Qt::WA_ShowWithoutActivating);
    m_lamps->SetConfiguratorBusyTest([this] { return EditingWindow() != nullptr; });
    connect(m_lamps.get(), &CNewLampDialog::ObjectSelected, this, &CZorvanNView::ShowObjectDescription);
    connect(m_lamps.get(), &CNewLampDialog::LampStatesWanted, &m_runtime.Network(),
            &StationNetwork::ReportToServerSoon);
    connect(&m_runtime, &StationRuntime::LampsChanged, m_lamps.get(), &CNewLampDialog::CNewLampDialog_RepaintLamps);
}

void CZorvanNView::ConnectRuntime()
{
    connect(&m_runtime, &StationRuntime::StateChanged, &m_commands, &CommandTable::Refresh);
    connect(&m_runtime, &StationRuntime::WorkStarted, this, &CZorvanNView::OnWorkStarted);
    connect(&m_runtime, &StationRuntime::WorkStopping, this, &CZorvanNView::OnWorkStopping);
    connect(&m_runtime.Supervision(), &Supervisor::IndicatorsRefreshed, this, [this](const Indicators& indicators) {
        m_panes->ShowGauges(indicators);
        m_commands.Refresh();
    });

    connect(&m_runtime.Data().m_Objects, &CZV3ObjectsList::ObjectMoved, this, [this](s_ObjAddr from, s_ObjAddr to) {
        if (m_selected != from)
            return;
        m_selected = to;
        if (to.IsNull())
            Description().ShowUnregistered();
    });
    // Another workstation may have corrected the address.
    connect(&m_runtime.Refresh(), &DataRefresh::ObjectsChanged, this, [this] {
        if (IsReady() && !m_selected.IsNull())
            ShowObjectDescription(m_selected);
    });

    connect(&m_runtime.Processor(), &MessageProcessor::LoaderRow, m_loader.get(), &CLoaderDialog::AddMessage);
    connect(m_loader.get(), &CLoaderDialog::Closed, this, [this] {
        if (m_runtime.IsLoaderOnly())
            emit ExitRequested();
    });
}

void CZorvanNView::ShowObjectDescription(s_ObjAddr address)
{
    if (m_runtime.IsRestartPending())
        return;
    const auto* object = IsReady() ? m_runtime.Data().m_Objects.m_a_ConditionsNP_GetRawPtr(address) : nullptr;
    // Commands go to the selected object, so one that is no longer shown must not stay selected.
    m_selected = object ? address : s_ObjAddr{};
    if (object)
        Description().ShowObject(*object);
    else
        Description().ShowUnregistered();
}

void CZorvanNView::SelectObject(s_ObjAddr address)
{
    ShowObjectDescription(address);
    m_lamps->CNewLampDialog_SetCursorToObject(address);
}

void CZorvanNView::ShowObjectPicture(s_ObjAddr address)
{
    for (const auto& tool : m_tools)
        tool->OnPictureRequested(address);
}

void CZorvanNView::OnWorkStarted()
{
    if (m_runtime.IsLoaderOnly()) {
        BringToFront(*m_loader);
        return;
    }
    PlaceLamps();
    BringToFront(*m_lamps);
}

void CZorvanNView::OnWorkStopping()
{
    m_panes->SaveLayout();
    if (m_lampsPlaced)
        m_lamps->SavePlacement();
    m_lamps->hide();
    for (const auto& tool : m_tools)
        tool->OnWorkStopping();
}

/// At the very first start the panel goes into the lower right corner, where it hides nothing of the journal.
void CZorvanNView::PlaceLamps()
{
    if (std::exchange(m_lampsPlaced, true) || m_lamps->RestorePlacement())
        return;
    QRect place = m_lamps->geometry();
    place.setHeight(m_panes->BottomGrid().height() - kTitleBarRoom - kLampsMargin);
    place.moveBottomRight(mapToGlobal(rect().bottomRight()) - QPoint(kLampsMargin, kLampsMargin));
    m_lamps->setGeometry(place);
}

void CZorvanNView::BringLampsBack()
{
    if (!IsReady() || !m_lamps->ComeBack())
        return;
    window()->activateWindow();
    setFocus();
}

bool CZorvanNView::AskWithLampsHidden(const std::function<bool()>& ask)
{
    m_lamps->hide();
    const bool answer = ask();
    if (IsReady())
        m_lamps->show();
    return answer;
}

void CZorvanNView::OnHotKey(HotKey key)
{
    if (!m_runtime.State().m_phase.IsStarted())
        return;
    for (const auto& tool : m_tools)
        tool->OnHotKey(key);
    m_commands.Refresh();
}

QWidget* CZorvanNView::EditingWindow() const
{
    for (const auto& tool : m_tools) {
        if (QWidget* editing = tool->EditingWindow())
            return editing;
    }
    return m_loader->isEnabled() ? nullptr : m_loader.get();
}

bool CZorvanNView::CloseProgram()
{
    for (const auto& tool : m_tools)
        tool->OnClosing();
    BringToFront(*window());
    const bool leave = AskWithLampsHidden([this] { return m_runtime.ConfirmExit(); });
    // The receiver goes on handing over alarms, and nothing else would show them.
    if (!leave && m_runtime.IsLoaderOnly())
        BringToFront(*m_loader);
    return leave;
}
