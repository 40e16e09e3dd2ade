#pragma once

#include <QtGlobal>

#include <map>
#include <string_view>

/// A Contact ID event code with its qualifier. Number 0 means that there is nothing to relay.
struct CidCode {
    quint16 number = 0;
    bool restore = false;

    bool operator==(const CidCode&) const = default;
};

/// A message that waited in the device for ten minutes or more is relayed under another code, or not at all.
struct s_kyrel_cid_address_codes {
    CidCode inTime;
    CidCode late;
};

using CidCodesByAddress = std::map<quint8, s_kyrel_cid_address_codes>;

/// Which number of a message goes into the last field of its Contact ID line.
enum class CidDataType { None = 0, Zone = 1, User = 2, Reserved = 3 };

/// Everything the Contact ID relay knows about one native message code.
struct s_kyrel_cid_codes {
    quint8 controlByte = 0;
    s_kyrel_cid_address_codes codes;
    CidCodesByAddress byAddress; ///< When not empty, stands in for `codes` in a message that carries data.

    CidDataType DataType() const { return static_cast<CidDataType>(controlByte & 0x03); }
};

/// The record of a native code; one without any Contact ID code when the code is unknown.
const s_kyrel_cid_codes& KyrelCidCodeTable(int nativeCode);

/// The code of one message. Nothing falls back: an empty late cell or an unlisted address gives number 0.
CidCode ResolveCidCode(const s_kyrel_cid_codes& record, bool hasData, quint8 address, bool late);

/// Reads a cell such as "E130" or "R137".
CidCode ParseCidCode(std::string_view cell);
