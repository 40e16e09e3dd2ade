#pragma once

#include "common/obj_addr.h"
#include "station/widgets/form_dialog.h"

class LampCommands;
class ReferenceData;

/// A button for each response team, which sends it the object's coordinates. It stays open for the next team.
class C_GBR_Send_Dialog : public FormDialog {
public:
    C_GBR_Send_Dialog(QWidget* parent, const ReferenceData& data, s_ObjAddr address, const LampCommands& commands);
};
