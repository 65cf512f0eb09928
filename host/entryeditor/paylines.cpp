#include "host/entryeditor/paylines.h"

#include "host/ledgerentries/calcpayitem.h"

namespace {
std::uint32_t NumberOf(const CAbstractEdListElement& element) {
    return static_cast<std::uint32_t>(element.GetRecNum());
}

template <class Element>
void LoadIfDifferent(Element& element, std::uint32_t record) {
    if (NumberOf(element) != record) element.SetRecNum(static_cast<std::int32_t>(record));
}

bool IsUsable(std::uint32_t account) {
    constexpr std::uint8_t AccountRecord::*flag = &AccountRecord::deleted;
    std::uint8_t deleted = 0;
    return account != 0 && AccountRecord::Table().LoadMember(account, flag, deleted) && !deleted;
}
} // namespace

LineRecord LineOf(const CCalcPayItem& item) {
    LineRecord line;
    line.payItem = NumberOf(item);
    line.hasPayItem = 1;
    line.amount = item.amount;
    line.wageBase = item.wageBase;
    line.incomeSubjectToTax = item.taxableWages;
    line.tipsWageBase = item.tipsWageBase;
    line.quantity = item.quantity;
    line.hours = item.hours;
    line.rate = item.rate;
    line.payClass = NumberOf(item.payClass);
    line.memo = item.memo;
    line.customerJob = NumberOf(item.customerJob);
    line.serviceItem = NumberOf(item.serviceItem);
    line.workersCompCode = NumberOf(item.workersCompCode);
    line.expensesByJob = item.expensesByJob;
    line.ytdBefore = item.ytdBefore;
    line.ddAccountName = item.ddAccountName;
    line.ddRoutingNumber = item.ddRoutingNumber;
    line.ddAccountNumber = item.ddAccountNumber;
    line.ddAccountKind = item.ddAccountKind;
    return line;
}

// An item that could not be read keeps its record number but has the fields of a new one.
bool IsRead(const CPayItem& item) { return item.IsValid() || item.Fields().deleted; }

bool IsCompanyPaid(const CPayItem& item) {
    return item.GetPayItemType() == ContributionItem || item.IsCompanyPaidTax();
}

std::vector<LineRecord> BookItem(const CCalcPayItem& item) {
    if (item.GetRecNum() == 0) return {LineRecord()};
    if (!IsRead(item)) {
        throw StoreError(StoreError::Kind::Failed, "A payroll item cannot be read from the company file. Try again; if "
                                                   "it fails again, restore a backup copy.");
    }
    const PayItemRecord& setup = item.Fields();
    LineRecord line = LineOf(item);
    if (!IsCompanyPaid(item)) {
        line.account = IsUsable(setup.liabilityAccount) ? setup.liabilityAccount : setup.expenseAccount;
        return {line};
    }
    LineRecord minor = line;
    line.major = 1;
    line.account = setup.expenseAccount;
    minor.minor = 1;
    minor.account = setup.liabilityAccount;
    minor.amount = -line.amount;
    return {line, minor};
}

void AddItemTargets(TransTag& trans, const CCalcPayItem& item) {
    for (LineRecord& line : BookItem(item)) {
        LineRecord& added = trans.AddTarget().Fields();
        line.position = added.position;
        added = std::move(line);
    }
}

void ReadItem(const LineRecord& line, CCalcPayItem& item) {
    if (NumberOf(item) != line.payItem) item.SetRecNum(static_cast<std::int32_t>(line.payItem));
    item.amount = line.amount;
    item.wageBase = line.wageBase;
    item.taxableWages = line.incomeSubjectToTax;
    item.tipsWageBase = line.tipsWageBase;
    item.quantity = line.quantity;
    item.hours = line.hours;
    item.rate = line.rate;
    LoadIfDifferent(item.payClass, line.payClass);
    item.memo = line.memo;
    LoadIfDifferent(item.customerJob, line.customerJob);
    LoadIfDifferent(item.serviceItem, line.serviceItem);
    LoadIfDifferent(item.workersCompCode, line.workersCompCode);
    item.expensesByJob = line.expensesByJob;
    item.ytdBefore = line.ytdBefore;
    item.ddAccountName = line.ddAccountName;
    item.ddRoutingNumber = line.ddRoutingNumber;
    item.ddAccountNumber = line.ddAccountNumber;
    item.ddAccountKind = line.ddAccountKind;
}

BalType BalancingAmount(const TransTag& trans) {
    BalType sum = BalFromCents(0);
    for (std::int32_t i = 1; i <= trans.GetNumTargets(); ++i) {
        sum = BalAdd(sum, trans.GetTarget(i)->Fields().amount);
    }
    return -sum;
}
