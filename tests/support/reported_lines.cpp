#include "tests/support/reported_lines.h"

#include "common/threads/mutexed.h"

namespace {

s_MutexedValue<QStringList> lines;

void Catch(QtMsgType /*type*/, const QMessageLogContext& /*context*/, const QString& text)
{
    lines.Update([&text](QStringList& all) { all << text; });
}

} // namespace

ReportedLines::ReportedLines()
{
    lines.Set({});
    m_usual = qInstallMessageHandler(Catch);
}

ReportedLines::~ReportedLines()
{
    qInstallMessageHandler(m_usual);
}

QStringList ReportedLines::With(const QString& part) const
{
    return lines.Get().filter(part);
}
