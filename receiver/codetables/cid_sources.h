#pragma once

// What the native-code table is compiled from. Only cid_code_table.cpp and the tests need this.

#include "receiver/codetables/cid_code_table.h"

#include <QHash>
#include <QString>

#include <span>

/// One native code with its two code cells: "E130", "R137" or empty.
struct s_kyrel_code_entry {
    int nativeCode;
    const char* inTime;
    const char* late;
};

/// Native codes 0..131, in order.
std::span<const s_kyrel_code_entry> KyrelCodeEntries();

/// The codes that `nativeCode` reports per device address or message number; empty for most codes.
CidCodesByAddress KyrelAddressList(int nativeCode);

/// Control bytes by native code, from the ".byte 0b... ;code" lines of an assembler table.
QHash<int, quint8> ParseControlBytes(const QString& text);

/// The control bytes of the table compiled into the program.
QHash<int, quint8> LoadControlBytes();
