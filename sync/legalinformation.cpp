#include "sync/payrollservicehelper.h"

#include "host/companysettings/prefs.h"

bool CPayrollServiceHelper::ValidateLegalInformation() {
    const PrefsTag* company = PrefGetPrefHandle();
    return company && (!company->GetLegalAddr1().IsEmpty() || !company->GetLegalAddr2().IsEmpty()) &&
           !company->GetLegalCity().IsEmpty() && company->GetLegalState() != 0 && !company->GetLegalZip().IsEmpty();
}
