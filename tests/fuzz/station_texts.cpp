#include "tests/fuzz/station_texts.h"

#include "platform/time/clock.h"
#include "station/core/settings/program_settings.h"
#include "station/events/texts/event_texts.h"
#include "station/events/texts/loader_row.h"
#include "station/objects/reference_data.h"
#include "tests/station/objects/sample_object.h"

namespace {

constexpr quint16 kContactIdDeviceType = 100;
constexpr std::array<quint16, 3> kDeviceTypes = {s_ObjSimplVars{}.DEVICE_TYPE, kDeviceType4p2, kContactIdDeviceType};

/// The sample objects bear the numbers of their device types.
s_ObjAddr ObjectOfType(quint16 deviceType)
{
    return {deviceType, 1};
}

std::unique_ptr<ReferenceData> MakeSampleStation()
{
    auto data = std::make_unique<ReferenceData>();
    for (const quint16 type : kDeviceTypes) {
        ObjectConfig& object = *data->m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(ObjectOfType(type));
        object = SampleObject(data->m_a_SendWays);
        object.DEVICE_TYPE = type;
    }
    for (const quint16 code : {6, 64, 80, 81, 112})
        data->m_a_MessTypes[code] = {.code = code, .exists = true, .DEF_MESS_TEXT = "Тревога <%1> & \"%s\""};
    data->m_EventCodes.Put({.key = {130}, .text = "Тревога, зона %1, раздел %2"}, kContactIdDeviceType, true);
    return data;
}

} // namespace

const ReferenceData& SampleStation()
{
    static const auto data = MakeSampleStation();
    return *data;
}

void ShowJournalRow(CJournalElement row)
{
    row.DateTimeTexts();
    row.DayStripeColour();
    row.LocalMessageDateTimeToUtc();
    row.FileStampText();
    row.DurationText();
    row.QuitTimeText();
    row.ChannelText(true);
    row.RegionText();

    static const s_ProgramSettings settings;
    MakeEventTextForObject(SampleStation(), settings, row, EventTextForm::Compact);
    for (const quint16 type : kDeviceTypes) {
        row.address = ObjectOfType(type);
        MakeEventTextForObject(SampleStation(), settings, row);
    }
}

void ShowMessage(const DecodedMessage& message)
{
    FormatLoaderRow(SampleStation(), message, platform::LocalNow(), false);
    if (!message.decoded)
        return;
    message.GetZoneMask();
    message.KeyForRepeats();
    ShowJournalRow(MakeJournalElementFromMessage(message));
}
