#include "station/events/commands/journal_commands.h"

#include "station/events/commands/command_rules.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"

bool AcknowledgeRow(MessageProcessor& processor, const CJournalElement& row)
{
    const EventContext& context = processor.Context();
    if (!row.QuitReasonIs4())
        return false;
    Permission permission = CheckProcessing(context, Action::Acknowledge);
    if (permission && !processor.CanAcknowledge(row))
        permission =
            context.journal.PassesGroupFilter(row.address) ? Refusal::OperatorLacksRight : Refusal::ForeignObject;
    if (!permission.OrTell(context.operatorInterface))
        return false;
    processor.Acknowledge(row);
    return true;
}
