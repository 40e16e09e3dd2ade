#pragma once

#include "common/obj_addr.h"
#include "platform/result.h"

#include <json/value.h>

#include <optional>

class ReferenceData;

struct ObjectExportOptions {
    quint8 workstation = 1; ///< A client exports only the objects of its groups.
    bool withoutDescription = false;
    std::optional<s_ObjAddr> onlyObject = {};
};

/// The array of the objects' documents, in list order.
Json::Value m_a_ConditionsNP_CPConfDialog_objectToJson__whenNOTdeleting_1(const ReferenceData& data,
                                                                          const ObjectExportOptions& options);
/// Writes that array as an *.obj_json file.
Status ExportObjectsToFile(const ReferenceData& data, const ObjectExportOptions& options, const QString& path);
/// Where the export of all objects, or of one, is kept.
QString ObjectExportPath(std::optional<s_ObjAddr> onlyObject = {});

struct SpreadsheetFormat {
    QString separator = "\t";
    QString rowEnd = "\r\n";
    QString quote = "\"";
    // In text cells `from` becomes `to`, so that a quote in a name does not end its cell.
    QChar from = '"';
    QChar to = '\'';
};

/// A row of twelve cells for every object, in list order; no heading.
QString m_a_ConditionsNP_CPConfDialog_PutToExcel(const ReferenceData& data, const SpreadsheetFormat& format);
/// Writes those rows under their heading, as UTF-8 text that a spreadsheet program opens.
Status ExportSpreadsheetToFile(const ReferenceData& data, const QString& path);
