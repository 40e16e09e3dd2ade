#pragma once

/// Spreadsheets and editors take a file of ours for UTF-8 only when it begins with this.
constexpr char kUtf8Mark[] = "\xEF\xBB\xBF";
