#include "platform/time/timer.h"
#include "station/editors/settings/page_controls.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/objects/storage/reference_rows.h"
#include "station/runtime/shift/operator_accounts.h"
#include "station/widgets/dialogs/entry_dialogs.h"

namespace {

constexpr auto kRevealTime = 700ms;
constexpr ColorValue kConfiguratorOperatorColor = RgbValue(255, 0, 0);
constexpr ColorValue kShiftOperatorColor = RgbValue(0, 150, 0);

constexpr quint32 kObjectRights = C_obj_create | C_obj_del | C_obj_edit;
constexpr quint32 kOperatorRights = C_oper_create | C_oper_del | C_oper_edit;
constexpr quint32 kObjectTypeRights = C_objtype_create | C_objtype_del | C_objtype_edit;
constexpr quint32 kConfiguratorRights =
    C_come_in | kObjectRights | kOperatorRights | kObjectTypeRights | C_net_edit | C_GlobalFB_edit;

class CPropOperSetsDialog final : public SavedPage {
public:
    explicit CPropOperSetsDialog(const SettingsContext& context) : SavedPage(context, "operators")
    {
        QPushButton* reveal = MakeSmallButton("reveal", "***", [this] { RevealPassword(); });
        reveal->setEnabled(HasRight(Action::CreateOperator) || HasRight(Action::EditOperator));
        Watched(m_password);
        m_grid->On(GridEvent::CellPressed, [this] { FollowGrid(); });

        QVBoxLayout* list = InColumn({m_grid, "красным цветом отмечен оператор, открывший конфигуратор",
                                      "зелёным цветом отмечен оператор, работающий в Ватчере"});
        QVBoxLayout* details = InColumn({FormRows({{"Имя", m_name}, {"Пароль", InRow({m_password, reveal})}}),
                                         m_rightsArea = MakeRightsArea(), MakeSoundsBox(), Stretch{}});
        setLayout(InColumn(
            {InRow({list, details}), InRow({SaveButton(), m_new, m_delete, Stretch{},
                                            MakeButton("current", "Текущие настройки", [this] { ShowCurrent(); })})}));

        m_shown = m_state.m_configuratorOperator.number;
        Refresh();
    }

private:
    QBoxLayout* AddRightBoxes(QBoxLayout* layout, quint32 rights)
    {
        for (const OperatorRightInfo& info : OperatorRightsTable()) {
            if ((info.right & rights) != 0)
                layout->addWidget(m_rights[info.right] = Watched(MakeCheck(info.name, info.caption)));
        }
        return layout;
    }

    /// Two buttons that check, among the boxes of `group`, exactly those of `all` or of `none`.
    QLayout* MakeGroupButtons(const QString& name, quint32 group, quint32 all, quint32 none)
    {
        return InRow({MakeSmallButton(name + "All", "V", [=, this] { CheckRights(group, all); }),
                      MakeSmallButton(name + "None", "X", [=, this] { CheckRights(group, none); }), Stretch{}});
    }

    QWidget* MakeRightsArea()
    {
        QBoxLayout* journal = AddRightBoxes(
            InColumn({MakeGroupButtons("journal", kJournalRights, kJournalRights & ~J_viewonly, J_viewonly)}),
            kJournalRights);
        for (const auto& [right, box] : m_rights)
            connect(box, &QCheckBox::clicked, this, [this, right = right] { SetViewOnlyApart(right); });

        QBoxLayout* configurator = AddRightBoxes(
            InColumn({MakeGroupButtons("configurator", kConfiguratorRights, kConfiguratorRights, 0)}), C_come_in);
        configurator->addWidget(MakeGroup("Объекты", AddRightBoxes(InRow({}), kObjectRights)));
        configurator->addWidget(MakeGroup("Операторы", AddRightBoxes(InRow({}), kOperatorRights)));
        configurator->addWidget(MakeGroup("Типы объектов", AddRightBoxes(InRow({}), kObjectTypeRights)));
        AddRightBoxes(configurator, C_net_edit | C_GlobalFB_edit)->addStretch();

        auto* area = new QWidget;
        area->setLayout(InRow({MakeGroup("Журнал событий и окно объектов (лампочки)", journal),
                               MakeGroup("Конфигуратор", configurator)}));
        area->layout()->setContentsMargins({});
        return area;
    }

    static QWidget* MakeSoundsBox()
    {
        QCheckBox* box = MakeCheck("soundsOff", "отключить звуки для оператора");
        box->setEnabled(false);
        return box;
    }

    void CheckRights(quint32 group, quint32 granted)
    {
        for (const auto& [right, box] : m_rights) {
            if ((right & group) != 0)
                box->setChecked((right & granted) != 0);
        }
        SetChanged(true);
    }

    /// Saved together with other journal rights, view-only would drop them without a word.
    void SetViewOnlyApart(quint32 clicked)
    {
        if (m_rights[clicked]->isChecked())
            CheckRights(clicked == J_viewonly ? kJournalRights & ~J_viewonly : J_viewonly, 0);
    }

    quint32 CheckedRights() const
    {
        quint32 rights = 0;
        for (const auto& [right, box] : m_rights)
            rights |= box->isChecked() ? right : 0;
        return rights;
    }

    /// A copy: the reload may change the table while a question is on screen.
    std::optional<s_OperatorRecord> Shown() const
    {
        const auto found = m_data.m_a_Operators.find(m_shown);
        return found == m_data.m_a_Operators.end() ? std::nullopt : std::optional(found->second);
    }

    bool ShowsConfiguratorOperator() const { return m_shown == m_state.m_configuratorOperator.number; }
    bool MaySave() const override { return HasRight(Action::EditOperator); }

    bool MayDeleteShown() const
    {
        return HasRight(Action::DeleteOperator) && !ShowsConfiguratorOperator() &&
               m_shown != m_state.m_curOperator.number;
    }

    void Refresh()
    {
        m_grid->ResetRows(int(m_data.m_a_Operators.size()));
        for (int row = 0; const auto& [number, record] : m_data.m_a_Operators) {
            m_grid->SetRowTexts(row, {QString::number(number), record.name});
            m_grid->SetCellBkColor(row, 0, kNumberColumnColor);
            if (number == m_state.m_configuratorOperator.number)
                m_grid->SetCellTextColor(row, 1, kConfiguratorOperatorColor);
            else if (number == m_state.m_curOperator.number)
                m_grid->SetCellTextColor(row, 1, kShiftOperatorColor);
            ++row;
        }
        ShowCurrent();
    }

    void FollowGrid()
    {
        if (const auto number = CurrentRowKey(*m_grid); number && *number != m_shown) {
            if (!MayDropChanges())
                return ShowRowOfKey(*m_grid, m_shown);
            m_shown = quint16(*number);
            ShowCurrent();
        }
    }

    void ShowCurrent() override
    {
        if (!Shown())
            m_shown = m_state.m_configuratorOperator.number;
        ShowRowOfKey(*m_grid, m_shown);

        const s_OperatorRecord record = Shown().value_or(s_OperatorRecord{.rights = 0, .name = {}});
        m_name->setText(record.name);
        m_password->ShowStored(record.HasPassword());
        CheckRights(kJournalRights | kConfiguratorRights, record.rights);

        // Nobody may change the rights by which he is here.
        m_rightsArea->setEnabled(HasRight(Action::EditOperator) && !ShowsConfiguratorOperator());
        m_new->setEnabled(HasRight(Action::CreateOperator));
        m_delete->setEnabled(MayDeleteShown());
        SetChanged(false);
    }

    /// A stored password is only a hash, so there is nothing to show until one is typed.
    void RevealPassword()
    {
        if (!m_password->Typed())
            return;
        m_password->setEchoMode(QLineEdit::Normal);
        m_maskTimer.StartOnce(kRevealTime);
    }

    void Save() override
    {
        auto record = Shown();
        if (!record) {
            TellError(QString("Ошибка 2 (OnbnSAVEDICT()):\r\nОператор № %1 не найден.").arg(m_shown));
        } else if (ConfirmChange("оператора: " + record->name)) {
            if (!ShowsConfiguratorOperator())
                record->rights = CheckedRights();
            record->name = m_name->text();
            if (const auto typed = m_password->Typed())
                record->SetPassword(*typed);
            // What was typed stays for another try.
            if (!Store(*record))
                return;
        }
        Refresh();
    }

    void Create()
    {
        if (!MayDropChanges())
            return;
        const LampPanelAway away(*this);
        const auto name = AskString(&m_sheet, {}, "Имя нового оператора", kOperatorNameLength);
        if (!name)
            return;
        const auto number = LowestFreeKey(m_data.m_a_Operators, kLastOperatorNumber);
        if (!number)
            return TellError("Таблица переполнена");
        if (Store({.name = *name, .number = *number}))
            m_shown = *number;
        Refresh();
    }

    void Delete()
    {
        const auto record = Shown();
        if (!record || !MayDeleteShown())
            return;
        const LampPanelAway away(*this);
        const QString question = QString("ПОДТВЕРДИТЕ УДАЛЕНИЕ оператора:\r\n\r\n%1\r\n\r\n"
                                         "Журнал помнит только номер (%2), а его может получить новый оператор.\r\n"
                                         "Уволенного не удаляйте, а смените его пароль.")
                                     .arg(record->name, QString::number(record->number));
        if (AskOkCancel(&m_sheet, question, "Удаление оператора") &&
            Succeeded(DeleteOperatorAccount(m_runtime.Context(), record->number))) {
            const auto next = m_data.m_a_Operators.upper_bound(record->number);
            m_shown = next == m_data.m_a_Operators.end() ? kNoOperator : next->first;
            Refresh();
        }
    }

    bool Store(const s_OperatorRecord& record)
    {
        if (!Succeeded(SaveOperatorAccount(m_runtime.Context(), record)))
            return false;
        // The shift operator's name and rights show in the main window.
        emit m_runtime.StateChanged();
        m_windows.RedrawMainWindow();
        return true;
    }

    quint16 m_shown = kNoOperator;
    CGridEditVyx* m_grid = MakeGrid("grid", {{"Номер", 100}, {"Имя оператора", 300}});
    QLineEdit* m_name = Watched(MakeEdit("name", kOperatorNameLength));
    PasswordField* m_password = new PasswordField("password", NormalizeOperatorPassword);
    QWidget* m_rightsArea = nullptr;
    std::map<quint32, QCheckBox*> m_rights;
    QPushButton* m_new = MakeButton("new", "Новый", [this] { Create(); });
    QPushButton* m_delete = MakeButton("delete", "Удалить", [this] { Delete(); });
    platform::Timer m_maskTimer{[this] { m_password->setEchoMode(QLineEdit::Password); }};
};

} // namespace

QWidget* MakeOperatorsPage(const SettingsContext& context)
{
    return new CPropOperSetsDialog(context);
}
