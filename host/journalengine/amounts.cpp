#include "host/journalengine/amounts.h"

#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

std::optional<TransAmounts> ReadTransAmounts(std::uint32_t trans) try {
    constexpr std::size_t usualLines = 32;
    if (!CompanyFile::Active()) return std::nullopt;
    Statement lines("SELECT rec, payItem, hasPayItem, minor, amount_state, amount FROM line WHERE trans = ? "
                    "ORDER BY position");
    TransAmounts read;
    // The header is read while the query is on a row, so that both see the same state of the file.
    if (!lines.Bind(1, trans).Step() || !TransTable().Load(trans, read.head)) return std::nullopt;
    read.lines.reserve(usualLines);
    do {
        LineTable().Core().ThrowIfReadIsRefused(static_cast<std::uint32_t>(lines.Int(0)));
        read.lines.push_back({static_cast<std::uint32_t>(lines.Int(1)),
                              lines.Int(2) != 0,
                              lines.Int(3) != 0,
                              {static_cast<std::uint8_t>(lines.Int(4)), lines.Int(5)}});
    } while (lines.Step());
    return read;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return std::nullopt;
}
