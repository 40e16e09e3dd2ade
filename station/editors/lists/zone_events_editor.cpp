#include "station/editors/lists/zone_events_editor.h"

#include "common/device_codes.h"
#include "station/editors/lists/entry_dialog.h"
#include "station/objects/reference_data.h"

namespace {

enum GridColumns { kZone, kBreakText, kRestoreText, kAcknowledge };

constexpr int kLastZone = 255;

/// The controls for the violation, or for the restoration.
struct MessageFields {
    MessageFields(const QString& name, const ReferenceData& data, const s_ObjAddEventPart& message)
        : color(MakeColorCombo(name + "Color", data, message.color)),
          text(MakeEdit(name + "Text", kItemTextLength, message.text)),
          acknowledge(MakeCheck(name + "Acknowledge", "Квитировать", message.quit != 0))
    {
        // A colour that has left the palette must be replaced knowingly.
        ComboSelectByItemData(color, message.color);
        // Who tabs on to the next text and types it would silence the zone with a blank.
        acknowledge->setFocusPolicy(Qt::ClickFocus);
    }

    QGroupBox* Group(const QString& title) const
    {
        return MakeGroup(title, FormRows({{"Цвет сообщения", color}, {"Текст сообщения", text}, {"", acknowledge}}));
    }

    s_ObjAddEventPart Message() const
    {
        return {text->text(), quint8(ComboGetSelectedItemData(color)), acknowledge->isChecked()};
    }

    QComboBox* color;
    QLineEdit* text;
    QCheckBox* acknowledge;
};

class CEnterItemDlg_OBJZ_ADD_EVE_NEW : public EntryDialog {
public:
    CEnterItemDlg_OBJZ_ADD_EVE_NEW(QWidget* parent, const ReferenceData& data, s_ObjAddEventItem& item,
                                   const ObjAddEventsList& others)
        : EntryDialog(parent, "zoneEventEntry", "Дополнительное событие"), m_item(item), m_others(others),
          m_zone(new NumberField("zone", 1, kLastZone)), m_break("break", data, item.onBreak),
          m_restore("restore", data, item.onRestore)
    {
        m_zone->SetValue(item.ZONE);
        SetFields(InColumn({InRow({QString("Номер зоны"), m_zone, Stretch{}}), m_break.Group("при нарушении"),
                            m_restore.Group("при восстановлении")}));
    }

private:
    bool Apply() override
    {
        if (!m_zone->Value())
            return Refuse(m_zone, QString("зона может быть установлена от 1 до %1").arg(kLastZone));
        const auto zone = quint8(m_zone->Clamped());
        if (m_others.contains(zone))
            return Refuse(m_zone, "Такая зона уже есть в таблице");
        if (!RequireSelection(m_break.color) || !RequireSelection(m_restore.color))
            return false;
        m_item = {zone, m_break.Message(), m_restore.Message()};
        return true;
    }

    s_ObjAddEventItem& m_item;
    const ObjAddEventsList& m_others;
    NumberField* m_zone;
    MessageFields m_break;
    MessageFields m_restore;
};

} // namespace

CEditListDlg_OBJZ_ADD_EVE_NEW::CEditListDlg_OBJZ_ADD_EVE_NEW(QWidget* parent, const ReferenceData& data,
                                                             s_ObjEditRequest& card)
    : ObjectListEditor(parent, data, card.m_Object.m_CItemsList_OBJZ_ADD_EVE_NEW, "zoneEvents",
                       "Редактор дополнительных событий",
                       {{"зона", 40}, {"Текст при наруш.", 200}, {"Текст при восст.", 200}, {"Квитировать", 100}})
{
    SetAvailable(!card.m_OldAddr.IsNull() && IsDevTypeWithUsers(card.m_Object.DEVICE_TYPE));
    AddClosingCommands();
    Fill();
}

void CEditListDlg_OBJZ_ADD_EVE_NEW::FillRow(int row, const s_ObjAddEventItem& item)
{
    m_grid->SetRowTexts(row, {QString::number(item.ZONE), item.onBreak.text, item.onRestore.text});
    SetMessageColor(row, kBreakText, item.onBreak.color);
    SetMessageColor(row, kRestoreText, item.onRestore.color);
    SetAcknowledgeMark(row, kAcknowledge, item.onBreak.quit != 0);
}

/// Who names a zone does not mean to silence it, even when the entry that is copied is a calm one.
std::optional<s_ObjAddEventItem> CEditListDlg_OBJZ_ADD_EVE_NEW::ProposeItem() const
{
    auto item = CopyUnderFreeKey(1);
    if (item && item->onBreak.quit == 0) {
        item->onBreak.quit = 1;
        item->onBreak.color = quint8(CodeColor::Red);
    }
    return item;
}

bool CEditListDlg_OBJZ_ADD_EVE_NEW::EnterItem(s_ObjAddEventItem& item, const List& others)
{
    return CEnterItemDlg_OBJZ_ADD_EVE_NEW(this, m_data, item, others).Run();
}
