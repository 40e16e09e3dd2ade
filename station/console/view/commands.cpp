#include "station/console/view/commands.h"

#include "station/resources/icons.h"

#include <QAction>

namespace {

struct Button {
    Command command;
    const char* name;
    Icon icon;
    const char* tooltip;
};

constexpr Button kButtons[] = {
    {Command::About, "about", Icon::About, "О программе"},
    {Command::SavedJournals, "savedJournals", Icon::Archive, "Просмотр сохранённых журналов"},
    {Command::ChangeOperator, "changeOperator", Icon::Operator, "Смена оператора"},
    {Command::Loader, "loader", Icon::Traffic, "Лоадер"},
    {Command::ObjectPicture, "objectPicture", Icon::FloorPlan, "Схема объекта"},
    {Command::ObjectSearch, "objectSearch", Icon::Search, "Поиск"},
    {Command::FastFind, "fastFind", Icon::FastFind, "Быстрый поиск"},
    {Command::Clock, "clock", Icon::Clock, "Часы"},
    {Command::Configurator, "configurator", Icon::Gear, "Конфигуратор"},
    {Command::FlexReport, "flexReport", Icon::Report, "Гибкий отчёт"},
    {Command::NetConnections, "netConnections", Icon::Network, "Сетевые подключения"},
    {Command::Notebook, "notebook", Icon::Notebook, "Записная книжка"},
    {Command::GroupFilter, "groupFilter", Icon::Funnel, "Фильтр групп объектов - согласно сетевым настройкам"},
    {Command::Feedback, "feedback", Icon::Feedback, "Команды обратной связи"},
};

} // namespace

CommandTable::CommandTable(QObject* parent) : QObject(parent)
{
    for (const Button& button : kButtons) {
        auto* action = new QAction(DrawIcon(button.icon), button.tooltip, this);
        action->setObjectName(button.name);
        connect(action, &QAction::triggered, this, [this, command = button.command] { Run(command); });
        m_entries[button.command].action = action;
    }
    Refresh();
}

void CommandTable::Bind(Command command, CommandHandler handler)
{
    Entry& entry = m_entries.at(command);
    entry.handler = std::move(handler);
    entry.action->setCheckable(bool(entry.handler.isPressed));
}

void CommandTable::Run(Command command)
{
    if (const Entry& entry = m_entries.at(command); entry.IsEnabled())
        entry.handler.run();
    Refresh();
}

void CommandTable::Refresh()
{
    for (const auto& [command, entry] : m_entries) {
        entry.action->setEnabled(entry.IsEnabled());
        entry.action->setChecked(entry.handler.isPressed && entry.handler.isPressed());
    }
}

QList<QAction*> CommandTable::Actions() const
{
    QList<QAction*> actions;
    for (const auto& [command, entry] : m_entries)
        actions << entry.action;
    return actions;
}
