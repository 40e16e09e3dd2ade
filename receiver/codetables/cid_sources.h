#pragma once

// What the native-code table is compiled from, besides the cells in common/device_codes.cpp. Only cid_code_table.cpp
// and the tests need this.

#include "receiver/codetables/cid_code_table.h"

#include <QHash>
#include <QString>

/// The codes that `nativeCode` reports per device address or message number; empty for most codes.
CidCodesByAddress KyrelAddressList(int nativeCode);

/// Control bytes by native code, from the ".byte 0b... ;code" lines of an assembler table.
QHash<int, quint8> ParseControlBytes(const QString& text);

/// The control bytes of the table compiled into the program.
QHash<int, quint8> LoadControlBytes();
