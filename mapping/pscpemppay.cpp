// Applies the taxes, pay and hours of a downloaded employee.
#include "mapping/pscpemppay.h"

#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/states.h"
#include "host/ofxmodel/objects.h"
#include "host/wagecalc/employee.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"

#include <algorithm>
#include <cstdint>
#include <limits>

namespace {

using Short = std::numeric_limits<std::int16_t>;

// The record's lists have 16-bit indexes.
bool FitsList(std::uint32_t count) {
    // A count of 32767 passes and 32768 does not. The callers test this before they empty a list,
    // and it is what makes their casts and additions on 16-bit indexes hold.
    if (count <= static_cast<std::uint32_t>(Short::max())) return true;
    Log::Error("PS_ERROR: The downloaded employee has too many payroll items.\n");
    return false;
}

// Finds the payroll item that a wage, an adjustment or a local tax names.
template <class Entry>
bool FindPayItem(const Entry& from, const char* idCheck, CCPayItem& item) {
    // The ID is read only once its tag is known to be there. The text in `idCheck` goes to the
    // log, so that it names the caller's kind of object.
    if (!from.ValidateTag(OE_ID_HALVPS_PITEMID)) return Log::CheckFailed(idCheck);
    VXWendraPayItemIDToPayItem(item, from.GetPayrollItemID());
    // An ID that leads to no valid payroll item fails here, and the callers pass that on: the
    // whole employee is given up, rather than the one entry skipped.
    return item.IsValid() || Log::CheckFailed("pi.IsValid()");
}

// --- taxes

std::int16_t AllowancesToVX(std::int32_t count) {
    // Out-of-range counts stop at the nearest limit: 40000 becomes 32767, where a bare cast would
    // give -25536.
    return static_cast<std::int16_t>(std::clamp<std::int32_t>(count, Short::min(), Short::max()));
}

std::int32_t OfxFederalFilingStatusToVX(std::uint16_t status) {
    std::uint16_t result = 0;
    // The first argument sets the direction: false goes from the service's code to the stored
    // status, true goes back, as IsStatusThatWasSent needs.
    LookupPairTable(false, ofxFederalFilingStatuses, status, 0, result);
    return result;
}

// Whether the service has returned what it was sent. The stored status is then kept: an upload has the same code for
// "single" and for the statuses that the service does not know. No status is sent of an employee without withholding.
bool IsStatusThatWasSent(std::uint16_t received, const CPayrollEmployee& employee) {
    const std::int32_t stored = employee.GetFedFilingStatus();
    std::uint16_t sent = 0;
    // This repeats the conversion of an upload. If the stored status has no code, `sent` is 0;
    // when the service returns 0, the two match and the stored status survives, where a conversion
    // of 0 would have replaced it.
    LookupPairTable(true, ofxFederalFilingStatuses, stored, 0, sent);
    // A new employee has no stored status worth keeping. The comparison with noFederalWithholding
    // matters when an exempt employee becomes subject to the tax: without it, a received 0 could
    // match the 0 computed above, and the employee would stay exempt.
    return employee.IsNotNew() && stored < noFederalWithholding && received == sent;
}

// Returns "" for a text that the tax doesn't carry.
OEString MiscText(const OEEmployeeTaxBase& tax, std::uint32_t index) {
    return ReadOfxText(tax.GetTaxTableMiscData(index));
}

VxEnumerations::StateType StateOf(const OEEmployeeStateTaxBase& tax) {
    return GetStateTypeFromString(tax.GetState().View());
}

bool OfxEmployeeFitFillVXEmployee(const OEEmployeeFit* tax, CPayrollEmployee& employee) {
    if (!tax->AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxEmpFit)->AllRequiredPresent()");
    const std::uint16_t status = tax->GetFederalFilingStatus();
    // The stored status has to be read before it is set, so the test and the assignment cannot
    // change places.
    if (!IsStatusThatWasSent(status, employee)) employee.SetFedFilingStatus(OfxFederalFilingStatusToVX(status));
    employee.SetFedAllowances(AllowancesToVX(tax->GetAllowances()));
    employee.SetFedDeductionAmount(OfxPayrollAmountToVXBalType(tax->GetDeductionAmount()));
    employee.SetFedOtherIncomeAmount(OfxPayrollAmountToVXBalType(tax->GetOtherIncome()));
    employee.SetFedDependentAmount(OfxPayrollAmountToVXBalType(tax->GetDependentClaimAmount()));
    employee.SetFedMultipleJobs(tax->GetIsInMultipleJobAtSameTime());
    // Any year other than W4SecondForm is stored as W4FirstForm, so the record gets one of these
    // two values whatever was received.
    employee.SetFedW4Year(tax->GetFederalW4FilingYear() == W4SecondForm ? W4SecondForm : W4FirstForm);
    employee.SetFedExtra(OfxPayrollAmountToVXBalType(tax->GetExtraWithhold()));
    const std::uint32_t texts = tax->GetNumTaxTableMiscData(); // federal texts that are not carried are kept
    // Each text depends on the count: with two texts carried, the first two fields are set and the
    // third keeps its stored value.
    if (texts > 0) employee.SetFederalMisc1(MiscText(*tax, 0).View());
    if (texts > 1) employee.SetFederalMisc2(MiscText(*tax, 1).View());
    if (texts > 2) employee.SetFederalMisc3(MiscText(*tax, 2).View());
    return true;
}

bool OfxEmployeeSitFillVXEmployee(const OEEmployeeSit* tax, CPayrollEmployee& employee) {
    // This test comes before the first setter, so an incomplete aggregate leaves the state fields
    // of the object as they were.
    if (!tax->AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxEmpSit)->AllRequiredPresent()");
    employee.SetStateFilingStatus(tax->GetStateFilingStatus());
    employee.SetStateAllowances(AllowancesToVX(tax->GetAllowances()));
    employee.SetStateExtra(OfxPayrollAmountToVXBalType(tax->GetExtraWithhold()));
    employee.SetStateLived(StateOf(*tax));
    if (tax->ValidateTag(OE_ID_HALVPS_TAXLAWVERSION)) employee.SetStateTaxVersion(tax->GetTaxLawVersion());
    // Unlike the federal texts, these are set without looking at the count. If only one text is
    // carried, MiscText returns "" for the other two, and the stored second and third texts are
    // cleared.
    employee.SetStateMisc1(MiscText(*tax, 0).View());
    employee.SetStateMisc2(MiscText(*tax, 1).View());
    employee.SetStateMisc3(MiscText(*tax, 2).View());
    return true;
}

// For these two, null means that the employee is not subject to the tax.
bool OfxEmployeeSuiFillVXEmployee(const OEEmployeeSui* tax, CPayrollEmployee& employee) {
    if (tax && !tax->AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxEmpSui)->AllRequiredPresent()");
    // Without the aggregate only the flag below changes; the state stored earlier stays in the
    // record.
    if (tax) employee.SetSUIState(StateOf(*tax));
    employee.SetSubjectToSUI(tax != nullptr);
    return true;
}

bool OfxEmployeeSdiFillVXEmployee(const OEEmployeeSdi* tax, CPayrollEmployee& employee) {
    if (tax && !tax->AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxEmpSdi)->AllRequiredPresent()");
    if (tax) employee.SetSDIState(StateOf(*tax));
    employee.SetSubjectToSDI(tax != nullptr);
    return true;
}

// Fills the local tax at that index, which has just been inserted.
bool OfxEmployeeOtherTaxFillVXEmployee(const OEEmployeeOtherTax* tax, CPayrollEmployee& employee, std::int16_t i) {
    CCPayItem item;
    // The caller has already inserted the entry, so a failure here or at the next test leaves an
    // unfilled entry in the object.
    if (!FindPayItem(*tax, "pOfxEmpOtherTax->ValidateTag(OE_ID_HALVPS_PITEMID)", item)) return false;
    if (!tax->ValidateTag(OE_ID_HALVPS_W2NAME))
        return Log::CheckFailed("pOfxEmpOtherTax->ValidateTag(OE_ID_HALVPS_W2NAME)");
    employee.SetLocalItemsPayItem(i, item);
    // The locality comes from the payroll item, not from the download, so the item must have been
    // found first.
    employee.SetLocalItemsLocality(i, item.GetLocality());
    employee.SetLocalItemsW2LocalName(i, ReadOfxText(tax->GetW2Name()).View());
    if (tax->ValidateTag(OE_ID_HALVPS_TAXLAWVERSION)) employee.SetLocalItemsTaxVersion(i, tax->GetTaxLawVersion());
    employee.SetLocalItemsLocalMisc1(i, MiscText(*tax, 0).View());
    employee.SetLocalItemsLocalMisc2(i, MiscText(*tax, 1).View());
    employee.SetLocalItemsLocalMisc3(i, MiscText(*tax, 2).View());
    return true;
}

bool FillFederalIncomeTax(const OEEmployeeTaxInfo& from, CPayrollEmployee& employee) {
    if (!from.GetSubjectToFit()) {
        // Exemption is stored as a filing status and so replaces the former one. The other federal
        // fields stay as they are, and an aggregate that was sent along is ignored.
        employee.SetFedFilingStatus(noFederalWithholding);
        return true;
    }
    // An employee who is subject to the tax but has no details fails, since there is no status to
    // store.
    if (!from.GetEmployeeFit()) {
        Log::Error("PS_ERROR: Employee %s has SUBJTOFIT=Y, but is missing the EMPFIT aggregate\n", employee.GetName());
        return false;
    }
    return OfxEmployeeFitFillVXEmployee(from.GetEmployeeFit(), employee) ||
           Log::CheckFailed("OfxEmployeeFitFillVXEmployee(pOfxEmpTaxInfo->GetEmployeeFit(), cEmp)");
}

bool FillStateTaxes(const OEEmployeeTaxInfo& from, CPayrollEmployee& employee) {
    // The aggregate may be missing, which is no failure. The state tested below is then the one
    // stored earlier; if that is 0 as well, the withholding flag is left alone.
    if (from.GetEmployeeSit() && !OfxEmployeeSitFillVXEmployee(from.GetEmployeeSit(), employee))
        return Log::CheckFailed("OfxEmployeeSitFillVXEmployee(pOfxEmpTaxInfo->GetEmployeeSit(), cEmp)");
    // An employee without this tax is exempt, unless the state is missing too.
    if (from.GetEmployeeSit() || employee.GetStateLived() != 0)
        employee.SetSubjectToSWH(from.GetEmployeeSit() != nullptr);
    // This and the next call are made even for null, because null is what clears the flag for the
    // tax.
    if (!OfxEmployeeSuiFillVXEmployee(from.GetEmployeeSui(), employee))
        return Log::CheckFailed("OfxEmployeeSuiFillVXEmployee(pOfxEmpTaxInfo->GetEmployeeSui(), cEmp)");
    if (!OfxEmployeeSdiFillVXEmployee(from.GetEmployeeSdi(), employee))
        return Log::CheckFailed("OfxEmployeeSdiFillVXEmployee(pOfxEmpTaxInfo->GetEmployeeSdi(), cEmp)");
    return true;
}

bool FillLocalTaxes(const OEEmployeeTaxInfo& from, CPayrollEmployee& employee) {
    if (!FitsList(from.GetNumEmployeeOtherTax())) return false;
    // Removal runs from the end, so the indexes still to come do not shift: three entries go in
    // the order 2, 1, 0. An empty list skips the loop. The stored local taxes are thus replaced as
    // a whole, and a download without any leaves none.
    for (std::int16_t i = employee.GetNumLocalItems(); i > 0;) employee.LocalItemsRemove(--i);
    for (std::uint32_t i = 0; i < from.GetNumEmployeeOtherTax(); ++i) {
        const auto index = static_cast<std::int16_t>(i);
        // The entry has to exist before it is filled, since the setters address it by index.
        // Inserting at 0, 1, 2 and so on keeps the order of the download.
        employee.LocalItemsInsert(index);
        if (OfxEmployeeOtherTaxFillVXEmployee(from.GetEmployeeOtherTax(i), employee, index)) continue;
        return Log::CheckFailed("OfxEmployeeOtherTaxFillVXEmployee(pOfxEmpTaxInfo->GetEmployeeOtherTax(i), cEmp, i)");
    }
    return true;
}

EmploymentType DerivedType(const OEEmployeeTaxInfo& from) {
    // The officer flag wins: an employee marked as both officer and statutory becomes an
    // OfficerEmployee.
    if (from.GetOfficer()) return OfficerEmployee;
    return from.GetStatutoryEmployee() ? StatutoryEmployee : RegularEmployee;
}

// --- pay

std::int16_t OfxPayrollFrequencyToVXPPayPeriod(std::uint16_t frequency) {
    return OfxCodeToVX(ofxPayPeriods, frequency, PaidQuarterly, "PS_ERROR: Cannot convert OFX to VX pay period.\n");
}

bool AppendWage(const OEWage& from, CPayrollEmployee& employee) {
    CCPayItem item;
    if (!FindPayItem(from, "pOfxWage->ValidateTag(OE_ID_HALVPS_PITEMID)", item)) return false;
    if (!from.ValidateTag(OE_ID_HALVPS_RATE)) return Log::CheckFailed("pOfxWage->ValidateTag(OE_ID_HALVPS_RATE)");
    // The count before the insertion is the index of the new last entry: with two earnings stored,
    // the new one gets index 2. Both tests come before the insertion, so a rejected wage adds no
    // entry.
    const std::int16_t i = employee.GetNumEarnings();
    employee.EarningsInsert(i);
    employee.SetEarningsPayItem(i, item);
    employee.SetEarningsAmount(i, OfxPayrollAmountToVXBalType(from.GetRate()));
    return true;
}

bool AppendAdjustment(const OEPayrollAdjustment& from, CPayrollEmployee& employee) {
    CCPayItem item;
    if (!FindPayItem(from, "pOfxPayrollAdjustment->ValidateTag(OE_ID_HALVPS_PITEMID)", item)) return false;
    if (!from.ValidateTag(OE_ID_HALVPS_AMT))
        return Log::CheckFailed("pOfxPayrollAdjustment->ValidateTag(OE_ID_HALVPS_AMT)");
    const std::int16_t i = employee.GetNumCustomItems();
    employee.CustomItemsInsert(i);
    employee.SetCustomItemsPayItem(i, item);
    employee.SetCustomItemsAmount(i, OfxPayrollAmountToVXBalType(from.GetAmount()));
    // The limit is optional, unlike the amount; without its tag, the new entry keeps the limit
    // that it was inserted with.
    if (from.ValidateTag(OE_ID_HALVPS_LIMIT))
        employee.SetCustomItemsLimit(i, OfxPayrollAmountToVXBalType(from.GetLimit()));
    return true;
}

// --- hours

AccrualType OfxAccrualPeriodToVX(std::uint16_t period) {
    std::uint16_t kind = 0;
    // AccruesNever is handed over as the value for a code that the table does not have.
    LookupPairTable(false, ofxAccrualPeriods, period, AccruesNever, kind);
    return static_cast<AccrualType>(kind);
}

// Pointers to the record's setters let one function fill sick and vacation hours alike. Three of
// the members have the same type, so the compiler would not notice if two of those setters were
// swapped in the tables below; their order must follow the one here.
struct HoursSetters {
    void (CPayrollEmployee::*balance)(TimeType);
    void (CPayrollEmployee::*accrual)(std::int16_t);
    void (CPayrollEmployee::*perPeriod)(TimeType);
    void (CPayrollEmployee::*limit)(TimeType);
    void (CPayrollEmployee::*resetAtNewYear)(std::uint8_t);
};
constexpr HoursSetters sickSetters = {
    &CPayrollEmployee::SetSickAccrued, &CPayrollEmployee::SetSickAccrualType, &CPayrollEmployee::SetSickHrsRate,
    &CPayrollEmployee::SetSickLimit, &CPayrollEmployee::SetClearSick};
constexpr HoursSetters vacationSetters = {
    &CPayrollEmployee::SetVacationAccrued, &CPayrollEmployee::SetVacAccrualType, &CPayrollEmployee::SetVacationHrsRate,
    &CPayrollEmployee::SetVacationLimit, &CPayrollEmployee::SetClearVacation};

} // namespace

bool OfxEmployeeTaxInfoFillVXEmployee(const OEEmployeeTaxInfo* taxes, CPayrollEmployee& employee,
                                      bool hasEmployeeType) {
    const OEEmployeeTaxInfo& from = *taxes;
    employee.SetSubjectToSSEC(from.GetSubjectToSocialSecurity());
    employee.SetSubjectToFUTA(from.GetSubjectToFuta());
    employee.SetSubjectToMCARE(from.GetSubjectToMedicare());
    employee.SetSubjectToAEIC(from.GetQualifiesForAeic());
    employee.SetIsDeceased(from.GetDeceased());
    if (!hasEmployeeType) employee.SetEmployeeType(DerivedType(from));
    if (from.ValidateTag(OE_ID_HALVPS_ENFORCESUBJTO)) employee.SetEnforceStandardTaxation(from.GetEnforceSubjectTo());
    // The chain stops at the first failure, so a federal error leaves state and local taxes
    // untouched, while the flags set above have already changed.
    return FillFederalIncomeTax(from, employee) && FillStateTaxes(from, employee) && FillLocalTaxes(from, employee);
}

bool OfxPayrollFillVXEmployee(const OEPayroll* payroll, CPayrollEmployee& employee) {
    const OEPayroll& from = *payroll;
    if (!from.AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxPayroll)->AllRequiredPresent()");
    // Both counts are tested before anything is set, so a list that is too long is refused while
    // the object is still unchanged.
    if (!FitsList(from.GetNumWage()) || !FitsList(from.GetNumPayrollAdjustment())) return false;
    employee.SetPayPeriod(OfxPayrollFrequencyToVXPPayPeriod(from.GetPayPeriod()));
    // Both time card fields come from the same flag and have to be set together to agree.
    employee.SetTimeCardEmployee(from.GetUseTime());
    employee.SetTimeCardState(from.GetUseTime() ? UsesTimeCards : UsesNoTimeCards);
    if (from.ValidateTag(OE_ID_HALVPS_PENSIONPLANOVERRIDE)) employee.SetHasPensionPlan(from.GetPensionPlanOverride());
    // A class that is not carried leaves the stored one; one that is carried is stored only if
    // ReplacesRecord agrees.
    if (from.ValidateTag(OE_ID_HALVPS_CLASS)) {
        CClass payClass;
        OfxNameToVXClass(payClass, from.GetClass());
        if (ReplacesRecord(payClass, from.GetClass())) employee.SetClass(payClass);
    }
    // The old earnings must be gone before the loop below, because AppendWage adds at the end and
    // would otherwise put the new ones after them. A failure in that loop leaves the earnings
    // incomplete and the additions and deductions still the old ones.
    for (std::int16_t i = employee.GetNumEarnings(); i > 0;) employee.EarningsRemove(--i);
    for (std::uint32_t i = 0; i < from.GetNumWage(); ++i)
        if (!AppendWage(*from.GetWage(i), employee)) return false;
    for (std::int16_t i = employee.GetNumCustomItems(); i > 0;) employee.CustomItemsRemove(--i);
    for (std::uint32_t i = 0; i < from.GetNumPayrollAdjustment(); ++i)
        if (!AppendAdjustment(*from.GetPayrollAdjustment(i), employee)) return false;
    return true;
}

void OfxHoursFillVXEmployeeSickVacation(const OEHours* hours, CPayrollEmployee& employee) {
    if (!hours) return;
    const OEHours& from = *hours;
    // Any type other than sick is taken as vacation.
    const HoursSetters& set = from.GetType() == OE_ID_HALVPS_SICK ? sickSetters : vacationSetters;
    // Each value has its own tag and is set independently: if only the balance is carried,
    // accrual, rate, limit and reset keep their stored values. The parentheses around the member
    // pointer expression are required, since a call binds tighter than `.*`.
    if (from.ValidateTag(OE_ID_HALVPS_HOURS))
        (employee.*set.balance)(OfxPayrollAmountToVXTime(from.GetHoursCurrentBalance()));
    if (from.ValidateTag(OE_ID_HALVPS_ACCRUALPERIOD))
        (employee.*set.accrual)(OfxAccrualPeriodToVX(from.GetAccrualPeriod()));
    if (from.ValidateTag(OE_ID_HALVPS_HOURSPERPERIOD))
        (employee.*set.perPeriod)(OfxPayrollAmountToVXTime(from.GetHoursPerPeriod()));
    if (from.ValidateTag(OE_ID_HALVPS_MAXHOURS)) (employee.*set.limit)(OfxPayrollAmountToVXTime(from.GetMaxHours()));
    if (from.ValidateTag(OE_ID_HALVPS_NEWYEARRESET)) (employee.*set.resetAtNewYear)(from.GetNewYearReset());
}
