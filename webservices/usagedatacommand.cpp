#include "webservices/usagedatacommand.h"

#include "exchange/performancemonitor.h"
#include "exchange/psstat.h"
#include "exchange/silentpayroll.h"
#include "foundation/payrolltracking.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/filemgr.h"
#include "host/windows/results.h"
#include "resources/texts/usagedata.h"
#include "service/waitingpaychecks.h"
#include "sync/historicalpaycheckprocessor.h"

using Util::Status;

namespace {

bool IsOn(const CArguments& arguments, const char* name) {
    bool on = false;
    arguments.GetBool(name, &on);
    return on;
}

void DisplaySuccessfulUsageDataSendMsg() {
    MessageContextContainer({HERE}).VXMSG_MessageO(
        {.icon = IconInformation, .caption = text::UsageDataSentCaption, .buttons = {}, .text = text::UsageDataSent});
}

void DisplayFailedUsageDataSendMsg() {
    MessageContextContainer({HERE}).VXMSG_MessageO(
        {.icon = IconFailure, .caption = text::UsageDataNotSentCaption, .buttons = {}, .text = text::UsageDataNotSent});
}

Status ScanAndMarkHistoricalPaychecks(const CArguments& arguments) {
    CPayrollDynPrefs& preferences = *GetPPayrollDynPrefs();
    const bool doneBefore = preferences.GetPayrollUsageTrackingUpgradeDone();
    if (doneBefore && IsOn(arguments, "oneTime")) return Status::Done;
    const Status result = EmployeeManagement::VisualHistoricalPaycheckProcessor().ScanAndMark();
    if (!result.Succeeded()) {
        Log::CheckFailed("result.Succeeded()");
        return result;
    }
    return doneBefore || preferences.SetPayrollUsageTrackingUpgradeDone(true) ? result : Status::GetFailed();
}

Status SendPayrollUsageData(const CArguments& arguments) {
    Log::Detail("Invoking payroll usage data send from VXCommand.");
    const auto send = IsOn(arguments, "sendOnlyUsageData") ? RunSilentUsageDataSend : RunSilentPayrollSend;
    const bool displayFailure = IsOn(arguments, "displaySendFailure");
    const std::int32_t code = send(IsOn(arguments, "useUsageDataTimeouts"), displayFailure);
    if (PayrollTracking::IsPayrollTrackingEnabled() && IsOn(arguments, "tracking")) {
        TrackPayrollEvent(
            payrollCategory, "Event=PayrollTracking, UserAction=Attempted to send usage data to Halvern - Orvanta");
    }
    if (code != PSStatNothing && code != PSStatSuccess) {
        if (displayFailure) DisplayFailedUsageDataSendMsg();
        return Status::Failure;
    }
    const ReadWatch reads;
    const bool leftToSendCenter = code == PSStatNothing && (ExistPaychecksToSend() || reads.Failed());
    if (IsOn(arguments, "displaySendSuccess") && !leftToSendCenter) DisplaySuccessfulUsageDataSendMsg();
    return Status::Done;
}

std::int32_t ProcessPayrollUsageDataCmdHandler(const CArguments& arguments) {
    if (!DBMgr::DBManager::GetActiveFileMgr()) return S_OK;
    const bool marked =
        !IsOn(arguments, "scanAndMarkPaychecks") || ScanAndMarkHistoricalPaychecks(arguments).Succeeded();
    const bool sent = !IsOn(arguments, "sendUsageData") || SendPayrollUsageData(arguments).Succeeded();
    return marked && sent ? S_OK : E_FAIL;
}

} // namespace

std::int32_t ProcessPayrollUsageDataVXCommand::Execute(const CArguments& arguments, const VXCommandMap*) const {
    return ProcessPayrollUsageDataCmdHandler(arguments);
}
