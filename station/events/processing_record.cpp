#include "station/events/processing_record.h"

s_MessForProcessing::s_MessForProcessing(MessKind kind, quint16 code, s_ObjAddr address)
{
    m_chKind = kind;
    m_wCode = code;
    m_Addr = address;
}

s_MessForProcessing s_MessForProcessing::FromRecord(const s_NetMess& message)
{
    s_MessForProcessing record;
    static_cast<s_MessBody&>(record) = message.body;
    record.m_byZone = message.zone;
    record.m_Received = message.received;
    return record;
}

s_NetMess s_MessForProcessing::ToNetMessage(quint8 workstation) const
{
    s_NetMess message{.body = *this, .zone = m_byZone, .operatorNumber = OperatorNumber()};
    message.body.m_bySourceWs = workstation;
    return message;
}
