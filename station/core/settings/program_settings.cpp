#include "station/core/settings/program_settings.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/settings/settings_documents.h"

#include <QRegularExpression>

#include <algorithm>

void s_ProgramSettings::SetTunnelDefaults()
{
    m_tonnel_port = kDefaultTunnelPort;
    m_client_port = kDefaultTunnelClientPort;
}

Status s_ProgramSettings::SaveLoadJson(bool save, const s_SendWaysSetts& ways)
{
    if (save)
        return SaveSettingsDocuments(*this, ways);
    LoadSettingsDocuments(*this);
    return {};
}

quint8 s_ProgramSettings::SetWorkStation(int number)
{
    const bool valid = number >= kServerWorkstation && number <= kLastWorkstation;
    m_byWorkStation = valid ? static_cast<quint8>(number) : kStandaloneWorkstation;
    return m_byWorkStation;
}

void s_ProgramSettings::SetNetAccount(const QString& login, const QString& password)
{
    m_netLogin = NormalizeWorkstationText(login, kWorkstationLoginLength);
    m_netPassword = IsLocked(password) ? password : NormalizeWorkstationText(password, kWorkstationPasswordLength);
}

bool s_ProgramSettings::IsLocked(const QString& secret) const
{
    return !secret.isEmpty() && std::ranges::any_of(m_secretsAsRead, [&](const auto& entry) {
        return !entry.second.whyLocked.isEmpty() && entry.second.value == secret;
    });
}

void s_ProgramSettings::Set4p2Timeout(int seconds)
{
    m_wTMF_4p2_TimeOut = static_cast<quint16>(std::clamp(seconds, 21, 300));
}

void s_ProgramSettings::SetKyrTimeout(int seconds)
{
    m_wTMF_kyr_TimeOut = static_cast<quint16>(std::clamp(seconds, 21, 180));
}

void s_ProgramSettings::SetItsTimeout(int seconds)
{
    m_wTMF_ITS_TimeOut = static_cast<quint16>(std::clamp(seconds, 60, 14400));
}

quint32 s_ProgramSettings::SetLogLimit(quint32 rows, bool dryRun)
{
    const quint32 limit = std::clamp<quint32>(rows, 1000, 10'000'000);
    if (!dryRun) {
        m_dwdRowsInWatcherGrid = limit;
        UpdateLogAutoSave(m_dwdLogRemainderValue);
    }
    return limit;
}

void s_ProgramSettings::UpdateLogAutoSave(quint32 requestedRemainder)
{
    constexpr quint32 kSpareRows = 50;
    m_dwdLogAutoSaveValue = m_dwdRowsInWatcherGrid - kSpareRows;
    m_dwdLogRemainderValue =
        requestedRemainder < m_dwdLogAutoSaveValue ? requestedRemainder : m_dwdLogAutoSaveValue / 2;
}

void s_ProgramSettings::PrepareLogFolder()
{
    const auto create = [this] { return bool(platform::MakeFolders(platform::MapStoredPath(m_csLogSavePath__))); };
    m_csLogSavePath__.replace(QRegularExpression(R"(([/\\])\1+)"), R"(\1)");
    if (m_csLogSavePath__.isEmpty() || !create()) {
        m_csLogSavePath__ = GetDefaultLogFolder();
        create();
    }
}

void s_ProgramSettings::SetBalancePeriod(qint32 period)
{
    constexpr qint32 kSunday = 8;
    m_AutoAskBalansInfo.m_period = period <= kSunday ? period : 0;
}

QUuid s_ProgramSettings::GetTechnicsWayGuid(const s_SendWaysSetts& ways) const
{
    const QUuid rule = m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForTechnic);
    const auto way = m_a_SendWays_ResolveWayForAddress(ways, rule, m_technicsAddress);
    return way ? way->m_GUID : QUuid();
}

std::optional<int> s_ProgramSettings::BaudRateOfIndex(int index)
{
    constexpr int kRates[] = {9600, 57600, 115200};
    return index >= 0 && index < std::ssize(kRates) ? std::optional(kRates[index]) : std::nullopt;
}
