#pragma once

#include <QString>

constexpr quint8 kStandaloneWorkstation = 0;
constexpr quint8 kServerWorkstation = 1;
constexpr quint8 kFirstClientWorkstation = 2;
constexpr quint8 kLastWorkstation = 50;

constexpr bool WsNum_IsStandalone(quint8 number)
{
    return number == kStandaloneWorkstation;
}

constexpr bool WsNum_IsServer(quint8 number)
{
    return number == kServerWorkstation;
}

constexpr bool WsNum_IsClient(quint8 number)
{
    return number >= kFirstClientWorkstation && number <= kLastWorkstation;
}

constexpr bool WsNum_IsServerOrClient(quint8 number)
{
    return WsNum_IsServer(number) || WsNum_IsClient(number);
}

/// The entry of workstation 1..50 in the lists from which a workstation is picked.
inline QString WsNum_ChoiceText(quint8 number)
{
    return QString("Рабочая станция %1, %2").arg(int{number}, 2).arg(WsNum_IsServer(number) ? "СЕРВЕР" : "Клиент");
}
