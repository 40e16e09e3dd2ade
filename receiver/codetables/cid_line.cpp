#include "receiver/codetables/cid_line.h"

#include "common/alarm_record.h"
#include "common/device_codes.h"
#include "common/text/cp1251.h"
#include "receiver/codetables/cid_code_table.h"
#include "receiver/settings/cid_assembly.h"
#include "receiver/settings/security_rule.h"

namespace {

struct CidEvent {
    CidCode code;
    quint32 partition = 0;
    std::vector<quint32> zonesOrUsers;
};

std::vector<quint32> ZonesOfMask(quint32 mask)
{
    std::vector<quint32> zones;
    for (quint32 zone = 1; zone <= kMostCidLinesOfMessage; ++zone) {
        if (mask & (1U << (zone - 1)))
            zones.push_back(zone);
    }
    return zones.empty() ? std::vector<quint32>{0} : zones;
}

quint32 ZoneOrUser(const AlarmAttributes& atr, CidDataType type)
{
    if (type == CidDataType::Zone)
        return atr.ZoneNum.value_or(0);
    return type == CidDataType::User ? atr.UserNum.value_or(0) : 0;
}

CidEvent EventOf(const AlarmContent& content)
{
    const auto& atr = content.atr;
    if (atr.kyrMesCod == kMessContactId) {
        const auto own = atr.CID_.value_or(AlarmContactId{});
        return {{own.code, own.qualifier != 0}, own.group, {own.userOrZone}};
    }
    const auto& codes = KyrelCidCodeTable(static_cast<int>(atr.kyrMesCod));
    return {ResolveCidCode(codes, atr.dataBits != 0, static_cast<quint8>(atr.dataWord), content.time_dev_was_old),
            atr.uniqnum.address.gr,
            atr.kyrMesCod == kMessAlarmMask ? ZonesOfMask(atr.ZoneMask.value_or(0))
                                            : std::vector{ZoneOrUser(atr, codes.DataType())}};
}

/// A wider number is written in full.
QString Digits(quint32 number, int width)
{
    return QString::number(number).rightJustified(width, '0');
}

quint32 FirstSlot(const s_decoded_six_bytes& record, s_cid_assemb_par1__constlist content)
{
    if (content == s_cid_assemb_par1__constlist::siglevel)
        return record.CHAN.SigLvlGSM;
    return content == s_cid_assemb_par1__constlist::part_old ? record.CONT.atr.uniqnum.address.p : 0;
}

QString SecondSlot(const AlarmChannel& channel, s_cid_assemb_par2__constlist content)
{
    const bool hasSimCard = content == s_cid_assemb_par2__constlist::SIMcardID && channel.CanPER != kWifiChannel;
    return QString::number(hasSimCard ? channel.CanPER : 0, 16);
}

/// The digits are the reverse of standard Contact ID, as the choice in the settings dialog says.
char Qualifier(bool restore, s_cid_assemb_Q__constlist style)
{
    if (style == s_cid_assemb_Q__constlist::_1_3)
        return restore ? '1' : '3';
    return restore ? 'R' : 'E';
}

} // namespace

std::vector<QByteArray> MessageToCidString(const s_decoded_six_bytes& record,
                                           const s_CID_converter_new_stream& assembly,
                                           const s_cid_user_converter& converter)
{
    const CidEvent event = EventOf(record.CONT);
    const quint16 code = event.code.number != 0 ? converter.Convert(event.code.number) : 0;
    if (code == 0)
        return {};

    const QString head = assembly.m_cid_assemb_prefix + Digits(FirstSlot(record, assembly.m_cid_assemb_par1), 2) +
                         SecondSlot(record.CHAN, assembly.m_cid_assemb_par2) + ' ' + assembly.m_cid_assemb_const18 +
                         Digits(record.CONT.atr.uniqnum.address.n, 4) +
                         Qualifier(event.code.restore, assembly.m_cid_assemb_Q) + Digits(code, 3) +
                         Digits(event.partition, 2);
    std::vector<QByteArray> lines;
    for (const quint32 number : event.zonesOrUsers)
        lines.push_back(ToCp1251(head + Digits(number, 3) + CidPostfixCharacters(assembly.m_cid_assemb_postfix)));
    return lines;
}
