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
#include <sstream>

namespace {

Payrolls LatePayrolls(std::uint8_t everSent) {
    if (!AnyServiceIsInUse()) return {}; // no deadline applies
    DQEWrapper query = rows::Select(RowKind::Paychecks, {Col::Date, Col::Transaction});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::Equal, everSent);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    const auto days = static_cast<std::int16_t>(GetFundingModelFromDB());
    query.SetStatement(Col::Date, SelectOp::Less, GetCutoffDateForWarning(days));
    Payrolls late;
    for (bool row = rows::Run(query); row; row = query.Next()) {
        late[query.GetDateType(0)].push_back(query.GetTransPtrType(1));
    }
    return late;
}

host::EditResult Renew(std::uint32_t record, DateType32 day) {
    const std::unique_ptr<CPaycheck> fresh = host::CopyPaycheck(record);
    std::unique_ptr<CPaycheck> late;
    if (!fresh || CPaycheck::Create(record, nullptr, late) < 0) {
        return {host::EditOutcome::Failed, 0, "A paycheck could not be read."};
    }
    fresh->SetDate(day);
    const host::EditResult deleted = host::DeleteTransaction(*late);
    return deleted ? host::SaveTransaction(*fresh) : deleted;
}

host::EditResult RenewAll(const Payrolls& late, std::ostream& report) {
    const host::EditResult notWritten{host::EditOutcome::Failed, 0, "The company file could not be written."};
    RollbackOnExit all;
    if (!all) return notWritten;
    for (const auto& [date, paychecks] : late) {
        const DateType32 day = SoonestPayDate();
        for (const std::uint32_t record : paychecks) {
            if (const host::EditResult renewed = Renew(record, day); !renewed) return renewed;
        }
        report << paychecks.size() << " paychecks of " << DateToString(date, FourDigitYear).str()
               << " never reached the payroll service, and it is too late for their date. They are recreated for "
               << DateToString(day, FourDigitYear).str() << ".\n\n";
    }
    return all.Commit() ? host::EditResult() : notWritten;
}

} // namespace

Payrolls LateNeverSent() { return LatePayrolls(NeverSent); }

Payrolls LateUnanswered() { return LatePayrolls(SentUnanswered); }

bool RenewPayrolls(const Payrolls& late) {
    if (late.empty()) return true;
    std::ostringstream report;
    const host::EditResult result = RenewAll(late, report);
    if (result) {
        std::cout << report.str();
    } else {
        std::cout << "It is too late for the payroll of " << DateToString(late.begin()->first, FourDigitYear).str()
                  << ", and it could not be recreated for a later date. " << result.reason
                  << "\nNo paycheck was changed. Try again.\n";
    }
    return static_cast<bool>(result);
}
