#include "app/host/unrecordedpayroll.h"

#include "app/host/failures.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/ofxmodel/objects.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/servicestates.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace host {
namespace {

// Company preferences.
constexpr char newestPayDate[] = "UNRECORDED_PAYROLL_DATE";
constexpr char newestPeriodEnd[] = "UNRECORDED_PAYROLL_PERIOD_END";
constexpr char tokenBeforeUpdate[] = "TOKEN_BEFORE_UPDATE"; // empty once the update's paychecks have been read

std::string Preference(const char* name) {
    std::string text;
    DBPreferences::GetCompanyDBPreference(name, text); // stays empty if it was never written
    return text;
}

bool SetPreference(const char* name, const std::string& text) {
    return DBPreferences::SetCompanyDBPreference(name, text).Succeeded();
}

std::int64_t Number(const std::string& token) { return std::strtoll(token.c_str(), nullptr, /*base=*/10); }

DateType32 DayOf(const OEDateTimeBase& time) {
    return time.IsEmpty() ? DateType32() : DateType32(time.GetMonth(), time.GetDay(), time.GetFullYear());
}

} // namespace

UnrecordedPayroll ReadUnrecordedPayroll() {
    const ReadWatch reads;
    const UnrecordedPayroll newest{StringToDate(Preference(newestPayDate)), StringToDate(Preference(newestPeriodEnd))};
    if (reads.Failed()) throw ReadFailure("The newest payroll");
    return newest;
}

bool PrepareForUnrecordedPayroll() {
    const ReadWatch reads;
    const std::string before = Preference(tokenBeforeUpdate);
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const std::int64_t token = Number(counters.GetWendraToken().str());
    const bool missed = !before.empty() && Number(before) < token && !TaxServiceIsActive();
    if (reads.Failed()) return false;
    if (missed) return counters.SetWendraToken(Number(before) == 0 ? "" : before);
    return SetPreference(tokenBeforeUpdate, std::to_string(token));
}

bool StoreUnrecordedPayroll(const CPayrollUpdateResponseSummary& update, bool& lacksPayroll) try {
    const ReadWatch reads;
    if (!update.KnowsDeletions()) return false; // the next update brings the same paychecks again
    UnrecordedPayroll newest = ReadUnrecordedPayroll();
    const OEPayrollUpdateData* const data = update.GetUpdateData();
    for (std::uint32_t i = 0; data && i < data->GetNumPayCheckMod(); ++i) {
        const OEPayCheck& paycheck = *data->GetPayCheckMod(i);
        if (!update.LeavesOutPaychecks() && !CPayrollUpdateResponseSummary::HasDepositsOnly(paycheck)) continue;
        lacksPayroll |= CPayrollUpdateResponseSummary::IsUnrecordedVoid(paycheck);
        if (update.NeedsNoRecord(paycheck) || !CPayrollUpdateResponseSummary::IsUnrecordedPaycheck(paycheck)) continue;
        lacksPayroll = true;
        newest.payDate = std::max(newest.payDate, DayOf(paycheck.GetDateTx()));
        newest.periodEnd = std::max(newest.periodEnd, DayOf(paycheck.GetDatePayPeriodEnd()));
    }
    if (reads.Failed()) return false;
    RollbackOnExit transaction;
    return transaction && SetPreference(newestPayDate, DateToString(newest.payDate, FourDigitYear).str()) &&
           SetPreference(newestPeriodEnd, DateToString(newest.periodEnd, FourDigitYear).str()) &&
           SetPreference(tokenBeforeUpdate, "") && transaction.Commit();
} catch (const std::runtime_error&) {
    return false;
}

} // namespace host
