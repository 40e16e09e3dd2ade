#pragma once

#include "station/events/commands/lamp_commands.h"
#include "station/events/commands/panel_commands.h"

#include <QMenu>

/// The menu of one object's lamp: its state in check marks, and the commands that this operator may give.
/// An item does what it showed when the menu opened, even if the object has changed since.
class ObjectMenu : public QMenu {
public:
    /// The object must exist. Dialogs open beside `owner`.
    ObjectMenu(QWidget* owner, MessageProcessor& processor, s_ObjAddr address, bool configuratorBusy);

private:
    struct Item {
        QString name;
        QString text;
        std::function<void()> run;
        Permission permission; ///< A refused item is grey, with the reason as its tip.
        bool marked = false;
        bool highlighted = false;
    };

    QAction* Add(QMenu* menu, const Item& item) const;
    /// An item that raises the event.
    Item Event(const QString& name, const QString& text, OperatorEventCode code, bool marked = false,
               int zone = 0) const;
    Item PanelCommand(const QString& name, const QString& text, OperatorCommand command, quint8 value = 0) const;
    /// Items for which the operator lacks this right are left out altogether.
    bool IsOffered(Action action) const;

    void AddHeading(const CObjectCondition& object);
    void AddResponseItems();
    void AddClearing();
    void AddMaintenance();
    void AddStateMarks(const CObjectCondition& object);
    void AddDeviceCommands(const CObjectCondition& object);
    void AddIgnoring(const CObjectCondition& object);
    void AddZoneRestoring(const CObjectCondition& object);
    void AddZoneSwitches(const CObjectCondition& object, bool configuratorBusy);
    void EditHighZones();

    MessageProcessor& m_processor;
    EventContext& m_context;
    s_ObjAddr m_address;
    LampCommands m_commands;
};
