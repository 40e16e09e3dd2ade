#include "station/objects/record/item_lists.h"

#include "station/objects/reference/device_types.h"

#include <QRegularExpression>

std::optional<quint8> s_RespPersonList::LowestFreeNumber() const
{
    for (quint8 number = 0; number < kMaxPersons; ++number) {
        if (!contains(number))
            return number;
    }
    return std::nullopt;
}

void s_RespPersonList::AppendTexts(QString& text, const QString& separator) const
{
    for (const auto& [id, person] : *this) {
        text += person.NAME + separator;
        for (const QString& phone : person.phones)
            text += phone + separator;
    }
}

bool ItemsMap_PutIfKeyed(ObjAddEventsList& list, const s_ObjAddEventItem& item)
{
    if (item.ZONE == 0)
        return false;
    list[item.ZONE] = item;
    return true;
}

bool ItemsMap32_Put(s_RespPersonList& list, const s_ResponsiblePersonItem& item)
{
    if (item.UID_IN_DEVICE >= s_RespPersonList::kMaxPersons)
        return false;
    list[item.UID_IN_DEVICE] = item;
    return true;
}

void ObjItemsMap_Put4(ObjImeiList& list, const s_ObjImeiItem& item)
{
    list[item.IMEI] = item;
}

std::optional<s_ObjImeiItem> ObjItemsMap_FindFirstUsed(const ObjImeiList& list)
{
    for (const auto& [imei, item] : list) {
        if (item.IN_USE)
            return item;
    }
    return std::nullopt;
}

QString ObjImeiList_ToText(const ObjImeiList& list, const QString& separator)
{
    QString text;
    for (const auto& [imei, item] : list)
        text += QString::number(imei) + separator;
    return text;
}

std::set<quint8> ObjUsers_DeviceUserNumbers(const s_RespPersonList& list)
{
    std::set<quint8> numbers;
    for (const auto& [id, person] : list) {
        if (person.USERNUM_FORDEV != 0)
            numbers.insert(person.USERNUM_FORDEV);
    }
    return numbers;
}

QString ObjUsers_GetUserNameText(const s_RespPersonList& list, int userNumber, quint16 deviceType)
{
    if (userNumber == 0)
        return {};
    if (IsDevTypeWithUsers(deviceType)) {
        const auto number = ObjUsers_DeviceUserNumbers(list).empty() ? &s_ResponsiblePersonItem::UID_IN_DEVICE
                                                                     : &s_ResponsiblePersonItem::USERNUM_FORDEV;
        for (const auto& [id, person] : list) {
            if (person.*number == userNumber && !person.NAME.isEmpty())
                return person.NAME;
        }
    }
    return QString("польз %1").arg(userNumber);
}

QString ExtractPhoneNumbers(const QString& text)
{
    // Letters and web pages hold numbers with no-break blanks and with dashes of every kind.
    static const QRegularExpression kPhone(R"(\+?(?:[\p{Zs}\p{Pd}_():=+]?\d[\p{Zs}\p{Pd}_():=+]?){10,14})");
    static const QRegularExpression kDecoration(R"([\p{Zs}\p{Pd}()])");
    return kPhone.match(text).captured().remove(kDecoration);
}
