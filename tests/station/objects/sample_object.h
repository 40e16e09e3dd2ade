#pragma once

#include "station/objects/record/object_config.h"
#include "station/objects/record/object_timers.h"
#include "station/objects/reference/device_types.h"

inline constexpr ObjectIntervals kSampleIntervals{true, 65000, true, 901, 47};

/// An object in which no stored field has its default. Its recipients use the rules of `ways`.
inline ObjectConfig SampleObject(const s_SendWaysSetts& ways)
{
    ObjectConfig object;
    static_cast<s_ObjSimplVars&>(object) = {
        kDeviceType4p2, 55.751244f, 37.618423f,           7,    -1,   0xFFFF, 0x1, 0x2, 0x4, 0x8, 0x10,
        0x8020,         0x3,        kMostImportantObject, true, true, true,   9};
    object.NAME = "Кафе \"У д'Артаньяна\" №1";
    object.ADDRESS = "ул. Ленина, 5";
    object.DESCRIBE_ = "Вход со двора\r\nЁлка; 100% '--";
    object.m_bFireMonAbsent = false;
    static_cast<s_ObjFireMonProps&>(object) = {true, "55.75", "37.61", 0};
    static_cast<s_ObjSmsR5TProps&>(object) = {
        true, m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForSms), "тревога", "пожар", true, true};
    object.m_dwdObjFlags = ObjectOptions(QFlag(0x00EF0703));
    object.TECHNIC_NUM = 31;
    for (int day = 0; day < kDayTypeCount; ++day)
        object.m_TimeTable.days[day].Set(day != 2, 20, day, 8, 30, 10 + day);

    ItemsMap_PutIfKeyed(object.m_CItemsList_OBJZ_ADD_EVE_NEW, {3, {"Дверь открыта", 5, 1}, {"Дверь закрыта", 6, 0}});
    ItemsMap32_Put(object.m_CItemsList_RESPONSIBLE_PERSON, {0, "О'Нил", {"1", "2", "3", "4", "5"}, true, 12});
    ItemsMap32_Put(object.m_CItemsList_RESPONSIBLE_PERSON, {1, "Петров", {"+79001112233"}, false, 13});
    ObjItemsMap_Put4(object.m_CItemsList_IMEI_OF_OBJECT, {861234567890123, true});
    ObjCond_SetUsersSetFromText(object, "1,30");
    ObjCond_SetEnterZones17FromText(object, "17,200");
    ObjCond_Codes4p2Insert(object.F_4P2, {"Окно", 0x31, 4, 2, true, 5}, true);
    object.BLACK_CHANNZ_DIR = 0x8002;
    object.BLACK_CHANNZ_RET = 0x0004;

    s_ObjFeedbackProps& props = object.m_FeedBackProps;
    props = {true,       true,
             true,       true,
             false,      true,
             200,        201,
             true,       {true, false, true},
             0xC0A80001, "+79005556677",
             "период",   "постановка",
             "выходы",   0x5,
             0x80000000, {},
             0x80001230, 6};
    for (int i = 0; i < kRecipientCount; ++i) {
        AutoSendRecipient& recipient = props.recipients[i];
        recipient.wayGuid =
            m_a_SendWays_GetGuidOfDefaultWay(ways, i % 2 ? e_defaultness_ForSms : e_defaultness_ForMail);
        recipient.address = QString("user%1@example.org").arg(i);
        recipient.userNumber = i + 1;
        recipient.filter.on = recipient.filter.zonesOn = true;
        recipient.filter.classes.set(10 + i);
        recipient.filter.kinds.set(i);
        recipient.filter.zones.set(i);
        MessFilter_SetCidTexts(recipient.filter, QString("13%1").arg(i), "1-3");
    }
    return object;
}
