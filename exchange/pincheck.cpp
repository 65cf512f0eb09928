// The validator's PIN check: an exchange that signs on and uploads nothing.
#include "exchange/olsuimessagehandler.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/psstat.h"
#include "foundation/payrolltracking.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/filingbridge/payrolllock.h"
#include "host/wageassets/resources.h"
#include "host/windows/machine.h"
#include "resources/texts/bankchanges.h"
#include "service/offlinewarning.h"
#include "service/payrollstatus.h"
#include "service/validate.h"

#include <string>

namespace {

void Track(DDBankChangeType change, const std::string& outcome) {
    const std::string name = ResourceText(textlist::BankChanges.Entry(change)).str();
    TrackPayrollEvent(payrollCategory, "Event=Payroll_DD_BankChange, Type=" + name + outcome);
}

void TrackFailure(DDBankChangeType change, const std::string& event) {
    Track(change, ", EventType=" + event + ", Status=DD_SE_Fail");
}

} // namespace

bool PayrollValidator::AuthenticateIfValidPayrollUser(DDBankChangeType change) {
    if (!PayrollStatus::IsPayrollAuthEnabled()) {
        TrackFailure(change, "DDPIN_Auth_Not_Enabled");
        Log::Trace("DD Pin Authentication not enabled, rolling back to previous state");
        return true;
    }
    if (!InternetGetConnectedState()) {
        TrackFailure(change, "DD_SE_IC_Error");
        VXWarnMsgO({HERE}, offlineWarning);
        Log::Error("DD Bank account change failed because there is not an active internet connection.");
        return false;
    }

    VXPLock lock; // declared first, so that it is released after the queue is deleted
    COLSUIMessageHandler handler;
    COnlineSendManager manager(&handler, PinCheckTransfer);
    manager.AddItemType(COnlineSendManager::SignOnCheck);
    if (!manager.Init(false, false)) return false;
    LockReturnInfoType holder;
    if (!lock.LockFeature(&holder, false)) {
        TrackFailure(change, "DD_SE_Feature_Locked");
        Log::Error("DD Pin Authentication failed because the Payroll feature is already locked");
        return false;
    }

    PSStatusLog status;
    manager.EnableRequest(COnlineSendManager::SignOnCheck, true);
    if (!manager.GoOnline(status)) {
        TrackFailure(change, "DD_SE_DDPIN_Authentication");
        Log::Error("DD Pin Authentication failed!!!");
        return false;
    }
    Track(change, ", Status=DD_SE_Success");
    Log::Trace("DD Pin Authentication successfull!!!");
    return true;
}
