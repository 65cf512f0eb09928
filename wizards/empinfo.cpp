#include "wizards/empinfo.h"

#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/objects.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/texts.h"
#include "host/wagecalc/employee.h"
#include "resources/forms.h"
#include "resources/texts/service.h"
#include "wizards/verifstate.h"

#include <optional>

namespace {

template <std::size_t Size>
void Copy(char (&field)[Size], const Util::TString& text) {
    CopyText(field, Size, text);
}

struct AddressFault {
    std::int16_t field;
    TextId message;
};

std::optional<AddressFault> FirstFaultOf(const CEmpInfo& info) {
    if (info.address1[0] == '\0') return AddressFault{form::SignUp::Address1, text::EnterAddressLine};
    if (info.city[0] == '\0') return AddressFault{form::SignUp::City, text::EnterCity};
    if (info.state == 0) return AddressFault{form::SignUp::State, text::ChooseState};
    if (!IsValidZipUS(info.zip)) return AddressFault{form::SignUp::Zip, text::EnterValidZip};
    return std::nullopt;
}

bool StatesMismatch(const CEmpInfo& info) {
    if (info.withholdingState == 0 || (info.sdiState != 0 && info.suiState != 0 && info.sdiState != info.suiState))
        return true;
    const CTaxTable* const table = VerifState::TaxTable();
    const auto breaks = [&](StateRuleKind rule, CEmpInfo::StateType state) {
        return state != info.withholdingState &&
               table->StateRule(rule, CTaxTable::JurisdictionOfState(info.withholdingState));
    };
    return table && (breaks(DisabilityIsWithholdingState, info.sdiState) ||
                     breaks(UnemploymentIsWithholdingState, info.suiState));
}

} // namespace

void CEmpInfo::InitFromEmployee(const CPayrollEmployee& employee) {
    recNum = employee.GetRecNum();
    Copy(name, employee.GetName());
    Copy(firstName, employee.GetFirst());
    Copy(initials, employee.GetInitials());
    Copy(middleInitial, employee.GetMi());
    Copy(lastName, employee.GetLast());
    Copy(taxId, employee.GetTaxID());

    Util::TString street1, street2, town, zipCode;
    employee.GetFormalCityStateAddr(street1, street2, town, state, zipCode);
    Copy(address1, street1);
    Copy(address2, street2);
    Copy(city, town);
    Copy(zip, zipCode);
    addressValid = !FirstFaultOf(*this);

    fedFilingStatus = employee.GetFedFilingStatus();
    withholdingState = employee.GetSWHState();
    sdiState = employee.GetSDIState();
    suiState = employee.GetSUIState();
    stateWorked = employee.GetStateWorked();
    stateLived = employee.GetStateLived();
    stateMismatch = StatesMismatch(*this);
    noSdiState = sdiState == 0;
    noSuiState = suiState == 0;

    hireDate = employee.GetHireDate();
    releaseDate = employee.GetReleaseDate();
    deceased = employee.GetIsDeceased();
    isStatutory = employee.GetEmployeeType() == StatutoryEmployee;
    isOfficer = employee.GetEmployeeType() == OfficerEmployee;
    isOwner = employee.GetEmployeeType() == OwnerWithoutPayData;
    isRegular = !isStatutory && !isOfficer && !isOwner;

    notSubjectToFWH = !employee.GetSubjectToFWH();
    notSubjectToFUTA = !employee.GetSubjectToFUTA();
    notSubjectToMedicare = !employee.GetSubjectToMCARE();
    notSubjectToSocialSecurity = !employee.GetSubjectToSSEC();
}

bool CEmpInfo::IsAddressValid(FormMgrTag* form, bool warn) const {
    const std::optional<AddressFault> fault = FirstFaultOf(*this);
    if (fault && warn) {
        WarnMsgO({HERE}, fault->message);
        if (form) ObjSelect({form, fault->field});
    }
    return !fault;
}
