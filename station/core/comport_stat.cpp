#include "station/core/comport_stat.h"

#include "common/text/format_text.h"

#include <algorithm>

namespace {

constexpr int kPhaseCount = 8;

} // namespace

void s_comport_counters::Add(const s_comport_counters& batch)
{
    bytesReceived += batch.bytesReceived;
    bytesSent += batch.bytesSent;
    flags += batch.flags;
    unformatted += batch.unformatted;
    framesAccepted += batch.framesAccepted;
    framesRefused += batch.framesRefused;
    badCrc1 += batch.badCrc1;
    badCrc2 += batch.badCrc2;
}

QString s_comport_counters::Text() const
{
    return FormatText("+Байтов =%u\r\n-Байтов =%u\r\nФлагов  =%u\r\nНеформат=%u\r\n"
                      "OK      =%u\r\nNotOK   =%u\r\nBadCrc1 =%u\r\nBadCrc2 =%u\r\n",
                      bytesReceived, bytesSent, flags, unformatted, framesAccepted, framesRefused, badCrc1, badCrc2);
}

QString s_comport_counters::ShortText() const
{
    return FormatText("\r\n прочитано байтов: %u\r\n отправлено байтов: %u\r\n сообщения: ok=%u , bad=%u",
                      bytesReceived, bytesSent, framesAccepted, framesRefused);
}

void s_rate_meter::Update(std::chrono::milliseconds elapsed)
{
    rate = elapsed.count() > 0 ? float(count / std::chrono::duration<double>(elapsed).count()) : 0.0F;
    maxRate = std::max(maxRate, rate);
    count = 0;
    phase = std::uint8_t((phase + 1) % kPhaseCount);
}

void s_comport_stat::AddBatch(const s_comport_counters& batch)
{
    counters.Add(batch);
    messages.count += std::uint32_t(batch.framesAccepted);
}

QString s_comport_stat::RateText() const
{
    return FormatText("Сообщ/с       =%.1f\r\nСообщ/с (макс)=%.1f\r\n%s\r\n", messages.rate, messages.maxRate,
                      QString(".").rightJustified(messages.phase));
}

QString s_comport_stat::ByteRateText() const
{
    return FormatText("Б/с       =%u\r\nБ/с (макс)=%u\r\n", counters.bytesPerSecond, counters.maxBytesPerSecond);
}
