#include "station/network/workstations/client_login.h"

#include "station/core/operator_interface.h"
#include "station/network/workstations/station_client.h"

namespace {

constexpr int kSendsPerAttempt = 5;
constexpr auto kStepPause = 1000ms;
constexpr auto kFailureShownFor = 1500ms;

enum Percent { kInitialising = 10, kConnecting = 20, kWaiting = 40 };

std::chrono::milliseconds AnswerTimeout(int attempt)
{
    return std::min<std::chrono::milliseconds>(5s + attempt * 1s, 15s);
}

void ShowStep(Progress& progress, const QString& text, int percent)
{
    progress.SetText(text);
    progress.SetPercent(percent);
}

} // namespace

std::optional<QString> LogInToServer(CThread_client_of_ZV2plus& client, const s_netmsg_ws_account& account, int attempt,
                                     Progress& progress, const std::function<bool()>& isClosing)
{
    const auto timeout = AnswerTimeout(attempt);
    const QString attemptText = QString(" (попытка № %1, таймаут=%2 мс)").arg(attempt + 1).arg(timeout.count());

    client.Stop();
    ShowStep(progress, "Инициализация клиента", kInitialising);
    if (attempt > 0 && !progress.WaitForFlag(kStepPause, isClosing))
        return std::nullopt;
    client.Start();
    ShowStep(progress, "Подключение к серверу." + attemptText, kConnecting);

    std::optional<s_netmsg_base_path_answer> answer;
    QString refusal;
    const auto isAccepted = [&] {
        answer = client.LoginAnswer();
        if (answer && !answer->IsAccepted() && answer->decline_reason != refusal) {
            refusal = answer->decline_reason;
            progress.SetText(refusal + attemptText);
        }
        return answer && answer->IsAccepted();
    };
    for (int send = 0; send < kSendsPerAttempt; ++send) {
        client.SendAccount(account);
        const QString waiting = QString("Ожидается ответ на авторизацию (%1)").arg(send + 1);
        ShowStep(progress, (refusal.isEmpty() ? waiting : refusal) + attemptText, kWaiting + send);
        if (!progress.WaitForFlag(kStepPause + timeout, [&] { return isAccepted() || isClosing(); }) || isClosing())
            return std::nullopt;
        if (isAccepted())
            return answer->m_BaseFullPath;
    }
    progress.SetText(refusal.isEmpty() ? "НЕТ ОТВЕТА от сервера (таймаут)" : refusal);
    progress.WaitForFlag(kFailureShownFor, isClosing);
    return std::nullopt;
}
