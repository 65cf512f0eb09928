#include "sync/nonddpaychecksunmarker.h"

#include "host/corekit/log.h"
#include "host/hostbase/select.h"
#include "host/hostbase/switches.h"
#include "service/payrollstatus.h"
#include "sync/cloudmarkinghandler.h"
#include "sync/markingsupport.h"
#include "sync/paycheckchange.h"

#include <algorithm>

namespace {

void Track(const std::string& message) { TrackNonDD("PAYCHECKS_UNMARKING", message); }

// Only the first pass over the history marks these paychecks again.
bool WillBeMarkedAgain() {
    const ReadWatch reads;
    return KillSwitchHelper::getInstance().IsFeatureEnabled("HistoricalCloudUpload", "NonDDEnabled") &&
           CompanyPreference(nonDDStarted) != "1" && !reads.Failed();
}

bool GetAllMarkedPaychecks(std::vector<std::uint32_t>& paychecks) {
    try {
        DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction}, true);
        query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
        if (!query.DoQuery().Succeeded()) return false;
        for (bool row = query.First(); row; row = query.Next()) paychecks.push_back(query.GetTransPtrType(0));
        return true;
    } catch (const std::exception&) {
        Log::Error("NonDDPaychecksUnmarker::GetAllMarkedPaychecks: Exception while fetching paycheck data from "
                   "database ");
        Track("Exception_GetAllMarkedPaychecks");
        return false;
    }
}

bool UnmarkPaycheck(std::uint32_t record) {
    const auto unmark = [](CPaycheck& paycheck) {
        EmployeeManagement::PayrollTransactionProxy proxy(paycheck);
        // No marker marks such a deposit again, so it would never be paid.
        return !IsUnacknowledgedDeposit(proxy) &&
               EmployeeManagement::CreateCloudMarkingHandler(true)->UnmarkSavedPaycheck(proxy).Succeeded();
    };
    return ChangePaycheck(record, unmark) == PaycheckChange::Done;
}

void ResetPaychecksMarking() {
    std::vector<std::uint32_t> paychecks;
    if (!GetAllMarkedPaychecks(paychecks)) {
        Log::Trace("NonDDPaychecksUnmarker::ResetPaychecksMarking: GetAllMarkedPaychecks failed");
        return Track("Failure_GetAllMarkedPaychecks");
    }
    const auto unmarked = std::ranges::count_if(paychecks, UnmarkPaycheck);
    const auto failed = std::ssize(paychecks) - unmarked;
    Log::Trace(
        "NonDDPaychecksUnmarker::ResetPaychecksMarking: paychecks unmarked=%d, failed to unmark=%d", unmarked, failed);
    Track(Util::FormatText("NUMPAYCHECKS_UNMARKED=%d; FAILED_UNMARKING=%d", unmarked, failed));
}

} // namespace

NonDDPaychecksUnmarker::NonDDPaychecksUnmarker() : NonDDBaseEntityMarker({NOT_STARTED}, PAYROLL_ITEMS_MARKED) {}

bool NonDDPaychecksUnmarker::MarkEntities() {
    try {
        if (PayrollStatus::GetPaychecksMarkedToSend() == 0) return false;
        Track("REQUIRED");
        if (KillSwitchHelper::getInstance().IsFeatureEnabled("NonDD", "PaycheckUnmarkingEnabled") &&
            WillBeMarkedAgain()) {
            Log::Trace("NonDDPaychecksUnmarker::MarkEntities: Unmarking paychecks");
            ResetPaychecksMarking();
        }
    } catch (...) {
        Log::EncounteredException("NonDDPaychecksUnmarker::MarkEntities");
    }
    return false;
}
