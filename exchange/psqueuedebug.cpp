// Developer settings for a send, from the section "PayrollService" of the data settings file, and two developer
// commands that show a request and process a reply without sending.
#include "exchange/psqueuedebug.h"

#include "exchange/ofxcopies.h"
#include "exchange/ofxtransport.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqitems.h"
#include "exchange/psqueue.h"
#include "exchange/queueguard.h"
#include "foundation/supportmodes.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/filingbridge/payrolllock.h"
#include "host/hostbase/product.h"
#include "host/hostbase/texts.h"
#include "host/small/remotesession.h"
#include "host/wagecalc/payrolltransaction.h"
#include "service/derozurirav.h"
#include "service/psdebug.h"
#include "service/putils.h"
#include "service/servicerecordchange.h"

#include <algorithm>
#include <limits>

namespace {

constexpr std::size_t maxUrlLength = 256, maxUserIdLength = 31;

bool StoreUserId(const std::string& userId) {
    char text[maxUserIdLength + 1];
    CopyText(text, sizeof text, userId);
    if (ChangeServiceRecord([&](ClassicPayrollService& record) { return record.SetEsWendraUserID(text); })) return true;
    Log::CheckFailed("FALSE");
    return false;
}

} // namespace

// The settings apply once the user has confirmed them for this send. Returns false if the request must not be built.
bool COfxPayrollQueue::ApplyDeveloperSettings() {
    const std::string url = DeveloperSetting("DebugServerURL").substr(0, maxUrlLength);
    std::string userId = DeveloperSetting("DebugForceUserID").substr(0, maxUserIdLength);
    if (userId == GetPsid()) userId.clear();
    std::string test = DeveloperSetting("DebugSendTestFlag");
    if (test != "Y" && test != "ACH" && test != "TAX") test.clear();
    if (url.empty() && userId.empty() && test.empty()) return true;

    if (!m_developerSettingsConfirmed) {
        std::string what = url.empty() ? "" : "server URL";
        if (!userId.empty()) what += ", user ID";
        if (!test.empty()) what += ", send testing flag";
        if (!OLPChangeDebugSettingOk(what)) {
            SetStatInfo(PSStatCancelled);
            return false;
        }
        m_developerSettingsConfirmed = true;
        GetSupportModes().qaTest = true;
    }
    if (!url.empty()) m_serverUrl = url;
    if (!userId.empty() && !StoreUserId(userId)) return false;
    if (!test.empty())
        for (const auto& item : GetItems()) static_cast<COfxPayrollQueueItem&>(*item).SetTesting(test);
    return true;
}

std::int16_t COfxPayrollQueue::GetRequestSessionTimeout(std::int16_t timeout) {
    const std::uint32_t debug =
        _UtilGetPrivateProfileInt("PayrollService", "DebugTimeout", 0, GetVXDataIniFileName().c_str());
    if (const auto seconds = static_cast<std::int32_t>(debug); seconds > 0)
        timeout = static_cast<std::int16_t>(std::min<std::int32_t>(seconds, std::numeric_limits<std::int16_t>::max()));
    return UseLongTimeout() ? std::max(timeout, GetDefaultLongTimeout()) : timeout;
}

void COfxPayrollQueue::TestDataRequest() {
    VXPLock lock;
    LockReturnInfoType info;
    if (!lock.LockFeature(&info, true)) return;
    CreateAdjustingTxns(GetSystemDate());
    const QueueGuard queue(DefaultTransfer);
    if (!queue) return;
    COfxQueueItem* const item = queue->GetItem(queue->AddPayrollDataQueueItem(false, false, false, NullDate));
    if (!item || !queue->PrepareItem(*item)) return;
    if (const std::unique_ptr<OEBuffer> buffer = queue->BuildRequestBuffer())
        ShowOfxText(*buffer, "OFX Request to Server", RequestCopyName());
}

void COfxPayrollQueue::TestUpdateResponse() {
    VXPLock lock;
    LockReturnInfoType info;
    if (!lock.LockFeature(&info, true)) return;
    const QueueGuard queue(DefaultTransfer);
    if (!queue || !queue->AddSignOnQueueItem() || queue->AddPayrollUpdateQueueItem(QuietUpdate) == noIndex) return;
    if (!PSDebugFlag("DebugOFXResponseFileLocal", false) || !PSDebugFlag("DebugIgnoreServerIDs", false)) return;
    for (const auto& item : queue->GetItems()) item->SetState(REQUEST_WAITING);

    PSPalvoSession session(queue.Get());
    COfxHttpRequestManager* const manager = queue->GetOfxHttpRequestManager();
    if (!manager || !queue->UsingLocalRSFile()) return;
    auto request = std::make_unique<OEBuffer>();
    OEBuffer reply;
    bool compress = false;
    if (manager->LoadReplyBuffer("unused", request, &reply, 0, compress)) queue->ProcessResponseBuffer(&reply);
}

bool DebugIgnoreServerIDs() {
    const std::string value = DeveloperSetting("DebugIgnoreServerIDs");
    if (!value.starts_with('Y') && value != "AUTO") return false;
    const COfxPayrollQueue* queue = COfxPayrollQueue::GetQueue();
    return queue && queue->UsingLocalRSFile();
}
