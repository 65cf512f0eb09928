#include "host/journalengine/marks.h"

#include "host/hostbase/clocktime.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

#include <algorithm>

namespace {
using Numbers = std::span<const std::uint32_t>;

// Removes the consecutive numbers at the start of `numbers`, which must not be empty, and returns them.
Numbers TakeRun(Numbers& numbers) {
    std::size_t count = 1;
    while (count < numbers.size() && numbers[count] == std::int64_t{numbers[count - 1]} + 1) ++count;
    const Numbers run = numbers.first(count);
    numbers = numbers.subspan(count);
    return run;
}

bool WriteIsRefused(std::uint32_t trans) {
    return HasRefusals() && IsRefused(StoreOperation::Write, {.table = TransTable().Core().Name(), .record = trans});
}
} // namespace

std::optional<std::vector<TransMarks>> ReadTransMarks(Numbers transactions) try {
    std::vector<TransMarks> marks(transactions.size());
    const StoreSnapshot snapshot;
    Statement rows("SELECT rec, view, payrollDate, payee, payrollServiceID, payrollEverSent FROM trans "
                   "WHERE rec BETWEEN ? AND ?");
    const auto number = [&](int column) { return static_cast<std::uint32_t>(rows.Int(column)); };
    for (std::size_t done = 0; !transactions.empty();) {
        const Numbers run = TakeRun(transactions);
        rows.Bind(1, run.front()).Bind(2, run.back());
        while (rows.Step()) {
            const std::uint32_t trans = number(0);
            TransTable().Core().ThrowIfReadIsRefused(trans);
            marks.at(done + (trans - run.front())) = {
                trans,     static_cast<TViewType>(rows.Int(1)), DateType32::FromRaw(number(2)), number(3),
                number(4), static_cast<std::uint8_t>(number(5))};
        }
        done += run.size();
    }
    return marks;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return std::nullopt;
}

std::size_t StoreTransMarks(Numbers transactions, std::uint8_t payrollEverSent,
                            std::optional<OnlineStateType> onlineState) {
    std::size_t stored = 0;
    try {
        // SQLite rewrites the index of every column that is named, so the online state is named only if it changes.
        Statement update(std::string("UPDATE trans SET payrollEverSent = ?3, modTime = max(?4, modTime + 1)") +
                         (onlineState ? ", onlineState = ?5" : "") + " WHERE rec BETWEEN ?1 AND ?2");
        Statement changed("SELECT changes()");
        update.Bind(3, payrollEverSent).Bind(4, GetVXSystemTime());
        if (onlineState) update.Bind(5, *onlineState);
        for (Numbers rest(transactions.begin(), std::ranges::find_if(transactions, WriteIsRefused)); !rest.empty();) {
            const Numbers run = TakeRun(rest);
            update.Bind(1, run.front()).Bind(2, run.back()).Step();
            if (!changed.Step() || changed.Int(0) != std::ssize(run)) break;
            changed.Reset();
            stored += run.size();
        }
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
    }
    return stored;
}
