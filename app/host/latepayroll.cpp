#include "app/host/latepayroll.h"

#include "app/host/edits.h"
#include "app/host/paycheckquery.h"
#include "app/host/paydates.h"
#include "host/journalengine/views.h"
#include "host/ledgerentries/name.h"
#include "host/postings/paycheck.h"
#include "host/storehost/transactionguards.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"

#include <memory>
#include <set>

namespace host {
namespace {

DQEWrapper LateQuery(std::uint8_t everSent, bool isVoid) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Date, Col::Transaction, Col::Employee});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::Equal, everSent);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, isVoid);
    query.SetStatement(Col::Date, SelectOp::Less, FirstDateInTime());
    return query;
}

// No deadline applies to a paycheck that the company has paid itself and only uploads, such as its history.
DQEWrapper LateOnServiceQuery(std::uint8_t everSent) {
    DQEWrapper query = LateQuery(everSent, /*isVoid=*/false);
    query.SetStatement(Col::OnService, SelectOp::Equal, true);
    return query;
}

Payrolls LatePayrolls(std::uint8_t everSent) {
    if (!AnyServiceIsInUse()) return {}; // no deadline applies
    DQEWrapper query = LateOnServiceQuery(everSent);
    Payrolls late;
    for (bool row = rows::Run(query); row; row = query.Next()) {
        late[query.GetDateType(0)].push_back(query.GetTransPtrType(1));
    }
    return late;
}

// Returns the voids that were never sent and would bar the recreated paychecks on `day`: those of an earlier quarter,
// and those of the same employees. They cannot be sent first, since a send takes all that waits.
Payrolls VoidsInTheWay(DateType32 day) {
    if (!TaxServiceIsActive()) return {};
    std::set<std::int32_t> employees;
    DQEWrapper late = LateOnServiceQuery(NeverSent);
    for (bool row = rows::Run(late); row; row = late.Next()) employees.insert(late.GetInt(2));
    Payrolls voids;
    DQEWrapper query = LateQuery(NeverSent, /*isVoid=*/true);
    for (bool row = rows::Run(query); row; row = query.Next()) {
        const DateType32 date = query.GetDateType(0);
        if (DateToQuarter(date) < DateToQuarter(day) || employees.contains(query.GetInt(2)))
            voids[date].push_back(query.GetTransPtrType(1));
    }
    return voids;
}

std::vector<std::uint32_t> Records(const Payrolls& payrolls) {
    std::vector<std::uint32_t> records;
    for (const auto& [date, paychecks] : payrolls) records.insert(records.end(), paychecks.begin(), paychecks.end());
    return records;
}

std::string PrintedChecks(const Payrolls& payrolls) {
    std::string numbers;
    for (const std::uint32_t record : Records(payrolls)) {
        TransTag paycheck;
        if (!TransTag::ReadTrans(record, &paycheck)) continue; // the renewal fails on it too
        const TransRecord& head = paycheck.GetMaster()->Fields();
        if (head.toBePrinted || head.document.empty() || !paycheck.GetTarget(0)->GetAmount().IsNonZero()) continue;
        numbers += (numbers.empty() ? "" : ", ") + head.document;
    }
    return numbers;
}

// Names the employees whose late deposits become checks, because direct deposit has ended; "" for none.
std::string FormerDeposits(const Payrolls& late) {
    std::string names;
    if (DirectDepositIsInUse()) return names;
    for (const std::uint32_t record : Records(late)) {
        TransTag paycheck;
        if (!TransTag::ReadTrans(record, &paycheck) || !HasDirectDepositTarget(paycheck)) continue;
        names += (names.empty() ? "" : ", ") + paycheck.GetTarget(0)->GetName().GetName().str();
    }
    return names;
}

EditResult NotRead() { return {EditOutcome::Failed, 0, "A paycheck could not be read."}; }

EditResult Delete(std::uint32_t record) {
    std::unique_ptr<CPaycheck> paycheck;
    return CPaycheck::Create(record, nullptr, paycheck) < 0 ? NotRead() : DeleteTransaction(*paycheck);
}

// The tax service allows no new paycheck while the employee or the previous quarter has an unsent one of another date.
// So all late paychecks are deleted first, and their successors share one date.
EditResult RenewAll(const Payrolls& late, const Payrolls& voids, DateType32 day, const DateOverrides& overridden) {
    const EditResult notWritten{EditOutcome::Failed, 0, "The company file could not be written."};
    RollbackOnExit all;
    if (!all) return notWritten;
    if (LateNeverSent() != late || VoidsInTheWay(day) != voids || SoonestPayDate() != day)
        return {EditOutcome::InUse, 0, "Another user has changed the payroll meanwhile."};
    std::vector<std::unique_ptr<CPaycheck>> copies;
    for (const std::uint32_t record : Records(late)) {
        if (!copies.emplace_back(CopyPaycheck(record))) return NotRead();
        if (const EditResult deleted = Delete(record); !deleted) return deleted;
    }
    for (const std::uint32_t record : Records(voids)) {
        if (const EditResult deleted = Delete(record); !deleted) return deleted;
    }
    const CheckedPayDate date(day, overridden);
    for (const auto& copy : copies) {
        if (const EditResult saved = SaveWithNewTaxes(*copy, date); !saved) return saved;
    }
    return all.Commit() ? EditResult() : notWritten;
}

// The date can only be checked once the late paychecks are deleted, and nobody else can write until that is committed.
// So if the check needs the user, the renewal is rolled back, and repeated after the answer.
EditResult Renew(const Payrolls& late, const Payrolls& voids, DateType32 day) {
    DateOverrides overridden;
    EditResult result;
    do {
        result = RenewAll(late, voids, day, overridden);
    } while (OverridePayDate(result, overridden));
    return result;
}

} // namespace

Payrolls LateNeverSent() { return LatePayrolls(NeverSent); }

Payrolls LateUnanswered() { return LatePayrolls(SentUnanswered); }

Renewal RenewPayrolls(const Payrolls& late) {
    Renewal renewal;
    renewal.date = SoonestPayDate();
    renewal.deletedVoids = VoidsInTheWay(renewal.date);
    renewal.printedChecks = PrintedChecks(late);
    renewal.formerDeposits = FormerDeposits(late);
    renewal.result = Renew(late, renewal.deletedVoids, renewal.date);
    return renewal;
}

} // namespace host
