#include "app/latepayroll.h"

#include "app/host/edits.h"
#include "app/paydates.h"
#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/postings/paycheck.h"
#include "host/storehost/companyfile.h"
#include "include/foundation/psdates.h"
#include "include/internal/servicestates.h"
#include "include/service/serviceutils.h"

#include <cstdint>
#include <iostream>
#include <memory>
#include <stdexcept>
#include <vector>

namespace {

std::vector<std::uint32_t> LatePaychecks() {
    constexpr std::uint32_t paychecks = 253;
    const auto column = [](std::uint32_t number) { return ColumnId(paychecks * 65536 + number); };
    DQEWrapper query;
    query.SetTrans(paychecks);
    query.SetSelect(column(1786)); // transaction
    query.SetStatement(column(1080), SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(column(746), SelectOp::Equal, false); // ever sent, also without an answer: it may be paid
    query.SetStatement(column(884), SelectOp::Equal, false); // void
    const auto days = static_cast<std::int16_t>(GetFundingModelFromDB());
    query.SetStatement(column(1784), SelectOp::Less, GetCutoffDateForWarning(days)); // pay date
    if (!query.DoQuery().Succeeded()) throw std::runtime_error("The paychecks could not be read.");
    std::vector<std::uint32_t> found;
    for (bool row = query.First(); row; row = query.Next()) found.push_back(query.GetTransPtrType(0));
    return found;
}

host::EditResult Renew(std::uint32_t record, DateType32 day) {
    const host::EditResult notWritten{host::EditOutcome::Failed, 0, "The company file could not be written."};
    const std::unique_ptr<CPaycheck> fresh = host::CopyPaycheck(record);
    std::unique_ptr<CPaycheck> late;
    if (!fresh || CPaycheck::Create(record, nullptr, late) < 0) {
        return {host::EditOutcome::Failed, 0, "A paycheck could not be read."};
    }
    fresh->SetDate(day);
    StoreTransaction both; // or the employee would be paid twice
    if (!both) return notWritten;
    host::EditResult result = host::SaveTransaction(*fresh);
    if (result) result = host::DeleteTransaction(*late);
    return !result || both.End() ? result : notWritten;
}

}

bool RenewLatePayroll() {
    if (!AnyServiceIsInUse()) return true; // nobody has to be paid in time
    const std::vector<std::uint32_t> late = LatePaychecks();
    if (late.empty()) return true;
    const DateType32 day = SoonestPayDate();
    std::cout << late.size() << " paychecks were never sent, and it is too late for their date. They are written anew for "
              << DateToString(day, 2).str() << ".\n\n";
    for (const std::uint32_t record : late) {
        if (const host::EditResult renewed = Renew(record, day); !renewed) {
            std::cout << renewed.reason << "\n";
            return false;
        }
    }
    return true;
}
