#pragma once

#include "station/database/schema/table_definition.h"

// One object is a row in each of five tables that share the key NOMER, RAZDEL. These are the columns
// through which it is written and read; the tables and both procedures are made from them.

const ColumnList& ObjectKeyColumns();
const ColumnList& ObjectMainColumns();          ///< OBJECTS
const ColumnList& Object4p2Columns();           ///< OBJZ_4P2
const ColumnList& ObjectDataColumns();          ///< OBJZ_DATA
const ColumnList& ObjectFeedbackColumns();      ///< OBJZ_FEEDBACK
const ColumnList& ObjectClientMessageColumns(); ///< OBJZ_SMSR5T

/// All of the above: the inputs of pr_UPDATE_OBJECT_TABLEZ and the outputs of pr_GET_LASTCHA_OBJECTZ.
const ColumnList& DB_ObjColumnsCatalogue();
