#pragma once

#include <QtGlobal>

class CObjectCondition;
class CZV3ObjectsList;
class s_DevTypesRegistry;
struct DecodedMessage;
struct EventContext;
struct s_MessForProcessing;

/// For a receiver's record: the object remembers the coding and the address under which commands reach its device.
void CZorvanNView_ProMes_Get_e_bIs_s_decoded_six_bytes(CZV3ObjectsList& objects, const DecodedMessage& message);

/// For a control panel's packet: corrects the zone, learns the device's address and coding and, on the server, sets
/// `kMessFlagNoJournal` for a black-listed channel.
/// False for a link-only message of a known object, which goes to the Loader and no further.
bool CZorvanNView_ProMes_pMesConsDecode(EventContext& context, s_MessForProcessing& record);

/// The kind of a "4+2" code, which message filters test; 0 for every other message.
quint8 FilterKindOf(const CZV3ObjectsList& objects, const DecodedMessage& message);

/// Some Contact ID devices count their zones one too high.
void CZorvanNView_CorrectZoneForPointID(const s_DevTypesRegistry& devices, DecodedMessage& message,
                                        const CObjectCondition& object);
