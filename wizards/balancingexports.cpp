#include "wizards/balancingexports.h"

#include "host/companysettings/prefs.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/yeartodate.h"
#include "service/preservicedata.h"
#include "service/psdates.h"

namespace {

constexpr std::int32_t quartersInYear = CPreServiceDisburseAdviceData::quartersInYear;

std::int32_t IndexOfQuarter(DateType32 date) { return static_cast<std::int32_t>(QuarterIndexOf(date)); }

} // namespace

std::int32_t GetQTStartFiling() {
    const DateType32 start = GetPreferences()->GetDtSuggstActDate();
    return IndexOfQuarter(start) + (start.GetYear() == GetSystemDate().GetYear() ? 0 : quartersInYear);
}

std::int32_t IsQTStartCorrect(std::int32_t quarter) {
    const DateType32 today = GetSystemDate();
    const bool startsNow = quarter == IndexOfQuarter(today);
    const DateType32 start = startsNow ? today : QuarterToDate(DateToQuarter(today) + 1, FirstDayOfPeriod);
    const bool isEarly = start.GetYear() != today.GetYear();
    const ReadWatch reads;
    const bool hasLaterPayroll = FuturePayrollTxExist(today);
    if (reads.Failed()) return StartNotStored;
    if (isEarly && hasLaterPayroll) return StartBarredByNextYear;

    PrefsTag& prefs = *PrefGetPrefHandle();
    prefs.SetSignUpDate(today);
    prefs.SetDtSuggstActDate(start);
    prefs.SetBIsEarlySignUp(isEarly);
    if (!PrefsWriteAll(PrefGroupCompany)) return StartNotStored;
    if (hasLaterPayroll) return StartHasLaterPayroll;
    return startsNow ? StartsThisQuarter : isEarly ? StartsNextYear : StartsNextQuarter;
}

BalType GetEmpYTDInfo(const CName& employee, std::int32_t which) {
    BalType sum = BalFromCents(0);
    if (!employee.IsValid()) return sum;
    const DateType32 today = GetSystemDate();
    for (const std::int32_t item : VXPayrollYTDGetPayItemList(employee, today)) {
        if (CCPayItem(item).GetW2Tracking() != wagesTracking) continue;
        const auto year = VXPayrollStoredYTD::CreateInstance(item, today, &employee, VXPayrollStoredYTD::OfEmployee);
        if (which == YTDWageBase) sum = BalAdd(sum, year.wageBase);
        if (which == YTDTipsWageBase) sum = BalAdd(sum, year.tipsWageBase);
        if (which == YTDAmount) sum = BalAdd(sum, year.amount);
    }
    return sum;
}
