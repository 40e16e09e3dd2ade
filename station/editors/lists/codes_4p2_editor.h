#pragma once

#include "station/editors/lists/list_editor.h"
#include "station/objects/object_edit_request.h"

/// What the codes of an object's "4+2" device mean. The whole list can go to and come from a template file.
class CEditListDlg_OBJZ_4P2 : public ObjectListEditor<s_Obj4p2Item, &s_Obj4p2Item::code> {
public:
    CEditListDlg_OBJZ_4P2(QWidget* parent, const ReferenceData& data, s_ObjEditRequest& card);

private:
    void FillRow(int row, const s_Obj4p2Item& item) override;
    bool EnterItem(s_Obj4p2Item& item, const List& others) override;
    std::optional<s_Obj4p2Item> ProposeItem() const override;

    void SaveTemplate();
    void LoadTemplate();

    const s_ObjAddr m_address;
};
