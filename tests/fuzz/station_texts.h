#pragma once

class ReferenceData;
struct CJournalElement;
struct DecodedMessage;

// A parser is not done with its input until the operator has read what it made of it.

/// A few objects with every field filled, and a few message types.
const ReferenceData& SampleStation();

/// Makes the texts of the journal's cells, for the row's own object and for each of the sample ones.
void ShowJournalRow(CJournalElement row);
/// Makes the Loader's line and the journal's row.
void ShowMessage(const DecodedMessage& message);
