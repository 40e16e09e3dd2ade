#include "station/objects/record/object_config.h"

#include "station/core/text/bitset_texts.h"
#include "station/objects/reference/device_types.h"

#include <algorithm>

namespace {

constexpr int kMaxJoinedObjects = 3;
constexpr int kJoinedObjectsTextLength = 100;
constexpr int kLastChannel = 15;
constexpr quint32 kChannelBits = 0xFFFE;
constexpr int kLastBlackListedUser = 31;

using ZoneSet = decltype(ObjectConfig::ENTERZONEZ17MORE);
constexpr std::size_t kZoneCount = ZoneSet().size();
constexpr std::size_t kUserCount = UserSet().size();

/// A byte for each channel, as the number-list functions take them.
using ChannelFlags = std::array<quint8, kLastChannel + 1>;

template <std::size_t N>
std::bitset<N> FromCleanBitString(const QString& text)
{
    const bool clean = std::ranges::all_of(text, [](QChar digit) { return digit == '0' || digit == '1'; });
    return clean ? BitsetFromBitString<N>(text) : std::bitset<N>();
}

ZoneSet WithoutMaskZones(const ZoneSet& zones)
{
    return zones >> kMaskZoneCount << kMaskZoneCount;
}

} // namespace

quint32 ZoneIsEnabled16(int zone, const s_ObjSimplVars& object)
{
    return zone >= 1 && zone <= kMaskZoneCount ? 1u << (zone - 1) & ~object.ZONE_SHUTDOWN_MASK : 0;
}

void ObjCond_ParseZoneList16(ObjectConfig& object, const QString& text)
{
    object.JOINED_ZONEZ = ParseNumberRangesText(QString(text).replace('.', ',')).Mask();
}

QString ObjCond_JoinedZonesText(const ObjectConfig& object)
{
    std::vector<quint32> zones;
    for (int zone = 1; zone <= kMaskZoneCount; ++zone) {
        if (object.JOINED_ZONEZ & 1u << (zone - 1))
            zones.push_back(zone);
    }
    return FormatArrayAsNumberList(zones, false);
}

std::vector<quint32> ParseJoinedObjects(const QString& text)
{
    return ParseNumberListToArray(text.left(kJoinedObjectsTextLength), kMaxJoinedObjects, false);
}

QString NormalizeJoinedObjects(const QString& text)
{
    return FormatArrayAsNumberList(ParseJoinedObjects(text), false);
}

quint32 ObjCond_GetBlackChannels(const ObjectConfig& object, ChannelDirection direction)
{
    return (direction == ChannelDirection::Direct ? object.BLACK_CHANNZ_DIR : object.BLACK_CHANNZ_RET) & kChannelBits;
}

void ObjCond_SetBlackChannels(ObjectConfig& object, quint32 mask, ChannelDirection direction)
{
    (direction == ChannelDirection::Direct ? object.BLACK_CHANNZ_DIR : object.BLACK_CHANNZ_RET) = mask & kChannelBits;
}

QString ObjCond_GetBlackChannelsText(const ObjectConfig& object, ChannelDirection direction)
{
    ChannelFlags flags = {};
    for (int channel = 1; channel <= kLastChannel; ++channel)
        flags[channel] = ObjCond_IsChannelBlack(object, channel, direction);
    return NumberListText(true, flags, 1, {});
}

void ObjCond_SetBlackChannelsFromText(ObjectConfig& object, const QString& text, ChannelDirection direction)
{
    ChannelFlags flags = {};
    ParseNumberListToFlags(true, flags, 1, text);
    quint32 mask = 0;
    for (int channel = 1; channel <= kLastChannel; ++channel)
        mask |= quint32{flags[channel]} << channel;
    ObjCond_SetBlackChannels(object, mask, direction);
}

bool ObjCond_IsChannelBlack(const ObjectConfig& object, int channel, ChannelDirection direction)
{
    return channel >= 1 && channel <= kLastChannel && (ObjCond_GetBlackChannels(object, direction) >> channel & 1);
}

bool ObjCond_IsUserInSet31(const ObjectConfig& object, int user)
{
    return user >= 1 && user <= kLastBlackListedUser && object.USERSBLACKLIST[user - 1];
}

void ObjCond_SetUsersSetFromText(ObjectConfig& object, const QString& text)
{
    object.USERSBLACKLIST = BitsetFromNumberList<kUserCount>(text);
}

QString ObjCond_UsersBlackListText(const ObjectConfig& object)
{
    return BitsetToNumberList(object.USERSBLACKLIST);
}

void ObjCond_SetUsersBlackListFromBits(ObjectConfig& object, const QString& text)
{
    object.USERSBLACKLIST = FromCleanBitString<kUserCount>(text);
}

QString ObjCond_UsersBlackListBits(const ObjectConfig& object)
{
    return BitsetToBitString(object.USERSBLACKLIST);
}

bool ObjCond_IsZoneInSet256(const ObjectConfig& object, int zone)
{
    return zone > kMaskZoneCount && zone <= int{kZoneCount} && object.ENTERZONEZ17MORE[zone - 1];
}

void ObjCond_SetEnterZones17FromText(ObjectConfig& object, const QString& text)
{
    object.ENTERZONEZ17MORE = WithoutMaskZones(BitsetFromNumberList<kZoneCount>(text));
}

QString ObjCond_EnterZones17Text(const ObjectConfig& object)
{
    return BitsetToNumberList(object.ENTERZONEZ17MORE);
}

void ObjCond_SetEnterZones17FromBits(ObjectConfig& object, const QString& text)
{
    object.ENTERZONEZ17MORE = WithoutMaskZones(FromCleanBitString<kZoneCount>(text));
}

QString ObjCond_EnterZones17Bits(const ObjectConfig& object)
{
    return BitsetToBitString(object.ENTERZONEZ17MORE);
}

const s_ObjAddEventItem* ObjCond_FindAddEvent(const ObjectConfig& object, int zone)
{
    if (!IsDevTypeWithUsers(object.DEVICE_TYPE) || zone != quint8(zone))
        return nullptr;
    const auto item = object.m_CItemsList_OBJZ_ADD_EVE_NEW.find(quint8(zone));
    return item == object.m_CItemsList_OBJZ_ADD_EVE_NEW.end() ? nullptr : &item->second;
}

QString ObjCond_ImportanceText(const ObjectConfig& object)
{
    switch (object.CHANCTRL_ON) {
    case kImportantObject:
        return "ВАЖНЫЙ объект";
    case kMostImportantObject:
        return "ОСОБО ВАЖНЫЙ объект";
    default:
        return {};
    }
}

QString ObjCond_DescriptionText(const ObjectConfig& object)
{
    const QString lineEnd = "\r\n";
    QString text = object.ADDRESS + lineEnd + object.NAME + lineEnd + object.DESCRIBE_ + lineEnd;
    object.m_CItemsList_RESPONSIBLE_PERSON.AppendTexts(text, lineEnd);
    return text + FbckProps_PhoneAndAddressesText(object.m_FeedBackProps, lineEnd) +
           ObjImeiList_ToText(object.m_CItemsList_IMEI_OF_OBJECT, lineEnd);
}
