/*
 * Searches for unmarked paychecks by creation day and marks them one by one until the upload limit
 * is reached. Mark works through the list it is given, then searches again behind the last record
 * it passed, so search.after is both the loop's cursor and the position that store keeps for the
 * next batch. Each record goes through ChangePaycheck inside one surrounding transaction, and the
 * outcome decides whether the batch moves past it or stops before it.
 */
#include "sync/paycheckbatch.h"

#include "host/corekit/log.h"
#include "service/crewlanehelper.h"
#include "service/uploadwindow.h"
#include "sync/cloudmarkinghandler.h"
#include "sync/paycheckchange.h"

#include <algorithm>

namespace {

DQEWrapper QueryOf(const PaycheckSearch& search, DQE::AggregationType aggregation) {
    DQEWrapper query(true);
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Transaction, aggregation);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetStatement(Col::IsDraft, SelectOp::Equal, false);
    // With after = 100, an ascending search takes records from 101 on and a descending one from 99
    // down. Zero must add no condition, because a descending search below 0 would find nothing.
    if (search.after != 0) {
        query.SetStatement(
            Col::Transaction, search.order == DQE::Ascending ? SelectOp::Greater : SelectOp::Less, search.after);
    }
    query.SetStatement(Col::OnlineState, SelectOp::NotEqual, ONLINE_TO_SEND);
    query.SetStatement(
        Col::CreatedAt, SelectOp::AtLeast, CrewlaneHelper::ConvertDateToTimeStamp(search.firstDay, false));
    query.SetStatement(Col::CreatedAt, SelectOp::AtMost, CrewlaneHelper::ConvertDateToTimeStamp(search.lastDay, true));
    return query;
}

} // namespace

Util::Status PaycheckSearch::Find(std::vector<std::uint32_t>& paychecks, std::int32_t limit) const {
    paychecks.clear();
    DQEWrapper query = QueryOf(*this, DQE::NoAggregation);
    query.SetSorting(Col::Transaction, order);
    query.SetLimit(static_cast<std::uint32_t>(limit));
    const Util::Status status = query.DoQuery();
    for (bool row = query.First(); row; row = query.Next()) paychecks.push_back(query.GetTransPtrType(0));
    return status;
}

std::optional<std::int32_t> PaycheckSearch::Count() const {
    DQEWrapper query = QueryOf(*this, DQE::Count);
    if (!query.DoQuery().Succeeded()) return std::nullopt;
    return query.First() ? query.GetInt(0) : 0;
}

// If the waiting paychecks cannot be counted, the total starts at the threshold, so Room() is 0.
// With a threshold of 50 and 48 waiting, it is 2.
PaycheckBatch::PaycheckBatch(std::int32_t threshold)
    : m_threshold(threshold), m_total(PaychecksForUpload().value_or(threshold)) {}

bool PaycheckBatch::Mark(PaycheckSearch search, std::vector<std::uint32_t> paychecks,
                         const std::function<bool(std::uint32_t)>& store, const std::function<void()>& afterEach) {
    // Without the transaction, a file that is busy for a moment would make paychecks fail, and failed paychecks are
    // never tried again.
    RollbackOnExit transaction;
    if (!transaction) return false;
    const std::uint32_t start = search.after;
    const auto process = [&](std::uint32_t record) {
        if (!MarkPaycheck(record)) return false;
        search.after = record;
        // This also keeps Find from being called with a limit of 0. The paycheck just handled is
        // already in search.after, so the next batch begins behind it.
        if (Room() == 0) return false;
        if (afterEach) afterEach();
        return true;
    };
    while (!paychecks.empty() && std::ranges::all_of(paychecks, process)) {
        if (!search.Find(paychecks, Room()).Succeeded()) return false;
    }
    // If no paycheck was passed, there is no new position to store. A failed store skips the
    // commit, and the marks are rolled back.
    return (search.after == start || store(search.after)) && transaction.Commit();
}

bool PaycheckBatch::MarkPaycheck(std::uint32_t record) {
    bool skipped = false;
    const PaycheckChange change = ChangePaycheck(record, [&](CPaycheck& paycheck) {
        EmployeeManagement::PayrollTransactionProxy proxy(paycheck);
        skipped = IsUnacknowledgedDeposit(proxy);
        return !skipped && EmployeeManagement::CreateCloudMarkingHandler(true)->ProcessSavedPaycheck(proxy).Succeeded();
    });
    switch (change) {
    case PaycheckChange::Done:
        ++m_marked;
        ++m_total;
        return true;
    case PaycheckChange::InUse: return false;
    // An unacknowledged deposit is passed without being counted. A paycheck that the handler
    // refused ends the batch, so that it comes up again.
    case PaycheckChange::Declined: return skipped;
    case PaycheckChange::NotLoaded: Log::Error("Could not load paycheck for masterRecNum=%lu", record); break;
    case PaycheckChange::NotSaved: Log::Error("Could not save paycheck for masterRecNum=%lu", record); break;
    }
    ++m_failed; // one damaged paycheck must not hold up the others
    return true;
}
