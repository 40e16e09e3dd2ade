#pragma once

#include <QByteArray>

#include <optional>

/// Eight scrambled bytes and a check value, as '$' packets of types 1 and 4 carry them.
constexpr int kScrambledRecordSize = 10;

/// The six message bytes and the series byte. Nothing when the record is damaged or made with another code.
std::optional<QByteArray> DescrambleRecord(const QByteArray& record, quint32 adminpass);
