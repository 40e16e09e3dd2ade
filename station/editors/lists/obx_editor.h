#pragma once

#include "station/editors/lists/list_editor.h"
#include "station/objects/object_edit_request.h"

/// The texts that stand for the system numbers of the devices on an object's OBX bus.
class CEditListDlg_OBX_MESS_ACTIONS : public ObjectListEditor<s_ObxMessItem, &s_ObxMessItem::systemNumber> {
public:
    CEditListDlg_OBX_MESS_ACTIONS(QWidget* parent, const ReferenceData& data, s_ObjEditRequest& card);

private:
    void FillRow(int row, const s_ObxMessItem& item) override;
    bool EnterItem(s_ObxMessItem& item, const List& others) override;
    std::optional<s_ObxMessItem> ProposeItem() const override;
};
