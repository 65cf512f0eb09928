// Finds payroll items, and completes their fields before they are stored.
#include "host/ledgerentries/payitemsearch.h"

#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/ledgerentries/testing.h"
#include "host/recordstore/records.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"

#include <algorithm>
#include <iterator>

namespace {

template <class... Values>
std::int32_t FindItem(const char* condition, Values... values) {
    if (!CompanyFile::Active()) return 0;
    const std::string sql = "SELECT rec FROM pay_item WHERE deleted = 0 AND ";
    Statement find(sql + condition + " ORDER BY rec LIMIT 1");
    int parameter = 0;
    (find.Bind(++parameter, static_cast<std::int64_t>(values)), ...);
    return find.Step() ? static_cast<std::int32_t>(find.Int(0)) : 0;
}

struct StartupItem {
    std::int16_t special;
    const char* name;
    std::int16_t type;
    std::uint8_t employeePaid;
    std::int16_t w2Tracking;
};
// The taxes come first, so that they exist when the wage items that affect them are created.
constexpr StartupItem startupItems[] = {
    {FederalWithholding, "Federal Withholding", FederalTaxItem, 1, federalTaxTracking},
    {SocialSecurityCompany, "Social Security Company", FederalTaxItem, 0, socialSecurityCompanyTracking},
    {SocialSecurityEmployee, "Social Security Employee", FederalTaxItem, 1, socialSecurityEmployeeTracking},
    {MedicareCompany, "Medicare Company", FederalTaxItem, 0, medicareCompanyTracking},
    {MedicareEmployee, "Medicare Employee", FederalTaxItem, 1, medicareEmployeeTracking},
    {FederalUnemployment, "Federal Unemployment", FederalTaxItem, 0, futaTracking},
    {AdvanceEarnedIncomeCredit, "Advance Earned Income Credit", FederalTaxItem, 1, earnedIncomeCreditTracking},
    {SpecialSalary, "Salary", SalaryItem, 0, wagesTracking},
    {SalarySick, "Sick Salary", SalaryItem, 0, wagesTracking},
    {SalaryVacation, "Vacation Salary", SalaryItem, 0, wagesTracking},
    {HourlySick, "Sick Hourly", HourlyItem, 0, wagesTracking},
    {HourlyVacation, "Vacation Hourly", HourlyItem, 0, wagesTracking},
    {DirectDeposit, "Direct Deposit", DirectDepositItem, 0, noTracking},
    {WorkersComp, "Workers Compensation", ContributionItem, 0, noTracking},
};

void SetAccounts(CCPayItem& item) {
    const std::int16_t type = item.GetPayItemType();
    if (type == DirectDepositItem) {
        item.SetLiabilityAccount(CAccnt::FindSpecial(DirectDepositLiabilities));
    } else if (type != SalaryItem && type != HourlyItem) {
        item.SetLiabilityAccount(CAccnt::FindSpecial(PayrollLiabilities));
    }
    if (type == SalaryItem || type == HourlyItem || type == ContributionItem || item.IsCompanyPaidTax()) {
        item.SetExpenseAccount(CAccnt::FindSpecial(PayrollExpenses));
    }
}

// A tax has one place on the W-2, which follows from its kind and payer. Returns noTracking for other items, and for a
// local tax without a locality of its own.
std::int16_t TaxTracking(const CCPayItem& item) {
    const bool employeePaid = item.GetIsEmployeeRec() != 0;
    switch (item.GetPayItemType()) {
    case FederalTaxItem: {
        const auto startup = std::ranges::find(startupItems, item.GetSpecial(), &StartupItem::special);
        return startup == std::end(startupItems) ? noTracking : startup->w2Tracking;
    }
    case StateWithholdingItem: return stateIncomeTaxTracking;
    case StateDisabilityItem: return employeePaid ? disabilityEmployeeTracking : disabilityCompanyTracking;
    case StateUnemploymentItem: return employeePaid ? unemploymentEmployeeTracking : unemploymentCompanyTracking;
    case OtherTaxItem:
        if (item.GetLocality() == 0 || item.GetLocality() == otherLocalTax) return noTracking;
        return employeePaid ? localTaxTracking : localTaxCompanyTracking;
    default: return noTracking;
    }
}

bool CreateStartupItem(const StartupItem& startup) {
    const ReadWatch reads;
    if (CCPayItem().FindSpecialPayItem(startup.special).IsValid()) return true;
    CCPayItem item(CCPayItem::newRecord);
    item.SetPayItemType(startup.type);
    item.SetSpecial(startup.special);
    item.SetIsEmployeeRec(startup.employeePaid);
    item.SetW2Tracking(startup.w2Tracking);
    item.SetFUTA_Credit(startup.special == FederalUnemployment);
    item.SetUniqueName(startup.name);
    SetAccounts(item);
    if (reads.Failed()) return false; // the item may exist already, or would lack its name or an account
    return item.SetupPaymentTemplate() >= 0 && item.Save() && item.SetDefaultTaxability() >= 0;
}

// Creates all the items or none: a tax that is created after the wage items would not apply to them.
template <class IsWanted>
bool CreateStartupItems(IsWanted isWanted) try {
    RollbackOnExit transaction;
    if (!transaction) return false;
    for (const StartupItem& startup : startupItems) {
        if (isWanted(startup) && !CreateStartupItem(startup)) return false;
    }
    return transaction.Commit();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}
} // namespace

// ---- finding

CCPayItem& CCPayItem::FindSpecialPayItem(std::int16_t special) {
    SetRecNum(special ? FindItem("special = ?", special) : 0);
    return *this;
}

CCPayItem& CCPayItem::FindStatePayItem(std::int16_t type, VxEnumerations::StateType state, std::int16_t member) {
    const std::int16_t employeePaid = member == EmployeePaid;
    SetRecNum(member == EitherPayer
                  ? FindItem("type = ? AND state = ?", type, state)
                  : FindItem("type = ? AND state = ? AND employee_paid = ?", type, state, employeePaid));
    return *this;
}

CCPayItem& CCPayItem::FindLocalityPayItem() {
    const std::int16_t locality = GetLocality();
    SetRecNum(locality ? FindItem("locality = ?", locality) : 0);
    return *this;
}

bool CCPayItem::AnyOvertimeItemsExist() {
    return std::ranges::any_of(Records<CCPayItem>(AllRecordsView, ShowInactive), PayItemIsOvertime);
}

// ---- names

bool CCPayItem::SetUniqueName(Util::TextView text) {
    const ReadWatch reads;
    std::string name = CutToWidth(text, PayItemRecord::nameWidth);
    for (std::int32_t number = 2; IsNameTaken(name) && CompanyFile::Active(); ++number) {
        if (reads.Failed()) return false;
        const std::string end = ' ' + std::to_string(number);
        name = CutToWidth(text, PayItemRecord::nameWidth - static_cast<std::int32_t>(end.size())) + end;
    }
    SetName(name);
    return true;
}

Util::Status CCPayItem::ValidateName(Util::TextView text) const {
    if (text.empty()) return Util::Status::GetFailed();
    return IsNameTaken(text) ? Util::Status(nameTaken) : Util::Status::GetSucceeded();
}

bool CCPayItem::TrimSpacesAndResolveNameConflicts(bool resolve, bool& needsWrite) {
    const std::string before = GetName();
    Util::TString name = before;
    name.TrimLeft();
    name.TrimRight();
    if (!resolve) SetName(name);
    else if (!SetUniqueName(name)) return true;
    if (GetName() != before) needsWrite = true;
    return !resolve && IsNameTaken(name);
}

// ---- completing

void CCPayItem::FixDiskRecord(std::int32_t, std::int32_t, std::int32_t) {
    if (!IsTax()) return;
    if (!IsNotNew() && GetW2Tracking() == noTracking) SetW2Tracking(TaxTracking(*this));
    if (!IsNotNew() && IsLocalTax() && GetState() == 0) SetState(GetLocalityState(GetLocality()));
    if (!m_item->liabilityAccount) SetLiabilityAccount(CAccnt::FindSpecial(PayrollLiabilities));
    if (IsCompanyPaidTax() && !m_item->expenseAccount) SetExpenseAccount(CAccnt::FindSpecial(PayrollExpenses));
}

std::int32_t CCPayItem::SetupPaymentTemplate() {
    if (LedgerTests::paymentTemplateResult < 0) return LedgerTests::paymentTemplateResult;
    if (m_item->ruleFrequency != m_item->depositFrequency) {
        m_item.Set(&PayItemRecord::ruleFrequency, m_item->depositFrequency);
    }
    return 0;
}

std::int32_t CCPayItem::CanMerge(const CCPayItem& into) const {
    // A company-paid item is booked as a pair of lines, whose amounts would count with the wrong sign on another item.
    const auto isPair = [](const CCPayItem& item) {
        return item.GetPayItemType() == ContributionItem || item.IsCompanyPaidTax();
    };
    return IsValid() && into.IsValid() && *this != into && isPair(*this) == isPair(into) ? 0 : -1;
}

bool SetStartupDDItem() {
    return CreateStartupItems([](const StartupItem& startup) { return startup.special == DirectDeposit; });
}

bool SetStartupPayItem(std::int32_t) {
    return CreateStartupItems([](const StartupItem&) { return true; });
}

bool RewriteFUTA(std::int16_t credit) {
    CCPayItem item;
    item.FindSpecialPayItem(FederalUnemployment);
    const WriteLockGuard lock(item);
    if (!lock) return false;
    item.SetFUTA_Credit(credit != 0);
    return item.WriteToDisk(WriteChanged);
}
