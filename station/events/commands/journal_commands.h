#pragma once

class MessageProcessor;
struct CJournalElement;

/// The operator's click on a row. False when the row awaits no acknowledgement, or after a refusal, which is told.
bool AcknowledgeRow(MessageProcessor& processor, const CJournalElement& row);
