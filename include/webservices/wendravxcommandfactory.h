#pragma once
// The library's commands. The host asks the factory for the command of a name, executes it and deletes it:
//
//     vxw:process_payroll_usage_data   with the argument scanAndMarkPaychecks=true marks the paychecks for usage
//                                      reporting; with sendUsageData=true sends them in the background
//     vxw:process_payroll_nondd_data   marks and sends the payroll data of a company without direct deposit
//     vxw:send_payroll_balance_file    the first upload after a sign-up; needs the arguments earlySignup and
//                                      fileThisQtr, one of them true, and initialDate, a recent day of this quarter
//     vxw:process_abandonSurvey        opens a survey page
//
// A command returns S_OK or E_FAIL.
#include "api.h"
#include "host/corekit/tstring.h"

class VXCommand;

namespace Factories {

class PAYROLL_API IVXCommandFactory {
public:
    // Returns null for a name that is not the library's. The caller deletes the command.
    virtual VXCommand* CreateCommand(const Util::TString& name) = 0;
    virtual ~IVXCommandFactory() = default;
};

} // namespace Factories

extern "C" PAYROLL_API Factories::IVXCommandFactory* GetVXCommandFactory();
