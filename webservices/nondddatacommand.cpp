#include "webservices/nondddatacommand.h"

#include "exchange/psstat.h"
#include "exchange/silentpayroll.h"
#include "host/commandhub/arguments.h"
#include "host/corekit/log.h"
#include "host/hostbase/switches.h"
#include "host/storehost/storefailures.h"
#include "host/windows/clock.h"
#include "host/windows/results.h"
#include "service/payrollstatus.h"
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
    const FailureWatch file; // the steps do not report marks and progress that could not be stored
    bool sent = true;
    if (NonDDProxyEntitiesProcessor().MarkPayrollEntities()) {
        Log::Trace("Invoking payroll non dd data send from VXCommand.");
        const std::int32_t status = RunSilentNonDDPayrollSend();
        sent = status == PSStatNothing || status == PSStatSuccess;
    }
    TrackNonDD("COMPLETE_WORKFLOW", Util::FormatText("TIME_ELAPSED=%ld", GetTickCount() - start));
    return sent && !file.Failed();
}

bool Run(const CArguments& arguments) {
    Util::TString accessPoint;
    arguments.GetString("accessPoint", &accessPoint);
    NonDDStateHelper::GetInstance().SetAccessPoint(accessPoint);
    if (!MayRun(accessPoint)) return false;

    const FailureWatch decision;
    NonDDHelper::GetInstance().SetNonDDEligibilityStatus();
    const bool eligible = NonDDHelper::GetInstance().GetNonDDEligibilityStatus();
    if (decision.Failed()) return false; // the result may be wrong, so nothing is sent and the progress is kept
    if (eligible) return MarkAndSend();
    if (!NonDDStateHelper::GetInstance().Reset(false)) return false;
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
