#include "station/editors/lists/reference_entry_dialogs.h"

#include "station/objects/storage/reference_rows.h"
#include "station/widgets/prompts.h"

namespace {

constexpr int kLastKeyFobId = std::numeric_limits<decltype(KeyFob::BREL_ID)>::max();

} // namespace

CEnter_BRELOK11_14_DATADialog::CEnter_BRELOK11_14_DATADialog(QWidget* parent, KeyFob& record, bool isNew)
    : EntryDialog(parent, "keyFobEntry", "Брелок"), m_record(record), m_id(new NumberField("id", 1, kLastKeyFobId)),
      m_user(MakeEdit("user", kKeyFobUserLength, record.USER_NAME))
{
    m_id->SetValue(record.BREL_ID);
    m_id->setEnabled(isNew);
    SetFields(FormRows({{"ID брелка", m_id}, {"Имя пользователя", m_user}}));
}

bool CEnter_BRELOK11_14_DATADialog::Apply()
{
    if (m_id->text().toLongLong() == 0)
        return Refuse(m_id, "не указан ID брелка");
    if (!m_id->Value())
        return Refuse(m_id, QString("ID брелка должен быть от 1 до %1").arg(kLastKeyFobId));
    m_record = {quint16(m_id->Clamped()), m_user->text()};
    return true;
}

CEnter_GBR_Dialog::CEnter_GBR_Dialog(QWidget* parent, const ReferenceData& data, s_GbrItem& record, bool isNew)
    : EntryDialog(parent, "teamEntry", "ГБР"), m_data(data), m_record(record), m_isNew(isNew),
      m_number(new NumberField("number", 1, s_GbrItem::kLastNumber)),
      m_name(MakeEdit("name", s_GbrItem::kNameLength, record.GBR_NAME)),
      m_address(MakeEdit("address", s_GbrItem::kCellLength, record.GBR_CELL))
{
    m_number->SetValue(record.GBR_NUM);
    m_number->setEnabled(isNew);
    SetFields(FormRows({{"Номер ГБР (1...255)", m_number}, {"Название", m_name}, {"Адрес", m_address}}));
}

bool CEnter_GBR_Dialog::Apply()
{
    if (!m_number->Value())
        return Refuse(m_number, "не указан номер ГБР");
    const auto number = quint16(m_number->Clamped());
    if (m_isNew && m_data.m_a_Gbrs.contains(number))
        return Refuse(m_number, "номер ГБР уже используется");
    // The caption does not say what it is for.
    const QString address = m_address->text();
    if (!address.isEmpty() && (m_a_AddressKind(address) == SendType::None || m_a_IsMistypedMobile(address)))
        ShowInfo(this, "Вызов может не прийти. Введите телефон группы правильно, без пробелов и дефисов.");
    m_record = {number, m_name->text(), address};
    if (m_record.GBR_NAME.isEmpty())
        m_record.m_SetDefaultName();
    return true;
}
