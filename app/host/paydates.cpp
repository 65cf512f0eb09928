#include "app/host/paydates.h"

#include "app/host/paycheckquery.h"
#include "app/host/unrecordedpayroll.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "service/psdates.h"
#include "service/serviceutils.h"

#include <algorithm>

namespace host {
namespace {

constexpr std::int32_t daysAhead = 7;
constexpr std::int32_t payPeriodDays = 14;

bool HasPayroll(DateType32 day) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction});
    query.SetStatement(Col::Date, SelectOp::Equal, day);
    return rows::Exist(query);
}

// Void paychecks are left out.
DateType32 NewestOfPaid(ColumnId date) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {});
    query.SetSelect(date, DQE::Largest);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    return rows::Run(query) ? query.GetDateType(0) : DateType32();
}

DateType32 FreeBusinessDayFrom(DateType32 day) {
    while (!DateIsBusinessDay(day) || HasPayroll(day)) day = IncDate(day);
    return day;
}

// Whether paychecks of a later quarter are sent or wait to be sent.
bool HasServicePayrollAfter(std::int32_t quarter) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction});
    query.SetStatement(Col::Date, SelectOp::Greater, QuarterToDate(quarter, LastDayOfPeriod));
    query.SetStatement(Col::OnlineState, SelectOp::Greater, ONLINE_NOT_TO_SEND);
    return rows::Exist(query);
}

// The service takes no paycheck of a quarter before one that it has paychecks of, even if those are void.
DateType32 FreeServiceDayFrom(DateType32 day) {
    DateType32 free = FreeBusinessDayFrom(day);
    while (DateSubjectToTaxService(free) && HasServicePayrollAfter(DateToQuarter(free)))
        free = FreeBusinessDayFrom(QuarterToDate(DateToQuarter(free) + 1, FirstDayOfPeriod));
    return free;
}

DateType32 EarliestPayDate() { return std::max(DateAdd(GetSystemDate(), daysAhead), FirstDateInTime()); }

DateType32 RegularPayDateAfter(DateType32 paidUntil) { return DateAdd(paidUntil, payPeriodDays + daysToPayDate); }

bool HasBeenPaid(const CPayrollEmployee& employee) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction});
    query.SetStatement(Col::Employee, SelectOp::Equal, employee.GetRecNum());
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    return rows::Exist(query);
}

// Returns the first day from `first` on at which anybody works here who has been paid before, or `last` if that is
// sooner.
DateType32 NextWorkingDay(DateType32 first, DateType32 last) {
    const ReadWatch reads;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, HideInactive)) {
        const DateType32 day = std::max(first, employee.GetHireDate());
        if (day < last && !HasLeftBefore(day, employee) && HasBeenPaid(employee)) last = day;
    }
    if (reads.Failed()) throw ReadFailure("The list of employees");
    return last;
}

} // namespace

DateType32 NewestPayDate() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {});
    query.SetSelect(Col::Date, DQE::Largest);
    return rows::Run(query) ? query.GetDateType(0) : DateType32();
}

DateType32 NewestPayPeriodEnd() { return std::max(NewestOfPaid(Col::PayPeriodEnd), ReadUnrecordedPayroll().periodEnd); }

bool IsPaidAgain(DateType32 payDate) {
    return payDate > std::max(NewestOfPaid(Col::Date), ReadUnrecordedPayroll().payDate);
}

DateType32 UnrecordedPeriodEnd() {
    const DateType32 end = ReadUnrecordedPayroll().periodEnd;
    return end > NewestOfPaid(Col::PayPeriodEnd) ? end : DateType32();
}

bool HasLeftBefore(DateType32 day, const CPayrollEmployee& employee) {
    return VXPEmpHasBeenReleased(employee) && employee.GetReleaseDate() < day;
}

DateType32 DayBeforeNextPeriod() {
    DateType32 day = NewestPayPeriodEnd();
    if (!day.IsValid()) return day; // there are no paychecks, or the file is damaged
    const DateType32 nextWorkingDay = NextWorkingDay(IncDate(day), GetSystemDate());
    for (DateType32 end = day; end < nextWorkingDay; end = DateAdd(end, payPeriodDays)) day = end;
    return day;
}

DateType32 BusinessDayFrom(DateType32 day) {
    while (!DateIsBusinessDay(day)) day = IncDate(day);
    return day;
}

DateType32 FirstDateInTime() { return PSNextBusinessDay(static_cast<std::int16_t>(GetFundingModelFromDB())); }

DateType32 SoonestPayDate() { return FreeServiceDayFrom(EarliestPayDate()); }

bool NextPayrollIsDue() {
    const DateType32 paidUntil = DayBeforeNextPeriod(), dayAfterPeriod = DateAdd(paidUntil, payPeriodDays + 1);
    return RegularPayDateAfter(paidUntil) <= EarliestPayDate() &&
           NextWorkingDay(IncDate(paidUntil), dayAfterPeriod) < dayAfterPeriod;
}

DateType32 NextPayDate() {
    const DateType32 newest = std::max(NewestOfPaid(Col::Date), ReadUnrecordedPayroll().payDate);
    const DateType32 paidUntil = DayBeforeNextPeriod();
    for (const DateType32 date : {newest, paidUntil}) { // in a damaged file, no pay date or period may follow them
        if (!date.IsZero() && !date.IsValid()) throw ReadFailure("The paychecks");
    }
    return FreeServiceDayFrom(std::max({RegularPayDateAfter(paidUntil), IncDate(newest), EarliestPayDate()}));
}

} // namespace host
