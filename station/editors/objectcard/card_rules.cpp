#include "station/editors/objectcard/card_rules.h"

#include "station/core/records/event_code_dict.h"
#include "station/core/rights/operator_record.h"
#include "station/core/rights/permission.h"
#include "station/core/text/text_helpers.h"
#include "station/events/reports/table_text.h"
#include "station/objects/objects_list.h"
#include "station/objects/reference/device_types.h"
#include "station/objects/storage/object_save.h"

#include <QRegularExpression>

bool DeviceTypeHasList(quint16 deviceType, ObjectList list)
{
    switch (list) {
    case ObjectList::Codes4p2:
        return deviceType == kDeviceType4p2;
    case ObjectList::ContactId:
        return IsContactIdDeviceType(deviceType);
    case ObjectList::ObxMessages:
        // A Contact ID panel on the bus has the texts of all its signals in the other list.
        return DevType_HasSysNumBus(deviceType) && !IsContactIdDeviceType(deviceType);
    case ObjectList::ZoneEvents:
    case ObjectList::Persons:
        return IsDevTypeWithUsers(deviceType);
    case ObjectList::Feedback:
    case ObjectList::Notifications:
        break;
    }
    return true;
}

Status CheckCardOpening(const CZV3ObjectsList& objects, const s_ObjEditRequest& card)
{
    const s_ObjAddr address = card.m_OldAddr;
    const bool exists = objects.m_a_ConditionsNP_contains(address);
    if (card.m_EditorMode == ObjectCardMode::Add)
        return exists ? Status(Failure{}) : Status();
    if (card.m_EditorMode == ObjectCardMode::None || exists)
        return {};

    const QString place = "BOOL CObjectEditorDialog::OnInitDialog()";
    const QString number = QString("%1/%2").arg(address.NOMER).arg(address.RAZDEL);
    if (address.IsValid())
        return Failure{QString("Ошибка 1\n%1\nОбъект %2 Не найден в базе").arg(place, number)};
    return Failure{QString("Ошибка 2\n%1\nНомер объекта %2 является недопустимым\n(NP= %3)")
                       .arg(place, number)
                       .arg(address.RAZDEL << 16 | address.NOMER)};
}

bool MayEditCard(const s_ObjEditRequest& card)
{
    const s_OperatorRecord editor{.rights = card.m_Rights};
    return (card.m_EditorMode == ObjectCardMode::Add && CheckOperator(Action::CreateObject, editor)) ||
           (card.m_EditorMode == ObjectCardMode::Edit && CheckOperator(Action::EnterConfigurator, editor));
}

Status CheckObjectIsSaved(const CZV3ObjectsList& objects, const s_ObjEditRequest& card)
{
    if (card.m_EditorMode == ObjectCardMode::Add)
        return Failure{"Объект ещё не добавлен. Нажмите \"Применить\""};
    const CObjectCondition* live = objects.m_a_ConditionsNP_GetRawPtr(card.m_OldAddr);
    if (!live || !card.m_OldNames.AreOf(*live))
        return Failure{"Объекта нет в базе"};
    return {};
}

Status CheckListOpening(const CZV3ObjectsList& objects, const s_ObjEditRequest& card, ObjectList list,
                        bool deviceTypeChanged)
{
    if (Status saved = CheckObjectIsSaved(objects, card); !saved)
        return saved;
    if (!DeviceTypeHasList(objects.m_a_ConditionsNP_GetRawPtr(card.m_OldAddr)->DEVICE_TYPE, list))
        return Failure{"Тип прибора ещё не сохранён. Нажмите \"Применить\""};
    if (deviceTypeChanged)
        return Failure{"Менялся тип прибора. Нажмите \"Применить\""};
    return {};
}

Result<ObjectEditOperation> ChooseSaveOperation(const CZV3ObjectsList& objects, const s_ObjEditRequest& card,
                                                s_ObjAddr address)
{
    const bool adding = card.m_EditorMode == ObjectCardMode::Add;
    if (!adding && address == card.m_OldAddr)
        return ObjectEditOperation::Change;
    if (objects.m_a_ConditionsNP_contains(address))
        return Failure{AddressTakenText(objects, address)};
    return adding ? ObjectEditOperation::Add : ObjectEditOperation::Renumber;
}

void TakeUneditedFields(ObjectConfig& edited, const ObjectConfig& live)
{
    edited.CRD_LAT = live.CRD_LAT;
    edited.CRD_LON = live.CRD_LON;
    edited.FIREMON_LASTSENT_SERV_UTC = live.FIREMON_LASTSENT_SERV_UTC;
    edited.m_CItemsList_IMEI_OF_OBJECT = live.m_CItemsList_IMEI_OF_OBJECT;
    edited.Set(ObjectOption::HideSpecialSymbols, live.Has(ObjectOption::HideSpecialSymbols));
}

void TakeSwitchedZones(ObjectConfig& edited, const ObjectConfig& live, quint32 zonesOffAtOpening)
{
    // Another device starts from its own zones.
    if (edited.DEVICE_TYPE != live.DEVICE_TYPE)
        return;
    const quint32 switched = live.ZONE_SHUTDOWN_MASK ^ zonesOffAtOpening;
    edited.ZONE_SHUTDOWN_MASK = (edited.ZONE_SHUTDOWN_MASK & ~switched) | (live.ZONE_SHUTDOWN_MASK & switched);
}

QString StoredCardText(QString typed, int maxLength)
{
    return typed.replace('\'', '"').replace("\n", "\r\n").left(maxLength);
}

QString CoordinatesText(const s_ObjSimplVars& object)
{
    if (object.CRD_LAT == 0 && object.CRD_LON == 0)
        return "Коодинаты не определены";
    return QString("Д:%1   Ш:%2").arg(double{object.CRD_LON}, 0, 'f', 6).arg(double{object.CRD_LAT}, 0, 'f', 6);
}

QString FireMonPositionText(const s_ObjFireMonProps& object)
{
    const auto tidy = [](QString number) { return number.remove(' ').replace(',', '.'); };
    const QString latitude = tidy(object.FIREMON_LATITUDE);
    const QString longitude = tidy(object.FIREMON_LONGITUDE);
    return latitude.isEmpty() && longitude.isEmpty() ? QString() : latitude + ", " + longitude;
}

Status SetFireMonPosition(s_ObjFireMonProps& object, const QString& text)
{
    // A map on the web may copy 55°45'20.9"N 37°37'03.6"E, of which only the degrees would be sent.
    const QStringList pieces = AsTyped(text).split(QRegularExpression(R"([, ]|°(?=\d))"), Qt::SkipEmptyParts);
    if (pieces.size() > 2)
        return Failure{"задайте широту и долготу двумя числами с точкой, например 55.75, 37.62"};
    object.FIREMON_LATITUDE = NumberTextForExport(pieces.value(0));
    object.FIREMON_LONGITUDE = NumberTextForExport(pieces.value(1));
    return {};
}
