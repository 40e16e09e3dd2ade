#include "station/editors/lists/contact_id_entry.h"

#include "station/events/actions/table_actions.h"
#include "station/objects/reference_data.h"

namespace {

/// By action index.
constexpr std::array kActions = {"_нет действия_",
                                 "Неисправность зоны",
                                 "Постановка на охрану",
                                 "Снятие",
                                 "Нарушение зоны",
                                 "Восстановление зоны",
                                 "ПОЖАР",
                                 "Тестовые импульсы",
                                 "Пропадание 220V",
                                 "Восстановление 220V",
                                 "Разряд аккумулятора",
                                 "Восстановление аккумулятора",
                                 "Восст. всех зон"};

constexpr int kFirstColor = -1;

QComboBox* MakeActionCombo(int selected)
{
    std::vector<ComboEntry> actions;
    for (int action = 0; action < int(kActions.size()); ++action)
        actions.push_back({kActions[action], action});
    QComboBox* combo = MakeCombo("action", actions);
    ComboSelectByItemData(combo, selected);
    return combo;
}

} // namespace

QString ContactIdActionText(int action)
{
    return action >= 0 && action < int(kActions.size()) ? kActions[action] : "";
}

CEnterItemDlg_POINTID_ALT::CEnterItemDlg_POINTID_ALT(QWidget* parent, const ReferenceData& data,
                                                     const s_DeviceTypeItem& device, s_CidCode key, Mode mode)
    : EntryDialog(parent, "contactIdEntry", "Сигнал Contact ID"), m_data(data), m_deviceType(device.DEVICE_TYPE),
      m_mode(mode),
      m_signal(
          data.m_EventCodes.FindEntry(m_deviceType, key).value_or(s_EventCodeEntry{key, "Текст нового сообщения"})),
      m_code(new NumberField("code", 0, s_CidCode::kLastCode)),
      m_restoral(MakeCheck("restoral", "Признак \"Отмена\"", key.restoral)),
      m_color(MakeColorCombo("color", data, mode == Mode::New ? kFirstColor : m_signal.colorIndex)),
      m_text(MakeEdit("text", s_EventCodeEntry::kTextLength, m_signal.text)),
      m_action(MakeActionCombo(m_signal.action)),
      m_acknowledge(MakeCheck("acknowledge", "Квитировать", m_signal.needQuit)),
      m_siren(MakeCheck("siren", "Сирена", m_signal.soundOn))
{
    QLineEdit* typeName = MakeEdit("deviceType", 0, device.DEVICE_DESC);
    typeName->setReadOnly(true);
    typeName->setFocusPolicy(Qt::NoFocus);
    m_code->setMaxLength(3);
    m_code->SetValue(key.code);
    m_code->setReadOnly(mode == Mode::Edit);
    m_restoral->setEnabled(mode == Mode::New);
    SetFields(FormRows({{"Тип прибора", typeName},
                        {"Код Contact ID", InRow({m_code, m_restoral, Stretch{}})},
                        {"Цвет сообщения", m_color},
                        {"Текст сообщения", m_text},
                        {"Действие", m_action},
                        {"", InRow({m_acknowledge, m_siren, "у всех приборов этого типа", Stretch{}})}}),
              560);
    if (mode != Mode::New)
        return;

    // They begin as the code means by itself: whoever names an alarm or an arming does not mean to end it.
    const auto followCode = [this] {
        const s_CidCode key = TypedKey();
        m_acknowledge->setChecked(IsNewAlarm(key));
        m_siren->setChecked(IsNewAlarm(key));
        if (ComboGetSelectedItemData(m_action) != m_signal.action)
            return; // Chosen by hand.
        m_signal.action = quint16(OwnActionOfSignal(key));
        ComboSelectByItemData(m_action, m_signal.action);
    };
    connect(m_code, &QLineEdit::textEdited, this, followCode);
    connect(m_restoral, &QCheckBox::toggled, this, followCode);
    followCode();
}

s_CidCode CEnterItemDlg_POINTID_ALT::TypedKey() const
{
    return {quint16(m_code->Clamped()), m_restoral->isChecked()};
}

bool CEnterItemDlg_POINTID_ALT::Apply()
{
    if (m_code->text().isEmpty())
        return Refuse(m_code, "не указан код сигнала");
    if (!m_code->Value())
        return Refuse(m_code, "код сигнала должен лежать в пределах 0...999");
    const s_CidCode key = TypedKey();
    // Another workstation may have added or deleted the signal while this dialog was open.
    const bool exists = m_data.m_EventCodes.FindEntry(m_deviceType, key).has_value();
    if (m_mode == Mode::New && exists)
        return Refuse(m_code, "Такой сигнал уже существует. Поменяйте код или признак");
    if (m_mode == Mode::Edit && !exists)
        return Refuse(m_code, "Сигнал для редактирования не найден");
    if (!RequireSelection(m_color, "не выбран цвет") || !RequireSelection(m_action, "действие не выбрано"))
        return false;
    m_signal = {.key = key,
                .text = m_text->text().replace('\'', '"'),
                .action = quint16(ComboGetSelectedItemData(m_action)),
                .needQuit = m_acknowledge->isChecked(),
                .soundOn = m_siren->isChecked(),
                .colorIndex = quint8(ComboGetSelectedItemData(m_color))};
    return true;
}

CEditPointID_DEVPROP_Dialog::CEditPointID_DEVPROP_Dialog(QWidget* parent, s_DeviceTypeItem& device)
    : FormDialog(parent, "contactIdProperties", "Редактор свойств прибора Contact ID"), m_device(device),
      m_decrement(
          MakeCheck("decrement", "При приёме сообщения с зоной уменьшать номер зоны на 1", device.M_DECR_ZONE_NUM))
{
    Add(m_decrement);
    AddOkCancel("Сохранить");
}

bool CEditPointID_DEVPROP_Dialog::Apply()
{
    m_device.M_DECR_ZONE_NUM = m_decrement->isChecked();
    return true;
}
