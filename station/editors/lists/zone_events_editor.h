#pragma once

#include "station/editors/lists/list_editor.h"
#include "station/objects/object_edit_request.h"

/// An object's own messages for the violation and the restoration of its zones.
class CEditListDlg_OBJZ_ADD_EVE_NEW : public ObjectListEditor<s_ObjAddEventItem, &s_ObjAddEventItem::ZONE> {
public:
    CEditListDlg_OBJZ_ADD_EVE_NEW(QWidget* parent, const ReferenceData& data, s_ObjEditRequest& card);

private:
    void FillRow(int row, const s_ObjAddEventItem& item) override;
    bool EnterItem(s_ObjAddEventItem& item, const List& others) override;
    std::optional<s_ObjAddEventItem> ProposeItem() const override;
};
