/*
 * Runs the canned queries for paychecks in a given online state and reads the log of deleted
 * paychecks. GetPaycheckRecNums turns a kind into a query name and its parameters, and
 * ProcessQuery executes it and lets ReadRows turn each row into a pair of record numbers. Both
 * kinds of lookup separate an empty result from a failed read, since a caller that took a failure
 * for "nothing to send" would lose data unnoticed.
 */
#include "sync/paycheckonlinedata.h"

#include "foundation/deletedlogs.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/corekit/log.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"

#include <memory>
#include <optional>
#include <string>

namespace EmployeeManagement {

namespace {

// One name can serve two kinds that differ only in the parameter: kinds 0 and 2 both run
// RegularOrVoidedPaychecks, with "0" and "1". The order of the table must follow
// PaycheckOnlineData::Kind.
struct PaycheckQuery {
    const char* name;
    const char* isVoid; // null = either
};

// Indexed by kind.
constexpr PaycheckQuery queries[] = {
    {"RegularOrVoidedPaychecks", "0"},
    {"RegularAndVoidPaychecks", nullptr},
    {"RegularOrVoidedPaychecks", "1"},
    {"DirectDepositOrVoidedPaychecks", "0"},
    {"DirectDepositAndVoidPaychecks", nullptr},
    {"DirectDepositOrVoidedPaychecks", "1"},
    {"AllRegularAndDirectDepositOrVoidedPaychecks", "0"},
    {"AllRegularAndDirectDepositOrVoidedPaychecks", "1"},
    {"AllPaychecks", "0"},
};

// A missing column, an empty value and a value of another type all give no number, so that none of
// them passes for record 0.
std::optional<std::uint32_t> NumberIn(DQE::IDBRow& row, std::int32_t column) {
    constexpr std::int32_t numberType = 1;
    const DQE::IDBColumn* const found = row.GetColumn(column);
    if (!found || !found->HasValue() || found->GetType() != numberType) return std::nullopt;
    return found->GetTimeStamp();
}

// Returns false for a row without a value.
bool ReadRows(DQE::IDBResultSet& rows, std::vector<PaycheckUsageTransRecNum>& paychecks) {
    for (DQE::IDBRow* row = rows.First(); row; row = rows.Next()) {
        const auto master = NumberIn(*row, 0), line = NumberIn(*row, 1);
        if (!master || !line) return false;
        paychecks.push_back({*master, *line});
        Log::Detail("Found Paycheck (MasterRecNum=%d), (TargRecNum=%d)", *master, *line);
    }
    return true;
}

} // namespace

Util::Status PaycheckOnlineData::GetPaycheckRecNums(std::vector<PaycheckUsageTransRecNum>& paychecks, std::int32_t kind,
                                                    std::uint32_t sendState) {
    // The kind arrives as a plain integer and is used as an index, so both ends of the range are
    // checked. The caller's list keeps its contents here, as it is cleared only in ProcessQuery.
    if (kind < 0 || kind >= std::ssize(queries)) return Util::Status::UnknownKind;
    const PaycheckQuery& wanted = queries[kind];
    const std::unique_ptr<DQE::IDBDynamicCannedQuery> query(DQE::DQEFactory::GetDQECannedObject(nullptr, wanted.name));
    if (!query) return Util::Status::Failure;
    Util::Status status = query->SetParameter("paramItemSendState", std::to_string(sendState));
    // For kinds 1 and 4 the parameter stays unset, as their queries cover voided and other
    // paychecks alike.
    if (status.Succeeded() && wanted.isVoid) status = query->SetParameter("paramItemIsVoid", wanted.isVoid);
    if (status.Succeeded())
        status = query->SetParameter("paramDDSpecialCode", std::to_string(SpecialPayItem::DirectDeposit));
    return status.Succeeded() ? ProcessQuery(query.get(), paychecks) : status;
}

Util::Status PaycheckOnlineData::ProcessQuery(DQE::IDBDynamicCannedQuery* query,
                                              std::vector<PaycheckUsageTransRecNum>& paychecks) const {
    paychecks.clear();
    Util::Status status = query->Execute();
    if (!status.Succeeded()) return status;
    const std::unique_ptr<DQE::IDBResultSet> rows(query->GetResultSet());
    // A query that succeeds without a result set counts as one without rows and ends in
    // NothingToDo.
    if (rows && !ReadRows(*rows, paychecks)) {
        status.SetCode(Util::Status::Failure);
        return status;
    }
    status = paychecks.empty() ? Util::Status::NothingToDo : Util::Status::Done;
    if (paychecks.empty()) status.SetMessage("Did not find any paychecks");
    else status.SetMessage(Util::FormatText("Found a total of %d paychecks", paychecks.size()));
    Log::Plain(Util::LogDetail, status.GetStatusMessage());
    return status;
}

Util::Status PaycheckOnlineData::GetDeletedPaycheckIDs(std::vector<std::uint32_t>& ids) {
    ids.clear();
    // The watch must exist before the log is opened and read, so that it notices a failure in
    // either step.
    const ReadWatch reads;
    CWendraDeletedItemsLog log;
    // An ID of 0 marks the end of the log. A failed read could end the loop in the same way, which
    // is why the watch is asked before the list is reported as complete.
    for (std::uint32_t id = log.FirstPaycheck(); id != 0; id = log.NextPaycheck()) ids.push_back(id);
    if (reads.Failed()) return Util::Status::GetFailed();
    Util::Status status = ids.empty() ? Util::Status::NothingToDo : Util::Status::Done;
    if (ids.empty()) {
        status.SetMessage("Found no deleted paychecks for usage reporting");
    } else {
        status.SetMessage("Found %deletedItems% deleted paychecks for usage reporting");
        status.SetAttribute("deletedItems", ids.size());
    }
    return status;
}

void PaycheckOnlineData::ClearDeletedItems() { CWendraDeletedItemsLog().ClearAll(); }

} // namespace EmployeeManagement
