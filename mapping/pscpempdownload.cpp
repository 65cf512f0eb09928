// Applies downloaded employees to the company file.
#include "mapping/pscpempdownload.h"

#include "foundation/checkedreads.h"
#include "foundation/prtracedebuglog.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/states.h"
#include "host/hostbase/switches.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/salesrepsearch.h"
#include "host/ofxmodel/objects.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscpemp.h"
#include "mapping/pscpempextras.h"
#include "mapping/pscpemppay.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"

#include <cstdint>
#include <limits>

namespace {

constexpr std::int16_t salesRepType = 4; // only the service has this type; it is stored as a regular employee

// --- codes

std::int16_t OfxEmployeeTypeToVX(std::uint16_t type) {
    return OfxCodeToVX(ofxEmployeeTypes, type, 0, "PS_ERROR: Cannot convert OFX to VX employee type.\n");
}

std::int16_t OfxSeasonalTypeToVX(std::uint16_t type) {
    return OfxCodeToVX(ofxSeasonalTypes, type, 0, "PS_ERROR: Cannot convert OFX to VX Seasonal Type.\n");
}

std::int16_t OfxEmployeeGenderToVX(std::uint16_t gender) {
    return OfxCodeToVX(ofxGenders, gender, 0, "PS_ERROR: Cannot convert OFX to VX employee gender.\n");
}

// --- name and address

Util::TString MergeNameParts(const CName& name) {
    // The preference decides the order of the parts. A merged name can therefore differ from the
    // listed one though the person is the same, and callers compare it only with another merged
    // name.
    return NameMerge(name.GetFirst(), name.GetMi(), name.GetLast(), PrefGetPrefHandle()->GetSortEmpByLastName());
}

// Fills in the parts of the name and returns whether that changes any. If not, the employee keeps the listed name,
// which can be another one.
bool FillNameParts(const OEEmployeeMod& from, CName& name) {
    // Must be taken before the parts are replaced, as it is the only record of the old name to
    // compare with at the end.
    const Util::TString before = MergeNameParts(name);
    // Once there is an address, the full name is not split, even if the address has no name parts.
    // Parts that it lacks stay as stored: Ann B Lee with only the last name Ray in the change
    // becomes Ann B Ray, which counts as changed.
    if (const OEAddrInfo* const address = from.GetAddrInfo()) {
        if (address->ValidateTag(OE_ID_HALVPS_FIRST)) name.SetFirst(ReadOfxText(address->GetFirst()).View());
        if (address->ValidateTag(OE_ID_HALVPS_MI)) name.SetMi(ReadOfxText(address->GetMi()).View());
        if (address->ValidateTag(OE_ID_HALVPS_LAST)) name.SetLast(ReadOfxText(address->GetLast()).View());
    } else if (const OEString fullName = ReadOfxText(from.GetEmployeeName()); !fullName.IsEmpty()) {
        Util::TString first, middle, last;
        NameSplit(fullName.View(), first, middle, last);
        name.SetFirst(first);
        name.SetMi(middle);
        name.SetLast(last);
    }
    return MergeNameParts(name) != before;
}

// A record without name parts keeps its full name: it could not be saved without one.
void RebuildFullName(CName& name) {
    const Util::TString merged = MergeNameParts(name);
    if (!merged.IsEmpty()) name.SetName(merged);
}

// A company can list two people of the same first and last name under different names. The listed name counts only
// then. If that is taken as well, the name gets a number, which the service must learn: an employee who cannot be
// stored would block every later download.
void MakeNameUnique(const OEEmployeeMod& from, CPayrollEmployee& employee) {
    // Looks at the employee's current name, so it gives a new answer after each SetName below.
    const auto isTaken = [&] { return FindDuplicateName(employee).IsValid(); };
    if (!isTaken()) return;
    // Kept before the listed name replaces it, because the numbers are added to this name and not
    // to the listed one.
    const std::string shared = employee.GetName();
    const OEString listed = ReadOfxText(from.GetEmployeeName());
    if (!listed.IsEmpty()) employee.SetName(listed.View());
    // Starts at 2, as the first holder has no number. If "Ann Lee" and the listed name are both
    // taken, "Ann Lee 2" is tried, then "Ann Lee 3". If the listed name is free, the loop does not
    // run and nothing is marked for sending.
    for (std::int32_t number = 2; isTaken(); ++number) {
        const std::string end = ' ' + std::to_string(number);
        // The name is cut to make room for the ending, which would otherwise be lost from a long
        // name and leave it taken forever. " 2" needs two characters and " 10" needs three.
        employee.SetName(CutToWidth(shared, NameRecord::nameWidth - static_cast<std::int32_t>(end.size())) + end);
        employee.SetToSend(1);
    }
}

void FillPostalAddress(const OEAddrInfo& from, CPayrollEmployee& employee) {
    Util::TString street1, street2, city, zip;
    VxEnumerations::StateType state = 0;
    // UpdateAddress takes the whole address, so the stored parts are read first and serve for
    // those that the change lacks. A change with only a postal code keeps street, city and state.
    employee.GetFormalCityStateAddr(street1, street2, city, state, zip);
    bool carried = from.ValidateTag(OE_ID_HALVPS_STATE);
    if (carried) state = GetStateTypeFromString(ReadOfxText(from.GetState()).View());
    const auto replace = [&](OETagID element, const OEString& text, Util::TString& part) {
        if (!from.ValidateTag(element)) return;
        part = ReadOfxText(text).View();
        carried = true;
    };
    replace(OE_ID_HALVPS_ADDR1, from.GetAddr1(), street1);
    replace(OE_ID_HALVPS_ADDR2, from.GetAddr2(), street2);
    replace(OE_ID_HALVPS_CITY, from.GetCity(), city);
    replace(OE_ID_HALVPS_POSTALCODE, from.GetPostalCode(), zip);
    // Without any address element the stored address is not rewritten at all.
    if (carried) employee.UpdateAddress(street1, street2, city, state, zip);
}

// Expects the name parts to be filled in already, because missing initials are derived from them.
bool OfxAddrInfoFillVXEmployee(const OEAddrInfo* address, CPayrollEmployee& employee) {
    const OEAddrInfo& from = *address;
    if (!from.AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxAddrInfo)->AllRequiredPresent()");
    if (from.ValidateTag(OE_ID_HALVPS_TITLE)) employee.SetSalutation(ReadOfxText(from.GetTitle()).View());
    // A marker in place of the initials is not stored. The employee then keeps the present
    // initials, and only one who has none gets them from the name.
    if (from.ValidateTag(OE_ID_HALVPS_INITIALS) && !IsOfxMarker(from.GetInitials())) {
        employee.SetInitials(ReadOfxText(from.GetInitials()).View());
    } else if (employee.GetInitials().IsEmpty()) {
        employee.SplitNameFillInitials();
    }
    FillPostalAddress(from, employee);
    if (from.ValidateTag(OE_ID_HALVPS_PRINTASNAME) && !IsOfxMarker(from.GetPrintAsName()))
        employee.SetPrintAs(ReadOfxText(from.GetPrintAsName()).View());
    if (from.ValidateTag(OE_ID_HALVPS_EMAIL)) employee.SetEmail(ReadOfxText(from.GetEmail()).View());
    if (from.ValidateTag(OE_ID_HALVPS_PHONE)) employee.SetTel1(ReadOfxText(from.GetPhone()).View());
    if (from.ValidateTag(OE_ID_HALVPS_ALTPHONE)) employee.SetTel2(ReadOfxText(from.GetAltPhone()).View());
    if (from.ValidateTag(OE_ID_HALVPS_STATELIVED))
        employee.SetStateLived(GetStateTypeFromString(from.GetStateLived().View()));
    if (from.ValidateTag(OE_ID_HALVPS_STATEWORKED))
        employee.SetStateWorked(GetStateTypeFromString(from.GetStateWorked().View()));
    return true;
}

// --- direct deposit

bool OfxEmployeeDirectDepositInfoFillVXEmployee(const OEEmployeeDirectDepositInfo* info, CPayrollEmployee& employee) {
    if (!info->AllRequiredPresent()) return Log::CheckFailed("((OEDataObj*) pOfxEmpDDInfo)->AllRequiredPresent()");
    const std::uint32_t count = info->GetNumDirectDepositAccount();
    // Checked before any account is set, so that too many accounts are refused rather than cut
    // off. It also keeps the casts to 16 bits below within range.
    if (count > static_cast<std::uint32_t>(CPayrollEmployee::GetMaxDirDep())) {
        Log::Trace("Can't download more than %d employee direct deposit accounts\n", CPayrollEmployee::GetMaxDirDep());
        return false;
    }
    for (std::uint32_t i = 0; i < count; ++i) {
        DirDepAcctTag account;
        if (!OfxDirectDepositAccountToVX(*info->GetDirectDepositAccount(i), account)) {
            Log::Error("PS_ERROR: A bank number of the downloaded employee is too long.\n");
            return false;
        }
        // Accounts are replaced by position. A failure at a later account leaves the earlier ones
        // changed in memory, which Apply keeps from being stored.
        employee.SetDirDepAcct(static_cast<std::int16_t>(i), account);
    }
    // Sets the number last, and it can fall: if three accounts were stored and one is downloaded,
    // one counts. A list without accounts ends them all.
    employee.SetNumDirDep(static_cast<std::int16_t>(count));
    return true;
}

// --- filling the record

bool FillPayData(const OEEmployeeMod& from, CPayrollEmployee& employee) {
    // Each of the three parts is optional, and one that is missing leaves the stored data alone.
    // The first that fails ends the update.
    if (from.GetPayroll() && !OfxPayrollFillVXEmployee(from.GetPayroll(), employee))
        return Log::CheckFailed("OfxPayrollFillVXEmployee(pOfxEmployeeMod->GetPayroll(), cEmp)");
    const OEEmployeeTaxInfo* const taxes = from.GetEmployeeTaxInfo();
    // The last argument tells the tax step whether the change named an employee type. If it did,
    // FillAllButHours has already set that type.
    if (taxes && !OfxEmployeeTaxInfoFillVXEmployee(taxes, employee, from.ValidateTag(OE_ID_HALVPS_EMPTYPE))) {
        return Log::CheckFailed(
            "OfxEmployeeTaxInfoFillVXEmployee(pOfxEmployeeMod->GetEmployeeTaxInfo(), cEmp, hasEmployeeType)");
    }
    const OEEmployeeDirectDepositInfo* const deposit = from.GetEmployeeDirectDepositInfo();
    if (deposit && !OfxEmployeeDirectDepositInfoFillVXEmployee(deposit, employee)) {
        return Log::CheckFailed(
            "OfxEmployeeDirectDepositInfoFillVXEmployee(pOfxEmployeeMod->GetEmployeeDirectDepositInfo(), cEmp)");
    }
    return true;
}

// Each element is tested first, so that one missing from the change does not overwrite the stored
// value with an empty one. The seasonal type and the job title also depend on a switch, and are
// left as stored while it is off.
void FillPersonalData(const OEEmployeeMod& from, CPayrollEmployee& employee) {
    if (from.ValidateTag(OE_ID_HALVPS_EMPSEASONALTYPE) && IsSeasonalTagEnabled())
        employee.SetHrIsSeasonal(OfxSeasonalTypeToVX(from.GetEmployeeSeasonalType()));
    if (from.ValidateTag(OE_ID_HALVPS_EMPGENDER))
        employee.SetEmployeeGender(OfxEmployeeGenderToVX(from.GetEmployeeGender()));
    if (from.ValidateTag(OE_ID_HALVPS_SSN)) employee.SetTaxID(ReadOfxText(from.GetSsn()).View());
    if (from.ValidateTag(OE_ID_HALVPS_DTHIRE)) employee.SetHireDate(OfxPayrollDateTimeToVXDate(from.GetDateHire()));
    if (from.ValidateTag(OE_ID_HALVPS_DTRELEASE))
        employee.SetReleaseDate(OfxPayrollDateTimeToVXDate(from.GetDateRelease()));
    if (from.ValidateTag(OE_ID_HALVPS_DTBIRTH)) employee.SetBirthDate(OfxPayrollDateTimeToVXDate(from.GetBirthDate()));
    if (from.ValidateTag(OE_ID_HALVPS_JOBTITLE) &&
        KillSwitchHelper::getInstance().IsFeatureEnabled("JobTitleMandateInitiative", "EmployeeJobTitleInOFXEnabled"))
        employee.SetHrJobTitle(ReadOfxText(from.GetJobTitle()).View());
    if (from.ValidateTag(OE_ID_HALVPS_INACTIVE)) employee.SetIsHidden(from.GetInactive());
    if (from.ValidateTag(OE_ID_HALVPS_BILLPAYACCT))
        employee.SetBillPayAccount(ReadOfxText(from.GetBillPayAccount()).View());
}

bool FillAllButHours(const OEEmployeeMod& from, CPayrollEmployee& employee, bool* makeSalesRep) {
    PrTraceDebugLog(true, HERE, "Update employee ID from download ...");
    // HasValidID has already limited the ID to 1 through 32766, so the cast to 16 bits keeps its
    // value.
    employee.SetPayrollServiceID(static_cast<std::int16_t>(OfxStringToLong(from.GetEmployeeID())));
    // The name comes first: the initials, the full name and the search for duplicates below all
    // depend on it.
    const bool isRenamed = FillNameParts(from, employee);
    if (isRenamed) RebuildFullName(employee);
    if (const OEAddrInfo* const address = from.GetAddrInfo()) {
        if (!OfxAddrInfoFillVXEmployee(address, employee))
            return Log::CheckFailed("OfxAddrInfoFillVXEmployee(pOfxEmployeeMod->GetAddrInfo(), cEmp)");
    } else if (isRenamed) {
        // Without an address nobody else renews the initials, so a changed name must do it here.
        employee.SplitNameFillInitials();
    }
    // A last resort for a record that still has no name, for example a new one without name parts.
    // It must precede the search for duplicates, which needs a name.
    if (employee.GetName().IsEmpty()) employee.SetName(ReadOfxText(from.GetEmployeeName()).View());
    MakeNameUnique(from, employee);
    // Holds if the change names no type, so the pay data in it is then applied.
    bool hasPayData = true;
    if (from.ValidateTag(OE_ID_HALVPS_EMPTYPE)) { // without it, the tax information gives the type
        const std::int16_t type = OfxEmployeeTypeToVX(from.GetEmployeeType());
        *makeSalesRep = type == salesRepType;
        // Neither a sales rep nor an owner without pay data gets any, even if the change contains
        // it.
        hasPayData = type != salesRepType && type != OwnerWithoutPayData;
        employee.SetEmployeeType(type == salesRepType ? std::int16_t{RegularEmployee} : type);
    }
    if (hasPayData && !FillPayData(from, employee)) return false;
    FillPersonalData(from, employee);
    return !from.GetHasCustomField() || OfxEmployeeModFillVXEmployeeCustomFields(&from, employee) ||
           Log::CheckFailed("OfxEmployeeModFillVXEmployeeCustomFields(pOfxEmployeeMod, cEmp)");
}

bool OfxEmployeeModSetVXPayrollEmployee(const OEEmployeeMod* change, CPayrollEmployee& employee, bool hoursOnly,
                                        bool* makeSalesRep) {
    if (!hoursOnly && !FillAllButHours(*change, employee, makeSalesRep)) return false;
    // Looks at the type after the filling above, so a type that came with this change already
    // counts. With hoursOnly it is the stored type.
    if (employee.GetEmployeeType() == OwnerWithoutPayData) return true;
    OfxHoursFillVXEmployeeSickVacation(change->GetSick(), employee);
    OfxHoursFillVXEmployeeSickVacation(change->GetVacation(), employee);
    return true;
}

// --- storing

// The highest 16-bit number is not a valid ID, because it would leave no next one.
bool HasValidID(const OEEmployeeMod& change) {
    if (!change.ValidateTag(OE_ID_HALVPS_EMPID)) {
        Log::CheckFailed("pOfxEmployeeMod->ValidateTag (OE_ID_HALVPS_EMPID)");
        return false;
    }
    const std::int32_t id = OfxStringToLong(change.GetEmployeeID());
    // 32766 is the highest ID accepted, since its successor 32767 still fits in 16 bits.
    // RaiseNextEmployeeID relies on this when it adds 1.
    if (id >= 1 && id < std::numeric_limits<std::int16_t>::max()) return true;
    Log::Error("PS_ERROR: The ID of the downloaded employee is out of range: %d\n", id);
    return false;
}

// A download can come twice, so the employee may already be a sales rep.
bool MakeSalesRep(const CPayrollEmployee& employee) {
    if (HasSalesRep(employee)) return true;
    CSalesRep rep(CSalesRep::newRecord);
    // The initials are copied from the employee, so they must be filled in by now. Store also
    // saves the employee before it calls this.
    rep.SetInitials(employee.GetInitials());
    rep.SetAssociatedName(employee);
    return rep.Save();
}

// Raises the next ID, so that no later employee gets this one.
bool RaiseNextEmployeeID(std::int16_t id) {
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const std::int16_t current = counters.GetLocalNextEmployeeID();
    // The counter only rises. At 12, the ID 7 leaves it alone, while the ID 12 makes it 13.
    if (current > id) return true;
    PrTraceDebugLog(true, HERE, "Reset LocalEmployeeID, current=%ld, new=%ld", current, id + 1);
    return counters.SetLocalNextEmployeeID(static_cast<std::int16_t>(id + 1));
}

// The employee, the sales rep and the next ID are stored together or not at all.
bool Store(const OEEmployeeMod& change, CPayrollEmployee& employee, bool hoursOnly, bool makeSalesRep) {
    return AllOrNothing([&] {
        if (!employee.Save()) return false;
        // A failure here is only logged and does not undo the rest, unlike one of the sales rep or
        // the next ID. An update with hours only does not touch these settings.
        if (!hoursOnly && !OfxEmployeeComplianceToVX(&change, employee))
            Log::Error("PS_ERROR: Failed to save downloaded employee compliance data.\n");
        return (!makeSalesRep || MakeSalesRep(employee)) && RaiseNextEmployeeID(employee.GetPayrollServiceID());
    });
}

bool Apply(const OEEmployeeMod& change, CPayrollEmployee& employee, bool hoursOnly) {
    // Held until the function returns, so that it spans filling, validating and storing as well as
    // the clearing at the end.
    const WriteLockGuard lock(employee);
    if (!lock) return false;
    bool makeSalesRep = false;
    const auto fill = [&] {
        // A new record gets its type and the template first, so that downloaded values replace the
        // template's and not the other way round.
        if (!employee.IsNotNew()) {
            employee.SetType(EmployeeName);
            employee.FillFromEmpTemplate();
        }
        return OfxEmployeeModSetVXPayrollEmployee(&change, employee, hoursOnly, &makeSalesRep);
    };
    // A read that fails while filling counts as a failure too, even if the filling itself reports
    // success. Otherwise values from a failed read could be stored.
    if (!UnlessReadFails(fill)) {
        Log::Error("PS_ERROR: Failed to fill downloaded employee.\n");
    } else if (employee.Validate() < 0) {
        Log::Error("PS_ERROR: Failed to validate downloaded employee -- not saved.\n");
    } else if (!Store(change, employee, hoursOnly, makeSalesRep)) {
        Log::Error("PS_ERROR: Failed to save downloaded employee.\n");
    } else {
        return true;
    }
    // Every failure after the lock ends here. The employee may be half filled, and without this it
    // would still be marked for writing.
    employee.ClearNeedsToBeWritten();
    return false;
}

} // namespace

std::unique_ptr<CPayrollEmployee> OfxEmployeeModToVXPayrollEmployee(const OEEmployeeMod* change, EdListWriteLockList*,
                                                                    EdListLock*, bool& created, bool hoursOnly) {
    // Cleared at once and set only after storing, so it is false whenever null is returned.
    created = false;
    if (!HasValidID(*change)) return nullptr;
    const OEString id = ReadOfxText(change->GetEmployeeID());
    if (hoursOnly) Log::Trace("PS_INFO: Updating sick/vacation hours only of VX employee with id = %s\n", id.GetText());
    else Log::Trace("PS_INFO: Updating VX employee with id = %s\n", id.GetText());

    auto employee = std::make_unique<CPayrollEmployee>();
    // False means that the lookup itself failed. An employee who does not exist gives true and an
    // invalid record, and only that may lead to a new one.
    if (!VXWendraEmpIDToEmp(*employee, change->GetEmployeeID())) return nullptr;
    const bool isNew = !employee->IsValid();
    // A change with hours only brings no name or pay data from which a new employee could be made.
    if (isNew && hoursOnly) {
        Log::Error("PS_ERROR: Could not find VX employee.  Cannot update employee sick/vacation hours\n");
        return nullptr;
    }
    if (isNew) employee->SetRecNum(CPayrollEmployee::newRecord);
    if (!Apply(*change, *employee, hoursOnly)) return nullptr;
    created = isNew;
    return employee;
}

Util::TString OfxEmployeeModToVXFullName(const OEEmployeeMod& change, const CName& stored) {
    const Util::TString listed = ReadOfxText(change.GetEmployeeName()).View();
    // Works on a copy, since the caller wants to know the name and not change the record.
    CName name(stored);
    const bool isRenamed = FillNameParts(change, name);
    // Returns an empty text if the change does not alter the name. Without an address, a change
    // that does alter it gives the listed name as it stands, not the one merged from its parts.
    if (!change.GetAddrInfo()) return isRenamed ? listed : Util::TString();
    const Util::TString merged = isRenamed ? MergeNameParts(name) : Util::TString();
    // Only a record that has no name yet, and gets none from the parts, falls back on the listed
    // name, as FillAllButHours does.
    const bool hasOnlyListedName = merged.IsEmpty() && stored.GetName().IsEmpty();
    return hasOnlyListedName ? listed : merged;
}

bool IsListedUnderOtherName(const OEEmployeeMod& change) {
    const OEString listed = ReadOfxText(change.GetEmployeeName());
    // The blank name makes the result depend on the change alone. Listed as "Ann Lee North" with
    // the parts Ann and Lee, the merged name differs and this is true. Without an address the
    // listed name is split and then returned itself, so the two agree.
    return !listed.IsEmpty() && listed.View() != OfxEmployeeModToVXFullName(change, CName()).str();
}
