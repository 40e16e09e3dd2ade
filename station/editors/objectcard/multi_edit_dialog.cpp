#include "station/editors/objectcard/multi_edit_dialog.h"

#include "station/database/console_rights.h"
#include "station/database/schema/conversions/mail_filter_conversion.h"
#include "station/database/station_state.h"
#include "station/objects/record/object_config.h"
#include "station/widgets/prompts.h"

#include <QGuiApplication>

namespace {

constexpr int kButtonWidth = 110;

QPushButton* MakeChoice(const QString& name, const QString& caption, std::function<void()> onClick)
{
    QPushButton* button = MakeButton(name, caption, std::move(onClick));
    button->setMinimumWidth(kButtonWidth);
    return button;
}

} // namespace

CMultiEditObj_DIALOG::CMultiEditObj_DIALOG(QWidget* parent, StationState& state)
    : FormDialog(parent, "multiEdit", "Мультиредактирование объектов"), m_state(state),
      m_technician(new NumberField("technicianNumber", 1, ObjectConfig::kLastTechnician))
{
    using enum BulkProperty;
    m_technician->setFixedWidth(kButtonWidth);
    Add(MakeNote(
        "Все изменения производлятся для ВСЕХ объектов сразу. Изменения записываются в базу. Обновление данных "
        "в программе и на других РС будет произведено после закрытия диалога"));
    Add(MakeGroup(
        "Свойства объектов",
        FormRows({{"Техник для объекта", MakeSwitch("technician", UsesTechnician, "Нет", "Есть")},
                  {"Номер техника (пользователь на объекте)",
                   InRow({m_technician, MakeChoice("assignTechnician", "Назначить", [this] { AssignTechnician(); })})},
                  {"Отправка СМС технику на телефон/почту",
                   MakeSwitch("technicianSms", NotifiesTechnician, "Убрать", "Включить")},
                  {"Должник", MakeSwitch("debtor", Debtor, "Нет", "Да")},
                  {"Важность объекта", MakeSwitch("importance", Importance, "Обычный", "Важный")},
                  {"Всегда показывать охранные в Ватчере", MakeSwitch("showProtection", ShowsProtection, "Нет", "Да")},
                  {"Всегда показывать тестовые в Ватчере", MakeSwitch("showTests", ShowsTests, "Нет", "Да")}})));
    findChild<QPushButton*>("technicianSmsOn")->setEnabled(false);
    Add(MakeNote("Правка для фильтра СМС: там, где в окне \"Параметры отправки СМС\" включена автоматическая отправка "
                 "сообщений (и галкой \"вкл.\" задействован соответствующий адрес),"));
    Add(MakeButton("markContactId", "Поставить в фильтре галочку \"Сообщение ContactID\"",
                   [this] { MarkContactId(); }));
    Add(Stretch{});
    Add(InRow({Stretch{}, MakeButton("ok", "Закрыть", [this] { accept(); })}));
}

QLayout* CMultiEditObj_DIALOG::MakeSwitch(const QString& name, BulkProperty property, const QString& offCaption,
                                          const QString& onCaption)
{
    return InRow({MakeChoice(name + "Off", offCaption,
                             [this, property] {
                                 RunBulkEdit({property, 0});
                             }),
                  MakeChoice(name + "On", onCaption, [this, property] {
                      RunBulkEdit({property, 1});
                  })});
}

void CMultiEditObj_DIALOG::AssignTechnician()
{
    if (const auto number = m_technician->Value())
        RunBulkEdit({BulkProperty::TechnicianNumber, int(*number)});
    else
        ShowWarning(this, QString("Номер техника должен быть от 1 до %1").arg(ObjectConfig::kLastTechnician));
}

void CMultiEditObj_DIALOG::RunBulkEdit(const BulkEdit& edit)
{
    const QString question = "Подтверждите, что для ВСЕХ объектов хотите выпольнить следующее действие:\n\n";
    if (MayEdit("68-52-19-1") && AskYesNo(this, question + BulkEditText(edit)))
        Write([&](Database& db) { ApplyBulkEdit(db, edit); }, "126-74-08");
}

void CMultiEditObj_DIALOG::MarkContactId()
{
    if (MayEdit("68-52-19") && AskYesNo(this, "Подтвердите действие"))
        Write(DB_FeedbackMailFilters_AddType93, "126-74-09");
}

bool CMultiEditObj_DIALOG::MayEdit(const QString& code)
{
    const bool permitted = bool(CheckEdit(m_state, Action::EditObject));
    if (!permitted)
        ShowInfo(this, QString("Нет прав на редактирование (%1)").arg(code));
    return permitted;
}

/// Messages need not be held back: the event loop does not run until the transaction is over.
void CMultiEditObj_DIALOG::Write(const std::function<void(Database&)>& change, const QString& failureCode)
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const Status written = TryTransaction(m_state.m_db, [&] { change(m_state.m_db); });
    QGuiApplication::restoreOverrideCursor();
    if (written)
        m_changed = true;
    else
        ShowWarning(
            this, QString("Не удалось выполнить операцию в базе данных (%1)\n\n%2").arg(failureCode, written.Reason()));
}
