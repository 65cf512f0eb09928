// Converts employees for the upload.
#include "mapping/pscpemp.h"

#include "host/corekit/log.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/customfields.h"
#include "host/wagecalc/employee.h"
#include "mapping/fieldwriter.h"
#include "service/payrollstatus.h"
#include "sync/psmanage.h"

#include <cstdint>

namespace {

using Writer = FieldWriter<OEEmployee>;

// --- codes

std::uint16_t VXEmployeeGenderToOfx(VxEnumerations::EmployeeGenderType gender) {
    return VXCodeToOfx(ofxGenders, gender, 0, "PS_ERROR: Cannot convert VX employee gender to OFX\n");
}

std::uint16_t VXEmployeeTypeToOfx(VxEnumerations::EmployeeTypeType type) {
    return VXCodeToOfx(ofxEmployeeTypes, type, 0, "PS_ERROR: Cannot convert VX employee type to OFX\n");
}

std::uint16_t VXSeasonalTypeToOfx(VxEnumerations::VXPSeasonalType type) {
    return VXCodeToOfx(ofxSeasonalTypes, type, 0, "PS_ERROR: Cannot convert VX Seasonal type to OFX\n");
}

std::uint16_t VXPPayPeriodToOfxPayrollFrequency(VxEnumerations::VXPPayPeriod period) {
    // Monthly stands in for a period that cannot be converted, where the conversions above hand
    // over 0.
    constexpr std::uint16_t monthly = 4;
    return VXCodeToOfx(ofxPayPeriods, period, monthly, "PS_ERROR: Cannot convert VX pay period to OFX\n");
}

std::uint16_t VXFedFilingStatusToOfxFederalFilingStatus(std::int32_t status) {
    constexpr std::int32_t hostError = 1801, unknownStatusDetail = 10000;
    std::uint16_t result = 0;
    // The host error is raised only for a status from 1 through noFederalWithholding that the
    // table lacks. Zero, negative and higher values pass without an error.
    if (!LookupPairTable(true, ofxFederalFilingStatuses, status, 0, result) && status > 0 &&
        status <= noFederalWithholding)
        ErrorHandler(hostError, {HERE}, unknownStatusDetail, 0, /*abortKind=*/1, LogAndShowError);
    return result;
}

std::uint16_t AccrualToOfx(VxEnumerations::VXPSickVacStatusType kind) {
    std::uint16_t period = 0;
    // The result of the lookup is ignored, so an accrual kind without a match is neither logged
    // nor treated as a failure. The upload goes on with whatever period holds.
    LookupPairTable(true, ofxAccrualPeriods, kind, 0, period);
    return period;
}

// --- name and address

std::unique_ptr<OEAddrInfo> CreateOfxAddrInfoFromVXEmployee(const CPayrollEmployee& employee) {
    auto address = NEW_OFX(AddrInfo);
    if (!address) return nullptr;
    const FieldWriter write(*address);
    write.Text<&OEAddrInfo::SetTitle>(employee.GetSalutation());
    write.Text<&OEAddrInfo::SetFirst>(employee.GetFirst());
    write.Text<&OEAddrInfo::SetMi>(employee.GetMi());
    write.Text<&OEAddrInfo::SetLast>(employee.GetLast());
    write.Text<&OEAddrInfo::SetInitials>(employee.GetInitials());
    write.Text<&OEAddrInfo::SetPrintAsName>(employee.GetPrintAs());
    write.Text<&OEAddrInfo::SetEmail>(employee.GetEmail());

    // One call fills all five parts of the address. The state arrives as a code and is turned into
    // text below, as are the states where the employee lives and works.
    Util::TString street1, street2, city, zip;
    VxEnumerations::StateType state = 0;
    employee.GetFormalCityStateAddr(street1, street2, city, state, zip);
    write.Text<&OEAddrInfo::SetAddr1>(street1);
    write.Text<&OEAddrInfo::SetAddr2>(street2);
    write.Text<&OEAddrInfo::SetCity>(city);
    write.Text<&OEAddrInfo::SetState>(GetStateStringInfo(state));
    write.Text<&OEAddrInfo::SetPostalCode>(zip);
    write.Text<&OEAddrInfo::SetStateLived>(GetStateStringInfo(employee.GetStateLived()));
    write.Text<&OEAddrInfo::SetStateWorked>(GetStateStringInfo(employee.GetStateWorked()));
    write.Text<&OEAddrInfo::SetPhone>(employee.GetTel1());
    write.Text<&OEAddrInfo::SetAltPhone>(employee.GetTel2());
    return address;
}

// --- pay

std::unique_ptr<OEWage> VXPayrollEmployeeToOfxWage(const CPayrollEmployee& employee, std::int16_t i) {
    // Builds the wage for one earnings line. The payroll item is given by its payroll service ID,
    // and the rate comes from the same index, so both must be read with the same i.
    auto wage = NEW_OFX(Wage);
    if (!wage) return nullptr;
    const FieldWriter write(*wage);
    write.Text<&OEWage::SetPayrollItemID>([&] { return employee.GetEarningsPayItem(i).GetPayrollServiceID(); });
    write.Amount<&OEWage::SetRate>(employee.GetEarningsAmount(i));
    return wage;
}

// The counterpart of the wage for the employee's other payroll items. It carries a limit besides
// the amount, and all three values must come from the same index.
std::unique_ptr<OEPayrollAdjustment> VXPayrollEmployeeToOfxPayrollAdjustment(const CPayrollEmployee& employee,
                                                                             std::int16_t i) {
    auto adjustment = NEW_OFX(PayrollAdjustment);
    if (!adjustment) return nullptr;
    const FieldWriter write(*adjustment);
    write.Text<&OEPayrollAdjustment::SetPayrollItemID>([&] {
        return employee.GetCustomItemsPayItem(i).GetPayrollServiceID();
    });
    write.Amount<&OEPayrollAdjustment::SetAmount>(employee.GetCustomItemsAmount(i));
    write.Amount<&OEPayrollAdjustment::SetLimit>(employee.GetCustomItemsLimit(i));
    return adjustment;
}

// Fills a separate payroll object and hands it to the employee last. The chain of && stops at the
// first wage or adjustment that fails, so the employee never receives a payroll with part of its
// lines.
bool VXEmployeeAddOfxPayroll(const CPayrollEmployee& employee, const Writer& parent) {
    auto payroll = NEW_OFX(Payroll);
    if (!payroll) return false;
    const FieldWriter write(*payroll);
    write.Number<&OEPayroll::SetPayPeriod>([&] { return VXPPayPeriodToOfxPayrollFrequency(employee.GetPayPeriod()); });
    write.Flag<&OEPayroll::SetUseTime>(employee.GetTimeCardEmployee());
    write.Flag<&OEPayroll::SetPensionPlanOverride>(employee.GetHasPensionPlan());
    write.Name<&OEPayroll::SetClass>([&] { return employee.GetClass(); });
    // Children passes only an index, so these two lambdas bind the employee. They capture by
    // reference and must not outlive this call.
    const auto wage = [&](std::int16_t i) { return VXPayrollEmployeeToOfxWage(employee, i); };
    const auto adjustment = [&](std::int16_t i) { return VXPayrollEmployeeToOfxPayrollAdjustment(employee, i); };
    return write.Children<&OEPayroll::AppendWage>(employee.GetNumEarnings(), wage) &&
           write.Children<&OEPayroll::AppendPayrollAdjustment>(employee.GetNumCustomItems(), adjustment) &&
           parent.Child<&OEEmployee::SetPayroll>(std::move(payroll));
}

// --- taxes

template <class Object>
void WriteMiscData(const FieldWriter<Object>& write, const Util::TString& one, const Util::TString& two,
                   const Util::TString& three) {
    // The three values are appended to one list without names of their own. Their position alone
    // tells them apart, so the order of these calls must stay one, two, three.
    write.template Text<&OEEmployeeTaxBase::AppendTaxTableMiscData>(one);
    write.template Text<&OEEmployeeTaxBase::AppendTaxTableMiscData>(two);
    write.template Text<&OEEmployeeTaxBase::AppendTaxTableMiscData>(three);
}

// Built only for an employee who is subject to federal withholding; the caller checks that. The
// filing status is converted through a table here, while the state filing status is sent as it is
// stored.
std::unique_ptr<OEEmployeeFit> VXPayrollEmployeeToOfxEmployeeFit(const CPayrollEmployee& employee) {
    auto tax = NEW_OFX(EmployeeFit);
    if (!tax) return nullptr;
    const FieldWriter write(*tax);
    write.Number<&OEEmployeeFit::SetFederalFilingStatus>([&] {
        return VXFedFilingStatusToOfxFederalFilingStatus(employee.GetFedFilingStatus());
    });
    write.Number<&OEEmployeeFit::SetAllowances>(employee.GetFedAllowances());
    write.Amount<&OEEmployeeFit::SetDependentClaimAmount>(employee.GetFedDependentAmount());
    write.Amount<&OEEmployeeFit::SetOtherIncome>(employee.GetFedOtherIncomeAmount());
    write.Amount<&OEEmployeeFit::SetDeductionAmount>(employee.GetFedDeductionAmount());
    write.Flag<&OEEmployeeFit::SetIsInMultipleJobAtSameTime>(employee.GetFedMultipleJobs());
    // Only two values can go out. Any year other than W4SecondForm, also one that was never set,
    // is sent as W4FirstForm.
    write.Number<&OEEmployeeFit::SetFederalW4FilingYear>(
        employee.GetFedW4Year() == W4SecondForm ? W4SecondForm : W4FirstForm);
    write.Amount<&OEEmployeeFit::SetExtraWithhold>(employee.GetFedExtra());
    WriteMiscData(write, employee.GetFederalMisc1(), employee.GetFederalMisc2(), employee.GetFederalMisc3());
    return tax;
}

// The caller asks for this only when the employee has a withholding state, so the state written
// here is not the zero code. The tax law version goes along with the miscellaneous values.
std::unique_ptr<OEEmployeeSit> VXPayrollEmployeeToOfxEmployeeSit(const CPayrollEmployee& employee) {
    auto tax = NEW_OFX(EmployeeSit);
    if (!tax) return nullptr;
    const FieldWriter write(*tax);
    write.Number<&OEEmployeeSit::SetStateFilingStatus>(employee.GetStateFilingStatus());
    write.Number<&OEEmployeeSit::SetAllowances>(employee.GetStateAllowances());
    write.Amount<&OEEmployeeSit::SetExtraWithhold>(employee.GetStateExtra());
    write.Text<&OEEmployeeStateTaxBase::SetState>(GetStateStringInfo(employee.GetSWHState()));
    write.Number<&OEEmployeeTaxBase::SetTaxLawVersion>(employee.GetStateTaxVersion());
    WriteMiscData(write, employee.GetStateMisc1(), employee.GetStateMisc2(), employee.GetStateMisc3());
    return tax;
}

// Carries nothing but the state. If the object cannot be created, the null is passed on to the
// caller instead of being dereferenced.
std::unique_ptr<OEEmployeeSui> VXPayrollEmployeeToOfxEmployeeSui(const CPayrollEmployee& employee) {
    auto tax = NEW_OFX(EmployeeSui);
    if (tax) FieldWriter(*tax).Text<&OEEmployeeStateTaxBase::SetState>(GetStateStringInfo(employee.GetSUIState()));
    return tax;
}

// Works like the unemployment tax above, but reads the disability state, which can be a different
// one. Each of the two is tested and sent on its own.
std::unique_ptr<OEEmployeeSdi> VXPayrollEmployeeToOfxEmployeeSdi(const CPayrollEmployee& employee) {
    auto tax = NEW_OFX(EmployeeSdi);
    if (tax) FieldWriter(*tax).Text<&OEEmployeeStateTaxBase::SetState>(GetStateStringInfo(employee.GetSDIState()));
    return tax;
}

// Builds one local tax. Unlike the federal and state taxes, an employee can have several, so each
// value is read with the index i, and the payroll item ID tells which tax it is.
std::unique_ptr<OEEmployeeOtherTax> VXPayrollEmployeeToOfxEmployeeOtherTax(const CPayrollEmployee& employee,
                                                                           std::int16_t i) {
    auto tax = NEW_OFX(EmployeeOtherTax);
    if (!tax) return nullptr;
    const FieldWriter write(*tax);
    write.Text<&OEEmployeeOtherTax::SetPayrollItemID>([&] {
        return employee.GetLocalItemsPayItem(i).GetPayrollServiceID();
    });
    write.Text<&OEEmployeeOtherTax::SetW2Name>(employee.GetLocalItemsW2LocalName(i));
    write.Number<&OEEmployeeTaxBase::SetTaxLawVersion>(employee.GetLocalItemsTaxVersion(i));
    WriteMiscData(write, employee.GetLocalItemsLocalMisc1(i), employee.GetLocalItemsLocalMisc2(i),
                  employee.GetLocalItemsLocalMisc3(i));
    return tax;
}

// The flags are written for every employee who gets here, but a tax's details only where that tax
// applies. An employee subject to federal withholding with no withholding state gets an
// EmployeeFit and no EmployeeSit. As with the payroll, the object joins the employee last, after
// all its parts have succeeded.
bool VXEmployeeAddOfxTaxInfo(const CPayrollEmployee& employee, const Writer& parent) {
    auto taxes = NEW_OFX(EmployeeTaxInfo);
    if (!taxes) return false;
    const FieldWriter write(*taxes);
    write.Flag<&OEEmployeeTaxInfo::SetSubjectToFit>(employee.GetSubjectToFWH());
    write.Flag<&OEEmployeeTaxInfo::SetSubjectToSocialSecurity>(employee.GetSubjectToSSEC());
    write.Flag<&OEEmployeeTaxInfo::SetSubjectToFuta>(employee.GetSubjectToFUTA());
    write.Flag<&OEEmployeeTaxInfo::SetSubjectToMedicare>(employee.GetSubjectToMCARE());
    write.Flag<&OEEmployeeTaxInfo::SetQualifiesForAeic>(employee.GetSubjectToAEIC());
    write.Flag<&OEEmployeeTaxInfo::SetEnforceSubjectTo>(employee.GetEnforceStandardTaxation());
    write.Flag<&OEEmployeeTaxInfo::SetDeceased>(employee.GetIsDeceased());
    // The order inside each condition matters: the converter runs only if the tax applies, and so
    // a tax that does not apply is not mistaken for a failed one.
    if (employee.GetSubjectToFWH() &&
        !write.Child<&OEEmployeeTaxInfo::SetEmployeeFit>([&] { return VXPayrollEmployeeToOfxEmployeeFit(employee); }))
        return false;
    if (employee.GetSWHState() &&
        !write.Child<&OEEmployeeTaxInfo::SetEmployeeSit>([&] { return VXPayrollEmployeeToOfxEmployeeSit(employee); }))
        return false;
    if (employee.GetSUIState() &&
        !write.Child<&OEEmployeeTaxInfo::SetEmployeeSui>([&] { return VXPayrollEmployeeToOfxEmployeeSui(employee); }))
        return false;
    if (employee.GetSDIState() &&
        !write.Child<&OEEmployeeTaxInfo::SetEmployeeSdi>([&] { return VXPayrollEmployeeToOfxEmployeeSdi(employee); }))
        return false;
    const auto otherTax = [&](std::int16_t i) { return VXPayrollEmployeeToOfxEmployeeOtherTax(employee, i); };
    return write.Children<&OEEmployeeTaxInfo::AppendEmployeeOtherTax>(employee.GetNumLocalItems(), otherTax) &&
           parent.Child<&OEEmployee::SetEmployeeTaxInfo>(std::move(taxes));
}

// --- hours

void VXPayrollEmpDataToOfxHours(TimeType balance, VxEnumerations::VXPSickVacStatusType accrual, TimeType perPeriod,
                                TimeType most, std::uint8_t resetAtNewYear, OEHours& hours) {
    // Shared by sick and vacation hours, whose objects both derive from OEHours. The balance, the
    // hours per period and the maximum have the same type, so the compiler will not notice if a
    // caller swaps them.
    const FieldWriter write(hours);
    write.Hours<&OEHours::SetHoursCurrentBalance>(balance);
    write.Number<&OEHours::SetAccrualPeriod>(AccrualToOfx(accrual));
    write.Hours<&OEHours::SetHoursPerPeriod>(perPeriod);
    write.Hours<&OEHours::SetMaxHours>(most);
    write.Flag<&OEHours::SetNewYearReset>(resetAtNewYear);
}

// The object is filled through its base class and then moved into the employee, which owns it from
// then on. It must not be used after the move.
bool VXEmployeeAddOfxSick(const CPayrollEmployee& employee, const Writer& parent) {
    auto sick = NEW_OFX(Sick);
    if (!sick) return false;
    VXPayrollEmpDataToOfxHours(employee.GetSickAccrued(), employee.GetSickAccrualType(), employee.GetSickHrsRate(),
                               employee.GetSickLimit(), employee.GetClearSick(), *sick);
    return parent.Child<&OEEmployee::SetSick>(std::move(sick));
}

bool VXEmployeeAddOfxVacation(const CPayrollEmployee& employee, const Writer& parent) {
    auto vacation = NEW_OFX(Vacation);
    if (!vacation) return false;
    VXPayrollEmpDataToOfxHours(
        employee.GetVacationAccrued(), employee.GetVacAccrualType(), employee.GetVacationHrsRate(),
        employee.GetVacationLimit(), employee.GetClearVacation(), *vacation);
    return parent.Child<&OEEmployee::SetVacation>(std::move(vacation));
}

// Sets the balance alone, for the update that sends only hours. Accrual period, rate, maximum and
// yearly reset stay unset, so that such an update says nothing about them. A null object passes
// through untouched.
std::unique_ptr<OEHours> WithBalance(std::unique_ptr<OEHours> hours, TimeType balance) {
    if (hours) FieldWriter(*hours).Hours<&OEHours::SetHoursCurrentBalance>(balance);
    return hours;
}

// --- direct deposit

bool VXEmployeeAddOfxDirectDepositInfo(const CPayrollEmployee& employee, const Writer& parent) {
    auto info = NEW_OFX(EmployeeDirectDepositInfo);
    if (!info) return false;
    const FieldWriter write(*info);
    // Derived from the number of accounts, not stored separately. An employee without accounts
    // still gets the object, with this flag false and no accounts in it.
    write.Flag<&OEEmployeeDirectDepositInfo::SetUseDirectDeposit>(employee.GetNumDirDep() > 0);
    // The amount comes from the account record, and the bank name and numbers come from getters of
    // their own. All of them must use the same index, or one account would carry another's
    // numbers.
    const auto account = [&](std::int16_t i) {
        return VXDirectDepositAccountInfoToOfx(
            employee.GetDirDepAcct(i).amount, employee.GetDirDepBankName(i), employee.GetDirDepRoutingNum(i),
            employee.GetDirDepAccntNum(i), employee.GetDirDepAccntType(i));
    };
    return write.Children<&OEEmployeeDirectDepositInfo::AppendDirectDepositAccount>(employee.GetNumDirDep(), account) &&
           parent.Child<&OEEmployee::SetEmployeeDirectDepositInfo>(std::move(info));
}

// --- custom fields and compliance settings

bool OfxEmployeeAddCustomField(Util::TextView label, Util::TextView value, const Writer& parent) {
    // Sends the label with each value, so that a field is identified by its name and not by its
    // position.
    auto field = NEW_OFX(CustomField);
    if (!field) return false;
    const FieldWriter write(*field);
    write.Text<&OECustomField::SetFieldName>(label);
    write.Text<&OECustomField::SetFieldValue>(value);
    return parent.Child<&OEEmployee::AppendCustomField>(std::move(field));
}

// Walks the positions of the custom fields and sends those in use for employees. The first field
// that cannot be added ends the conversion of the whole employee.
bool AddCustomFields(const CPayrollEmployee& employee, const Writer& write) {
    const UploadLevel upload;
    const auto& definitions = upload.Shared<CCustomFieldDefs>();
    bool any = false;
    for (std::int16_t position = 0; position < CustomNameFields::count; ++position) {
        // The position counts the slots, while the index points into the dictionary. The label and
        // the employee's value both need the index. If position 1 gives index 3, the value is read
        // with 3.
        const std::int32_t index = definitions.CustomDictIndexInUse(position, CCustomFieldDefs::EmployeeFields);
        // A position that is not in use is only skipped, because later ones may be in use. An
        // empty label below ends the search instead, and fields after it are not sent.
        if (index < 0) continue;
        const Util::TString label = definitions.GetNameCustomDictLabel(index);
        if (label.IsEmpty()) break;
        if (!OfxEmployeeAddCustomField(label, employee.GetCustomFieldValue(index), write)) {
            Log::CheckFailed("OfxEmployeeAddCustomField(fieldLabel, fieldData, pOfxEmployee)");
            return false;
        }
        any = true;
    }
    // Written after the loop because only then is it known. Without fields it is written as false,
    // and that is still a success.
    write.Flag<&OEEmployee::SetHasCustomField>(any);
    return true;
}

std::unique_ptr<OEEmployeeComplianceSetting> CreateOfxEmployeeComplianceSettingFromVXEmployee(
    const VXComplianceItemSetting& setting, const VXComplianceItemSettingGroup& group) {
    auto result = NEW_OFX(EmployeeComplianceSetting);
    if (!result) return nullptr;
    const FieldWriter write(*result);
    // Domain and state belong to the group but are repeated in each setting, because the upload
    // has a flat list. A group with three settings becomes three objects with the same domain and
    // state.
    write.Text<&OEEmployeeComplianceSetting::SetDomain>(group.domain);
    write.Text<&OEEmployeeComplianceSetting::SetState>(group.state);
    write.Text<&OEEmployeeComplianceSetting::SetName>(setting.name);
    write.Text<&OEEmployeeComplianceSetting::SetValue>(setting.value);
    write.Text<&OEEmployeeComplianceSetting::SetRulesVersion>(setting.rulesVersion);
    write.Text<&OEEmployeeComplianceSetting::SetDescription>(setting.description);
    return result;
}

// The caller must be able to tell "no settings" from "failed". The first gives an empty object and
// the second gives null.
std::unique_ptr<OEEmployeeCompliance> CreateOfxEmployeeComplianceFromVXEmployee(const CPayrollEmployee& employee) {
    auto compliance = NEW_OFX(EmployeeCompliance);
    const CPayrollServiceManager* const manager = GetActivePayrollServiceManager();
    const auto* const groups = compliance && manager ? manager->FindEmployeeComplianceSettings(employee) : nullptr;
    // Covers three cases at once. If the object could not be created, compliance is null and so is
    // the result. Without an active manager or without settings for this employee, the empty
    // object is returned.
    if (!groups) return compliance;
    const FieldWriter write(*compliance);
    for (const VXComplianceItemSettingGroup& group : *groups) {
        for (const VXComplianceItemSetting& setting : group.settings) {
            const auto make = [&] { return CreateOfxEmployeeComplianceSettingFromVXEmployee(setting, group); };
            // One setting that cannot be added drops the whole object, so that the service does
            // not take a partial list for the full one.
            if (!write.Child<&OEEmployeeCompliance::AppendEmployeeComplianceSetting>(make)) return nullptr;
        }
    }
    return compliance;
}

// --- the employee

void WriteIdentity(const CPayrollEmployee& employee, const Writer& write) {
    // Both the full upload and the one with hours only call this, as either must say which
    // employee it means. The timestamps are narrowed to 32 bits before they are written.
    write.Text<&OEEmployee::SetEmployeeID>(employee.GetPayrollServiceID());
    write.Text<&OEEmployee::SetVXUniqueID>(employee.GetExportableListID());
    write.Text<&OEEmployee::SetCreateTimeStamp>(static_cast<std::uint32_t>(employee.GetTimeStamp()));
    write.Text<&OEEmployee::SetModTimeStamp>(static_cast<std::uint32_t>(employee.GetModTimeStamp()));
}

// Runs the steps in the order of the table and stops at the first that fails. A further step needs
// only a row here, with the same signature and the text that is logged on failure.
bool AddPayData(const CPayrollEmployee& employee, const Writer& write) {
    constexpr struct {
        bool (*add)(const CPayrollEmployee&, const Writer&);
        const char* check;
    } steps[] = {
        {VXEmployeeAddOfxPayroll, "VXEmployeeAddOfxPayroll (cPayEmp,pOfxEmployee)"},
        {VXEmployeeAddOfxTaxInfo, "VXEmployeeAddOfxTaxInfo (cPayEmp,pOfxEmployee)"},
        {VXEmployeeAddOfxSick, "VXEmployeeAddOfxSick (cPayEmp,pOfxEmployee)"},
        {VXEmployeeAddOfxVacation, "VXEmployeeAddOfxVacation (cPayEmp,pOfxEmployee)"},
        {VXEmployeeAddOfxDirectDepositInfo, "VXEmployeeAddOfxDirectDepositInfo (cPayEmp,pOfxEmployee)"},
    };
    for (const auto& step : steps) {
        // The step has logged no reason of its own here, so the text from its row names the one
        // that stopped the upload.
        if (step.add(employee, write)) continue;
        Log::CheckFailed(step.check);
        return false;
    }
    return true;
}

// The setting is read when the object is constructed, and the answer stays the same for as long as
// that object is shared, even if the setting changes meanwhile.
struct SeasonalSwitch {
    bool on = IsSeasonalTagEnabled();
};

// Fills in all that a full upload has beyond the address and the social security number. Returning
// false makes the caller discard the employee, so the fields written until then need no undoing.
bool AddEverything(const CPayrollEmployee& employee, const Writer& write) {
    write.Number<&OEEmployee::SetEmployeeType>(VXEmployeeTypeToOfx(employee.GetEmployeeType()));
    if (UploadLevel().Shared<SeasonalSwitch>().on)
        write.Number<&OEEmployee::SetEmployeeSeasonalType>(VXSeasonalTypeToOfx(employee.GetHrIsSeasonal()));
    write.Number<&OEEmployee::SetEmployeeGender>(VXEmployeeGenderToOfx(employee.GetEmployeeGender()));
    // An owner without pay data skips payroll, taxes, sick and vacation hours and direct deposit.
    // Custom fields, dates and the rest below are still sent.
    if (employee.GetEmployeeType() != OwnerWithoutPayData && !AddPayData(employee, write)) return false;
    if (!AddCustomFields(employee, write)) return false;
    WriteIdentity(employee, write);
    write.Date<&OEEmployee::SetDateHire>(employee.GetHireDate());
    write.Date<&OEEmployee::SetDateRelease>(employee.GetReleaseDate());
    write.Date<&OEEmployee::SetBirthDate>(employee.GetBirthDate());
    write.Text<&OEEmployee::SetJobTitle>(employee.GetHrJobTitle());
    write.Flag<&OEEmployee::SetInactive>(employee.GetIsHidden());
    write.Name<&OEEmployee::SetEmployeeName>(employee);
    write.Text<&OEEmployee::SetBillPayAccount>(employee.GetBillPayAccount());
    // An employee without compliance settings yields an empty object, not null, and so does not
    // fail here.
    return write.Child<&OEEmployee::SetEmployeeCompliance>([&] {
        return CreateOfxEmployeeComplianceFromVXEmployee(employee);
    });
}

// The two flags combine freely. Neither sends everything but the social security number,
// withAddressAndSsn alone sends everything, hoursOnly alone sends identity and balances, and both
// together add the address and the number to those.
bool VXEmployeeAddOfx(const CPayrollEmployee& employee, OEEmployee& into, bool hoursOnly, bool withAddressAndSsn) {
    const Writer write(into);
    if (withAddressAndSsn) write.Text<&OEEmployee::SetSsn>(employee.GetSSNStr());
    const auto address = [&] { return CreateOfxAddrInfoFromVXEmployee(employee); };
    // A full upload has the address even if withAddressAndSsn is false. That flag decides about
    // the address only when hoursOnly is set.
    if ((withAddressAndSsn || !hoursOnly) && !write.Child<&OEEmployee::SetAddrInfo>(address)) return false;
    if (!hoursOnly) return AddEverything(employee, write);
    WriteIdentity(employee, write);
    // Both balances are sent regardless of the employee type, whereas the full upload leaves them
    // out for an owner without pay data.
    return write.Child<&OEEmployee::SetVacation>(WithBalance(NEW_OFX(Vacation), employee.GetVacationAccrued())) &&
           write.Child<&OEEmployee::SetSick>(WithBalance(NEW_OFX(Sick), employee.GetSickAccrued()));
}

} // namespace

// The flags ask for everything including the social security number, since the service does not
// know this employee yet. If any part fails, the half-filled object is destroyed and null is
// returned.
std::unique_ptr<OEEmployee> VXEmployeeToOfxEmployee(const CPayrollEmployee& employee) {
    auto result = NEW_OFX(Employee);
    return result && VXEmployeeAddOfx(employee, *result, false, true) ? std::move(result) : nullptr;
}

// Uses the same conversion as for a new employee, because OEEmployeeMod is also an OEEmployee.
// Only the type of the object and the choice of flags differ.
std::unique_ptr<OEEmployeeMod> VXEmployeeToOfxEmployeeMod(const CPayrollEmployee& employee, bool hoursOnly,
                                                          bool withAddressAndSsn) {
    auto result = NEW_OFX(EmployeeMod);
    return result && VXEmployeeAddOfx(employee, *result, hoursOnly, withAddressAndSsn) ? std::move(result) : nullptr;
}

bool IsSeasonalTagEnabled() {
    // Starts at 1, so the tag counts as enabled if the call below leaves the value alone. Any
    // value other than 1 disables it.
    std::int32_t enabled = 1;
    PayrollStatus::GetPaystatValue("SeasonalIndicator", "EnableSeasonalTag", enabled);
    return enabled == 1;
}
