#pragma once

#include "platform/result.h"
#include "station/objects/object_edit_request.h"

/// The editors that a card opens.
enum class ObjectList { Codes4p2, ContactId, ObxMessages, ZoneEvents, Persons, Feedback, Notifications };

bool DeviceTypeHasList(quint16 deviceType, ObjectList list);

/// Fails when the card's object cannot be shown in its mode. The reason is empty for a new object's taken number.
Status CheckCardOpening(const CZV3ObjectsList& objects, const s_ObjEditRequest& card);
bool MayEditCard(const s_ObjEditRequest& card);
/// Lists and pictures belong to an object that has been saved.
Status CheckObjectIsSaved(const CZV3ObjectsList& objects, const s_ObjEditRequest& card);
/// A list can be edited only for the device type that is saved.
Status CheckListOpening(const CZV3ObjectsList& objects, const s_ObjEditRequest& card, ObjectList list,
                        bool deviceTypeChanged);

/// How the card's object gets the address; fails when that is another object's.
Result<ObjectEditOperation> ChooseSaveOperation(const CZV3ObjectsList& objects, const s_ObjEditRequest& card,
                                                s_ObjAddr address);
/// Brings the stored values that no card edits up to date, since they may have changed while it was open.
void TakeUneditedFields(ObjectConfig& edited, const ObjectConfig& live);
/// Zones are also switched off and on from the lamp panels. What was switched there since the card opened stays so.
void TakeSwitchedZones(ObjectConfig& edited, const ObjectConfig& live, quint32 zonesOffAtOpening);

/// A name, an address or a description as it is stored.
QString StoredCardText(QString typed, int maxLength);
QString CoordinatesText(const s_ObjSimplVars& object);

/// "55.750000, 37.620000".
QString FireMonPositionText(const s_ObjFireMonProps& object);
/// Leaves the object alone when the text has more than a latitude and a longitude.
Status SetFireMonPosition(s_ObjFireMonProps& object, const QString& text);
