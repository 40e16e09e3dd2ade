#pragma once

#include <QString>

#include <set>

class ReferenceData;

/// What the operator should know of those of the groups that have objects: which are silent, and which only the server
/// shows because no workstation has been chosen for them. Empty when there is nothing to tell.
QString WarnOfGroups(const ReferenceData& data, const std::set<int>& groups);
QString WarnOfAllGroups(const ReferenceData& data);
