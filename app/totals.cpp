#include "app/commands.h"

#include "app/state.h"
#include "app/terminal/words.h"
#include "app/terminaldesk.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/money.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/formsemployees.h"
#include "wizards/totalsaccumulator.h"

#include <cstdio>
#include <optional>

namespace {

constexpr std::int32_t firstYear = 1900, lastYear = 9998, quartersInYear = 4;

// Returns nothing if there is no such argument.
std::optional<std::int32_t> NumberAt(std::size_t place, const Arguments& arguments, std::int32_t first,
                                     std::int32_t last) {
    if (place >= arguments.size()) return {};
    const std::optional<std::int32_t> number = terminal::ToNumber(arguments[place]);
    if (!number || *number < first || *number > last || arguments.size() > 2)
        throw UsageError("totals takes a year with four digits, a quarter from 1 to 4, and one company at most.");
    return number;
}

std::string Money(double dollars) { return Money2Str(Double2Bal(dollars, BalDollar)); }

void PrintRow(const std::string& name, const std::string& wages, const std::string& tax = "") {
    std::string row = Util::FormatText("  %-34s %16s %16s", name.c_str(), wages.c_str(), tax.c_str());
    row.erase(row.find_last_not_of(' ') + 1);
    std::printf("%s\n", row.c_str());
}

// Taxes are booked as negative amounts and printed as positive ones.
void PrintTax(const std::string& name, double wages, double tax) { PrintRow(name, Money(wages), Money(-tax)); }

void PrintGeneral(const GeneralTotals& totals) {
    PrintRow("Gross pay", Money(totals.GetGrossPay()));
    PrintRow("Net pay", Money(totals.GetNetPay()));
    PrintTax("Federal income tax", totals.GetFedWages(), totals.GetFedTaxWithheld());
    PrintTax("Social Security, withheld", totals.GetSocSecWages(), totals.GetSocSecWithheld());
    PrintTax("Social Security, company", totals.GetSocSecWagesCompany(),
             totals.GetSocSecLiab() - totals.GetSocSecWithheld());
    if (totals.GetSocSecTips() != 0) PrintRow("Social Security tips", Money(totals.GetSocSecTips()));
    PrintTax("Medicare, withheld", totals.GetMedicareWages(), totals.GetMedicareWithheld());
    PrintRow("Medicare, company", "", Money(totals.GetMedicareWithheld() - totals.GetMedicareLiab()));
    PrintTax("Federal unemployment", totals.GetTaxableFUTAWages(), totals.GetFUTALiab());
    if (totals.GetEIC() != 0) PrintRow("Advance earned income credit", "", Money(-totals.GetEIC()));
}

// The range of dates is one period, so there is one record of general totals at most.
void PrintWagesAndTaxes(const std::string& heading, const PayrollTotalsList& general, const PayrollTotalsList& taxes) {
    if (general.IsEmpty()) return;
    std::printf("\n%-36s %16s %16s\n", heading.c_str(), "wages", "tax");
    for (const PayrollTotalsBase* record : general) PrintGeneral(dynamic_cast<const GeneralTotals&>(*record));
    for (const PayrollTotalsBase* record : taxes) {
        const auto& tax = dynamic_cast<const TaxItemTotals&>(*record);
        const PayrollItemInfo& item = tax.GetPayItemInfo();
        if (item.IsTax()) PrintTax(item.GetName(), tax.GetTaxableWagesAndTips(), tax.GetAmount());
    }
}

void PrintEmployees(PayrollTotalsAccumulator& totals) {
    const ReadWatch reads;
    for (const std::int32_t employee : GetFormsEmployeeElflist(0, "", "")) {
        PrintWagesAndTaxes(CName(employee).GetName(), totals.GetGeneralTotalsListByEmployee(employee),
                           totals.GetTaxItemTotalsListByEmployee(employee));
    }
    if (reads.Failed()) throw ReadFailure("The employees");
}

void PrintPayments(const PayrollTotalsList& payments) {
    if (payments.IsEmpty()) {
        std::printf("\nNo taxes were paid for this period.\n");
        return;
    }
    std::printf("\n%-36s %16s %16s\n", "Tax payments for this period", "paid on", "amount");
    BalType sum;
    for (const PayrollTotalsBase* record : payments) {
        const auto& payment = dynamic_cast<const TaxPaymentTotals&>(*record);
        PrintRow(payment.GetPayItemInfo().GetName(), DateToString(payment.GetTxDate(), FourDigitYear),
                 Money(payment.GetPaymentAmount()));
        sum = BalAdd(sum, Double2Bal(payment.GetPaymentAmount(), BalDollar));
    }
    PrintRow("All payments", "", Money2Str(sum));
}

} // namespace

int ShowTotals(const Arguments& arguments, const std::string& company) {
    const std::optional<std::int32_t> year = NumberAt(0, arguments, firstYear, lastYear);
    const std::optional<std::int32_t> quarter = NumberAt(1, arguments, 1, quartersInYear);
    const state::Session session(company);

    PayrollTotalsCalcParams params;
    params.breakout = quarter ? VxEnumerations::BreakoutByQuarter : VxEnumerations::BreakoutByYear;
    params.employeeTaxItemTotals = true;
    const std::int32_t firstQuarter = DateToQuarter({1, 1, year.value_or(GetSystemDate().GetYear())});
    const DateType32 begin = QuarterToDate(firstQuarter + quarter.value_or(1) - 1, FirstDayOfPeriod);
    const DateType32 end = QuarterToDate(firstQuarter + quarter.value_or(quartersInYear) - 1, LastDayOfPeriod);
    PayrollTotalsAccumulator totals(begin, end, params);
    if (!totals.AccumulateTotals()) throw ReadFailure("The payroll");

    Terminal().EndLine();
    std::printf("%s: payroll from %s to %s\n", PrefGetPrefHandle()->GetCompanyName().c_str(),
                DateToString(begin, FourDigitYear).c_str(), DateToString(end, FourDigitYear).c_str());
    if (totals.GetCompanyGeneralTotalsList().IsEmpty()) std::printf("\nNobody was paid in this period.\n");
    PrintWagesAndTaxes("All employees", totals.GetCompanyGeneralTotalsList(), totals.GetCompanyTaxItemTotalsList());
    PrintEmployees(totals);
    PrintPayments(totals.GetCompanyTaxPaymentTotalsList());
    return 0;
}
