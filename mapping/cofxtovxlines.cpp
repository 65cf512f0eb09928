// Converts the lines of a downloaded paycheck to the pay-item lines of a new transaction.
#include "mapping/cofxtovx.h"

#include "host/corekit/log.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/paycheck.h"
#include "host/wagecalc/employee.h"
#include "host/windows/results.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"

#include <algorithm>
#include <string>

namespace {

using Trans = CCalcPayrollTransaction;

constexpr std::int16_t inEmployeeSetup = 3; // a disk index

// Adds lines of one kind to a transaction.
class LineAdder {
public:
    LineAdder(Trans& trans, std::int32_t kind) : m_trans(trans), m_kind(kind), m_employee(trans.GetPayee()) {}

    // Returns the line that `convert` has filled, or null on failure.
    template <class Convert>
    CCalcPayItem* Add(Convert convert) {
        CCalcPayItem* const line = m_trans.NewPayLine(m_kind);
        if (!line || convert(line) < 0) return nullptr;
        if (m_employee.GetDiskItemCount(*line) != 0) line->SetDiskIndex(inEmployeeSetup);
        return line;
    }
    void InheritClass(CCalcPayItem& line) const {
        if (!line.payClass.IsValid()) line.payClass = m_trans.GetClass();
    }

private:
    Trans& m_trans;
    std::int32_t m_kind;
    CPayrollEmployee m_employee;
};

template <class Line>
CCPayItem ItemOf(const Line& from) {
    CCPayItem item;
    VXWendraPayItemIDToPayItem(item, from.GetPayrollItemID());
    return item;
}

template <class Line>
BalType AmountOf(const Line& from) {
    return OfxPayrollAmountToVXBalType(from.GetAmount());
}

// Call after the amount is set. Without a downloaded total, the host calculates it when the transaction is saved.
template <class Line>
void ReadYearToDate(const Line& from, CCalcPayItem& line) {
    if (from.ValidateTag(OE_ID_HALVPS_YTDAMT))
        line.ytdBefore = BalSubtract(OfxPayrollAmountToVXBalType(from.GetYtdAmount()), line.amount);
}

// Returns false if the company has no such payroll item: the paycheck would be saved without that pay or tax.
template <class Line>
bool ReadItemAndAmounts(const Line& from, CCalcPayItem& line) {
    line.SetPayItem(ItemOf(from));
    if (!line.IsValid()) {
        Log::CheckFailed("pCalcItem->IsValid()");
        return false;
    }
    line.mark = 1;
    line.amount = AmountOf(from);
    ReadYearToDate(from, line);
    return true;
}

template <class Line>
void ReadWork(const Line& from, CCalcPayItem& line) {
    OfxNameToVXClass(line.payClass, from.GetClass());
    OfxNameToVXName(line.customerJob, from.GetJobName());
    OfxNameToVXItem(line.serviceItem, from.GetServiceItem());
    OfxNameToVXWCCode(line.workersCompCode, from.GetWCCodeName());
}

bool NamesItem(const OETaxLine& from) {
    if (from.ValidateTag(OE_ID_HALVPS_PITEMID)) return true;
    Log::CheckFailed("pOfxTaxLine->ValidateTag (OE_ID_HALVPS_PITEMID)");
    return false;
}

template <std::size_t Size>
std::string TextOf(const char (&field)[Size]) {
    return {field, std::find(field, field + Size, '\0')};
}

void SetDepositAccount(const DirDepAcctTag& account, CCalcPayItem& line) {
    line.rate = account.amount;
    line.ddAccountName = TextOf(account.name);
    line.ddRoutingNumber = TextOf(account.routingNumber);
    line.ddAccountNumber = TextOf(account.accountNumber);
    line.ddAccountKind = account.kind;
}

bool ReadDepositAccount(const OEDirectDepositAccount& from, CCalcPayItem& line) {
    DirDepAcctTag account;
    if (!OfxDirectDepositAccountToVX(from, account)) return false;
    SetDepositAccount(account, line);
    return true;
}

} // namespace

std::int32_t COFXPayCheckToVXTrans::FillInOfxPayItem() {
    std::int32_t result = SetupOfxSalary();
    if (result >= 0) result = SetupOfxHourly();
    if (result >= 0) result = SetupOfxCustom();
    if (result >= 0) result = SetupOfxTax();
    if (result >= 0) SetupOfxIncomeSubjectToTax();
    return result;
}

std::int32_t COFXPayCheckToVXTrans::SetupOfxSalary() {
    m_pTrans->salaryTotal = refBalEmptyDollar;
    LineAdder lines(*m_pTrans, Trans::salaryLines);
    for (std::uint32_t i = 0; i < m_pOfxPayCheck->GetNumSalaryLine(); ++i) {
        const OESalaryLine* const from = m_pOfxPayCheck->GetSalaryLine(i);
        if (!ItemOf(*from).IsValid()) {
            if (AmountOf(*from).IsNonZero()) {
                Log::Error("PS_ERROR: Invalid Payroll item in SALARYLINE\n");
                return E_FAIL;
            }
            Log::Error("PS_ERROR: Skipping SALARYLINE with invalid Payroll item and 0 amount...\n");
            continue;
        }
        CCalcPayItem* const line = lines.Add([&](auto* to) { return OfxSalaryLineToVXCalcPayItem(from, to); });
        if (!line) return E_FAIL;
        BalAddPtr(&m_pTrans->salaryTotal, &line->amount);
        lines.InheritClass(*line);
    }
    return 0;
}

std::int32_t COFXPayCheckToVXTrans::SetupOfxHourly() {
    LineAdder lines(*m_pTrans, Trans::newHourlyLine);
    for (std::uint32_t i = 0; i < m_pOfxPayCheck->GetNumHourlyWageLine(); ++i) {
        const OEHourlyWageLine* const from = m_pOfxPayCheck->GetHourlyWageLine(i);
        CCalcPayItem* const line = lines.Add([&](auto* to) { return OfxHourlyLineToVXCalcPayItem(from, to); });
        if (!line) return E_FAIL;
        lines.InheritClass(*line);
    }
    return 0;
}

std::int32_t COFXPayCheckToVXTrans::SetupOfxCustom() {
    LineAdder lines(*m_pTrans, Trans::otherLines);
    for (std::uint32_t i = 0; i < m_pOfxPayCheck->GetNumAdjustmentLine(); ++i) {
        const OEAdjustmentLine* const from = m_pOfxPayCheck->GetAdjustmentLine(i);
        if (!lines.Add([&](auto* to) { return OfxAdjustmentLineToCalcPayItem(from, to); })) return E_FAIL;
    }
    return 0;
}

std::int32_t COFXPayCheckToVXTrans::SetupOfxTax() {
    LineAdder lines(*m_pTrans, Trans::taxLines);
    const OEPayCheckInfo* const info = m_pOfxPayCheck->GetPayCheckInfo();
    for (std::uint32_t i = 0; i < m_pOfxPayCheck->GetNumTaxLine(); ++i) {
        const OETaxLine* const from = m_pOfxPayCheck->GetTaxLine(i);
        CCalcPayItem* const line = lines.Add([&](auto* to) { return OfxTaxLineToCalcPayItem(from, to); });
        if (!line) return E_FAIL;
        if (info && line->IsCompanyPaidTax()) line->expensesByJob = info->GetProrate();
    }
    return 0;
}

void COFXPayCheckToVXTrans::SetupOfxIncomeSubjectToTax() {
    for (std::int32_t n = 0; CCalcPayItem* const tax = m_pTrans->GetPayLine(Trans::taxLines, n); ++n) {
        // An employee who was exempt has none. Otherwise, the next paycheck would make up for the tax.
        const bool wasExempt =
            tax->taxableWages.HasValue() && !tax->taxableWages.IsNonZero() && !tax->amount.IsNonZero();
        if (!wasExempt) tax->taxableWages = m_pTrans->GetIncomeSubjectToTax(*tax);
    }
}

std::int32_t COFXPayCheckToVXTrans::OfxSalaryLineToVXCalcPayItem(const OESalaryLine* from, CCalcPayItem* line) {
    if (!from->ValidateTag(OE_ID_HALVPS_PITEMID)) {
        Log::CheckFailed("pOfxSalaryLine->ValidateTag (OE_ID_HALVPS_PITEMID)");
        return E_FAIL;
    }
    line->SetPayItem(ItemOf(*from));
    if (!line->IsValid()) {
        Log::Error("PS_ERROR: Invalid Payroll calculation item in SALARYLINE\n");
        return E_FAIL;
    }
    line->mark = 1;
    line->SetRate(AmountOf(*from));
    ReadYearToDate(*from, *line);
    line->hours = OfxPayrollAmountToVXTime(from->GetHours());
    ReadWork(*from, *line);
    return 0;
}

std::int32_t COFXPayCheckToVXTrans::OfxHourlyLineToVXCalcPayItem(const OEHourlyWageLine* from, CCalcPayItem* line) {
    if (!ReadItemAndAmounts(*from, *line)) return E_FAIL;
    line->SetRate(OfxPayrollAmountToVXBalType(from->GetRate()));
    if (line->GetPayItemType() == HourlyItem) line->hours = OfxPayrollAmountToVXTime(from->GetHours());
    ReadWork(*from, *line);
    return S_FALSE;
}

std::int32_t COFXPayCheckToVXTrans::OfxAdjustmentLineToCalcPayItem(const OEAdjustmentLine* from, CCalcPayItem* line) {
    if (!ReadItemAndAmounts(*from, *line)) return E_FAIL;
    line->SetRate(OfxPayrollAmountToVXBalType(from->GetRate()));
    line->quantity = OfxPayrollAmountToVXBalType(from->GetQuantity());
    line->expensesByJob = from->GetExpensesByJob();
    return 0;
}

std::int32_t COFXPayCheckToVXTrans::OfxTaxLineToCalcPayItem(const OETaxLine* from, CCalcPayItem* line) {
    if (!NamesItem(*from) || !ReadItemAndAmounts(*from, *line)) return E_FAIL;
    line->wageBase = OfxPayrollAmountToVXBalType(from->GetWageBase());
    line->taxableWages = OfxPayrollAmountToVXBalType(from->GetTaxableWages());
    if (from->ValidateTag(OE_ID_HALVPS_TIPSWAGEBASE))
        line->tipsWageBase = OfxPayrollAmountToVXBalType(from->GetTipsWageBase());
    const std::int16_t type = line->GetPayItemType();
    if (type == StateDisabilityItem || type == StateUnemploymentItem) line->limit = line->GetLimit();
    return 0;
}

std::int32_t COFXPayCheckToVXTrans::OfxLocalTaxLineToCalcPayItem(const OETaxLine* from, CCalcPayItem* line) {
    if (!NamesItem(*from)) return E_FAIL;
    const CCPayItem item = ItemOf(*from);
    if (item.GetPayItemType() != OtherTaxItem) return 0;
    line->SetPayItem(item);
    line->mark = 1;
    if (!from->ValidateTag(OE_ID_HALVPS_AMT)) {
        Log::CheckFailed("pOfxTaxLine->ValidateTag (OE_ID_HALVPS_AMT)");
        return E_FAIL;
    }
    line->rate = AmountOf(*from);
    return 0;
}

// --- direct deposit

std::int32_t COFXPayCheckToCPaycheck::FillInOfxPayItem() {
    std::int32_t result = SetupOfxDirectDeposit();
    if (result >= 0) result = COFXPayCheckToVXTrans::FillInOfxPayItem();
    return result < 0 ? result : AddOmittedDeposit();
}

// A company whose direct deposit has ended uploads its earlier paychecks without their deposits.
std::int32_t COFXPayCheckToCPaycheck::AddOmittedDeposit() {
    const OEPayCheck& from = *m_pOfxPayCheck;
    if (from.GetVoid() || from.GetNumDirectDepositLine() != 0 || !from.ValidateTag(OE_ID_HALVPS_AMT)) return 0;
    const BalType omitted = BalSubtract(AmountOf(from), m_pTrans->GetNetAmount());
    if (!omitted.IsNegative()) return 0;
    OEDirectDepositLine deposit;
    deposit.SetAmount(VXBalTypeToOfxPayrollAmount(omitted));
    LineAdder lines(*m_pTrans, Trans::depositLines);
    CCalcPayItem* const line = lines.Add([&](auto* to) { return OfxDirectDepositLineToCalcPayItem(&deposit, to); });
    if (!line) return E_FAIL;
    lines.InheritClass(*line);
    const CPayrollEmployee employee(m_pTrans->GetPayee());
    if (employee.GetNumDirDep() > 0) SetDepositAccount(employee.GetDirDepAcct(0), *line);
    return 0;
}

std::int32_t COFXPayCheckToCPaycheck::SetupOfxDirectDeposit() {
    LineAdder lines(*m_pTrans, Trans::depositLines);
    for (std::uint32_t i = 0; i < m_pOfxPayCheck->GetNumDirectDepositLine(); ++i) {
        const OEDirectDepositLine* const from = m_pOfxPayCheck->GetDirectDepositLine(i);
        CCalcPayItem* const line = lines.Add([&](auto* to) { return OfxDirectDepositLineToCalcPayItem(from, to); });
        if (!line) return E_FAIL;
        lines.InheritClass(*line);
    }
    return 0;
}

std::int32_t COFXPayCheckToCPaycheck::OfxDirectDepositLineToCalcPayItem(const OEDirectDepositLine* from,
                                                                        CCalcPayItem* line) {
    CCPayItem item;
    if (from->ValidateTag(OE_ID_HALVPS_PITEMID)) item = ItemOf(*from);
    // With direct deposit alone, deposits can be uploaded before their item has an ID.
    if (!item.IsValid() && !item.FindSpecialPayItem(DirectDeposit).IsValid()) Log::CheckFailed("payItem.IsValid()");
    if (!item.IsValid() || !item.IsDirDep()) return E_FAIL;
    line->SetPayItem(item);
    line->mark = 1;
    const OEDirectDepositAccount* const account = from->GetDirectDepositAccount();
    if (account && !ReadDepositAccount(*account, *line)) return E_FAIL;
    if (from->ValidateTag(OE_ID_HALVPS_AMT)) line->amount = AmountOf(*from);
    line->SetMemos();
    return 0;
}
