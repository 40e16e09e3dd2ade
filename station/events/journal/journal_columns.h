#pragma once

#include "station/events/journal/journal_element.h"

class Row;

// The columns of MESS_LOG. Rows are read by position, so a query must begin with one of these two lists.
QString JournalColumnList();
QString QuitColumnList();

/// Needs `JournalColumnList`; the other two take either list.
CJournalElement ReadJournalElement(const Row& row);
Acknowledgement ReadQuitFieldsFromRecordset(const Row& row);
/// MESS_LOG_EDITING_UTC; 0 for a row that nobody has acknowledged.
TimeKey AcknowledgementStampOf(const Row& row);
