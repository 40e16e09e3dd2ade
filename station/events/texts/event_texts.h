#pragma once

#include "station/events/journal/journal_element.h"

#include <QString>

class CEventCodeDict;
class CZV3ObjectsList;
class ReferenceData;
struct s_CidCode;
struct s_ProgramSettings;

/// Colours have red in the low byte.
struct EventText {
    QString text = {};
    quint32 color = 0;

    bool operator==(const EventText&) const = default;
};

/// The compact form, for notifications, has no surplus blanks and no bus sub-address.
enum class EventTextForm { Full, Compact };

/// What operators read for a journal row. The modem's answer of event 279 is the row's comment.
EventText MakeEventTextForObject(const ReferenceData& data, const s_ProgramSettings& settings,
                                 const CJournalElement& row, EventTextForm form = EventTextForm::Full);

/// The colour that operators have given the code, or else `defaultColor`.
quint32 GetEventCodeColor(const ReferenceData& data, quint16 code, quint32 defaultColor);
/// Black for an index that the colour table lacks.
quint32 ColorOfIndex(const ReferenceData& data, quint8 colorIndex);

/// A character for each of the object's zones, such as "1_3__п".
QString MakeZoneMapText(const CZV3ObjectsList& objects, s_ObjAddr address, quint16 zoneMask, bool trim);
QString ZoneNumberText(quint16 dataWord);
/// "  (вх)", "  (пож)" and so on, for every kind that the zone is of.
QString MakeZoneTypeSuffix(const CZV3ObjectsList& objects, s_ObjAddr address, int zone);
/// The responsible person's name, or "польз N".
QString MakeUserNameText(const CZV3ObjectsList& objects, s_ObjAddr address, int user);

/// "  (скорая)" and the like, for a Contact ID signal that calls for help whether or not its object is armed. Nothing
/// for others.
QString CallForHelpSuffix(s_CidCode signal);

struct ContactIdText {
    QString text = {};
    std::optional<quint8> colorIndex = {}; ///< Nothing for a signal that the dictionary does not know.
};
/// May be called from any thread.
ContactIdText ContactIdEventText(const CEventCodeDict& signalTable, quint16 deviceType, quint32 contactId,
                                 quint16 dataWord, EventTextForm form);
