#include "efile/efpservicecredentials.h"

#include "efile/efpshared.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/text.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/product.h"
#include "host/wageassets/resources.h"
#include "resources/texts/productnames.h"
#include "service/derozurirav.h"

HRESULT EFP::EFPServiceCredentials::SetData(IEFPServiceCredentialsAdapter& credentials) const {
    const CVXSysVersion version = GetCurrentSystemVersion();
    const ClassicPayrollService* service = CachedClassicServiceRecord();
    credentials.application1 = ResourceText(text::ProductName);
    credentials.applicationVersion =
        DebugSwitchIsOn("HackVersion") ? "17.1" : Util::FormatText("%d.%d", version.major, version.minor);
    credentials.subscriptionId = CSubscriptionStatus::GetInstance()->GetPayrollSubscriptionID();
    credentials.serviceKey = service ? std::string(Util::FieldText(service->GetEsServiceKey())) : std::string();
    credentials.employerId = GetPreferences()->GetEmpID();
    credentials.application2 = ResourceText(text::PayrollProductName);
    credentials.legalName = GetPreferences()->GetLegalName();
    credentials.email = GetPDynPrefs()->GetEmailAddress();
    return S_OK;
}
