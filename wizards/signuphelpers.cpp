#include "wizards/signuphelpers.h"

#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/check.h"
#include "host/hostbase/writelockguard.h"
#include "host/wagecalc/editors.h"
#include "service/servicerecordchange.h"
#include "wizards/empinfo.h"
#include "wizards/paneedits.h"

bool SignUp::Ask(const MsgText& question, DefaultAnswer answer, TextId caption) {
    return MessageContextContainer({HERE}).YesNoMsgO(
               GetVXPInstance(), textlist::Service.number, caption, question, answer) == 1;
}

bool SignUp::Refuse(TextId warning) {
    WarnMsgO({HERE}, warning);
    return false;
}

bool SignUp::Refuse(TextId warning, ObjectPlace field) {
    Refuse(warning);
    ObjSelect(field);
    return false;
}

bool SignUp::CheckSaved(bool stored) {
    if (!Log::Check(stored, "FALSE")) WarnOfFailedEdit();
    return stored;
}

bool SignUp::WritePreferences() { return CheckSaved(PrefsWriteAll(PrefGroupCompany)); }

void SignUp::ShowHelp(const std::string& topic) {
    ExecuteCommand(CCommandAndArgs(("vxw:vxhelp?action=show&hapid=" + topic + "&scope=topic&mode=default").c_str()));
}

std::string SignUp::LegalNameOfCompany() {
    const PrefsTag& company = *GetPreferences();
    return (company.GetLegalName().IsEmpty() ? company.GetCompanyName() : company.GetLegalName()).str();
}

bool SignUp::StoreServiceUserID(const char (&id)[32]) {
    return CheckSaved(ChangeServiceRecord([&](ClassicPayrollService& record) { return record.SetEsWendraUserID(id); }));
}

// The dialog runs under the employee's lock, but before the transaction begins, which would hold up other users.
void SignUp::EditDirectDeposit(const CEmpInfo& info, bool& listError) {
    CPayrollEmployee employee(info.recNum);
    const WriteLockGuard lock(employee);
    if (!lock) return WarnOfFailedEdit();
    if (VXPEditEmpDirectDeposit(employee)) ChangeEmployee(employee, listError, [] { return true; });
}
