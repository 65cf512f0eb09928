#include "service/validate.h"

#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostshell/application.h"
#include "service/derozurirav.h"
#include "service/genericsubscription.h"

#include <cstdio>

namespace {

// The request for the status of the direct deposits of one pay date.
class DdStatusRequest : public CGenericSubscription {
public:
    DdStatusRequest(FSService service, DateType32 paycheckDate) : CGenericSubscription(service, RequestDDStatusView) {
        SetDdStatusPaycheckDate(paycheckDate);
    }

    std::int32_t AddParam(FSService, FSRequest, std::int32_t index, std::string& name, std::string& value) override {
        if (index > 0) return SignupNoParam;
        name = "PaycheckDate";
        value = DateToString(GetDdStatusPaycheckDate(), FourDigitYear).str();
        return 0;
    }
};

} // namespace

Util::TString PayrollValidator::m_surchargeMonth;

PayrollValidator* PayrollValidator::GetPayrollValidator() { return new VexleyValidator; }

bool PayrollValidator::IsFileSample() const { return SystemIsOpen() && IsCompanySample(); }

void VexleyValidator::GetCompanySubscriptionID(char (&id)[100], CWendraAppNum::ServiceType* type, FSService) const {
    std::snprintf(id, sizeof id, "%s", CSubscriptionStatus::GetInstance()->GetPayrollSubscriptionID().c_str());
    if (!type) return;
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    *type = record ? record->GetServiceType() : CWendraAppNum::SERVICE_NONE;
}

bool PayrollValidator::OpenServicePage(ServicePageKind kind, bool) {
    const FSService service = ServiceForPages();
    switch (kind) {
    case ResetPinPage: return CGenericSubscription(service, RequestPinReset).DoSignup() == SignupDone;
    case PayrollPage: return CGenericSubscription(service, RequestPayrollView).DoSignup() == SignupDone;
    case DdStatusPage: return DdStatusRequest(service, GetDdStatusPaycheckDate()).DoSignup() == SignupDone;
    }
    return false;
}

bool DoResetPin() { return AuthenticateCurrentUser() >= 0 && VexleyValidator().LaunchResetPinWorkFlow(); }

bool DoViewPayroll() { return VexleyValidator().ViewPayroll(); }

bool DoViewDdStatus(DateType32 paycheckDate) {
    VexleyValidator validator;
    validator.SetDdStatusPaycheckDate(paycheckDate);
    return validator.ViewDdStatus();
}

bool IsCompanySample() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    return preferences && preferences->GetCurrentFileIsSample() != 0;
}

bool HasPSUserID() {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    return record && record->GetEsWendraUserID()[0] != '\0';
}

bool PayrollAllowManualCalc() {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    return record && record->GetCpAllowManualCalc() != 0;
}
