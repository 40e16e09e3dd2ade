#include "station/editors/lists/codes_4p2_editor.h"

#include "platform/storage/installation.h"
#include "station/core/text/hex_text.h"
#include "station/editors/lists/entry_dialog.h"
#include "station/events/actions/table_actions.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/codes_4p2_file.h"
#include "station/widgets/prompts.h"

#include <QMenuBar>
#include <QRegularExpressionValidator>

namespace {

enum GridColumns { kCode, kType, kAction, kText, kAcknowledge };

constexpr char kHelp[] = R"(   Добавление нового сигнала - кнопка "Новый". При этом, если
курсор таблицы установлен на какую-либо заполненную строку,
то создастся копия этого сигнала, а код 4+2 будет выбран следующий
не занятый.
   Двойной щелчок по строке - редактирование сигнала.

   В поле "Текст сообщения" в любом месте строки можно после
символа "№" поставить цифру, которая будет являться данными
для выполняемого действия. Количество пробелов роли не играет.
   Например:
      текст="дверь № 3 открылась"
      действие="Нарушение зоны"
   То есть будет показано нарушение 3-й зоны и выведено сообщение
"дверь № 3 открылась". Обратите внимание, что кроме цифры (которой
 может и не быть) текст никак не связан с действием
   Если в тексте сообщения есть символы | ("труба") или ' (апостроф),то:
      |  будет заменён на ! (восклицательный знак)
       ' будет заменён на " (кавычка)

   Флажок "Квитировать" позволяет указать - нужно ли квитировать
сообщение.

   Примечание: При создании нового объекта в конфигураторе, вся
таблица 4+2 копируется в новый объект
)";

FileFilter TemplateFiles()
{
    return {"файл шаблона 4+2 *.4p2 ", "*.4p2"};
}

std::vector<ComboEntry> Actions()
{
    std::vector<ComboEntry> actions;
    for (int action = 0; action < kActionCount; ++action) {
        if (const QString text = BuiltInActionText(action); !text.isEmpty())
            actions.push_back({text, action});
    }
    return actions;
}

std::vector<ComboEntry> FilterTypes()
{
    std::vector<ComboEntry> types = {{"тип 0 (общий)", 0}};
    for (int type = 1; type <= s_MessFilter::kKindCount; ++type)
        types.push_back({QString("тип %1").arg(type), type});
    return types;
}

class CEnterItemDlg_OBJZ_4P2 : public EntryDialog {
public:
    CEnterItemDlg_OBJZ_4P2(QWidget* parent, const ReferenceData& data, s_Obj4p2Item& item, const Codes4p2Table& others)
        : EntryDialog(parent, "code4p2Entry", "код 4+2"), m_item(item), m_others(others),
          m_code(MakeEdit("code", 2, TwoDigitCodeText(item.code))),
          m_color(MakeColorCombo("color", data, item.colorIndex)),
          m_text(MakeEdit("text", s_Obj4p2Item::kTextLength, item.text)),
          m_action(MakeSortedCombo("action", Actions(), item.action)),
          m_acknowledge(MakeCheck("acknowledge", "Квитировать", item.needQuit)),
          m_type(MakeCombo("type", FilterTypes()))
    {
        m_code->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9a-fA-F]*"), m_code));
        m_code->setFixedWidth(fontMetrics().horizontalAdvance("WWWW"));
        ComboSelectByItemData(m_type, item.filterType);
        SetFields(FormRows({{"Код 4+2", m_code},
                            {"Цвет сообщения", m_color},
                            {"Текст сообщения", m_text},
                            {"Действие", m_action},
                            {"Тип для фильтра", m_type},
                            {"", m_acknowledge}}));
        connect(m_action, &QComboBox::currentIndexChanged, this,
                [this] { m_acknowledge->setChecked(Is4p2Trouble(int(ComboGetSelectedItemData(m_action)))); });
    }

private:
    bool Apply() override
    {
        if (m_code->text().isEmpty())
            return Refuse(m_code, "не указан код 4+2");
        const auto code = quint8(HexTextToInt(m_code->text()));
        if (m_others.contains(code))
            return Refuse(m_code, "Такой код 4+2 уже есть в таблице");
        if (!RequireSelection(m_action, "должно быть указано действие") ||
            !RequireSelection(m_type, "должен быть указан тип для фильтра") || !RequireSelection(m_color))
            return false;
        m_item.code = code;
        m_item.action = quint8(ComboGetSelectedItemData(m_action));
        m_item.filterType = quint8(ComboGetSelectedItemData(m_type));
        m_item.colorIndex = quint8(ComboGetSelectedItemData(m_color));
        m_item.SetTextMax60(m_text->text());
        m_item.needQuit = m_acknowledge->isChecked();
        return true;
    }

    s_Obj4p2Item& m_item;
    const Codes4p2Table& m_others;
    QLineEdit* m_code;
    QComboBox* m_color;
    QLineEdit* m_text;
    QComboBox* m_action;
    QCheckBox* m_acknowledge;
    QComboBox* m_type;
};

} // namespace

CEditListDlg_OBJZ_4P2::CEditListDlg_OBJZ_4P2(QWidget* parent, const ReferenceData& data, s_ObjEditRequest& card)
    : ObjectListEditor(
          parent, data, card.m_Object.F_4P2, "codes4p2", "Редактор сигналов 4+2",
          {{"код 4+2", 40}, {"Тип", 40}, {"Действие", 160}, {"Текст сообщения", 390}, {"Квитировать", 25}}),
      m_address(card.m_OldAddr)
{
    SetAvailable(!m_address.IsNull() && card.m_Object.DEVICE_TYPE == kDeviceType4p2);
    AddCommand(MenuBar(), "sort", "Сортировка", [this] { Fill(); });
    QMenu* templates = MenuBar()->addMenu("Шаблон >>");
    AddCommand(templates, "saveTemplate", "Сохранить шаблон", [this] { SaveTemplate(); });
    AddCommand(templates, "loadTemplate", "Загрузить шаблон", [this] { LoadTemplate(); });
    AddClosingCommands(kHelp);
    Fill();
}

void CEditListDlg_OBJZ_4P2::FillRow(int row, const s_Obj4p2Item& item)
{
    const QString action = item.action < kActionCount ? BuiltInActionText(item.action)
                                                      : QString("<неправильное значение , н %1>").arg(item.action);
    m_grid->SetRowTexts(row, {TwoDigitCodeText(item.code), QString::number(item.filterType), action, item.text});
    SetMessageColor(row, kText, item.colorIndex);
    SetAcknowledgeMark(row, kAcknowledge, item.needQuit);
}

/// Who names an alarm does not mean to silence it, even when the entry that is copied is a calm one.
std::optional<s_Obj4p2Item> CEditListDlg_OBJZ_4P2::ProposeItem() const
{
    auto item = CopyUnderFreeKey(0);
    if (item && Is4p2Trouble(item->action))
        item->needQuit = true;
    return item;
}

bool CEditListDlg_OBJZ_4P2::EnterItem(s_Obj4p2Item& item, const List& others)
{
    return CEnterItemDlg_OBJZ_4P2(this, m_data, item, others).Run();
}

void CEditListDlg_OBJZ_4P2::SaveTemplate()
{
    const QString proposed =
        platform::InstallationPath(QString("%1_%2_template.4p2").arg(m_address.NOMER).arg(m_address.RAZDEL));
    const auto path = ChooseFileToSave(this, "Сохранение шаблона 4+2", proposed, {TemplateFiles()});
    if (!path)
        return;
    if (const Status written = Write4p2Template(*path, m_list))
        ShowInfo(this, "Шаблон сохранён");
    else
        ShowWarning(this, "Не удалось сохранить шаблон\n" + written.Reason());
}

void CEditListDlg_OBJZ_4P2::LoadTemplate()
{
    const auto path = ChooseFileToOpen(this, "Открытие шаблона 4+2", platform::InstallationFolder(), {TemplateFiles()});
    if (!path)
        return;
    const auto table = Read4p2Template(*path);
    if (!table)
        return ShowWarning(this, "Не удалось Загрузить шаблон\n" + table.Reason());
    m_list = *table;
    Fill();
    ShowInfo(this, "Шаблон загружен");
}
