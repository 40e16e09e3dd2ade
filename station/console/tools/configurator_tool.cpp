#include "station/console/tools/configurator_tool.h"

#include "station/console/lamps/lamp_panel.h"
#include "station/console/loader/levels_dialog.h"
#include "station/console/view/journal_panes.h"
#include "station/console/view/main_view.h"
#include "station/console/view/object_pane.h"
#include "station/events/journal/journal.h"
#include "station/resources/icons.h"
#include "station/runtime/shift/operator_shift.h"
#include "station/runtime/station_runtime.h"
#include "station/widgets/grids/item_view.h"

#include <QApplication>

namespace {

StationTable TableOf(StationFont font)
{
    return font == StationFont::JournalTable ? StationTable::Journal : StationTable::Objects;
}

} // namespace

ConfiguratorTool::ConfiguratorTool(CZorvanNView& view, QWidget& connections)
    : ViewTool(view), m_connections(connections),
      m_configurator(&view, view.Runtime(), *this, m_cardMemory, CPConfDialog::Mode::Configurator),
      m_search(&view, view.Runtime(), *this, m_cardMemory, CPConfDialog::Mode::Search),
      m_fastFind(&view, view.Runtime().Processor(), m_search)
{
    m_fastFind.setWindowIcon(DrawIcon(Icon::FastFind));
    BindCommands();
    ConnectWindows();
}

void ConfiguratorTool::BindCommands()
{
    const auto bind = [this](Command command, const QWidget& window, std::function<void()> run) {
        m_view.Commands().Bind(command, {.run = std::move(run),
                                         .isEnabled = [this] { return m_view.IsReady(); },
                                         .isPressed = [&window] { return window.isVisible(); }});
    };
    bind(Command::Configurator, m_configurator, [this] { OpenConfigurator(); });
    bind(Command::ObjectSearch, m_search, [this] { ToggleSearch(); });
    bind(Command::FastFind, m_fastFind, [this] {
        if (m_fastFind.isVisible())
            m_fastFind.close();
        else
            ShowFastFind();
    });
}

void ConfiguratorTool::ConnectWindows()
{
    for (CPConfDialog* window : {&m_configurator, &m_search}) {
        connect(window, &CPConfDialog::ObjectChosen, &m_view, &CZorvanNView::SelectObject);
        connect(window, &CPConfDialog::PictureWanted, &m_view, &CZorvanNView::ShowObjectPicture);
    }
    connect(&m_fastFind, &CFastFindDialog::ObjectPointedAt, &m_view, &CZorvanNView::SelectObject);
    connect(&m_configurator, &CPConfDialog::LevelsDiagramWanted, this, [this](s_ObjAddr address) {
        CLevelsDiagrammDialog(&m_configurator, LevelsOfJournal(m_view.Runtime().EventJournal().Rows()), address).Run();
    });

    connect(&m_configurator, &QDialog::rejected, this, [this] { BringToFront(*m_view.window()); });
    connect(&m_fastFind, &QDialog::rejected, this, [this] { m_view.activateWindow(); });
    connect(&m_search, &CPConfDialog::Dismissed, this, [this] {
        if (m_fastFind.isVisible())
            ShowFastFind();
        else
            m_view.activateWindow();
    });
}

void ConfiguratorTool::OpenConfigurator()
{
    const bool isOpen = m_configurator.isVisible() || m_configurator.IsBusy();
    if (isOpen || m_view.AskWithLampsHidden([this] { return m_view.Runtime().Shift().LogInToConfigurator(); }))
        BringToFront(m_configurator);
}

void ConfiguratorTool::ToggleSearch()
{
    if (m_search.IsBusy())
        BringToFront(m_search);
    else
        ToggleWindow(m_search);
}

void ConfiguratorTool::ShowFastFind()
{
    BringToFront(m_fastFind);
    m_fastFind.FocusNumber();
}

void ConfiguratorTool::OnHotKey(HotKey key)
{
    if (!m_view.IsReady())
        return;
    if (key == HotKey::KeypadMinus && m_fastFind.isActiveWindow())
        m_fastFind.FocusPartition();

    if (m_configurator.isVisible()) {
        if (key == HotKey::Pause)
            BringToFront(m_configurator);
    } else if (key == HotKey::AltF) {
        BringToFront(m_search);
    } else if (key == HotKey::KeypadPlus) {
        ShowFastFind();
    } else if (key == HotKey::Pause && m_fastFind.isVisible()) {
        m_fastFind.StartMaintenance();
    } else if (key == HotKey::KeypadStar && m_fastFind.isVisible()) {
        m_fastFind.ShowObject();
    }
}

void ConfiguratorTool::OnSearchRequested(s_ObjAddr address)
{
    m_search.m_FindByNP(address);
    BringToFront(m_search);
}

void ConfiguratorTool::OnWorkStopping()
{
    m_configurator.hide();
    m_search.hide();
    m_fastFind.hide();
}

QWidget* ConfiguratorTool::EditingWindow()
{
    if (m_configurator.IsBusy())
        return &m_configurator;
    return m_search.IsBusy() ? &m_search : nullptr;
}

void ConfiguratorTool::SetLampPanelHidden(bool hidden)
{
    m_view.Lamps().setVisible(!hidden && m_view.IsReady());
    // It comes up over the window that the operator works in.
    QWidget* dialog = QApplication::activeModalWidget();
    if (QWidget* working = dialog ? dialog : EditingWindow())
        working->raise();
}

void ConfiguratorTool::HideWorkWindows()
{
    m_view.Lamps().hide();
    m_connections.hide();
}

void ConfiguratorTool::SetConfiguratorHidden(bool hidden)
{
    m_configurator.setVisible(!hidden && m_view.IsReady());
}

void ConfiguratorTool::RedrawMainWindow()
{
    for (GridBase* grid : GridsOf(StationTable::Journal))
        grid->viewport()->update();
    m_view.Lamps().CNewLampDialog_RepaintLamps();
    if (!m_view.SelectedObject().IsNull())
        m_view.ShowObjectDescription(m_view.SelectedObject());
}

std::array<GridBase*, 2> ConfiguratorTool::GridsOf(StationTable table) const
{
    if (table == StationTable::Journal)
        return {&m_view.Panes().TopGrid(), &m_view.Panes().BottomGrid()};
    return {&m_configurator.Table(), &m_search.Table()};
}

QFont ConfiguratorTool::Font(StationFont which) const
{
    if (which == StationFont::ObjectDescription)
        return m_view.Description().DescriptionFont();
    if (which == StationFont::ConfiguratorDescription)
        return m_configurator.DescriptionFont();
    return GridsOf(TableOf(which)).front()->logFont();
}

void ConfiguratorTool::SetFont(StationFont which, const QFont& font)
{
    if (which == StationFont::ObjectDescription) {
        m_view.Description().SetHeadingFont(font);
        m_view.Description().SetDescriptionFont(font);
        RedrawMainWindow();
    } else if (which == StationFont::ConfiguratorDescription) {
        m_configurator.SetDescriptionFont(font);
        m_search.SetDescriptionFont(font);
    } else {
        for (GridBase* grid : GridsOf(TableOf(which)))
            grid->setLogFont(font);
    }
}

int ConfiguratorTool::RowHeight(StationTable table) const
{
    return GridsOf(table).front()->rowHeight();
}

void ConfiguratorTool::SetRowHeight(StationTable table, int pixels)
{
    for (GridBase* grid : GridsOf(table))
        grid->setRowHeight(pixels);
}
