#include "wizards/verifcallbacks.h"

#include "foundation/moduleinit.h"
#include "host/corekit/check.h"
#include "host/filingbridge/payrolllock.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/permissions.h"
#include "host/storehost/failedreads.h"
#include "wizards/empamounts.h"
#include "wizards/paydiag.h"
#include "wizards/wizardguards.h"

#include <algorithm>

namespace {

constexpr std::uint8_t failure = 1;

// What a handle points to.
class Verification final : public CWizPayDiag {
public:
    bool Run(bool perQuarter, std::int32_t employeeId) {
        SetWizStartMode(CheckupStartMode::AllPeriods);
        SetVerifyTaxOnly(true);
        SetDirectVerify(true);
        if (!m_resources || !PayDiagInit() || !BuildTrackingPickList()) return false;
        std::int32_t employee = allEmployees;
        const ReadWatch reads; // an employee who cannot be read must not turn into "all employees"
        const bool isOne = CAbstractEdListElement::ExportableIDToRecNum(GetModuleHandles().names, employeeId, employee);
        const RecordSet one{employee};
        if (reads.Failed() || !EmployeeInit(false, isOne ? &one : nullptr, nullptr, perQuarter)) return false;
        VerifyEmpTrans(GetToday(), true, isOne ? employee : allEmployees, false);
        return true;
    }

    std::int32_t CountEmployees() const { return static_cast<std::int32_t>(m_amounts.size()); }
    const CVfyEmpAmts* AmountsAt(std::int32_t i) const {
        return i >= 0 && i < CountEmployees() ? &m_amounts[static_cast<std::size_t>(i)] : nullptr;
    }

private:
    WizardResources m_resources;
};

Verification* VerificationOf(void* pVerif) { return static_cast<Verification*>(static_cast<CWizPayDiag*>(pVerif)); }

// Reports a null handle, and passes the handle on.
void* Checked(void* pVerif, Log::Place place = {}) {
    Log::Check(pVerif != nullptr, "pVerif", place);
    return pVerif;
}

// The following lookups return null for a null handle or a number out of range.
const CVfyEmpAmts* AmountsOf(void* pVerif, std::int32_t employee) {
    return pVerif ? VerificationOf(pVerif)->AmountsAt(employee) : nullptr;
}

const CVfyPayItemAmts* RecordOf(void* pVerif, std::int32_t employee, std::int32_t item) {
    static const CVfyPayItemAmts unusedPosition;
    const CVfyEmpAmts* const amounts = AmountsOf(pVerif, employee);
    if (!amounts || item < 0 || item >= amounts->GetLargestIndex()) return nullptr;
    const CVfyPayItemAmts* const record = amounts->GetRecord(item + 1);
    return record ? record : &unusedPosition;
}

bool IsQuarter(std::int32_t quarter) { return quarter >= 0 && quarter < quartersAYear; }

const CVfyResult* QuarterResult(void* pVerif, std::int32_t employee, std::int32_t item, std::int32_t quarter) {
    const CVfyPayItemAmts* const record = RecordOf(pVerif, employee, item);
    return record && IsQuarter(quarter) ? &record->quarters[static_cast<std::size_t>(quarter)] : nullptr;
}

const CVfyResult* PriorResult(void* pVerif, std::int32_t employee, std::int32_t item) {
    const CVfyPayItemAmts* const record = RecordOf(pVerif, employee, item);
    return record ? &record->prior : nullptr;
}

const CVfyResult* CurrentResult(void* pVerif, std::int32_t employee, std::int32_t item) {
    const CVfyPayItemAmts* const record = RecordOf(pVerif, employee, item);
    return record ? &record->current : nullptr;
}

std::uint8_t CopyAmounts(const CVfyResult* result, BalType* tax, BalType* expectedTax, BalType* wageBase,
                         BalType* expectedWageBase) {
    if (!result || !tax || !expectedTax || !wageBase || !expectedWageBase) return failure;
    *tax = result->actualTax;
    *expectedTax = result->expectedTax;
    *wageBase = result->actualWageBase;
    *expectedWageBase = result->expectedWageBase;
    return 0;
}

std::int32_t ProblemType(const CVfyResult* result) { return result ? result->problemType : failure; }

std::uint8_t IsProblem(const CVfyResult* result) { return !result || result->found; }

} // namespace

void* VerifInit(std::uint8_t perQuarter, std::int32_t employeeId) {
    if (!ApproveLaunchFeature(ProgramFeature::Payroll, 0, false).ApproveAll().Succeeded()) return nullptr;
    VXPLock lock;
    if (!lock.LockFeature(nullptr, true)) return nullptr;
    auto verification = std::make_unique<Verification>();
    return verification->Run(perQuarter != 0, employeeId) ? static_cast<CWizPayDiag*>(verification.release()) : nullptr;
}

std::int32_t VerifTerminate(void* pVerif) {
    if (!Checked(pVerif)) return 0;
    delete VerificationOf(pVerif);
    return 1;
}

// --- employees and items

std::int32_t VerifGetNumOfEmployees(void* pVerif) {
    return Checked(pVerif) ? VerificationOf(pVerif)->CountEmployees() : 0;
}

std::int32_t VerifGetEmpName(void* pVerif, std::int32_t employee, char* name) {
    const CVfyEmpAmts* const amounts = AmountsOf(Checked(pVerif), employee);
    if (!amounts || !name) return failure;
    CopyText(name, verifNameSize, amounts->GetEmployee().GetName());
    return 0;
}

std::int32_t VerifGetNumOfPIForEe(void* pVerif, std::int32_t employee) {
    const CVfyEmpAmts* const amounts = AmountsOf(Checked(pVerif), employee);
    return amounts ? amounts->GetLargestIndex() : 0;
}

std::int32_t VerifGetPIName(void* pVerif, std::int32_t employee, std::int32_t item, char* name) {
    const CVfyPayItemAmts* const record = RecordOf(Checked(pVerif), employee, item);
    if (!record || !name) return failure;
    CopyText(name, PayItemRecord::nameWidth + 1, record->item ? record->item->GetName() : Util::TString());
    return 0;
}

std::int32_t VerifGetPIRates(void* pVerif, std::int32_t employee, std::int32_t item, BalType* fourRates) {
    const CVfyPayItemAmts* const record = RecordOf(Checked(pVerif), employee, item);
    if (!record || !fourRates) return failure;
    BalType rates[quartersAYear];
    if (record->item) record->item->GetQuarterlyTaxRates(CVfyWizBase::GetToday(), rates);
    std::ranges::copy(rates, fourRates);
    return 0;
}

// --- amounts

std::int32_t VerifGetAmountsForPriorQtr(void* pVerif, std::int32_t employee, std::int32_t item, BalType* tax,
                                        BalType* expectedTax, BalType* wageBase, BalType* expectedWageBase) {
    return CopyAmounts(PriorResult(Checked(pVerif), employee, item), tax, expectedTax, wageBase, expectedWageBase);
}

std::int32_t VerifGetAmountsForCurrentQtr(void* pVerif, std::int32_t employee, std::int32_t item, BalType* tax,
                                          BalType* expectedTax, BalType* wageBase, BalType* expectedWageBase) {
    return CopyAmounts(CurrentResult(Checked(pVerif), employee, item), tax, expectedTax, wageBase, expectedWageBase);
}

std::uint8_t VerifGetAmountsForQtr(void* pVerif, std::int32_t employee, std::int32_t item, BalType* tax,
                                   BalType* expectedTax, BalType* wageBase, BalType* expectedWageBase,
                                   std::int32_t quarter) {
    return CopyAmounts(QuarterResult(pVerif, employee, item, quarter), tax, expectedTax, wageBase, expectedWageBase);
}

// --- problems

std::int32_t VerifGetPbTypeForPriorQtr(void* pVerif, std::int32_t employee, std::int32_t item) {
    return ProblemType(PriorResult(Checked(pVerif), employee, item));
}

std::int32_t VerifGetPbTypeForCurrentQtr(void* pVerif, std::int32_t employee, std::int32_t item) {
    return ProblemType(CurrentResult(Checked(pVerif), employee, item));
}

std::int32_t VerifGetPbTypeForQtr(void* pVerif, std::int32_t employee, std::int32_t item, std::int32_t quarter) {
    return ProblemType(QuarterResult(pVerif, employee, item, quarter));
}

std::uint8_t VerifIsEePbForPriorQtr(void* pVerif, std::int32_t employee) {
    const CVfyEmpAmts* const amounts = AmountsOf(Checked(pVerif), employee);
    return !amounts || amounts->HasPriorProblem();
}

std::uint8_t VerifIsEePbForCurrentQtr(void* pVerif, std::int32_t employee) {
    const CVfyEmpAmts* const amounts = AmountsOf(Checked(pVerif), employee);
    return !amounts || amounts->HasCurrentProblem();
}

std::uint8_t VerifIsEePbForQtr(void* pVerif, std::int32_t employee, std::int32_t quarter) {
    const CVfyEmpAmts* const amounts = AmountsOf(pVerif, employee);
    return !amounts || !IsQuarter(quarter) || amounts->HasProblemInQuarter(quarter);
}

std::uint8_t VerifIsPIProblemForPriorQtr(void* pVerif, std::int32_t employee, std::int32_t item) {
    return IsProblem(PriorResult(Checked(pVerif), employee, item));
}

std::uint8_t VerifIsPIProblemForCurrentQtr(void* pVerif, std::int32_t employee, std::int32_t item) {
    return IsProblem(CurrentResult(Checked(pVerif), employee, item));
}

std::uint8_t VerifIsPIProblemForQtr(void* pVerif, std::int32_t employee, std::int32_t item, std::int32_t quarter) {
    return IsProblem(QuarterResult(pVerif, employee, item, quarter));
}
