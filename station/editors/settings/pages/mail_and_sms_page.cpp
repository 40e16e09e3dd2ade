#include "station/devices/modems/gsm_modem.h"
#include "station/editors/filter/filter_dialog.h"
#include "station/editors/notifications/send_way_lists.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/objects/storage/send_way_users.h"
#include "station/objects/storage/send_ways_storage.h"
#include "station/widgets/dialogs/info_dialog.h"
#include "station/widgets/widget_tools.h"

#include <QListWidget>

namespace {

constexpr int kAddressLength = 80;
constexpr int kAddressFlashes = 6;
constexpr auto kFlashPause = 100ms;

/// Adding, editing and deleting a way are written at once. The dialogs work on a copy of the list, and only their
/// result is put into the live one, which a reload may have changed meanwhile.
class CPropSMSMAILCommonSetsDialog final : public SavedPage {
public:
    explicit CPropSMSMAILCommonSetsDialog(const SettingsContext& context) : SavedPage(context, "mailAndSms")
    {
        m_list->setObjectName("ways");
        m_list->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(
            m_list, &QListWidget::itemDoubleClicked, this, [this] { EditWay(); }, Qt::QueuedConnection);
        connect(m_list, &QWidget::customContextMenuRequested, this, [this](QPoint point) { OfferDefaults(point); });

        QLayout* ways =
            InColumn({"(редактирование - двойной щелчок мыши)", m_list,
                      InRow({MakeButton("addWay", "Добавить способ", [this] { AddWay(); }),
                             MakeButton("deleteWay", "Удалить способ", [this] { DeleteWay(); }), Stretch{}})});
        // The server alone writes to the technician, by its own settings.
        QPushButton* filter = MakeButton("filter", "фильтр", [this] { EditFilter(); });
        m_address->setEnabled(!m_state.IsClient());
        filter->setEnabled(!m_state.IsClient());
        QLayout* address = InRow({m_address, filter, MakeSmallButton("help", "?", [this] { ShowHelp(); })});
        QLayout* recipients = FormRows(
            {{"Способ отправки SMS Технику", m_technicianWay},
             {m_state.IsClient() ? "Адрес Техника: задаётся на сервере" : "Адрес Техника (почта или телефон)", address},
             {"Способ отправки SMS для ГБР:", m_teamsWay}});
        setLayout(InColumn({MakeGroup("Способы отправки СМС и ПОЧТЫ", ways), MakeGroup("Получатели", recipients),
                            MakePageButtons([] {})}));
        findChild<QWidget*>("defaults")->setEnabled(false); // This page has none.
        ShowCurrent();
    }

private:
    /// The live list with the defaults chosen on this page.
    s_SendWaysSetts Ways() const
    {
        s_SendWaysSetts ways = m_data.m_a_SendWays;
        for (const auto& [assignment, guid] : m_newDefaults)
            AssignWayToDefault(ways, guid, assignment);
        return ways;
    }

    void ShowCurrent() override
    {
        m_newDefaults.clear();
        m_filter = m_state.m_settings.m_technicsFilter;
        m_address->setText(m_state.m_settings.m_technicsAddress);

        const s_SendWaysSetts& ways = m_data.m_a_SendWays;
        m_a_SendWays_FillListBox(ways, m_list);
        m_a_SendWays_FillCombo(ways, m_technicianWay, {ReferentOfRule(ways, e_defaultness_ForTechnic)});
        m_a_SendWays_FillCombo(ways, m_teamsWay, {ReferentOfRule(ways, e_defaultness_ForGBR)});
        SetChanged(false);
    }

    /// Keeps what the operator has chosen for the recipients.
    void ShowChangedWays(const QUuid& selected)
    {
        const bool hadChanges = HasChanges();
        const s_SendWaysSetts ways = Ways();
        m_a_SendWays_FillListBox(ways, m_list, selected);
        for (QComboBox* combo : {m_technicianWay, m_teamsWay})
            m_a_SendWays_FillCombo(ways, combo, {m_a_SendWays_GetGuidOfComboSelection(ways, combo)});
        SetChanged(hadChanges);
        // The ways are stored already, but saving also has the modem's port reopened.
        SaveButton()->setEnabled(true);
    }

    bool StoreWays(const std::function<void(s_SendWaysSetts&)>& change)
    {
        s_SendWaysSetts ways = Ways();
        change(ways);
        if (!WriteRows("Не удалось сохранить способы отправки",
                       [&](Database& db) { return m_a_SendWays_SaveToBase(db, ways, m_data.m_a_SendWays); }))
            return false;
        m_data.m_a_SendWays = ways;
        m_newDefaults.clear();
        return true;
    }

    /// The selected way as the editor left it; nothing when that was cancelled.
    std::optional<s_SendWay> RunWayEditor(s_SendWaysSetts ways)
    {
        const LampPanelAway away(*this);
        const QUuid guid = m_a_SendWays_EditSelectedUserWay(ways, m_list, m_runtime.Notifications());
        return guid.isNull() ? std::nullopt : std::optional(ways.at(guid));
    }

    void AddWay()
    {
        if (!RequireEditPermission(Action::EditServices))
            return;
        s_SendWaysSetts withNewWay = Ways();
        const QUuid guid = m_a_SendWays_AddUserWay(withNewWay);
        if (guid.isNull())
            return TellError("Таблица переполнена");
        m_a_SendWays_FillListBox(withNewWay, m_list, guid);
        if (const auto way = RunWayEditor(withNewWay)) {
            StoreWays([&](s_SendWaysSetts& ways) {
                ways[guid] = *way;
                m_a_SendWays_FillDefaultsWithUserWay(ways, guid);
            });
        }
        ShowChangedWays(guid);
    }

    void EditWay()
    {
        if (!RequireEditPermission(Action::EditServices))
            return;
        if (const auto way = RunWayEditor(Ways())) {
            StoreWays([&](s_SendWaysSetts& ways) { ways[way->m_GUID] = *way; });
            ShowChangedWays(way->m_GUID);
            const QString users = NamesOfSendWayUsers(m_data.m_Objects, m_data.m_a_SendWays, way->m_GUID);
            if (!way->IsOn() && !users.isEmpty())
                Tell("Способ отключен. Сообщения не получат те, кто им пользуется:\n" + users);
        }
    }

    void DeleteWay()
    {
        s_SendWaysSetts shown = Ways();
        const s_SendWay* selected = m_a_SendWays_GetWayOfListSelection(shown, m_list);
        if (!RequireEditPermission(Action::EditServices) || !selected)
            return;
        const QUuid guid = selected->m_GUID;
        const QUuid successor = SuccessorOfWay(shown, *selected);
        const QString users = NamesOfSendWayUsers(m_data.m_Objects, shown, guid);
        const LampPanelAway away(*this);
        if (!users.isEmpty() && successor.isNull()) {
            return TellError("Другого работающего способа того же вида нет, а этим пользуются:\n" + users +
                             "\n\nСначала добавьте другой способ.");
        }
        QString consequences;
        if (!users.isEmpty()) {
            consequences = "\n\nИм пользуются:\n" + users + "\n\nОни перейдут на способ '" +
                           m_a_SendWays_GetDisplayNameByGuid(shown, successor) + "'.";
        }
        if (!m_a_SendWays_DeleteSelectedUserWay(shown, m_list, consequences))
            return;
        ReplaceWay(guid, successor);
        ShowChangedWays(guid);
    }

    void ReplaceWay(const QUuid& guid, const QUuid& successor)
    {
        const auto moveObjects = [&](Database& db) {
            return TryDatabase([&] { ReplaceSendWayOfObjects(db, guid, successor); });
        };
        if (!WriteRows("Не удалось перевести объекты на другой способ отправки", moveObjects) ||
            !StoreWays([&](s_SendWaysSetts& ways) { ReplaceUserWay(ways, guid, successor); }))
            return;
        for (QComboBox* combo : {m_technicianWay, m_teamsWay}) {
            const QSignalBlocker stored(combo);
            if (combo->currentData().toUuid() == guid)
                combo->setCurrentIndex(combo->findData(successor));
        }
    }

    void OfferDefaults(QPoint point)
    {
        const s_SendWaysSetts ways = Ways();
        const int row = m_list->indexAt(point).row();
        const s_SendWay* way = m_a_SendWays_GetWayOfListItem(ways, m_list, row);
        if (!way)
            return;
        m_list->setCurrentRow(row);

        std::vector<PopupItem> items{{}, {"Отмена (Esc)"}};
        if (way->m_sendtype == SendType::Sms)
            items.insert(items.begin(), {"Сделать по умолчанию для СМС", int(DefaultAssignment::ForSms)});
        if (way->m_sendtype == SendType::Mail)
            items.insert(items.begin(), {"Сделать по умолчанию для ПОЧТЫ", int(DefaultAssignment::ForMail)});
        if (const auto chosen = ChooseFromPopup(&m_sheet, items, m_list->viewport()->mapToGlobal(point))) {
            m_newDefaults[DefaultAssignment(*chosen)] = way->m_GUID;
            SetChanged(true);
            ShowChangedWays(way->m_GUID);
        }
    }

    void EditFilter()
    {
        const LampPanelAway away(*this);
        if (EditMessageFilter(&m_sheet, m_filter))
            SetChanged(true);
    }

    void ShowHelp()
    {
        const LampPanelAway away(*this);
        CInfoCopyableDialog(&m_sheet, CInfoCopyableDialog::kSmsHelp).exec();
    }

    void Save() override
    {
        if (!RequireEditPermission(Action::EditServices))
            return;
        if (m_address->text().size() > kAddressLength) {
            m_address->setText(m_address->text().left(kAddressLength));
            return FlashWindowRect(m_address, kAddressFlashes, kFlashPause);
        }

        const auto setRecipientWays = [this](s_SendWaysSetts& ways) {
            SetReferentOfRule(ways, e_defaultness_ForTechnic,
                              m_a_SendWays_GetGuidOfComboSelection(ways, m_technicianWay));
            SetReferentOfRule(ways, e_defaultness_ForGBR, m_a_SendWays_GetGuidOfComboSelection(ways, m_teamsWay));
        };
        s_ProgramSettings settings = m_state.m_settings;
        settings.m_technicsAddress = m_address->text().trimmed();
        settings.m_technicsFilter = m_filter;
        if (!StoreWays(setRecipientWays) || !StoreSettings(settings))
            return;
        ShowCurrent();
        m_runtime.Modem().Link().RequestReopen();
        if (!m_state.IsClient() && !settings.m_technicsAddress.isEmpty() && m_filter == s_MessFilter())
            Tell("Фильтр пуст, технику не придёт ничего.");
    }

    std::map<DefaultAssignment, QUuid> m_newDefaults;
    s_MessFilter m_filter;
    QListWidget* m_list = new QListWidget;
    QComboBox* m_technicianWay = Watched(MakeCombo("technicianWay"));
    QLineEdit* m_address = Watched(MakeEdit("technicianAddress"));
    QComboBox* m_teamsWay = Watched(MakeCombo("teamsWay"));
};

} // namespace

QWidget* MakeMailAndSmsPage(const SettingsContext& context)
{
    return new CPropSMSMAILCommonSetsDialog(context);
}
