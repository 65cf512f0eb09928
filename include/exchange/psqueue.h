#pragma once
// The queue of requests of one exchange with the payroll service. There is at most one at a time. A QueueGuard
// (exchange/queueguard.h) creates and deletes it:
//
//     const QueueGuard queue(DefaultTransfer); // empty during another exchange
//     return queue && queue->PSSendUpdateRequestOnly(false, false, false);
//
// Every step records its outcome in the status log of the send session. If a pass fails and no step has recorded why,
// the queue records its own pending status.
#include "api.h"
#include "exchange/ofxqueue.h"
#include "exchange/payrolllevelhandler.h"
#include "exchange/psstat.h"
#include "exchange/queueitemtype.h"
#include "foundation/transfertype.h"
#include "host/hostbase/dates.h"
#include "host/ofxmodel/datetime.h"

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>

class COfxPayrollHttpRequestManager;
class COLSMessageHandler;
class COnlineSendManager;
class CPayrollServiceManager;
namespace Util {
class TString;
}
struct applyWizardData;

// The phases that the progress form shows. Each number is also the entry of the phase's label in the progress texts.
namespace ProgressPhase {
enum : std::int32_t {
    ReadingReply = 10,
    ApplyingReply = 11,
    CollectingRequests = 12,
    BuildingRequest = 13, // shown without a percentage
    ReadingPayroll = 14,
    UpdatingPaychecks = 15,
    UpdatingPayrollItems = 16,
    UpdatingEmployees = 17,
    UpdatingPayrollTxs = 18,
    UpdatingTimeOff = 19,
    Finishing = 22,
};
} // namespace ProgressPhase

// The download option of an update request. A quiet update shows no error-recovery warnings.
enum UpdateOption : std::uint8_t { NormalUpdate = 0, QuietUpdate = 1 };

class PAYROLL_API COfxPayrollQueue : public COfxQueue {
public:
    // DefaultTransfer chooses the type from the company's service, and remains if it has none that decides.
    static COfxPayrollQueue* CreateQueue(PayrollServiceTransferType type);
    static void DeleteQueue();
    static COfxPayrollQueue* GetQueue() { return m_pQueue; } // null while there is no exchange
    static PayrollServiceTransferType GetTransferType();
    static PayrollServiceQueueItemType GetCurrentActiveQueueType(); // of the item that prepares its data
    static bool GetIsSignInFailed();                                // the exchange only checks the user's PIN

    // For developers: these show the next request, and process a reply from a file.
    static void TestDataRequest();
    static void TestUpdateResponse();

    // A copy has the settings and the status, and managers of its own. It does not become the queue of the exchange.
    COfxPayrollQueue(const COfxPayrollQueue& other);
    COfxPayrollQueue& operator=(const COfxPayrollQueue& other);
    ~COfxPayrollQueue() override;

    // Each returns the item's index in the queue, or noIndex if its request could not be built.
    std::uint32_t AddPayrollDataQueueItem(bool warnDates, bool warnTotals, bool taxReady, DateType32 asOf);
    std::uint32_t AddPayrollEnrollQueueItem(applyWizardData* data);
    std::uint32_t AddPayrollUpdateQueueItem(std::uint8_t downloadOption);
    std::uint32_t AddPayrollUsageDataQueueItem();
    bool AddSignOnQueueItem() override;

    // Each returns the first item of its kind, or null.
    COfxQueueItem* GetPayrollSignOnQueueItem() const;
    COfxQueueItem* GetPayrollDataQueueItem() const;
    COfxQueueItem* GetPayrollUsageDataQueueItem() const;
    COfxQueueItem* GetPayrollDataOrUsageDataQueueItem() const;

    // What the Send Center shows of this exchange.
    bool GetShowCloudInSendCenter() const;
    bool GetShowDD4VInSendCenter() const;
    bool GetShowDDAndUsageDataInSendCenter() const;
    // Whether the Send Center's flags let the requests be sent. They restrict only managed sends, not an enrolment or a
    // plain update.
    bool MaySend() const { return !m_sendManager || GetShowDDAndUsageDataInSendCenter(); }

    // These are forwarded to the send manager.
    void RecordVendorResponse(const Util::TString& summary, const Util::TString& detail);
    void SetForcefullyCloseSendCenter(bool close);

    // --- a whole send in one session; each returns false on failure or if the queue was not empty
    bool PSSessionSendRequest(PSStatusLog& log); // `log` gets the session's final status
    bool PSSendEnrollRequest(applyWizardData* data);
    bool PSSendUpdateAndDataRequests(bool warnDates, bool warnTotals, bool updateFlag1, bool updateFlag2, bool taxReady,
                                     DateType32 asOf);
    bool PSSendUpdateRequestOnly(bool quiet, bool longTimeout, bool disasterRecovery);
    void OpenPluginForKYBMFAAfterPayrollRun(const PSStatusLog* log);
    bool OpenPluginForKYBMFAAfterPayrollRunHelper(const PSStatusLog* log);

    // --- state that managers and items share
    CPayrollServiceManager* GetPayrollServiceManager() const { return m_serviceManager.get(); }
    COnlineSendManager* GetSendManager() const { return m_sendManager; }
    void SetSendManager(COnlineSendManager* manager) { m_sendManager = manager; } // not owned
    COLSMessageHandler* GetMessageHandler() const; // of the Send Center; null without one
    DateType32 GetAccessDate() const { return m_accessDate; }
    const OEDateTime& GetConnectTime() const { return m_connectTime; }
    void SetConnectTime(const OEDateTimeBase& time);
    void InvalidateConnectTime() { m_connectTime.Invalidate(); }
    void SetLongTimeout(bool on) { m_longTimeout = on; }
    void SetUseUsageDataTimeout(bool on) { m_usageDataTimeout = on; }
    bool UseUsageDataTimeout() const { return m_usageDataTimeout; }
    void SetCurrentItemIsData(bool isData) { m_currentItemIsData = isData; }
    bool UsingLocalRSFile() const { return m_localReply; } // replies come from a file, not from the service

    // The pending status: recorded after a pass in which no step has reported a failure.
    void SetStatInfo(PSStatErrCode code) { m_pending.code = code; }
    void SetStatInfo(PSStatErrCode code, PSStatErrKind kind) { m_pending = {code, kind, m_pending.desc}; }
    void SetStatInfo(PSStatErrCode code, PSStatErrKind kind, PSStatDesc desc) { m_pending = {code, kind, desc}; }
    void SetDidStat(bool reported = true) { m_statusReported = reported; } // a failed pass is recorded regardless
    PSStatErrCode GetStatCode() const { return m_pending.code; }

    // --- progress; `phase` is a ProgressPhase
    void SetProcessingPercent(std::int32_t phase, std::int32_t percent, std::int32_t done, std::int32_t total);
    void UpdateProgressPercentDone(std::int32_t phase, std::int32_t threshold); // one more item is done

    // --- COfxQueue
    OETagID MsgIDToMsgSetID(OETagID request) override;
    bool SendRequest() override;
    bool UseLongTimeout() override;
    OEString GetDumpName() override { return "\nPayroll Service Queue:\n"; }
    SendResult SendOneRequest(bool& compress, std::int16_t timeout) override;
    void ActivateNextPendingRequest() override;
    std::unique_ptr<OEBuffer> BuildRequestBuffer() override;
    std::unique_ptr<OEBuffer> CreateBuffer(OEFileRq* file) override;
    bool ProcessResponseBuffer(OEBuffer* reply) override;
    bool ProcessResponseObjectTree(OEFileRs* file) override;
    OEString GetServerURL() override { return m_serverUrl.c_str(); }
    std::int32_t GetDefaultTimeout() override;
    std::int16_t GetDefaultLongTimeout() override;
    std::int16_t GetRequestSessionTimeout(std::int16_t timeout) override;
    std::unique_ptr<OEBuilder> CreateBuilder() override;
    bool ValidBuildRequestStatus(OEBuildStatus status, OEBuffer* built) override;
    bool CheckResponseParseStatus(OESimpleParser* parser, OEParseStatus status, OEString& message) override;
    bool CheckAllRequiredTags(OEFileRs* file, OEString& message) override;
    bool CheckAllRequiredTags(OEFileRq* file, OEString& message) override;
    bool BuildRequestMsgSetWrappers(OERequest* request) override;
    bool HandleResponseNotMatched(OEDataObj* response) override;
    void OnQueueItemResponseDataChanged(COfxQueueItem* item) override;
    COfxHttpRequestManager* GetOfxHttpRequestManager() override;

private:
    friend class PSPalvoSession;
    explicit COfxPayrollQueue(PayrollServiceTransferType type);

    struct Status {
        PSStatErrCode code = PSStatStarted;
        PSStatErrKind kind = PSKindExchange;
        PSStatDesc desc = PSStepBuildRequest;
    };
    struct Progress {
        std::int32_t done = 0;
        std::int32_t total = 0;
        std::int32_t overall = 0;
    };
    static COfxPayrollQueue* m_pQueue;

    bool UserCancelled(); // sets PSStatCancelled
    void RecordUnreportedFailure(PSStatDesc desc, PSStatErrKind kind);
    void OnSessionEnded();
    bool ApplyDeveloperSettings();
    bool IsEmptyForSend() const;
    bool IsSwitchedOff() const; // every item is inactive
    COfxQueueItem* FindItem(std::initializer_list<std::int32_t> kinds) const;

    COnlineSendManager* m_sendManager = nullptr;
    std::unique_ptr<CPayrollServiceManager> m_serviceManager;
    std::unique_ptr<COfxPayrollHttpRequestManager> m_requestManager; // refers to the session and is destroyed with it
    std::optional<PayrollLevelChoice> m_levelChoice;                 // empty in a copy
    PayrollServiceTransferType m_type = DefaultTransfer;
    DateType32 m_accessDate;
    OEDateTime m_connectTime;
    std::string m_serverUrl;
    bool m_longTimeout = false;
    bool m_usageDataTimeout = false;
    bool m_currentItemIsData = false;
    bool m_localReply = false;
    bool m_developerSettingsConfirmed = false; // for this send
    bool m_uploadBlocked = false;              // the service level no longer allows the upload
    bool m_statusReported = false;
    Status m_pending;
    Progress m_progress;
};

// Creates a queue, sends only the update request, and deletes the queue. Without the tax service, payroll that the
// company file lacks, as after restoring a backup, is only listed in the Send Center. If there is any, this function
// applies no data, and the next exchange of the Send Center gets it.
PAYROLL_API bool PSSendUpdateRequestOnly(bool quiet, bool longTimeout, bool disasterRecovery);
