#include "app/latepayroll.h"

#include "app/host/edits.h"
#include "app/paycheckquery.h"
#include "app/paydates.h"
#include "foundation/psdates.h"
#include "foundation/psidqueries.h"
#include "host/journalengine/views.h"
#include "host/postings/paycheck.h"
#include "host/storehost/transactionguards.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"

#include <iostream>
#include <memory>
#include <set>

namespace {

DQEWrapper LateQuery(std::uint8_t everSent, bool isVoid) {
    DQEWrapper query = rows::Select(RowKind::Paychecks, {Col::Date, Col::Transaction, Col::Employee});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::Equal, everSent);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, isVoid);
    const auto days = static_cast<std::int16_t>(GetFundingModelFromDB());
    query.SetStatement(Col::Date, SelectOp::Less, GetCutoffDateForWarning(days));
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

// Returns the numbers of those paychecks that were printed as checks, such as "1016, 1017".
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

host::EditResult NotRead() { return {host::EditOutcome::Failed, 0, "A paycheck could not be read."}; }

host::EditResult Delete(std::uint32_t record) {
    std::unique_ptr<CPaycheck> paycheck;
    return CPaycheck::Create(record, nullptr, paycheck) < 0 ? NotRead() : host::DeleteTransaction(*paycheck);
}

// The tax service allows no new paycheck while the employee or the previous quarter has an unsent one of another date.
// So all late paychecks are deleted first, and their successors share one date.
host::EditResult RenewAll(const Payrolls& late, const Payrolls& voids, DateType32 day,
                          const host::DateOverrides& overridden) {
    const host::EditResult notWritten{host::EditOutcome::Failed, 0, "The company file could not be written."};
    RollbackOnExit all;
    if (!all) return notWritten;
    if (LateNeverSent() != late || VoidsInTheWay(day) != voids || SoonestPayDate() != day)
        return {host::EditOutcome::InUse, 0, "Another user has changed the payroll meanwhile."};
    std::vector<std::unique_ptr<CPaycheck>> copies;
    for (const std::uint32_t record : Records(late)) {
        if (!copies.emplace_back(host::CopyPaycheck(record))) return NotRead();
        if (const host::EditResult deleted = Delete(record); !deleted) return deleted;
    }
    for (const std::uint32_t record : Records(voids)) {
        if (const host::EditResult deleted = Delete(record); !deleted) return deleted;
    }
    const host::CheckedPayDate date(day, overridden);
    for (const auto& copy : copies) {
        if (const host::EditResult saved = host::SaveWithNewTaxes(*copy, date); !saved) return saved;
    }
    return all.Commit() ? host::EditResult() : notWritten;
}

// The date can only be checked once the late paychecks are deleted, and nobody else can write until that is committed.
// So if the check needs the user, the renewal is rolled back, and repeated after the answer.
host::EditResult Renew(const Payrolls& late, const Payrolls& voids, DateType32 day) {
    AgreeToNewQuarter();
    host::DateOverrides overridden;
    host::EditResult result;
    do {
        result = RenewAll(late, voids, day, overridden);
    } while (host::OverridePayDate(result, overridden));
    return result;
}

} // namespace

Payrolls LateNeverSent() { return LatePayrolls(NeverSent); }

Payrolls LateUnanswered() { return LatePayrolls(SentUnanswered); }

bool RenewPayrolls(const Payrolls& late) {
    if (late.empty()) return true;
    const DateType32 day = SoonestPayDate();
    const Payrolls voids = VoidsInTheWay(day);
    const std::string printed = PrintedChecks(late);
    if (const host::EditResult result = Renew(late, voids, day); !result) {
        std::cout << "It is too late for the payroll of " << DateToString(late.begin()->first, FourDigitYear).str()
                  << ", and it could not be recreated for a later date. " << result.reason
                  << "\nNo paycheck was changed. Try again.\n";
        return false;
    }
    for (const auto& [date, paychecks] : late) {
        std::cout << paychecks.size() << " paychecks of " << DateToString(date, FourDigitYear).str()
                  << " never reached the payroll service, and it is too late for their date. They are recreated for "
                  << DateToString(day, FourDigitYear).str() << ".\n\n";
    }
    if (!printed.empty()) {
        std::cout << "These printed checks are replaced: " << printed
                  << ". Destroy them. Whoever has already been given one must not get the new check too.\n\n";
    }
    for (const auto& [date, paychecks] : voids) {
        std::cout << "Void paychecks of " << DateToString(date, FourDigitYear).str()
                  << " that were never sent either are deleted.\n\n";
    }
    return true;
}
