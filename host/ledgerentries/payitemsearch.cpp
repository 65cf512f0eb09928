// Finding payroll items, and what is completed on them before they are stored.
#include "host/ledgerentries/payitemsearch.h"

#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/ledgerentries/testing.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"

namespace {
constexpr std::int32_t payItemNameWidth = 31;

template <class... Values>
std::int32_t FindItem(const char* condition, Values... values) {
    if (!CompanyFile::Active()) return 0;
    const std::string sql = "SELECT rec FROM pay_item WHERE deleted = 0 AND ";
    Statement find(sql + condition + " ORDER BY rec LIMIT 1");
    int place = 0;
    (find.Bind(++place, static_cast<std::int64_t>(values)), ...);
    return find.Step() ? static_cast<std::int32_t>(find.Int(0)) : 0;
}

struct StartupItem {
    std::int16_t special;
    const char* name;
    std::int16_t type;
    std::uint8_t employeePaid;
    std::int16_t w2Tracking;
};
// Taxes stand first, so that the wages after them can affect them.
constexpr StartupItem startupItems[] = {
    {FederalWithholding, "Federal Withholding", FederalTaxItem, 1, 20},
    {SocialSecurityCompany, "Social Security Company", FederalTaxItem, 0, 40},
    {SocialSecurityEmployee, "Social Security Employee", FederalTaxItem, 1, 22},
    {MedicareCompany, "Medicare Company", FederalTaxItem, 0, 41},
    {MedicareEmployee, "Medicare Employee", FederalTaxItem, 1, 23},
    {FederalUnemployment, "Federal Unemployment", FederalTaxItem, 0, 44},
    {AdvanceEarnedIncomeCredit, "Advance Earned Income Credit", FederalTaxItem, 1, 5},
    {SpecialSalary, "Salary", SalaryItem, 0, wagesTracking},
    {SalarySick, "Sick Salary", SalaryItem, 0, wagesTracking},
    {SalaryVacation, "Vacation Salary", SalaryItem, 0, wagesTracking},
    {HourlySick, "Sick Hourly", HourlyItem, 0, wagesTracking},
    {HourlyVacation, "Vacation Hourly", HourlyItem, 0, wagesTracking},
    {DirectDeposit, "Direct Deposit", DirectDepositItem, 0, 0},
    {WorkersComp, "Workers Compensation", ContributionItem, 0, 0},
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

void MakeStartupItem(const StartupItem& one) {
    const ReadWatch reads;
    if (CCPayItem().FindSpecialPayItem(one.special).IsValid()) return;
    CCPayItem item(CCPayItem::newRecord);
    item.SetPayItemType(one.type);
    item.SetSpecial(one.special);
    item.SetIsEmployeeRec(one.employeePaid);
    item.SetW2Tracking(one.w2Tracking);
    item.SetFUTA_Credit(one.special == FederalUnemployment);
    item.SetUniqueName(one.name);
    SetAccounts(item);
    if (reads.Failed()) return; // the item may exist already, or would lack its name or an account
    RollbackOnExit transaction; // no wage item without its taxes
    if (!transaction || item.SetupPaymentTemplate() < 0) return;
    if (item.Save() && item.SetDefaultTaxability() >= 0) transaction.Commit();
}
} // namespace

// ---- finding

CCPayItem& CCPayItem::FindSpecialPayItem(std::int16_t special) {
    SetRecNum(special ? FindItem("special = ?", special) : 0);
    return *this;
}

CCPayItem& CCPayItem::FindStatePayItem(std::int16_t type, VxEnumerations::StateType state, std::int16_t member) {
    constexpr std::int16_t either = 3;
    const std::int16_t employeePaid = member == 2;
    SetRecNum(member == either ? FindItem("type = ? AND state = ?", type, state)
                               : FindItem("type = ? AND state = ? AND employee_paid = ?", type, state, employeePaid));
    return *this;
}

CCPayItem& CCPayItem::FindLocalityPayItem() {
    const std::int16_t locality = GetLocality();
    SetRecNum(locality ? FindItem("locality = ?", locality) : 0);
    return *this;
}

bool CCPayItem::AnyOvertimeItemsExist() {
    CCPayItem item;
    EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    for (items.First(item); item.IsValid(); items.Next(item)) {
        if (PayItemIsOvertime(item)) return true;
    }
    return false;
}

// ---- names

bool CCPayItem::SetUniqueName(Util::TextView text) {
    const ReadWatch reads;
    std::string name = CutToWidth(text, payItemNameWidth);
    for (std::int32_t number = 2; IsNameTaken(name) && CompanyFile::Active(); ++number) {
        if (reads.Failed()) return false;
        const std::string end = ' ' + std::to_string(number);
        name = CutToWidth(text, payItemNameWidth - static_cast<std::int32_t>(end.size())) + end;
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
    return IsValid() && into.IsValid() && *this != into ? 0 : -1;
}

void SetStartupDDItem() {
    for (const StartupItem& one : startupItems) {
        if (one.special == DirectDeposit) MakeStartupItem(one);
    }
}

void SetStartupPayItem(std::int32_t) {
    for (const StartupItem& one : startupItems) MakeStartupItem(one);
}

void RewriteFUTA(std::int16_t credit) {
    CCPayItem item;
    item.FindSpecialPayItem(FederalUnemployment);
    const WriteLockGuard lock(item);
    if (!lock) return;
    item.SetFUTA_Credit(credit != 0);
    item.WriteToDisk(WriteChanged);
}
