#pragma once

#include <QByteArrayList>
#include <QString>

#include <source_location>

// What every fuzz target defines.

/// Good inputs, made by the programs' own builders, from which the search starts.
QByteArrayList Seeds();
void Fuzz(const QByteArray& input);

// What it may use. It runs under a QCoreApplication, a frozen clock and a temporary installation folder.

/// Ends the run with a finding unless the condition holds.
void Require(bool condition, std::source_location where = std::source_location::current());

/// An input whose first byte chooses what is done with the rest. `Way` is an enum that ends in `Count`.
template <typename Way>
struct Choice {
    explicit Choice(const QByteArray& input)
        : way(Way(quint8(*input.constData()) % int(Way::Count))), bytes(input.mid(1))
    {
    }

    Way way;
    QByteArray bytes;
};

template <typename Way>
QByteArray Seed(Way way, const QByteArray& bytes)
{
    return char(way) + bytes;
}

/// The stream as a few reads would deliver it. The same stream is always cut in the same way.
QByteArrayList CutIntoReads(const QByteArray& stream);

/// The path of a file that holds these bytes until the next call.
QString FileWith(const QByteArray& content);
QByteArray ContentOf(const QString& path);
