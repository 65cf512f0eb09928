/*
 * Turns a paycheck into the figures of its paystub. The constructor gathers the data once: Content
 * puts each pay line into a section and keeps one year-to-date amount for each payroll item. The
 * getters then pick a section and either sum its lines or convert them to line items, so totals
 * and lists rest on the same lines. The paystub keeps a pointer to the paycheck, which must
 * outlive it. Call IsValid first, because a paystub can be built from a null paycheck but many
 * getters read through that pointer.
 */
#include "host/wagecalc/paystub.h"

#include "host/companysettings/prefs.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/money.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/wagecalc/codes.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/yeartodate.h"

#include <list>
#include <map>
#include <set>
#include <string>

using Section = PaystubSection;

// The section decides which total a line enters. Additions, deductions and contributions split on
// whether they affect taxes: a deduction that does is PreTax, and one that does not is AdjustNet.
// Types not listed are taxes or belong to no section, and the latter enter no total or list.
PaystubSection PaystubSectionOf(const CCPayItem& item) {
    switch (item.GetPayItemType()) {
    case SalaryItem:
    case HourlyItem:
    case CommissionItem:
    case BonusItem: return Section::Earnings;
    case AdditionItem: return item.AffectsTaxes() ? Section::Earnings : Section::AdjustNet;
    case DeductionItem: return item.AffectsTaxes() ? Section::PreTax : Section::AdjustNet;
    case ContributionItem: return item.AffectsTaxes() ? Section::TaxCompany : Section::NonTaxCompany;
    case DirectDepositItem: return Section::Deposit;
    default: return item.IsTax() ? Section::Tax : Section::None;
    }
}

const char* PaystubCategoryName(PaystubSection section) {
    switch (section) {
    case Section::Earnings: return "EarningItem";
    case Section::PreTax: return "PreTaxItem";
    case Section::AdjustNet: return "AdjNetPayItem";
    case Section::Tax: return "TaxItem";
    case Section::Deposit: return "DDItem";
    case Section::NonTaxCompany: return "NontaxCompanyItem";
    case Section::TaxCompany: return "TaxCompanyItem";
    case Section::None: break;
    }
    return "";
}

namespace EmployeeManagement {
namespace {
// An amount that never had a value counts as zero in a sum.
struct Total {
    // Starting from an explicit zero makes a section without lines total zero.
    BalType amount = BalFromCents(0);
    BalType yearToDate = BalFromCents(0);

    Total& operator+=(const Total& other) {
        amount = BalAdd(amount, other.amount);
        yearToDate = BalAdd(yearToDate, other.yearToDate);
        return *this;
    }
};

// The expense account wins; the liability account is named only if there is no valid expense
// account.
Util::TString AccountName(const CCPayItem& item) {
    const CAccnt expense = item.GetExpenseAccount();
    return (expense.IsValid() ? expense : item.GetLiabilityAccount()).GetQualifiedNameNoANum();
}

// The year-to-date amount is passed in because it belongs to the payroll item as a whole, while
// the other values come from this one line. A quantity without a value becomes an empty text, not
// a zero.
PaystubLineItem ItemOf(const CCalcPayItem& line, BalType yearToDate) {
    return {.name = line.GetName(),
            .quantityAmount = line.quantity.HasValue() ? Money2Str(line.quantity) : Util::TString(),
            .quantityTime = TimeToString(line.hours),
            .rate = line.rate,
            .currentAmount = line.amount,
            .yearToDateAmount = yearToDate,
            .incomeSubjectToTax = line.taxableWages,
            .wageBase = line.wageBase,
            .employeePaid = line.GetIsEmployeeRec() != 0,
            .uniqueId = line.GetListID(),
            .accountName = AccountName(line)};
}
} // namespace

struct ExportablePaystubImpl::Content {
    explicit Content(CPaycheck* check) : paycheck(check) {
        if (!check) return;
        // The employee must be set before AddEarlierItems, which looks up the year's items for
        // that employee.
        employee.SetRecNum(check->GetPayee().GetRecNum());
        using Kind = CCalcPayrollTransaction;
        for (const std::int32_t kind : {Kind::salaryLines, Kind::hourlyLines, Kind::commissionLines, Kind::taxLines,
                                        Kind::otherLines, Kind::depositLines}) {
            for (std::int32_t n = 0; n < check->GetNumPayLines(kind); ++n) Add(check->GetPayLine(kind, n));
        }
        for (std::int32_t n = 0; n < check->NumWorkersCompItem(); ++n) Add(check->GetNthWorkersCompItem(n));
        // This must follow the paycheck's own lines, since it skips the items they have entered in
        // yearToDate. A paycheck that was never recorded gets no such lines.
        if (check->GetRecNum() != 0) AddEarlierItems();
    }

    void Add(const CCalcPayItem* line) {
        if (!line || !line->IsValid()) return;
        const BalType before = YearToDateBefore(*paycheck, *line);
        // The earlier amount enters the map with the item's first line only; further lines just
        // add their own amount. With 500.00 before and lines of 100.00 and 50.00, the entry
        // becomes 600.00 and then 650.00, so the 500.00 is not counted twice.
        const auto [item, isFirst] = yearToDate.try_emplace(line->GetRecNum(), BalAdd(BalFromCents(0), before));
        item->second = BalAdd(item->second, line->amount);
        // A line with neither a current nor an earlier amount is not shown, but its item stays in
        // the map. A zero line with 200.00 from earlier in the year is kept.
        if (line->amount.IsNonZero() || before.IsNonZero()) lines.emplace_back(PaystubSectionOf(*line), line);
    }

    // Adds a line without an amount for each item that has a year-to-date amount but no line on this paycheck. Direct
    // deposits are left out: they are not pay, and they have no year-to-date amount on a paystub.
    void AddEarlierItems() {
        for (const std::int32_t item : VXPayrollYTDGetPayItemList(employee, paycheck->GetPeriodDate())) {
            // The map also holds items whose lines were not shown, so those are not added a second
            // time.
            if (yearToDate.contains(item)) continue;
            CCalcPayItem& line = earlierLines.emplace_back(item);
            if (line.IsDirDep()) continue;
            // With a zero amount, Add keeps the line only if the item has an earlier amount, and
            // the item's year-to-date entry equals that amount.
            line.amount = BalFromCents(0);
            Add(&line);
        }
    }

    template <class Use>
    void Each(Section section, Use use) const {
        for (const auto& [lineSection, line] : lines) {
            if (lineSection == section) use(*line);
        }
    }
    std::vector<PaystubLineItem> Items(Section section) const {
        std::vector<PaystubLineItem> items;
        // The lookup cannot fail, as Add enters the item in the map before it stores the line. Two
        // lines of one item both show the item's full year-to-date amount.
        Each(
            section, [&](const CCalcPayItem& line) { items.push_back(ItemOf(line, yearToDate.at(line.GetRecNum()))); });
        return items;
    }
    // Sums the section's lines, except company-paid taxes.
    Total Sum(Section section) const {
        Total total;
        // The items whose year-to-date amount is already in the total. In the example of 100.00
        // and 50.00 after 500.00, the current sum is 150.00 and the yearly sum is 650.00; adding
        // it for each line would give 1300.00.
        std::set<std::int32_t> counted;
        Each(section, [&](const CCalcPayItem& line) {
            // Such taxes stay in the list of tax items but do not lower the employee's net pay.
            if (line.IsCompanyPaidTax()) return;
            const bool isFirst = counted.insert(line.GetRecNum()).second;
            total += {line.amount, isFirst ? yearToDate.at(line.GetRecNum()) : BalType()};
        });
        return total;
    }
    // Adds the sections without changing signs, so deductions and withheld taxes have to be
    // negative: 1000.00, -50.00 and -200.00 give 750.00. Company contributions and deposits do not
    // take part.
    Total Net() const {
        Total total = Sum(Section::Earnings);
        for (const Section section : {Section::PreTax, Section::AdjustNet, Section::Tax}) total += Sum(section);
        return total;
    }

    // Not owned, and null if the paystub was built without a paycheck.
    CPaycheck* paycheck;
    CPayrollEmployee employee;
    std::vector<std::pair<Section, const CCalcPayItem*>> lines;
    std::map<std::int32_t, BalType> yearToDate; // by payroll item, with all its lines on this paycheck
    // A list, because its elements keep their addresses as it grows; with a vector the pointers in
    // `lines` would dangle.
    std::list<CCalcPayItem> earlierLines;       // `lines` points into it
    std::string companyMessage;
};

ExportablePaystubImpl::ExportablePaystubImpl(CPaycheck* paycheck) : m_content(std::make_unique<Content>(paycheck)) {}
// Defined here because Content must be a complete type where it is destroyed.
ExportablePaystubImpl::~ExportablePaystubImpl() = default;

// Needs a recorded paycheck and an employee that was found. The null test comes first, as the
// record number is read through the pointer.
bool ExportablePaystubImpl::IsValid() const {
    return m_content->paycheck && m_content->paycheck->GetRecNum() != 0 && m_content->employee.IsValid();
}

std::int32_t ExportablePaystubImpl::GetPaycheckID() const {
    return static_cast<std::int32_t>(m_content->paycheck->GetPayrollServiceID());
}

Util::TString ExportablePaystubImpl::GetUniqueID() const { return m_content->paycheck->GetListID(); }

// A check that is still to be printed reports no number, whatever its document field holds.
Util::TString ExportablePaystubImpl::GetCheckNumber() const {
    return m_content->paycheck->GetToBePrinted() ? Util::TString() : m_content->paycheck->GetDocument();
}

std::int32_t ExportablePaystubImpl::GetCreateTimeStamp() const {
    return static_cast<std::int32_t>(m_content->paycheck->GetTimeStamp());
}

std::int32_t ExportablePaystubImpl::GetModTimeStamp() const {
    return static_cast<std::int32_t>(m_content->paycheck->GetModTime());
}

void ExportablePaystubImpl::GetEmployeeInfo(PaystubEmployeeInfo& info) const {
    const CPayrollEmployee& employee = m_content->employee;
    info.uniqueId = employee.GetListID();
    info.firstName = employee.GetFirst();
    info.middleName = employee.GetMi();
    info.lastName = employee.GetLast();
    for (std::int16_t line = 1; line <= 4; ++line) info.address.lines[line - 1u] = employee.GetAddr(line);
    // The tax ID passes through Masked before it is stored, so receivers of `info` get that form
    // only.
    info.ssn = Masked(employee.GetTaxID());
    info.federalFilingStatus = FilingStatusName(employee.GetFedFilingStatus());
    info.federalFilingStatusCode = static_cast<std::int16_t>(employee.GetFedFilingStatus());
    info.stateFilingStatus = FilingStatusName(employee.GetStateFilingStatus());
    info.stateFilingStatusCode = static_cast<std::int16_t>(employee.GetStateFilingStatus());
    info.federalAllowances = employee.GetFedAllowances();
    info.stateAllowances = employee.GetStateAllowances();
    info.federalExtra = employee.GetFedExtra();
    info.stateExtra = employee.GetStateExtra();
    info.taxFilingState = GetStateStringInfo(employee.GetSWHState());
    info.createTimeStamp = static_cast<std::int32_t>(employee.GetTimeStamp());
    info.modTimeStamp = static_cast<std::int32_t>(employee.GetModTimeStamp());
    info.federalClaimDependents = employee.GetFedDependentAmount();
    info.federalOtherIncome = employee.GetFedOtherIncomeAmount();
    info.federalDeductions = employee.GetFedDeductionAmount();
    info.federalMultipleJobs = employee.GetFedMultipleJobs() != 0;
    info.federalW4Preference = employee.GetFedW4Year() == W4SecondForm ? "2" : "1";
}

void ExportablePaystubImpl::GetEmployerInfo(PaystubEmployerInfo& info) const {
    const PrefsTag* company = PrefGetPrefHandle();
    // Without company preferences `info` keeps what it held before.
    if (!company) return;
    info.name = company->GetCompanyName();
    info.address.lines = company->GetAddressLines();
    info.agencyId = company->GetEmpID();
    std::string all;
    // Puts the separator only between texts that are not empty: "A", "" and "B" give "A, B".
    const auto append = [&all](const Util::TString& text) {
        if (!text.IsEmpty()) all += (all.empty() ? "" : ", ") + text.str();
    };
    append(info.name);
    for (const Util::TString& line : info.address.lines) append(line);
    append(info.agencyId);
    info.nameAddressFederalId = all;
}

void ExportablePaystubImpl::GetPayPeriod(PaystubPayPeriod& period) const {
    const CPaycheck& paycheck = *m_content->paycheck;
    period = {paycheck.GetPayPeriodBegin(), paycheck.GetPayPeriodEnd(), paycheck.GetDate()};
}

// Each of these totals is summed from the lines at the time of the call; nothing is cached.
BalType ExportablePaystubImpl::GetGrossPay() const { return m_content->Sum(Section::Earnings).amount; }
BalType ExportablePaystubImpl::GetYTDGrossPay() const { return m_content->Sum(Section::Earnings).yearToDate; }
BalType ExportablePaystubImpl::GetNetPay() const { return m_content->Net().amount; }
BalType ExportablePaystubImpl::GetYTDNetPay() const { return m_content->Net().yearToDate; }
// The sum of the adjustments alone, not the net pay after them.
BalType ExportablePaystubImpl::GetAdjustedNetPay() const { return m_content->Sum(Section::AdjustNet).amount; }
BalType ExportablePaystubImpl::GetYTDAdjustedNetPay() const { return m_content->Sum(Section::AdjustNet).yearToDate; }
BalType ExportablePaystubImpl::GetTaxes() const { return m_content->Sum(Section::Tax).amount; }
BalType ExportablePaystubImpl::GetYTDTaxes() const { return m_content->Sum(Section::Tax).yearToDate; }
BalType ExportablePaystubImpl::GetPreTaxDeductions() const { return m_content->Sum(Section::PreTax).amount; }
BalType ExportablePaystubImpl::GetYTDPreTaxDeductions() const { return m_content->Sum(Section::PreTax).yearToDate; }

// Replaces the contents of `items`, as do the getters for the other sections that use Items.
void ExportablePaystubImpl::GetEarningsLineItems(std::vector<PaystubLineItem>& items) const {
    items = m_content->Items(Section::Earnings);
}
void ExportablePaystubImpl::GetPreTaxDeductionLineItems(std::vector<PaystubLineItem>& items) const {
    items = m_content->Items(Section::PreTax);
}
void ExportablePaystubImpl::GetAdjNetPayLineItems(std::vector<PaystubLineItem>& items) const {
    items = m_content->Items(Section::AdjustNet);
}
void ExportablePaystubImpl::GetTaxLineItems(std::vector<PaystubLineItem>& items) const {
    items = m_content->Items(Section::Tax);
}
void ExportablePaystubImpl::GetNonTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const {
    items = m_content->Items(Section::NonTaxCompany);
}
void ExportablePaystubImpl::GetTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const {
    items = m_content->Items(Section::TaxCompany);
}

// Appends to `items` instead of replacing them, so a vector that is used twice holds the deposits
// twice. Deposits have their own item type because they carry account details and no year-to-date
// amount.
void ExportablePaystubImpl::GetDirectDepositLineItems(std::vector<PaystubDirectDepositLineItem>& items) const {
    m_content->Each(Section::Deposit, [&](const CCalcPayItem& line) {
        items.push_back({line.GetName(), line.amount, line.GetListID(), AccountName(line), line.ddAccountName,
                         line.ddRoutingNumber, Masked(line.ddAccountNumber), line.ddAccountKind});
    });
}

// Also appends, with sick time before vacation. A kind of time off appears only if the company's
// preferences print it, under the name chosen there, and without preferences nothing is added.
void ExportablePaystubImpl::GetPaidTimeOffLineItems(std::vector<PaystubPaidTimeOffLineItem>& items) const {
    const PrefsTag* company = PrefGetPrefHandle();
    if (!company) return;
    const CPayrollEmployee& employee = m_content->employee;
    const auto add = [&](const Util::TString& name, TimeType balance, TimeType used) {
        items.push_back({name, TimeToString(balance), TimeToString(used), {}, {}});
    };
    if (company->GetPrintSick()) add(company->GetSickPrintAs(), employee.GetSickAccrued(), employee.GetSickUsed());
    if (company->GetPrintVac()) {
        add(company->GetVacPrintAs(), employee.GetVacationAccrued(), employee.GetVacationUsed());
    }
}

void ExportablePaystubImpl::GetUserMessages(std::vector<Util::TString>& messages) const {
    const Util::TString memo = m_content->paycheck->GetMemo();
    if (!memo.IsEmpty()) messages.push_back(memo);
}

// Returns the text last given to SetPaystubMessage, which therefore has to be called first; an
// empty message adds nothing.
void ExportablePaystubImpl::GetCompanyMessages(std::vector<Util::TString>& messages) const {
    if (!m_content->companyMessage.empty()) messages.push_back(m_content->companyMessage);
}

void ExportablePaystubImpl::SetPaystubMessage(Util::TextView message) { m_content->companyMessage = message; }

} // namespace EmployeeManagement
