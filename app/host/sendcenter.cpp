#include "app/host/sendcenter.h"

#include "host/filingbridge/payrolllock.h"
#include "include/exchange/onlinepayroll.h"
#include "include/exchange/payrolldatarequestsummary.h"
#include "include/foundation/ddsendhelper.h"
#include "include/sync/employeemodfordobsync.h"
#include "include/sync/historicalpaychecksmarking.h"

namespace host {
namespace {

using ItemType = COnlineSendManager::ItemType;
constexpr ItemType payrollUpdate{1};
constexpr ItemType payrollData{2};

class SendCenter final : public COnlinePayroll {
public:
    SendReport Run() {
        if (!Init(0)) return report_;
        for (const ItemType type : {payrollUpdate, payrollData}) {
            const std::string summary = GetRequestSummary(type);
            report_.requests.push_back({summary, GetRequestDetail(type)});
        }
        EnableRequest(payrollData, true);
        const bool good = GoOnline();
        report_.sent = good && !GetItemOfType(payrollData); // an answered request leaves the queue
        report_.status = GetStatusLog().GetErrorCode();
        report_.message = GetStatusLog().GetMessage();
        report_.mustClose = GetForcefullyCloseSendCenter();
        return report_;
    }

    // The texts can be read now only.
    bool OnResponseDataChanged(ItemType group, ItemType detail, std::int16_t index) override {
        const std::string summary = GetResponseSummary(group, detail, index);
        if (summary.empty() || summary == "GetResponseSummary(?)") return false;
        report_.responses.push_back({summary, GetResponseDetail(group, detail, index)});
        return true;
    }
    void OnVendorResponse(const Util::TString& title, const Util::TString& report) override {
        report_.responses.push_back({title, report});
    }

private:
    SendReport report_;
};

// What waits elsewhere is marked, so that it travels along.
void MarkWhatWaits() {
    PaycheckManagement::EmployeeModForDOBSync::PrepareDataForEmployeeMod();
    DDSendHelper::ForceMarkPayrollEntities();
    PaycheckManagement::HistoricalPaychecksMarking::PrepareHistoricalPaychecksForCloudUpload();
}

}

bool PayrollWaits() {
    CPayrollDataRequestSummary waits;
    return waits.Calculate() && (waits.GetNewPaycheckCount() != 0 || waits.GetVoidedPaycheckCount() != 0 ||
                                 waits.GetModifiedPaycheckCount() != 0 || waits.GetDeletedPaycheckCount() != 0 ||
                                 waits.HasOtherChanges());
}

SendReport SendPayroll() {
    VXPLock lock; // sends of other users stay away as long as this one lasts
    if (!lock.LockFeature(nullptr, true)) return {};
    MarkWhatWaits();
    return SendCenter().Run(); // the queue goes with it, and the locks on what was sent
}

}
