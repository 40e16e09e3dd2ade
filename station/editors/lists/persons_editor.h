#pragma once

#include "station/editors/lists/list_editor.h"
#include "station/objects/object_edit_request.h"

/// The people who answer for an object: their names, telephones and user numbers in the device.
class CEditListDlg_RESPONSIBLE_PERSON
    : public ObjectListEditor<s_ResponsiblePersonItem, &s_ResponsiblePersonItem::UID_IN_DEVICE> {
public:
    CEditListDlg_RESPONSIBLE_PERSON(QWidget* parent, const ReferenceData& data, s_ObjEditRequest& card);

private:
    void FillRow(int row, const s_ResponsiblePersonItem& person) override;
    bool EnterItem(s_ResponsiblePersonItem& person, const List& others) override;
    std::optional<s_ResponsiblePersonItem> ProposeItem() const override;

    const s_RespPersonList& m_persons;
};
