#include "service/psdates.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/product.h"
#include "host/hostbase/select.h"
#include "host/hostbase/working.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/datetime.h"
#include "host/small/editioninfo.h"
#include "host/wagecalc/taxtable.h"
#include "host/windows/clock.h"
#include "resources/texts/working.h"
#include "service/payqueries.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string_view>

namespace {

// Daylight time runs from the second Sunday of March to the first Sunday of November, changing at 2 am.
constexpr std::int32_t minutesBehindUtc = 480, daylightMinutes = -60;
constexpr TimeZone pacific{minutesBehindUtc, {11, 1, 0, 2}, 0, {3, 2, 0, 2}, daylightMinutes};
constexpr std::int32_t closingHour = 17;

std::optional<SystemTime> PacificTime() {
    SystemTime local;
    if (!SystemTimeToTzSpecificLocalTime(pacific, GetSystemTime(), local)) return {};
    return local;
}

// Builds a query for the lines with a payroll item whose effective date is after `end`.
DQEWrapper LinesAfter(DateType32 end) {
    DQEWrapper query;
    query.SetSelect(Col::PayItem);
    query.SetSelect(Col::Transaction);
    query.SetSelect(Col::View);
    query.SetStatement(Col::EffectiveDate, SelectOp::Greater, end);
    query.SetStatement(Col::PayItem, SelectOp::AtLeast, 0);
    return query;
}

bool FindsServiceTransaction(DQEWrapper& query) {
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) {
        Percent(1);
        if (!PSIsOnServiceTaxItem(CCPayItem(query.GetListElementIDType(0)), 0)) continue;
        TargType line;
        if (line.ReadFromMaster(query.GetTransPtrType(1), query.GetInt(2)) && !SourceTargIsVoid(line)) return true;
    }
    return false;
}

char ReleaseLetter(std::int32_t kind) {
    constexpr std::string_view letters = "PABR"; // of the release kinds from 1 on
    return kind >= 1 && kind <= std::ssize(letters) ? letters[static_cast<std::size_t>(kind - 1)] : letters.front();
}

// The start is stored as noon. A host's company file can hold it as local midnight, which is an hour of the evening
// before on a computer further west. The date in UTC is right for either.
DateType32 DayOfServiceStart(std::uint32_t since) {
    constexpr std::uint32_t secondsPerHour = 3600;
    constexpr std::int32_t evening = 18;
    DateType32 day;
    day.Set(since, LocalZone);
    if (since % secondsPerHour == 0 && since >= DateToDateAndTime(day, evening, 0, 0)) day.Set(since, UtcZone);
    return day;
}

enum PaycheckColumn : std::int32_t { DateColumn, EverSentColumn, IDColumn };

// Builds a query for the marked or sent paychecks from two quarters before `quarter` on, the latest first.
DQEWrapper PaychecksAround(std::int32_t quarter) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Date, Col::EverSent, Col::ServiceId});
    query.SetStatement(Col::Date, SelectOp::AtLeast, QuarterToDate(quarter - 2, FirstDayOfPeriod));
    query.SetStatement(Col::OnlineState, SelectOp::Greater, ONLINE_NOT_TO_SEND);
    query.SetSorting(Col::Date, DQE::Descending);
    query.SetSorting(Col::EverSent, DQE::Descending);
    return query;
}

} // namespace

DateType32 GetSystemDateInPST() {
    const auto now = PacificTime();
    return now ? DateType32(now->month, now->day, now->year) : GetSystemDate();
}

bool IsItBeyond5pmPST() {
    const auto now = PacificTime();
    return now && now->hour >= closingHour;
}

DateType32 GetCutoffDateForWarning(std::int16_t businessDays) {
    DateType32 date = GetSystemDateInPST();
    if (businessDays < 0) {
        Log::CheckFailed("dayOffset >= 0");
        return date;
    }
    if (IsItBeyond5pmPST()) date = DateAdd(date, 1);
    while (!DateIsBusinessDay(date)) date = DateAdd(date, 1);
    while (businessDays > 0) {
        date = DateAdd(date, 1);
        if (DateIsBusinessDay(date)) --businessDays;
    }
    return date;
}

DateType32 PSNextBusinessDay(std::int16_t businessDays) { return GetCutoffDateForWarning(businessDays); }

// Noon is on the same day for users in all American time zones.
std::uint32_t TimeOfServiceStart(DateType32 day) {
    constexpr std::int32_t noon = 12;
    return DateToDateAndTime(day, noon, 0, 0);
}

DateType32 GetOnTaxServiceDate() {
    const CPayrollDynPrefs* preferences = GetPPayrollDynPrefs();
    const std::uint32_t since = preferences && TaxServiceIsActive() ? preferences->GetWendraDtActive() : 0;
    return since ? DayOfServiceStart(since) : DateType32();
}

DateType32 PSGetLastValidServiceDate() {
    const DateType32 today = GetSystemDate(), start = GetOnTaxServiceDate();
    // While the tax service starts in a later year, the deposits and voids of this year and the last are still sent.
    const std::int32_t lastYear = today.GetFullYear() - 1;
    return {1, 1, start.GetFullYear() > today.GetFullYear() ? lastYear : std::max(lastYear, start.GetFullYear())};
}

bool DateSubjectToTaxService(const DateType32& date) {
    const DateType32 since = GetOnTaxServiceDate();
    return !since.IsZero() && date.GetFullYear() >= since.GetFullYear();
}

bool PSIsInOnServiceQtr(DateType32 date) {
    return TaxServiceIsActive() && DateToQuarter(date) >= DateToQuarter(GetOnTaxServiceDate());
}

bool TaxServiceIsWantedNextYear() {
    const PrefsTag& company = *GetPreferences();
    return company.GetBIsEarlySignUp() && GetSystemDate() < company.GetDtSuggstActDate();
}

DateType32 PSGetTargDate(TargType* line) {
    return PSGetTargDate(line->GetView(), line->GetDate(), line->GetThruDate());
}

DateType32 PSGetTargDate(TViewType view, const DateType32& date, const DateType32& thruDate) {
    return ViewHasThruDate(view) && thruDate != NullDate ? thruDate : date;
}

std::int32_t PSGetQuarterEditStatus(DateType32 date) {
    const std::int32_t quarter = DateToQuarter(date);
    const std::int32_t previous = quarter - 1;
    const std::int32_t serviceStart = DateToQuarter(FirstDateOfCalYear(GetOnTaxServiceDate()));
    if (quarter < serviceStart) return BeforeService;

    const std::uint32_t serverNextId = GetPPayrollDynPrefs()->GetServerNextPayCheckID();
    std::int32_t found = 0;
    std::int32_t last = 0;
    DQEWrapper paychecks = PaychecksAround(quarter);
    const bool ran = paychecks.DoQuery().Succeeded();
    for (bool row = ran && paychecks.First(); row; row = paychecks.Next()) {
        const std::int32_t rowQuarter = DateToQuarter(paychecks.GetDateType(DateColumn));
        const std::int32_t mark = paychecks.GetInt(EverSentColumn);
        const bool sent = mark != NeverSent;
        const std::uint32_t id = paychecks.GetUnsignedLong(IDColumn);
        const bool acknowledged = sent && mark != SentUnanswered && id != 0 && id < serverNextId;
        if (rowQuarter != last) {
            last = rowQuarter;
            if (rowQuarter <= quarter && found == LaterQuarterUnsent) return found;
            if (rowQuarter <= previous) {
                if (found == QuarterUnacknowledged) return found;
                if (previous < serviceStart) return PreviousBeforeService;
                if (rowQuarter < previous) return NoDecidingPaycheck;
            }
        }
        if (rowQuarter > quarter) {
            if (sent) return LaterQuarterSent;
            found = LaterQuarterUnsent;
        } else if (rowQuarter == quarter) {
            if (acknowledged) return QuarterAcknowledged;
            found = QuarterUnacknowledged;
        } else if (!acknowledged) {
            return PreviousQuarterUnacknowledged;
        }
    }
    if (found) return found;
    return previous < serviceStart ? PreviousBeforeService : NoDecidingPaycheck;
}

char* PSGetQuarterLabel(char* buffer, std::int32_t quarter) {
    if (!buffer) return nullptr;
    const DateType32 first = QuarterToDate(quarter, FirstDayOfPeriod);
    const std::int32_t number = first.GetMonth() % 3 == 1 ? first.GetMonth() / 3 + 1 : 0;
    return std::strcpy(buffer, Util::FormatText("Q%d, %d", number, first.GetFullYear()).c_str());
}

bool FuturePayrollTxExist(DateType32 date) {
    const DateType32 end = QuarterToDate(DateToQuarter(date), LastDayOfPeriod);
    const CDynamicPrefs* preferences = GetPDynPrefs();
    const WorkingDialog working(text::ScanningTransactions, preferences ? preferences->GetTotTargets() : 0);

    DQEWrapper accruals = LinesAfter(end);
    accruals.SetTrans(RowKind::AdjustmentLines);
    accruals.SetTrans(RowKind::PaycheckLines);
    accruals.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MajorHalf);
    if (FindsServiceTransaction(accruals)) return true;

    DQEWrapper payments = LinesAfter(end);
    payments.SetTrans(RowKind::LiabilityPaymentLines);
    return FindsServiceTransaction(payments);
}

OEPayrollDateTime GetOfxCurrentDateTime() {
    OEPayrollDateTime now;
    now.Set(SystemTimeAndTimeTConverter::time());
    return now;
}

bool PSGetAppVerString(Util::TString& out, bool withEdition) {
    const CVXSysVersion version = GetCurrentSystemVersion();
    const CTaxTable* taxTable = CTaxTable::GetTaxTable();
    out = Util::FormatText("%02d.%02d.%c.%d/%lu", version.major, version.minor, ReleaseLetter(version.releaseKind),
                           version.build, taxTable ? taxTable->GetVersion() : 0u);
    const Util::TString edition = withEdition ? CActiveSKU().GetName() : Util::TString();
    if (!edition.IsEmpty()) out += "#" + edition;
    return true;
}
