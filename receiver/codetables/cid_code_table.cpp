#include "receiver/codetables/cid_code_table.h"

#include "common/device_codes.h"
#include "receiver/codetables/cid_sources.h"

#include <unordered_map>

namespace {

std::unordered_map<int, s_kyrel_cid_codes> CompileTable()
{
    const auto controlBytes = LoadControlBytes();
    std::unordered_map<int, s_kyrel_cid_codes> table;
    for (const DeviceCode& row : DeviceCodes()) {
        table[row.code] = {controlBytes.value(row.code),
                           {ParseCidCode(row.contactId.inTime), ParseCidCode(row.contactId.late)},
                           KyrelAddressList(row.code)};
    }
    return table;
}

} // namespace

const s_kyrel_cid_codes& KyrelCidCodeTable(int nativeCode)
{
    static const auto table = CompileTable();
    static const s_kyrel_cid_codes unknown;
    const auto found = table.find(nativeCode);
    return found != table.end() ? found->second : unknown;
}

CidCode ResolveCidCode(const s_kyrel_cid_codes& record, bool hasData, quint8 address, bool late)
{
    const auto* codes = &record.codes;
    if (hasData && !record.byAddress.empty()) {
        const auto row = record.byAddress.find(address);
        if (row == record.byAddress.end())
            return {};
        codes = &row->second;
    }
    return late ? codes->late : codes->inTime;
}

CidCode ParseCidCode(std::string_view cell)
{
    if (cell.empty())
        return {};
    const auto digits = cell.substr(1, 3);
    return {QByteArray(digits.data(), static_cast<int>(digits.size())).toUShort(), cell[0] == 'R' || cell[0] == 'r'};
}
