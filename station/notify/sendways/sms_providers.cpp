#include "station/notify/sendways/sms_providers.h"

QString m_a_SmsProviderName(qint32 provider)
{
    switch (provider) {
    case kSmsProviderNone:
        return "---";
    case kSmsProviderModem:
        return "АТ-модем";
    case kSmsProviderBeeLine:
        return "BeeLine";
    case kSmsProviderMts:
        return "МТС";
    case kSmsProviderGateway:
        return "SMS-шлюз";
    default:
        return QString::number(provider);
    }
}
