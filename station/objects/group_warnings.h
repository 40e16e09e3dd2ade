#pragma once

#include <QString>

#include <optional>
#include <set>

class ReferenceData;
class StationState;

/// What the operator should know of those of the groups, or of all, that have objects: which are silent, and, where
/// clients may log in, which only the server shows because no workstation has been chosen for them. Empty when there is
/// nothing to tell.
QString WarnOfGroups(const ReferenceData& data, const StationState& state,
                     const std::optional<std::set<int>>& groups = {});
