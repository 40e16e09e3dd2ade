#pragma once

#include <QString>

/// The date of the sources (cmake/source_date.cmake): "Mar  3 2021  14:05:09", or with the month's Russian name.
/// It is the same in both editions. A server admits only clients whose plain text equals its own.
QString BuildDateText(bool russian);
