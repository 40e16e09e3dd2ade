#include "station/events/actions/arming_actions.h"

#include "station/core/is_among.h"
#include "station/core/settings/program_settings.h"
#include "station/events/actions/action_target.h"
#include "station/events/decoder/decoded_message.h"
#include "station/objects/reference/device_types.h"

namespace {

// Device types with habits of their own.
constexpr quint16 kTypesThatResetAsUser32[] = {5, 14};
constexpr quint16 kTypeDisarmedWhole = 12;
constexpr quint16 kTypeWithTwinZones = 13;
constexpr quint16 kTypesThatTestWhileArmed[] = {kDeviceType4p2, 15};

constexpr quint8 kResetUser = 32;
constexpr quint16 kTwinZones = 0b11;
constexpr quint32 kEverything = ~0u;

constexpr quint8 kCommandArmingRefused = 2;
constexpr quint8 kCommandArmingAllowed = 6;

class ArmingMessage {
public:
    ArmingMessage(ActionTarget& target, const DecodedMessage& message)
        : m_target(target), m_object(target.object), m_outcome(target.outcome), m_message(message)
    {
        if (message.hasData && message.dataIs16Bits)
            m_mask = m_outcome.ZoneOrUser;
    }

    void Apply()
    {
        switch (m_message.code) {
        case kMessAccess:
            return Access();
        case kMessArmed:
            return Armed();
        case kMessDisarmed:
            return Disarmed();
        case kMessArmingRequest:
            return AnswerArmingRequest();
        case kMessProtectionPeriodic:
            return ProtectionPeriodic();
        case kMessTestPeriodic:
            return TestPeriodic();
        default:
            break;
        }
    }

private:
    /// The lamp masks that a message's mask speaks of: the partitions' or the zones'.
    struct Masks {
        quint32& alarm;
        quint32& faulty;
        quint32& guarded;
    };

    Masks LampMasks() const
    {
        return m_object.M_PARTSISUSED ? Masks{m_object.pm_a, m_object.pm_b, m_object.pm_g}
                                      : Masks{m_object.ma_AZM, m_object.ma_BZM, m_object.ma_GZM};
    }

    void Release(quint32 bits)
    {
        const Masks masks = LampMasks();
        masks.alarm &= ~bits;
        masks.faulty &= ~bits;
        masks.guarded &= ~bits;
    }

    void ProtectReportedOnly()
    {
        if (!m_mask)
            return;
        Release(*m_mask);
        LampMasks().guarded = *m_mask;
        if (!m_object.M_PARTSISUSED)
            m_object.m_BurningZones &= ~(decltype(m_object.m_BurningZones)(*m_mask) << 1);
    }

    void NoteTechnician()
    {
        if (m_message.hasUser && m_object.Has(ObjectOption::UseTechnician) && m_message.user == m_object.TECHNIC_NUM)
            m_object.Set(ObjectLiveFlag::PendingTechnician);
    }

    void Access()
    {
        m_outcome.bArmingEvent = true;
        if (m_mask) {
            LampMasks().alarm &= *m_mask;
            LampMasks().guarded = *m_mask;
        }
        if (m_object.m_bIsArmed && !m_object.M_PARTSISUSED && m_object.ZONE_ODS_MASK != 0)
            m_target.SetArmed((m_object.ma_GZM & m_object.ZONE_ODS_MASK) != 0);
        else if (!m_object.m_bIsArmed || AccessDisarms())
            m_target.SetArmed(false);
        NoteTechnician();
    }

    bool AccessDisarms() const
    {
        return m_target.settings.m_bAutoOffFromZorvan_byAccess || m_object.Has(ObjectOption::AutoOffByAccess);
    }

    void Armed()
    {
        if (m_message.hasUser && IsResetUser(m_object.DEVICE_TYPE, m_message.user))
            return ResumeControl(m_target, m_message);

        m_object.m_LastLink = m_message.link;
        m_outcome.bArmingEvent = true;
        ProtectReportedOnly();
        if (!m_object.M_PARTSISUSED && m_object.DEVICE_TYPE == kTypeWithTwinZones) {
            m_object.ma_GZM |= kTwinZones;
            m_outcome.ZoneOrUser |= kTwinZones;
        }
        m_target.SetArmed(true);
        m_target.EndMaintenanceUnlessAllowed();
        NoteTechnician();
    }

    void Disarmed()
    {
        m_object.Set(ObjectLiveFlag::SaidDisarmed);
        m_outcome.bArmingEvent = true;
        if (!m_object.M_BIS_J_SERIES) {
            Release(m_mask.value_or(0));
            if (!m_object.M_PARTSISUSED)
                ReleaseUnreportedZones();
        } else if (m_mask) {
            // These panels report what stays armed, the others what was disarmed.
            Release(kEverything);
            LampMasks().guarded = *m_mask;
        }
        m_target.SetArmed(false);
        NoteTechnician();
        m_target.CheckScheduleAfresh(m_message.stamp);
    }

    void ReleaseUnreportedZones()
    {
        switch (m_object.DEVICE_TYPE) {
        case kTypeWithTwinZones:
            m_object.ma_GZM &= ~quint32{kTwinZones};
            m_outcome.ZoneOrUser &= ~kTwinZones;
            break;
        case kDeviceType4p2:
            Release(~(m_object.ZONE_ALARM_BUTTON_MASK | m_object.ZONE_FIRE_MASK));
            break;
        case kTypeDisarmedWhole:
            Release(kEverything);
            break;
        default:
            break;
        }
    }

    void AnswerArmingRequest()
    {
        const s_ObjFeedbackProps& feedback = m_object.m_FeedBackProps;
        if (!feedback.HasRoute() || !feedback.Has(kFbckArmWithConfirmation))
            return;
        const bool refused = FbckProps_IsUserBlackListed(feedback, FeedbackBlackList::Arming, m_message.user);
        m_outcome.FollowUpCommand = refused ? kCommandArmingRefused : kCommandArmingAllowed;
    }

    /// Only an armed panel sends it.
    void ProtectionPeriodic()
    {
        m_object.m_LastLink = m_message.link;
        ProtectReportedOnly();
        const bool wasArmed = m_object.m_bIsArmed;
        const bool arms = !m_object.Has(ObjectOption::DontWaitForArmSignal);

        m_outcome.bNotJournaled = wasArmed ? !m_target.ShowsProtectionPeriodics() : !arms;
        m_object.Set(ObjectLiveFlag::PendingControlByProtection, wasArmed ? m_target.timers.protection.IsDue() : arms);
        m_object.Set(ObjectLiveFlag::PendingNoDisarmSignal, false);
        if (!wasArmed)
            m_object.Set(ObjectLiveFlag::PendingNoArmSignal);
        // Of an armed object it says nothing new: somebody may be on his way in.
        if (arms && !wasArmed)
            m_target.SetArmed(true);
    }

    /// Most panels send it only while they are disarmed.
    void TestPeriodic()
    {
        m_object.m_LastLink = m_message.link;
        ProtectReportedOnly();
        const bool wasArmed = m_object.m_bIsArmed;
        const bool staysArmed = wasArmed && IsAmong(m_object.DEVICE_TYPE, kTypesThatTestWhileArmed);
        const bool isNews = wasArmed ? !staysArmed : m_target.timers.test.IsDue();

        m_outcome.bNotJournaled = !isNews && !m_target.ShowsTests();
        m_object.Set(ObjectLiveFlag::PendingNoArmSignal, false);
        if (isNews)
            m_object.Set(ObjectLiveFlag::PendingControlByTest);
        if (wasArmed)
            m_object.Set(ObjectLiveFlag::PendingNoDisarmSignal, !staysArmed && !TestDisarms());
        if (!staysArmed)
            m_target.SetArmed(false);
    }

    bool TestDisarms() const
    {
        return m_target.settings.m_bAutoOffFromZorvan_byTest || m_object.Has(ObjectOption::AutoOffByTest);
    }

    ActionTarget& m_target;
    CObjectCondition& m_object;
    s_MessOutcome& m_outcome;
    const DecodedMessage& m_message;
    std::optional<quint32> m_mask;
};

} // namespace

void ApplyArmingMessage(ActionTarget& target, const DecodedMessage& message)
{
    ArmingMessage(target, message).Apply();
}

bool IsResetUser(quint16 deviceType, quint8 user)
{
    return user == kResetUser && IsAmong(deviceType, kTypesThatResetAsUser32);
}

void ResumeControl(ActionTarget& target, const DecodedMessage& message)
{
    CObjectCondition& object = target.object;
    object.m_LastLink = message.link;
    object.Set(object.m_bIsArmed ? ObjectLiveFlag::PendingControlByProtection : ObjectLiveFlag::PendingControlByTest);
}

void JoinTwinZones(ActionTarget& target)
{
    if (target.object.DEVICE_TYPE != kTypeWithTwinZones || target.object.M_PARTSISUSED)
        return;
    const auto followFirst = [](auto& mask) { mask = mask & 1 ? mask | kTwinZones : mask & ~kTwinZones; };
    followFirst(target.outcome.ZoneOrUser);
    followFirst(target.object.ma_GZM);
}
