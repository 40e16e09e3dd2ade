#include "station/console/lamps/lamp_grid.h"
#include "station/console/lamps/lamp_panel.h"
#include "station/console/lamps/object_menu.h"
#include "station/core/operator_interface.h"
#include "station/database/console_rights.h"
#include "station/database/station_state.h"
#include "station/editors/tools/lamp_layout_dialog.h"
#include "station/objects/lamps/lamp_sync.h"
#include "station/objects/reference_data.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>

namespace {

/// Right of the pointer, or left of it at the screen's edge. Never under it, where a double click would give a command.
QPoint BesidePointer(const QMenu& menu)
{
    constexpr int kGap = 4;
    const QPoint pointer = QCursor::pos();
    const QScreen* screen = QGuiApplication::screenAt(pointer);
    const int width = menu.sizeHint().width();
    const bool fitsRight = !screen || pointer.x() + kGap + width <= screen->availableGeometry().right();
    return pointer + QPoint(fitsRight ? kGap : -kGap - width, 0);
}

} // namespace

void CNewLampDialog::LampsMenu_ShowObjectMenu(s_ObjAddr address, std::optional<QPoint> screenPoint)
{
    if (!PositionOf(address))
        return;
    CNewLampDialog_SetCursorToObject(address);
    emit ObjectSelected(address);
    ObjectMenu menu(this, m_processor, address, m_isConfiguratorBusy && m_isConfiguratorBusy());
    menu.exec(screenPoint.value_or(BesidePointer(menu)));
    CNewLampDialog_RepaintLamps();
}

/// It opens beside the panel and comes back after every filter, so that the operator can leaf through them.
void CNewLampDialog::LampsMenu_ShowPanelMenu()
{
    const int top = QCursor::pos().y();
    bool filterChosen = false;
    do {
        const bool firstPass = !std::exchange(filterChosen, false);
        QMenu menu(this);
        menu.setObjectName("panelMenu");
        menu.addAction("Закрыть меню (Esc)");
        menu.addSeparator();
        if (m_context.state.IsClient()) {
            AddCommand(&menu, "syncStates", "Синхронизировать состояние лампочек с сервером", [this] {
                m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug__for_all(m_context.data.m_Objects,
                                                                             m_context.state.Workstation());
                emit LampStatesWanted();
            });
            menu.addSeparator();
        }
        AddFilterItems(menu, filterChosen);
        if (firstPass)
            AddArrangementItems(menu);
        menu.exec({frameGeometry().left() - menu.sizeHint().width(), top});
        CNewLampDialog_RepaintLamps();
    } while (filterChosen);
}

void CNewLampDialog::AddFilterItems(QMenu& menu, bool& filterChosen)
{
    for (const LampFilterTexts& texts : LampFilterTable()) {
        const LampFilter filter = texts.filter;
        QAction* action = AddCommand(&menu, QString("filter%1").arg(int(filter)), texts.menuItem, [&, filter] {
            SetFilter(filter);
            filterChosen = true;
        });
        action->setCheckable(filter == m_filter);
        action->setChecked(filter == m_filter);
        if (filter == LampFilter::All || filter == LampFilter::NotificationsOn)
            menu.addSeparator();
    }
}

void CNewLampDialog::AddArrangementItems(QMenu& menu)
{
    menu.addSeparator();
    if (CheckRights(m_context.state, Action::ArrangeLamps)) {
        if (m_context.state.IsClient()) {
            AddCommand(&menu, "syncPositions", "Синхронизировать позиции ламп с сервером",
                       [this] { TakeServerLampPositions(m_context); });
            menu.addSeparator();
        }
        AddCommand(&menu, "sort", "Сортировать объекты по возрастанию",
                   [this] { Sluice_SortLampsByNumber(m_context); });
        menu.addSeparator();
        AddCommand(&menu, "drag", "Перетаскивание объектов", [this] { SetDragMode(true); })->setEnabled(!m_dragMode);
        AddCommand(&menu, "layout", "Настройка вида окна объектов", [this] { AdjustLayout(); });
        menu.addSeparator();
    }
    AddCommand(&menu, "refreshAcknowledgements", "Обновить квитирование объектов",
               [this] { Sluice_RefreshObjectQuiting(m_context); });
    menu.addSeparator();
    QMenu* placement = menu.addMenu("Расположение окна");
    AddCommand(placement, "savePlacement", "Сохранить", [this] { SavePlacement(); });
    AddCommand(placement, "restorePlacement", "Восстановить", [this] { RestorePlacementAndShow(); });
}

void CNewLampDialog::AdjustLayout()
{
    const s_LampLayout before = m_layout;
    if (CAdjustLampDialog(this, before, [this](const s_LampLayout& layout) { SetLayout(layout); }).Run())
        SaveLayout();
    else
        SetLayout(before);
}

void CNewLampDialog::SaveLayout()
{
    SavePlacement();
    if (const Status saved = SaveLampLayout(m_layout); !saved)
        m_context.operatorInterface.Notify({"Не удалось сохранить вид окна объектов.\n\n" + saved.Reason()});
}
