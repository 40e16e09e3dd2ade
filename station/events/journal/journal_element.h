#pragma once

#include "common/obj_addr.h"
#include "station/core/time_key.h"
#include "station/events/decoder/decoded_message.h"

#include <QDateTime>
#include <QString>

#include <optional>

/// The values of QUIT_REASON.
enum QuitReason : quint8 {
    kQuitNotSet = 0,
    kQuitByOperator = 1,
    kQuitAutomatic = 2, ///< The message needs no acknowledgement.
    kQuitForced = 3,
    kQuitAwaited = 4,
};

/// NEW_COD_X77_MESS of a message in the new coding.
constexpr quint8 kNewCodingMark = 0x77;
constexpr int kMessCommentLength = 128;

struct Acknowledgement {
    qint64 id = 0; ///< Of the journal row.
    s_ObjAddr address = {};
    QDateTime time = {}; ///< Local.
    quint8 reason = kQuitByOperator;
    quint8 operatorNumber = 0;
};

/// One row of the journal in memory. Colours have red in the low byte.
struct CJournalElement {
    static constexpr quint8 kNoOldFlag = 255;

    qint64 id = 0;
    QDateTime time = {};       ///< DMESSAGE, local.
    TimeKey timeUtc = 0;       ///< DMESSAGE_UTC
    TimeKey deviceTimeUtc = 0; ///< M_TIME_DEV_UTC
    QDateTime quitTime = {};   ///< QUIT_DATE, local; invalid until the row is acknowledged.
    QString comment = {};      ///< MESS_COMMENT

    s_ObjAddr address = {};
    quint16 code = 0;
    char kind = 0; ///< 'A', 'N' or 'U'.
    quint8 colorIndex = 0;
    quint8 quitReason = kQuitNotSet;
    quint8 operatorNumber = 0;
    quint8 user = 0;
    quint16 dataWord = 0; ///< A zone, a zone mask or a value; the minutes of a maintenance event.
    quint32 contactId = 0;
    std::optional<quint8> busSubAddress = {}; ///< BISLEVEL_FORRD and BYLEVEL__FORRD.
    quint16 teamNumber = 0;                   ///< GBR_NUM_ZN

    quint8 channelPri = kNoPrimaryChannel;
    quint8 channelPer = kNoTransmitChannel;
    quint8 gsmLevel = 0;
    QChar levelLetter = '?'; ///< The two characters of POWER_LEVEL.
    QChar levelDigit = '?';

    quint32 realNumber = 0;  ///< GR_ID__REAL_NOMER
    quint32 region = 0;      ///< GR_ID__REGION____
    quint32 regionGroup = 0; ///< GR_ID__REGGROUPID; 0 for none.

    bool newCoding = false;
    bool wasArmed = false; ///< F_18_ZORVANEDNOW
    bool fromReceiver = false;
    bool deviceTimeWasNull = false;
    bool deviceTimeWasOld = false;

    // IS_QUITED and AUTO_QUITED of journals saved before QUIT_REASON existed.
    quint8 oldIsQuited = kNoOldFlag;
    quint8 oldAutoQuited = kNoOldFlag;

    bool QuitReasonIs1or3() const { return quitReason == kQuitByOperator || quitReason == kQuitForced; }
    bool QuitReasonIs4() const { return quitReason == kQuitAwaited; }
    bool QuitReasonIs1or3or4() const { return QuitReasonIs1or3() || QuitReasonIs4(); }
    bool IsQuitTimeEmpty() const { return !quitTime.isValid(); }
    void Apply(const Acknowledgement& acknowledgement);
    /// Any text but one of two characters leaves the level as it is.
    void SetLevel(const QString& text);
    /// Empty for an unknown level.
    QString LevelText() const;
    /// Derives the reason from the two old flags, once.
    void ConvertOldQuitFlags();

    QDateTime LocalMessageDateTimeToUtc() const;
    /// The background of every other day's rows.
    std::optional<quint32> DayStripeColour() const;

    QString DateText(bool fourDigitYear) const;
    QString TimeText() const;
    /// The device's time in the local zone; every field of an impossible one prints as -1.
    QString DateTextFromUtcKey(bool fourDigitYear) const;
    QString TimeTextFromUtcKey() const;
    /// When a message happened that came late to the station, by its device and in local time; else invalid. The device
    /// may have had no link, or the receiver no station.
    QDateTime EarlierDeviceTime() const;
    /// Date and time as the grids show them: the device's own for a device message that arrived late.
    std::pair<QString, QString> DateTimeTexts() const;
    QString FileStampText() const;
    QString DurationText() const;
    QString QuitTimeText() const;
    /// The signal level, such as "G12"; with `questionMarks` what cannot be read shows as '?'.
    QString ChannelText(bool questionMarks) const;
    QString RegionText() const;

    bool operator==(const CJournalElement&) const = default;
};

/// A row for a message that is not in the journal yet; the caller adds the time, the colour and the reason.
CJournalElement MakeJournalElementFromMessage(const DecodedMessage& message);
