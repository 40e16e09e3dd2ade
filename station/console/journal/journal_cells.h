#pragma once

#include <QColor>
#include <QString>

class ReferenceData;
struct CJournalElement;
struct s_ProgramSettings;

/// In the order of the captions in journal_models.cpp.
enum JournalColumn {
    kJournalDate,
    kJournalTime,
    kJournalObject,
    kJournalRegion,
    kJournalMessage,
    kJournalOperator,
    kJournalLevel,
    kJournalQuitTime,
    kJournalPrimaryChannel,
    kJournalTransmitChannel,
    kJournalRealNumber,
    kJournalRegionGroup,
    kJournalId,
};

/// An invalid colour stands for the grid's own.
struct JournalCell {
    QString text = {};
    QColor background = {};
    QColor foreground = {};
};

JournalCell MakeJournalCell(const ReferenceData& data, const s_ProgramSettings& settings, const CJournalElement& row,
                            JournalColumn column, bool objectFilterOn);
/// The bottom table says only when, where and what, in fewer colours.
JournalCell MakeBottomCell(const ReferenceData& data, const s_ProgramSettings& settings, const CJournalElement& row,
                           JournalColumn column);
