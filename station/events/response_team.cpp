#include "station/events/response_team.h"

#include "station/core/operator_interface.h"
#include "station/core/records/net_mess.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"

namespace {

constexpr int kMaxNameLength = 100;
constexpr int kCoordinateDecimals = 5;

/// The form that the teams' navigators open as a place on the map. Without coordinates the address, which comes first
/// since a modem may cut the end off.
QString NavigationText(const CObjectCondition& object)
{
    if (object.HasNoCoordinates())
        return object.ADDRESS + ", " + object.NAME.left(kMaxNameLength);
    const auto degrees = [](float value) { return QString::number(double{value}, 'f', kCoordinateDecimals); };
    return QString("<NavitelLoc>N%1°E%2°<N>%3")
        .arg(degrees(object.CRD_LAT), degrees(object.CRD_LON), object.NAME.left(kMaxNameLength));
}

} // namespace

void GBR_SendObjectCoords(MessageProcessor& processor, quint16 team, s_ObjAddr address, quint16 operatorNumber,
                          std::optional<quint8> client)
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
    const QString& phone = called->second.GBR_CELL;
    // A pasted address may have lines. If they ended like an emergency's, the next start would take this for one.
    const QString text = NavigationText(*object).remove('\r');
    const bool isTexted = way && context.outputs.notifications &&
                          context.outputs.notifications->m_a_SendWays_SendNotification(
                              {.wayGuid = way->m_GUID, .text = text, .recipient = phone, .object = address});
    const bool lacksSms = !isTexted && !phone.isEmpty();
    processor.ProMes_MakeOperatorEvent(kOperTeamCalled, address,
                                       {.value = lacksSms, .team = team, .by = caller->second});
    if (!lacksSms)
        return;
    const QString notice = "Группа не получит СМС: для неё нет работающего способа отправки.\n"
                           "Проверьте её телефон и настройки «Почта и SMS».";
    context.operatorInterface.Notify({notice});
    if (client && context.outputs.workstations)
        context.outputs.workstations->TellClient(*client, notice);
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
