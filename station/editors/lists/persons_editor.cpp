#include "station/editors/lists/persons_editor.h"

#include "station/editors/lists/entry_dialog.h"
#include "station/objects/reference/device_types.h"

#include <QGridLayout>

namespace {

constexpr int kLastUserNumber = 32;
constexpr int kPhoneCount = std::tuple_size_v<decltype(s_ResponsiblePersonItem::phones)>;

std::vector<GridColumn> Columns()
{
    std::vector<GridColumn> columns = {{"№", 40}, {"Имя", 120}};
    for (int phone = 1; phone <= kPhoneCount; ++phone)
        columns.push_back({QString("Телефон %1").arg(phone), 120});
    columns.push_back({"Номер пользователя", 60});
    columns.push_back({"Мобильная тревожная кнопка", 60});
    return columns;
}

class CEnterItemDlg_RESPONSIBLE_PERSON : public EntryDialog {
public:
    CEnterItemDlg_RESPONSIBLE_PERSON(QWidget* parent, s_ResponsiblePersonItem& person, std::set<quint8> usedNumbers)
        : EntryDialog(parent, "personEntry", "Пользователь"), m_person(person), m_usedNumbers(std::move(usedNumbers)),
          m_name(MakeEdit("name", kItemTextLength, person.NAME)),
          m_userNumber(new NumberField("userNumber", 0, kLastUserNumber)),
          m_alarmButton(MakeCheck("alarmButton", "мобильная тревожная кнопка", person.SER_MOBILE_ALARM_BUT))
    {
        if (person.USERNUM_FORDEV != 0)
            m_userNumber->SetValue(person.USERNUM_FORDEV);
        SetFields(
            InColumn({FormRows({{"Имя", m_name}, {"Номер пользователя в приборе", m_userNumber}}),
                      MakeGroup("Номера телефонов", MakePhoneRows()), MakeGroup("Сервисы", InRow({m_alarmButton}))}),
            560);
    }

private:
    QLayout* MakePhoneRows()
    {
        auto* grid = new QGridLayout;
        grid->addWidget(MakeLabel({}, "Откорректированное значение"), 0, 2);
        for (int number = 1; number <= kPhoneCount; ++number) {
            QLineEdit* typed = m_phones[number - 1] = MakeEdit(QString("phone%1").arg(number), kItemTextLength);
            QLineEdit* reduced = MakeEdit(QString("reduced%1").arg(number));
            reduced->setReadOnly(true);
            reduced->setFocusPolicy(Qt::ClickFocus);
            connect(typed, &QLineEdit::textChanged, reduced,
                    [reduced](const QString& text) { reduced->setText(ExtractPhoneNumbers(text)); });
            typed->setText(m_person.phones[number - 1]);
            grid->addWidget(MakeLabel({}, QString::number(number)), number, 0);
            grid->addWidget(typed, number, 1);
            grid->addWidget(reduced, number, 2);
        }
        return grid;
    }

    bool Apply() override
    {
        const auto userNumber = quint8(m_userNumber->Clamped());
        if (userNumber != 0 && m_usedNumbers.contains(userNumber)) {
            return Refuse(m_userNumber,
                          "Такой номер пользователя в приборе уже используется\nПоставьте не занятый номер или 0");
        }
        m_person.NAME = m_name->text();
        m_person.USERNUM_FORDEV = userNumber;
        for (int index = 0; index < kPhoneCount; ++index)
            m_person.phones[index] = ExtractPhoneNumbers(m_phones[index]->text());
        m_person.SER_MOBILE_ALARM_BUT = m_alarmButton->isChecked();
        return true;
    }

    s_ResponsiblePersonItem& m_person;
    const std::set<quint8> m_usedNumbers;
    QLineEdit* m_name;
    NumberField* m_userNumber;
    std::array<QLineEdit*, kPhoneCount> m_phones{};
    QCheckBox* m_alarmButton;
};

} // namespace

CEditListDlg_RESPONSIBLE_PERSON::CEditListDlg_RESPONSIBLE_PERSON(QWidget* parent, const ReferenceData& data,
                                                                 s_ObjEditRequest& card)
    : ObjectListEditor(parent, data, card.m_Object.m_CItemsList_RESPONSIBLE_PERSON, "persons", "Редактор пользователей",
                       Columns()),
      m_persons(card.m_Object.m_CItemsList_RESPONSIBLE_PERSON)
{
    SetAvailable(!card.m_OldAddr.IsNull() && IsDevTypeWithUsers(card.m_Object.DEVICE_TYPE));
    AddClosingCommands();
    Fill();
}

void CEditListDlg_RESPONSIBLE_PERSON::FillRow(int row, const s_ResponsiblePersonItem& person)
{
    QStringList texts = {QString::number(person.UID_IN_DEVICE), person.NAME};
    for (const QString& phone : person.phones)
        texts << phone;
    texts << QString::number(person.USERNUM_FORDEV) << (person.SER_MOBILE_ALARM_BUT ? "да" : "");
    m_grid->SetRowTexts(row, texts);
}

bool CEditListDlg_RESPONSIBLE_PERSON::EnterItem(s_ResponsiblePersonItem& person, const List& others)
{
    return CEnterItemDlg_RESPONSIBLE_PERSON(this, person, ObjUsers_DeviceUserNumbers({others})).Run();
}

std::optional<s_ResponsiblePersonItem> CEditListDlg_RESPONSIBLE_PERSON::ProposeItem() const
{
    const auto number = m_persons.LowestFreeNumber();
    return number ? std::optional(s_ResponsiblePersonItem{.UID_IN_DEVICE = *number}) : std::nullopt;
}
