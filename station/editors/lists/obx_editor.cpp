#include "station/editors/lists/obx_editor.h"

#include "common/device_codes.h"
#include "station/editors/lists/entry_dialog.h"
#include "station/objects/reference_data.h"

namespace {

enum GridColumns { kNumber, kText, kAcknowledge };

constexpr int kLastSystemNumber = 255;
/// The width of the column OBX.
constexpr int kLongestTableText = 9400;

constexpr char kHelp[] = R"(   Редактор сообщений ОБХ предназначен для подмены системного номера устройства
текстовым собщением, а также для выбора цвета и необходимости квитирования для
сообщений типа "пропал прибор на ОБХ" и "Лог.ошибка на ОБХ"
   Сообщения типа "Восстановился прибор на ОБХ" всегда выводится зелёным
и не требует квитирования.

   Добавление нового сигнала - кнопка "Новый". При этом, если
курсор таблицы установлен на какую-либо заполненную строку,
то создастся копия этого сигнала, а номер прибора будет выбран следующий
не занятый.
   Двойной щелчок по строке - редактирование сигнала.

   Действий пока что не предусмотрено - всегда "_нет действия_"
   Если в тексте сообщения есть символы | ("труба") или ' (апостроф),то:
      |  будет заменён на ! (восклицательный знак)
       ' будет заменён на " (кавычка)

   Флажок "Квитировать" позволяет указать - нужно ли квитировать
сообщение.

   Примечание: При создании нового объекта в конфигураторе,
таблица НЕ копируется в новый объект
)";

std::vector<ComboEntry> Actions(const ReferenceData& data)
{
    std::vector<ComboEntry> actions;
    for (const auto& [code, text] : data.m_a_ActionTexts) {
        if (code < kActionCount && !text.isEmpty())
            actions.push_back({text, code});
    }
    return actions;
}

class CEnterItemDlg_OBX_MESS_ACTIONS : public EntryDialog {
public:
    CEnterItemDlg_OBX_MESS_ACTIONS(QWidget* parent, const ReferenceData& data, s_ObxMessItem& item,
                                   const ObxMessTable& others)
        : EntryDialog(parent, "obxEntry", "Замена системного номера прибора на ОБХ текстом"), m_item(item),
          m_others(others), m_number(new NumberField("number", 0, kLastSystemNumber)),
          m_color(MakeColorCombo("color", data, item.colorIndex)),
          m_text(MakeEdit("text", s_ObxMessItem::kTextLength, item.text)),
          m_acknowledge(MakeCheck("acknowledge", "Квитировать ( пропажа, лог.ошибка)", item.needQuit))
    {
        m_number->setMaxLength(3);
        m_number->setText(QString::number(item.systemNumber).rightJustified(2, '0'));
        // No action can be chosen yet, so the entry keeps the one it has.
        QComboBox* action = MakeSortedCombo("action", Actions(data), item.action);
        action->setEnabled(false);
        QFormLayout* form = FormRows({{"Системный номер прибора", m_number},
                                      {"Цвет сообщения", m_color},
                                      {"Текст вместо номера", m_text},
                                      {"Действие", action},
                                      {"", m_acknowledge}});
        form->labelForField(action)->setEnabled(false);
        SetFields(form, 560);
    }

private:
    bool Apply() override
    {
        if (m_number->text().isEmpty())
            return Refuse(m_number, "не указан номер сообщения ОБХ");
        if (!m_number->Value()) {
            return Refuse(m_number, QString("системный номер прибора, подключённого к ОБХ \n"
                                            "может быть установлен от 0 до %1")
                                        .arg(kLastSystemNumber));
        }
        if (!RequireSelection(m_color))
            return false;

        s_ObxMessItem entered = m_item;
        entered.systemNumber = quint8(m_number->Clamped());
        entered.colorIndex = quint8(ComboGetSelectedItemData(m_color));
        entered.SetTextMax150(m_text->text());
        entered.needQuit = m_acknowledge->isChecked();

        ObxMessTable table = m_others;
        if (!ObjCond_ObxMessInsert(table, entered, false))
            return Refuse(m_number, "Такой системный номер уже есть в таблице");
        if (ObjCond_ObxMessText(table).size() > kLongestTableText)
            return Refuse(m_text, "Таблица переполнена");
        m_item = entered;
        return true;
    }

    s_ObxMessItem& m_item;
    const ObxMessTable& m_others;
    NumberField* m_number;
    QComboBox* m_color;
    QLineEdit* m_text;
    QCheckBox* m_acknowledge;
};

} // namespace

CEditListDlg_OBX_MESS_ACTIONS::CEditListDlg_OBX_MESS_ACTIONS(QWidget* parent, const ReferenceData& data,
                                                             s_ObjEditRequest& card)
    : ObjectListEditor(parent, data, card.m_Object.OBX, "obxMessages", "Редактор сообщений ОБХ",
                       {{"номер", 40}, {"Текст сообщения", 390}, {"Квитировать", 25}})
{
    SetAvailable(!card.m_OldAddr.IsNull() && DevType_HasSysNumBus(card.m_Object.DEVICE_TYPE));
    AddClosingCommands(kHelp);
    Fill();
}

void CEditListDlg_OBX_MESS_ACTIONS::FillRow(int row, const s_ObxMessItem& item)
{
    m_grid->SetRowTexts(row, {QString::number(item.systemNumber), item.text});
    SetMessageColor(row, kText, item.colorIndex);
    SetAcknowledgeMark(row, kAcknowledge, item.needQuit);
}

/// Who names a device does not mean to silence its loss, even when the entry that is copied is a calm one.
std::optional<s_ObxMessItem> CEditListDlg_OBX_MESS_ACTIONS::ProposeItem() const
{
    auto item = CopyUnderFreeKey(0);
    if (item && !item->needQuit) {
        item->needQuit = true;
        item->colorIndex = quint8(CodeColor::Red);
    }
    return item;
}

bool CEditListDlg_OBX_MESS_ACTIONS::EnterItem(s_ObxMessItem& item, const List& others)
{
    return CEnterItemDlg_OBX_MESS_ACTIONS(this, m_data, item, others).Run();
}
