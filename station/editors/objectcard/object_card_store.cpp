// How a card begins and ends: its opening notes, and the checking and storing of its controls.

#include "station/core/text/number_lists.h"
#include "station/editors/objectcard/card_pages.h"
#include "station/editors/objectcard/intervals_panel.h"
#include "station/editors/objectcard/object_card.h"
#include "station/editors/objectcard/zones/zone_buttons.h"
#include "station/objects/reference_data.h"
#include "station/widgets/prompts.h"

#include <QRegularExpression>
#include <QTabWidget>

namespace {

/// Keeps the lamp panel from covering a message box.
class LampPanelHidden {
public:
    explicit LampPanelHidden(ObjectCardHost& host) : m_host(host) { m_host.SetLampPanelHidden(true); }
    ~LampPanelHidden() { m_host.SetLampPanelHidden(false); }
    Q_DISABLE_COPY_MOVE(LampPanelHidden)

private:
    ObjectCardHost& m_host;
};

bool Matches(const QLineEdit* field, const char* pattern)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(field->text()).hasMatch();
}

constexpr auto kZoneRanges = R"(\s*(([1-9]|1[0-6])\s*(-\s*([1-9]|1[0-6])\s*)?([,.]\s*|$))*)";
constexpr auto kUpToThreeNumbers = R"(\s*(\d+\s*([,.]\s*|$)){0,3})";

} // namespace

int CObjectEditorDialog::exec()
{
    for (const QString& note : std::exchange(m_openingNotes, {})) {
        const LampPanelHidden hidden(m_context.host);
        ShowInfo(parentWidget(), note);
    }
    const int result = FormDialog::exec();
    return result == Rejected ? Cancelled : result;
}

std::optional<std::pair<ObjectConfig, ObjectIntervals>> CObjectEditorDialog::Typed() const
{
    s_ObjEditRequest draft = m_record;
    if (!TypedAddress() || StoreControls(draft))
        return std::nullopt;
    return std::pair(static_cast<const ObjectConfig&>(draft.m_Object), draft.m_Timers);
}

void CObjectEditorDialog::reject()
{
    if (m_editable && (Typed() != m_typedAtOpening || TypedAddress() != m_record.m_Addr)) {
        const LampPanelHidden hidden(m_context.host);
        if (!AskYesNo(this, "Изменения не сохранены. Закрыть карточку без них?", "КАРТОЧКА ОБЪЕКТА"))
            return;
    }
    FormDialog::reject();
}

void CObjectEditorDialog::Finish(Outcome outcome)
{
    if (isVisible())
        m_context.memory.window = geometry();
    if (CheckAndSaveToBase())
        done(outcome);
}

bool CObjectEditorDialog::CheckAndSaveToBase()
{
    if (const CardCheck refusal = CheckIdentity())
        return ShowRefusal(*refusal);
    s_ObjEditRequest draft = m_record;
    if (const CardCheck refusal = StoreControls(draft))
        return ShowRefusal(*refusal);

    const auto operation = ChooseSaveOperation(Objects(), draft, draft.m_Addr);
    if (!operation)
        return ShowRefusal({m_number, operation.Reason()});
    if (*operation == ObjectEditOperation::Renumber && !ConfirmRenumbering(draft.m_Addr))
        return false;
    draft.m_Operation = *operation;

    const CObjectCondition* live = Objects().m_a_ConditionsNP_GetRawPtr(draft.m_OldAddr);
    if (live && *operation != ObjectEditOperation::Add) {
        TakeUneditedFields(draft.m_Object, *live);
        TakeSwitchedZones(draft.m_Object, *live, m_zonesOffAtOpening);
        // Whoever edits a description must not switch off what a colleague has connected meanwhile.
        if (draft.m_Object.bObjectIsIgnored == m_record.m_Object.bObjectIsIgnored)
            draft.m_Object.bObjectIsIgnored &= live->bObjectIsIgnored;
        // The list follows a joined object that a colleague renumbers.
        if (draft.m_Object.JOINED_OBJECTZ == m_record.m_Object.JOINED_OBJECTZ)
            draft.m_Object.JOINED_OBJECTZ = live->JOINED_OBJECTZ;
    }

    // A client may wait for its server here, and must not be told to save once more meanwhile.
    setEnabled(false);
    const bool saved = m_context.host.Save(draft);
    setEnabled(true);
    if (saved)
        m_record = std::move(draft);
    return saved;
}

std::optional<s_ObjAddr> CObjectEditorDialog::TypedAddress() const
{
    if (!m_number->Value() || !m_partition->Value())
        return std::nullopt;
    return s_ObjAddr{quint16(m_number->Clamped()), quint8(m_partition->Clamped())};
}

CardCheck CObjectEditorDialog::CheckIdentity() const
{
    if (!m_number->Value())
        return CardRefusal{m_number, QString("номер объекта должен быть = 1...%1").arg(s_ObjAddr::kMaxObjectNumber)};
    if (!m_partition->Value())
        return CardRefusal{m_partition, QString("раздел объекта должен быть = 1...%1").arg(s_ObjAddr::kMaxPartition)};
    if (m_objectType->currentIndex() < 0)
        return CardRefusal{m_objectType, "выберите тип объекта"};
    if (m_deviceType->currentIndex() < 0)
        return CardRefusal{m_deviceType, "выберите тип прибора"};
    if (!m_group->Value())
        return CardRefusal{m_group, QString("задайте группу объекта от 1 до %1").arg(s_ObjGroupsTable::kGroupCount)};
    return {};
}

CardCheck CObjectEditorDialog::StoreControls(s_ObjEditRequest& draft) const
{
    CObjectCondition& object = draft.m_Object;
    // Cut off without a word, "кв. 162" would become "кв. 1".
    for (QLineEdit* field : {m_name, m_address}) {
        if (const int length = field->text().trimmed().size(); length > kTextLength)
            return CardRefusal{field, QString("сократите текст до %1 знаков, сейчас %2").arg(kTextLength).arg(length)};
    }
    if (CardCheck refusal = m_intervals->Store(draft.m_Timers))
        return refusal;
    for (const CardPage* page : m_pages) {
        if (CardCheck refusal = page->Store(object))
            return refusal;
    }

    const s_DeviceTypeItem device = SelectedDevice();
    draft.m_Addr = TypedAddress().value();
    object.bObjectIsIgnored = !m_connected->isChecked();
    object.NAME = StoredCardText(m_name->text().trimmed(), kTextLength);
    object.ADDRESS = StoredCardText(m_address->text().trimmed(), kTextLength);
    object.CHANCTRL_ON = quint8(ComboGetSelectedItemData(m_importance));
    object.DEVICE_TYPE = device.DEVICE_TYPE;
    object.M_BIS_J_SERIES = m_jSeries->isChecked();
    object.OBJECT_TYPE = qint16(ComboGetSelectedItemData(m_objectType));
    object.WORKSTATION = quint8(m_group->Clamped());
    m_options.Store(object);

    StoreZones(m_zones->Settings(), device, object);
    ObjCond_SetEnterZones17FromText(object, AsNumberList(m_entryZones->text()));
    if (!Matches(m_commonZones, kZoneRanges))
        return CardRefusal{m_commonZones, "перечислите общие зоны от 1 до 16 через запятую, например 2,3,8-11"};
    ObjCond_ParseZoneList16(object, m_commonZones->text());
    // An object that is itself joined to another has no joined objects of its own.
    if (!object.m_ParentObject.IsNull())
        return {};
    if (!Matches(m_joinedObjects, kUpToThreeNumbers))
        return CardRefusal{m_joinedObjects, "перечислите номера объединённых объектов через запятую, не больше трёх"};
    object.JOINED_OBJECTZ = NormalizeJoinedObjects(m_joinedObjects->text());
    return {};
}

bool CObjectEditorDialog::ConfirmRenumbering(s_ObjAddr address)
{
    const LampPanelHidden hidden(m_context.host);
    // Some take the card of a similar object for a template, and would lose that object.
    return AskYesNo(this,
                    QString("Вы действительно хотите изменить номер объекта на %1 ?\n\n"
                            "Объекта %2 больше не будет. Ещё один объект добавляют кнопкой «Новый».")
                        .arg(GetDisplayText(address, Objects()), GetDisplayText(m_record.m_OldAddr, Objects())),
                    "ИЗМЕНЕНИЕ НОМЕРА ОБЪЕКТА");
}

bool CObjectEditorDialog::ShowRefusal(const CardRefusal& refusal)
{
    for (CardPage* page : m_pages) {
        if (page->isAncestorOf(refusal.field))
            m_tabs->setCurrentWidget(page);
    }
    const LampPanelHidden hidden(m_context.host);
    return Refuse(refusal.field, refusal.text);
}
