#include "host/journalengine/amounts.h"

#include "host/journalengine/records.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

namespace {
using Amounts = std::map<std::uint32_t, TransAmounts>;

// A list of any length is bound as one JSON array.
std::string JsonArray(std::span<const std::uint32_t> numbers) {
    std::string list;
    for (const std::uint32_t number : numbers) list.append(list.empty() ? "" : ",").append(std::to_string(number));
    return '[' + list + ']';
}

Amounts ReadHeaders(const std::string& transactions) {
    enum Column { record, payee, document, isVoid, everSent };
    Statement row("SELECT rec, payee, document, isVoid, payrollEverSent FROM trans "
                  "WHERE rec IN (SELECT value FROM json_each(?))");
    Amounts read;
    for (row.Bind(1, transactions); row.Step();) {
        const auto trans = static_cast<std::uint32_t>(row.Int(record));
        TransTable().Core().ThrowIfReadIsRefused(trans);
        read.emplace_hint(
            read.end(), trans,
            TransAmounts{static_cast<std::uint32_t>(row.Int(payee)),
                         std::string(row.Text(document)),
                         row.Int(isVoid) != 0,
                         static_cast<std::uint8_t>(row.Int(everSent)),
                         {}});
    }
    return read;
}

void ReadLines(const std::string& transactions, Amounts& read) {
    constexpr std::size_t usualLines = 24;
    enum Column { trans, record, payItem, hasPayItem, amountState, amount };
    Statement row("SELECT trans, rec, payItem, hasPayItem, amount_state, amount FROM line "
                  "WHERE trans IN (SELECT value FROM json_each(?)) AND (NOT minor OR position = 0) "
                  "ORDER BY trans, position");
    const bool hasRefusals = HasRefusals();
    auto owner = read.end();
    for (row.Bind(1, transactions); row.Step();) {
        if (hasRefusals) LineTable().Core().ThrowIfReadIsRefused(static_cast<std::uint32_t>(row.Int(record)));
        const auto number = static_cast<std::uint32_t>(row.Int(trans));
        if (owner == read.end() || owner->first != number) owner = read.find(number);
        if (owner == read.end()) continue;
        std::vector<TransAmounts::Line>& lines = owner->second.lines;
        lines.reserve(usualLines);
        lines.push_back({static_cast<std::uint32_t>(row.Int(payItem)),
                         row.Int(hasPayItem) != 0,
                         {static_cast<std::uint8_t>(row.Int(amountState)), row.Int(amount)}});
    }
}
} // namespace

Amounts ReadTransAmounts(std::span<const std::uint32_t> transactions) try {
    if (!CompanyFile::Active()) return {};
    const std::string list = JsonArray(transactions);
    const StoreSnapshot snapshot;
    Amounts read = ReadHeaders(list);
    ReadLines(list, read);
    std::erase_if(read, [](const auto& one) { return one.second.lines.empty(); });
    return read;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}
