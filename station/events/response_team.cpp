#include "station/events/response_team.h"

#include "station/core/operator_interface.h"
#include "station/core/records/net_mess.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"

namespace {

constexpr int kMaxNameLength = 100;
constexpr int kCoordinateDecimals = 5;

/// The form that the teams' navigators open as a place on the map.
QString NavigationText(const CObjectCondition& object)
{
    const auto degrees = [](float value) { return QString::number(double{value}, 'f', kCoordinateDecimals); };
    return QString("<NavitelLoc>N%1°E%2°<N>%3")
        .arg(degrees(object.CRD_LAT), degrees(object.CRD_LON), object.NAME.left(kMaxNameLength));
}

} // namespace

void GBR_SendObjectCoords(MessageProcessor& processor, quint16 team, s_ObjAddr address, quint16 operatorNumber)
{
    const EventContext& context = processor.Context();
    const ReferenceData& data = context.data;
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    const auto called = data.m_a_Gbrs.find(team);
    const auto caller = data.m_a_Operators.find(operatorNumber);
    if (!object || called == data.m_a_Gbrs.end() || caller == data.m_a_Operators.end())
        return;

    const QUuid rule = m_a_SendWays_GetGuidOfDefaultWay(data.m_a_SendWays, e_defaultness_ForGBR);
    const auto way = m_a_SendWays_ResolveWayForAddress(data.m_a_SendWays, rule, called->second.GBR_CELL);
    const s_SendQueueItem sms{.wayGuid = way.value_or(s_SendWay()).m_GUID,
                              .text = NavigationText(*object),
                              .recipient = called->second.GBR_CELL,
                              .object = address};
    processor.ProMes_MakeOperatorEvent(kOperTeamCalled, address, {.team = team, .by = caller->second});
    if (!way && !sms.recipient.isEmpty())
        context.operatorInterface.Notify({"Группа не получит СМС: для неё нет работающего способа отправки.\n"
                                          "Проверьте её телефон и настройки «Почта и SMS»."});
    else if (way && context.outputs.notifications)
        context.outputs.notifications->m_a_SendWays_SendNotification(sms);
}

void CallResponseTeam(MessageProcessor& processor, quint16 team, s_ObjAddr address)
{
    const EventContext& context = processor.Context();
    const StationState& state = context.state;
    if (!state.IsClient())
        return GBR_SendObjectCoords(processor, team, address, state.m_curOperator.number);
    if (!context.outputs.workstations || !context.data.m_Objects.m_a_ConditionsNP_contains(address))
        return;

    s_NetMess request;
    request.Init(kMessKindOperator, state.Workstation());
    request.body.m_wCode = kOperTeamCalled;
    request.body.m_Addr = address;
    request.body.m_wValue8 = team;
    request.operatorNumber = state.m_curOperator.number;
    context.outputs.workstations->SendToServer(request);
}
