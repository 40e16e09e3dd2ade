#include "receiver/codetables/message_code_text.h"

#include "common/device_codes.h"
#include "receiver/codetables/device_address_names.h"

QString MessageCodeText(quint32 code, quint32 dataValue)
{
    const auto& names = DeviceAddressNames();
    if (const auto named = names.find({code, dataValue}); named != names.end())
        return *named;
    if (const char* name = DeviceCodeOf(code).name)
        return name;
    return QString("Неизвестное сообщение 0x%1").arg(code, 2, 16, QChar('0'));
}
