#include "station/runtime/shift/operator_accounts.h"

#include "station/core/operator_interface.h"
#include "station/database/console_rights.h"
#include "station/database/schema/accounts.h"
#include "station/database/station_state.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/reference_rows.h"

#include <QDebug>

#include <algorithm>

namespace {

constexpr auto kSaveFailed =
    "ОШИБКА 1OnbnSAVEDICT(operator):\nво время записи в базу произошла ошибка!\n\nОбратитесь к разработчику";
constexpr auto kCreateFailed =
    "ОШИБКА1:\nво время создания нового оператора произошла ошибка!\n\nОбратитесь к разработчику";
constexpr auto kDeleteFailed = "ОШИБКА8:\nво время удаления оператора произошла ошибка!\n\nОбратитесь к разработчику";
constexpr auto kChiefNeeded =
    "Должен остаться оператор, которому разрешены вход в Конфигуратор, создание и изменение операторов";

bool IsLastChief(const ReferenceData& data, quint16 number)
{
    const auto& operators = data.m_a_Operators;
    const auto found = operators.find(number);
    return found != operators.end() && IsChief(found->second) &&
           std::ranges::count_if(operators, [](const auto& entry) { return IsChief(entry.second); }) == 1;
}

Status Headed(const QString& heading, const Status& written)
{
    return written ? written : Failure{heading + "\n\n" + written.Reason()};
}

} // namespace

Status SaveOperatorAccount(const StationContext& station, const s_OperatorRecord& record)
{
    StationState& state = station.state;
    const bool isNew = !station.data.m_a_Operators.contains(record.number);
    if (const Permission rights = CheckEdit(state, isNew ? Action::CreateOperator : Action::EditOperator); !rights)
        return Failure{rights.Reason()};
    if (record.name.trimmed().isEmpty())
        return Failure{"Имя оператора не может быть пустым"};
    if (IsLastChief(station.data, record.number) && !IsChief(record))
        return Failure{kChiefNeeded};
    return Headed(isNew ? kCreateFailed : kSaveFailed, SaveOperator(state.m_db, station.data, state, record));
}

Status DeleteOperatorAccount(const StationContext& station, quint16 number)
{
    if (const Permission rights = CheckEdit(station.state, Action::DeleteOperator); !rights)
        return Failure{rights.Reason()};
    if (IsLastChief(station.data, number))
        return Failure{kChiefNeeded};
    return Headed(kDeleteFailed, DeleteOperator(station.state.m_db, station.data, number));
}

void RestoreLostChief(const StationContext& station)
{
    const s_ProgramSettings& settings = station.state.m_settings;
    // Nobody would know his password.
    if (settings.IsLocked(settings.m_chiefPassword))
        return;
    bool added = false;
    const Status checked =
        TryDatabase([&] { added = EnsureChiefOperator(station.state.m_db, settings.m_chiefPassword); });
    if (!checked)
        qWarning().noquote() << "The emergency chief could not be added:" << checked.Reason().simplified();
    if (!added)
        return;
    qWarning("No operator could manage operators: the emergency chief has been added");
    station.ui.Notify({"В базе не осталось оператора, который может управлять операторами.\n"
                       "Добавлен \"аварийный\" начальник: проверьте права операторов и смените его пароль."});
}
