/*
 * Connects a fuzz target to libFuzzer. LLVMFuzzerInitialize runs once before the inputs: it sets
 * up the Qt application, the temporary installation and a fixed clock, and writes the target's
 * seeds into the corpus. After that the custom mutator changes inputs, either by putting an
 * awkward value into the text or by libFuzzer's own means, and LLVMFuzzerTestOneInput hands each
 * input to Fuzz. A broken Require aborts the process, which libFuzzer records as a crash.
 */
#include "tests/fuzz/fuzz_target.h"
#include "tests/support/temp_installation.h"
#include "tests/support/test_clock.h"

#include <QCoreApplication>
#include <QDir>

#include <array>
#include <cstring>
#include <random>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

namespace {

// The texts are inserted as they stand, so a JSON string brings its own quotes. Besides numbers
// around the limits of integer types there are other JSON types, printf and Qt placeholders and a
// lone surrogate.
constexpr std::array kAwkwardValues = {"0",
                                       "-1",
                                       "1",
                                       "16",
                                       "17",
                                       "32",
                                       "33",
                                       "255",
                                       "256",
                                       "32768",
                                       "65535",
                                       "65536",
                                       "2147483647",
                                       "2147483648",
                                       "-2147483648",
                                       "-2147483649",
                                       "4294967295",
                                       "4294967296",
                                       "0.5",
                                       "1e19",
                                       "-1e19",
                                       "1e308",
                                       "null",
                                       "true",
                                       "[]",
                                       "[[1],{}]",
                                       "{}",
                                       "{\"1\":1}",
                                       "\"\"",
                                       "\"1-4294967295\"",
                                       "\"%s%n%1\"",
                                       "\"\\u0000\"",
                                       "\"\\ud800\"",
                                       "9223372036854775807",
                                       "-9223372036854775808",
                                       "18446744073709551615"};

const TempInstallation& Installation()
{
    static const TempInstallation installation;
    return installation;
}

void WriteFile(const QString& path, const QByteArray& content)
{
    QFile file(path);
    // WriteOnly truncates, so a short input leaves no tail of a longer one before it. The file is
    // closed on return, when its content is complete.
    Require(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
}

void WriteSeeds(const QDir& corpus)
{
    // The numbering starts anew in each run, so seeds written earlier under the same names are
    // replaced.
    int number = 0;
    for (const QByteArray& seed : Seeds())
        WriteFile(corpus.filePath(QString("seed-%1").arg(++number)), seed);
}

/// The JSON libraries are not instrumented, so blind changes of bytes seldom reach a number at the edge of its range or
/// a value of another type. This puts one in the place of the first number or member value from `position` on.
QByteArray WithValueReplaced(QByteArray text, int position, const char* value)
{
    const auto isDigit = [](char byte) { return byte >= '0' && byte <= '9'; };
    const auto start =
        std::find_if(text.cbegin() + position, text.cend(), [&](char byte) { return byte == ':' || isDigit(byte); });
    // The unchanged text tells the mutator that there was nothing to replace.
    if (start == text.cend())
        return text;
    // With the value 0, {"N":12,"P":3} becomes {"N":0,"P":3} from position 0, where the colon
    // comes first. From position 6 only the digit 2 is replaced, which gives {"N":10,"P":3}. A
    // nested member value is cut at its first comma or closing brace.
    const bool isMember = *start == ':';
    const auto end = std::find_if(start + 1, text.cend(),
                                  [&](char byte) { return isMember ? byte == ',' || byte == '}' : !isDigit(byte); });
    return text.replace(int(start - text.cbegin()) + isMember, int(end - start) - isMember, value);
}

QByteArray BytesOf(const std::uint8_t* data, std::size_t size)
{
    // This copies the bytes, so a target may change them without touching libFuzzer's buffer. For
    // an empty input constData() still points to a zero byte, which Choice reads.
    return {reinterpret_cast<const char*>(data), int(size)};
}

} // namespace

void Require(bool condition, std::source_location where)
{
    if (condition)
        return;
    std::fprintf(stderr, "ERROR: requirement broken at %s:%u\n", where.file_name(), where.line());
    std::abort();
}

QByteArrayList CutIntoReads(const QByteArray& stream)
{
    // The cuts depend on the content alone, so an input that fails once is cut the same way when
    // it is run again.
    std::minstd_rand random(qHash(stream));
    QByteArrayList reads;
    for (int position = 0; position < stream.size(); position += reads.back().size())
        reads << stream.mid(position, 1 + int(random() % (stream.size() / 4 + 1)));
    return reads;
}

QString FileWith(const QByteArray& content)
{
    const QString path = Installation().Path("input");
    WriteFile(path, content);
    return path;
}

QByteArray ContentOf(const QString& path)
{
    QFile file(path);
    Require(file.open(QIODevice::ReadOnly));
    return file.readAll();
}

/// The seeds go into the corpus folder, if the command line names one.
extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    // QCoreApplication keeps a reference to this count, so it must live as long. The value 1
    // leaves Qt only the program name and hides libFuzzer's options from it.
    static int qtArgc = 1;
    // Never destroyed: libFuzzer ends the process with exit(), when Qt's own statics may be gone already.
    [[maybe_unused]] static auto* volatile application = new QCoreApplication(qtArgc, *argv);
    // Warnings about malformed input would flood the output, so only fatal messages are printed.
    // Qt itself aborts after those.
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString& text) {
        if (type == QtFatalMsg)
            std::fprintf(stderr, "ERROR: %s\n", qUtf8Printable(text));
    });
    Installation();
    static TestClock clock;
    clock.SetWallTime(QDateTime({2026, 6, 1}, {12, 0}, Qt::UTC));

    // libFuzzer reads the corpus after this function, so the seeds take part from the start.
    const auto corpus =
        std::find_if(*argv + 1, *argv + *argc, [](const char* path) { return QFileInfo(path).isDir(); });
    if (corpus != *argv + *argc)
        WriteSeeds(QDir(*corpus));
    return 0;
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize, unsigned seed)
{
    std::minstd_rand random(seed);
    // About one change in four tries a value. The size is tested first, since the position is
    // taken modulo it.
    if (size > 0 && random() % 4 == 0) {
        const QByteArray input = BytesOf(data, size);
        const int position = int(random() % size);
        const QByteArray changed = WithValueReplaced(input, position, kAwkwardValues[random() % kAwkwardValues.size()]);
        // The buffer holds maxSize bytes, so a longer result must not be copied. It is dropped, as
        // is an unchanged one, and libFuzzer's mutation takes over.
        if (changed != input && std::size_t(changed.size()) <= maxSize) {
            std::memcpy(data, changed.constData(), changed.size());
            return changed.size();
        }
    }
    return LLVMFuzzerMutate(data, size, maxSize);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    Fuzz(BytesOf(data, size));
    return 0;
}
