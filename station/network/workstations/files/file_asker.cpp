#include "station/network/workstations/files/file_asker.h"

#include "station/core/operator_interface.h"
#include "station/network/workstations/workstation_link.h"

namespace {

using Outcome = AskedFile::Outcome;

constexpr auto kPatience = FileInbox::kPatience;

AskedFile AwaitFile(FileInbox& inbox, s_native_conn_key connection, const s_netmsg_file_ask& request,
                    Progress& progress)
{
    const auto state = [&] { return inbox.State(connection, request); };

    progress.SetText(QString("инициализация файла fni='%1'").arg(FileIndexText(request.m_fileindex)));
    const s_TickTimer waited(kPatience);
    const auto hasBegun = [&] {
        progress.SetPercent(int(100 * waited.GetProgress()));
        return state().has_value();
    };
    if (!progress.WaitForFlag(kPatience, hasBegun))
        return {Outcome::Stopped};
    if (!state())
        return {Outcome::NoAnswer};

    progress.SetText(QString("ждём принятие файла fni='%1'").arg(request.m_fileindex));
    std::optional<AskedFile> result;
    const auto hasEnded = [&] {
        if (const auto file = inbox.s_netmsg_TakeReceivedFile(connection, request.m_fileindex))
            result = {Outcome::Received, *file};
        else if (const auto now = state(); now && !now->stalled)
            progress.SetPercent(now->percent);
        else
            result = {Outcome::BrokenOff};
        return result.has_value();
    };
    while (!result) {
        if (!progress.WaitForFlag(kPatience, hasEnded))
            return {Outcome::Stopped};
    }
    return *result;
}

} // namespace

AskedFile s_netmsg_AskFile(WorkstationLink& link, s_native_conn_key connection, e_filename_index index,
                           const Json::Value& askValue, Progress& progress)
{
    if (!IsFileIndex(index))
        return {Outcome::NoSuchIndex};
    progress.EnableStop(true);
    const s_netmsg_file_ask request = link.s_netmsg_SendFileAsk(connection, index, askValue);
    const AskedFile result = AwaitFile(link.Files(), connection, request, progress);
    link.FinishFileAsk(connection, request);
    return result;
}
