#include "webservices/nondddatacommand.h"

#include "exchange/psstat.h"
#include "exchange/silentpayroll.h"
#include "foundation/payrollstatus.h"
#include "host/commandhub/arguments.h"
#include "host/corekit/log.h"
#include "host/hostbase/switches.h"
#include "host/storehost/failedreads.h"
#include "host/windows/clock.h"
#include "host/windows/results.h"
#include "sync/markingsupport.h"
#include "sync/nonddentitiesprocessor.h"
#include "sync/nonddhelper.h"
#include "sync/nonddstatehelper.h"

namespace {

bool MayRun(const Util::TString& accessPoint) {
    if (!accessPoint.IsEmpty() && !KillSwitchHelper::getInstance().IsFeatureEnabled("NonDD", accessPoint)) {
        Log::Trace("ProcessPayrollNonDDDataCmdHandler: feature disabled for accessPoint=%s", accessPoint);
        return false;
    }
    if (PayrollStatus::GetRealmID().IsEmpty()) {
        TrackNonDD("FEATURE_CHECK", "NO_REALM_ID");
        Log::Trace("ProcessPayrollNonDDDataCmdHandler: no realm id found");
        return false;
    }
    if (NonDDHelper::GetInstance().OAuth2HeaderForUser().empty()) {
        TrackNonDD("FEATURE_CHECK", "USER_NOT_LOGGED_IN");
        Log::Trace("ProcessPayrollNonDDDataCmdHandler: User not logged in");
        return false;
    }
    return true;
}

bool MarkAndSend() {
    const std::uint32_t start = GetTickCount();
    Log::Trace("ProcessPayrollNonDDDataCmdHandler: triggering Non DD workflow");
    const ReadWatch reads;
    const bool waits = NonDDProxyEntitiesProcessor().MarkPayrollEntities();
    bool succeeded = !reads.Failed();
    if (waits) {
        Log::Trace("Invoking payroll non dd data send from VXCommand.");
        const std::int32_t status = RunSilentNonDDPayrollSend();
        succeeded = status == PSStatNothing || status == PSStatSuccess;
    }
    TrackNonDD("COMPLETE_WORKFLOW", Util::FormatText("TIME_ELAPSED=%ld", GetTickCount() - start));
    return succeeded;
}

bool Run(const CArguments& arguments) {
    Util::TString accessPoint;
    arguments.GetString("accessPoint", &accessPoint);
    NonDDStateHelper::GetInstance().SetAccessPoint(accessPoint);
    if (!MayRun(accessPoint)) return false;

    const ReadWatch reads;
    NonDDHelper::GetInstance().SetNonDDEligibilityStatus();
    if (NonDDHelper::GetInstance().GetNonDDEligibilityStatus()) return MarkAndSend();
    if (reads.Failed()) return false; // the company may be eligible, so its progress is kept
    NonDDStateHelper::GetInstance().Reset(false);
    TrackNonDD("COMPLETE_WORKFLOW", "STATE_RESET");
    Log::Trace("ProcessPayrollNonDDDataCmdHandler: Non DD feature inactive, State Reset");
    return true;
}

std::int32_t ProcessPayrollNonDDDataCmdHandler(const CArguments& arguments, const VXCommandMap*) {
    try {
        return Run(arguments) ? S_OK : E_FAIL;
    } catch (...) {
        Log::EncounteredException("ProcessPayrollNonDDDataCmdHandler");
        return E_FAIL;
    }
}

} // namespace

std::int32_t ProcessPayrollNonDDDataVXCommand::Execute(const CArguments& arguments, const VXCommandMap* map) const {
    return ProcessPayrollNonDDDataCmdHandler(arguments, map);
}
