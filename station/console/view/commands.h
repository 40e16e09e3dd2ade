#pragma once

#include <QObject>

#include <functional>
#include <map>

class QAction;

/// The buttons of the toolbar, from left to right.
enum class Command {
    About,
    SavedJournals,
    ChangeOperator,
    Loader,
    ObjectPicture,
    ObjectSearch,
    FastFind,
    Clock,
    Configurator,
    FlexReport,
    NetConnections,
    Notebook,
    GroupFilter,
    Feedback,
};

struct CommandHandler {
    std::function<void()> run;
    std::function<bool()> isEnabled = {}; ///< Always, unless given.
    std::function<bool()> isPressed = {}; ///< Never, unless given.
};

/// What each command does and when it may be given. A command without a handler is disabled.
class CommandTable : public QObject {
public:
    explicit CommandTable(QObject* parent);

    void Bind(Command command, CommandHandler handler);
    /// Does nothing while the command is disabled.
    void Run(Command command);
    /// Brings the buttons up to date. The view does so a few times a second.
    void Refresh();

    /// In the toolbar's order.
    QList<QAction*> Actions() const;

private:
    struct Entry {
        QAction* action = nullptr;
        CommandHandler handler = {};

        bool IsEnabled() const { return handler.run && (!handler.isEnabled || handler.isEnabled()); }
    };

    std::map<Command, Entry> m_entries;
};
