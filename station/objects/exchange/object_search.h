#pragma once

#include "common/obj_addr.h"

#include <QStringList>

#include <vector>

class CZV3ObjectsList;

/// What the configurator looks for. An empty text finds everything; otherwise every word of it must occur, in any
/// letter case.
struct ObjectSearch {
    QString number = {};  ///< The object number, in any partition.
    QString address = {}; ///< Words of ADDRESS.
    QString anyText = {}; ///< Words of the name, address, description, persons, phones or IMEIs.
};

struct ObjectTableRow {
    s_ObjAddr address;
    QStringList cells; ///< Number, partition, name, address and group.
};

/// The background of the number and partition cells of a coloured table, as 0xRRGGBB.
constexpr quint32 kObjectTableKeyBackground = 0xFADCDC;

struct ObjectTableData {
    std::vector<ObjectTableRow> rows;
    int selectedRow = 0; ///< 0 also when the selected object is not among the rows.
};

/// The rows of the configurator's table: those of `sortedKeys` that exist and match, in that order.
ObjectTableData m_a_ConditionsNP_CPConfDialog_PrintTableData(const CZV3ObjectsList& objects,
                                                             const std::vector<s_ObjAddr>& sortedKeys,
                                                             const ObjectSearch& search, s_ObjAddr selected = {});
