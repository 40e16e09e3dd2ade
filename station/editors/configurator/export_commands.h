#pragma once

#include "common/obj_addr.h"

#include <optional>

class OperatorInterface;
class QWidget;
class ReferenceData;

// Both write into the installation folder and tell the operator of a failure.

/// Writes all objects, or the one given, as an *.obj_json file and says where it is.
void m_ExportObjects(QWidget* parent, const ReferenceData& data, quint8 workstation,
                     std::optional<s_ObjAddr> onlyObject = {});

/// Writes the table of all objects and opens it in the desktop's spreadsheet program.
void ShowObjectsSpreadsheet(QWidget* parent, const ReferenceData& data, OperatorInterface& ui);
