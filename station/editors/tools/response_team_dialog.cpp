#include "station/editors/tools/response_team_dialog.h"

#include "station/events/commands/lamp_commands.h"
#include "station/objects/reference_data.h"

#include <QScrollArea>

C_GBR_Send_Dialog::C_GBR_Send_Dialog(QWidget* parent, const ReferenceData& data, s_ObjAddr address,
                                     const LampCommands& commands)
    : FormDialog(
          parent, "responseTeams",
          QString("Объект %1 - отправить координаты объекта -> ГБР").arg(GetDisplayText(address, data.m_Objects)))
{
    auto* list = new QWidget;
    auto* column = new QVBoxLayout(list);
    column->setSpacing(3);
    for (const auto& [number, team] : data.m_a_Gbrs) {
        const QString caption =
            QString("Отправить: (№ %1)  ").arg(number, 3) + QString(team.GBR_NAME).replace('&', "&&");
        column->addWidget(MakeButton(QString("team%1").arg(number), caption,
                                     [commands, called = number] { commands.CallTeam(called); }));
    }
    if (column->isEmpty())
        column->addWidget(MakeLabel("noTeams", "Список ГБР пуст. Его заполняют в настройках, на странице «ГБР»."));
    column->addStretch();
    list->setStyleSheet("QPushButton { text-align: left; padding: 4px 8px; }");

    auto* scroll = new QScrollArea;
    scroll->setWidgetResizable(true);
    scroll->setWidget(list);
    Add(scroll, 1);
    resize(520, 480);
}
