#pragma once
// Synchronises with the payroll service during one exchange: builds the upload, confirms what the service accepted, and
// applies what it sends back. It lives as long as the payroll queue that owns it.
#include "exchange/psstat.h"
#include "host/desk/resourceids.h"
#include "host/hostbase/dates.h"
#include "host/journalengine/change.h"
#include "host/ofxmodel/string.h"
#include "host/wagecalc/compliance.h"
#include "mapping/uploadlevel.h"
#include "sync/unansweredpaychecks.h"
#include "sync/uploaddatainfo.h"

#include <cstdint>
#include <map>
#include <memory>
#include <unordered_set>
#include <vector>

class COfxPayrollQueue;
class CPayrollEmployee;
class OEDirectDepositStatus;
class OEEmployee;
class OEGuidelineStatus;
class OEPayrollItem;
class OEPayrollRq;
class OEPayrollRs;
class OEPayrollUpdateData;
class OEPayrollUpdateRs;
class OETaxServiceStatus;
class Renumbering;
enum class DataUse : std::uint8_t;
enum class UploadHold : std::uint8_t;
struct LineOfID;
struct NextIds;

class CPayrollServiceManager {
public:
    explicit CPayrollServiceManager(COfxPayrollQueue* queue);
    CPayrollServiceManager(const CPayrollServiceManager&) = delete;
    CPayrollServiceManager& operator=(const CPayrollServiceManager&) = delete;

    // --- upload
    // Fills the request and locks the records in it. Returns false if a record could not be locked, read or converted;
    // then nothing may be sent.
    bool AddOfxUploadData(OEPayrollRq* request);
    // Call just before the post, since the reply may get lost. On false nothing is marked and nothing may be sent.
    bool MarkUploadDataPending(const OEPayrollRq& upload);
    // Confirms what the service accepted; test the result with IsStatusOK. `serverError` means that it refused the
    // request.
    PSStatErrCode ConfirmUploadData(OEPayrollRq* sent, OEPayrollUpdateRs* response, OEPayrollRs* payroll, bool accepted,
                                    bool serverError);
    bool ConfirmUsageUploadData(OEPayrollRq* sent, OEPayrollUpdateRs* response, bool accepted, bool serverError);

    // --- download
    // Call just before an update request is posted; the locks last until its reply is applied. On false, do not post.
    bool LockUnansweredPaychecks() { return m_unanswered.Lock(); }
    // Applies what the service sends back; test the result with IsStatusOK. Sets `noService` if neither service is in
    // use.
    PSStatErrCode UpdateVXData(OEPayrollUpdateRs* response, std::uint8_t downloadOption, bool& noService);
    // Raises the ID counters to those of the service, and renumbers the waiting records whose IDs it may have used.
    // After a failure nothing is changed.
    PSStatErrCode UpdateLocalIds(OEPayrollUpdateRs* response);

    // --- data that any response may carry
    PSStatErrCode UpdateDirectDepositStatus(const OEDirectDepositStatus* status, OEString& message);
    PSStatErrCode UpdateTaxServiceStatus(const OETaxServiceStatus* status, OEString& message);
    bool UpdateTokenAndIds(OEPayrollUpdateRs* response, bool raiseLocalIds);

    // The compliance settings kept for an employee who is sent, or null if there are none.
    const std::vector<VXComplianceItemSettingGroup>* FindEmployeeComplianceSettings(
        const CPayrollEmployee& employee) const;

    // Options of the upload, set by the payroll data item. Nothing reads the first two.
    std::uint8_t m_bDataItemFlag1 = 0;
    std::uint8_t m_bDataItemFlag2 = 0;
    std::uint8_t m_bSendTaxReady = 0;
    DateType32 m_dtFileQuarterStart;
    // Options of the send. Nothing reads the first two.
    std::uint8_t m_bUpdateFlag1 = 0;
    std::uint8_t m_bUpdateFlag2 = 0;
    std::uint8_t m_bDisasterRecovery = 0;
    std::int32_t m_hrStatus = 0;     // negative if the upload could not be built
    std::uint8_t m_bDownloading = 0; // 1 while the service's data is applied to the company file
    // The kinds of records that a download skips.
    std::uint8_t m_bSkipPayrollTxs = 0;
    std::uint8_t m_bSkipPaycheckMods = 0;
    std::uint8_t m_bSkipCompanyInfo = 0;
    std::uint8_t m_bSkipEmployees = 0;
    std::uint8_t m_bSkipPayrollItems = 0;

    std::uint8_t m_bUploadBuilt = 0; // 1 once this exchange has begun to build an upload
    CUploadDataInfo m_uploadDataInfo;
    std::uint8_t m_bAllComplianceSettingsValid = 0;

private:
    friend class CDownloadManager;

    // The value of the company information's send flag once an upload has read it. A later change sets it to 1 again.
    static constexpr std::uint8_t companyInfoInUpload = 2;

    // Upload
    void ValidateComplianceSettings();
    bool ValidateEmployeeComplianceSettings(const CPayrollEmployee& employee, bool toSend);
    std::vector<std::uint32_t> OvertakenPayrollTxs() const;
    bool RenumberOvertakenPayrollTxs();
    bool AddOfxEmployees(OEPayrollRq& request, const UploadLevel& level);
    bool AddOfxPayrollItems(OEPayrollRq& request);
    bool AddOfxPayrollTxs(OEPayrollRq& request);
    bool AddOfxCompanyInfo(OEPayrollRq& request, const UploadLevel& level);
    bool SetTargEverSent(std::uint32_t line, TViewType view, bool everSent);
    bool SetPaychecksPosted();
    bool ChangeLocked(std::uint32_t line, std::unique_ptr<CTargChange::TargChangeUnit> change);

    // Confirmation
    void CountRecords(const OEPayrollRq* sent, const OEPayrollRs* payroll);
    bool ConfirmAllSent(const OEPayrollRq& sent);
    bool ConfirmCompanyInfoSent() const;
    bool ConfirmTransactionsOnly(const OEPayrollRq& sent, bool accepted);
    void HandleRefusal(const OEPayrollRq* sent, const OEPayrollUpdateRs* response);
    bool RollBackEverSent(const OEPayrollRq& sent);
    bool ConfirmAllPayrollTxSent(const OEPayrollRq& sent, bool accepted);
    bool ConfirmPayChecksSent(const OEPayrollRq& sent, bool accepted);
    bool ConfirmAcceptedPaychecks(const std::vector<std::uint32_t>& ids);
    bool ConfirmTransactions(bool paychecks, const std::vector<std::uint32_t>& ids, bool accepted);
    bool ConfirmPayrollTx(std::uint32_t id, const std::vector<LineOfID>& lines, bool accepted);
    bool ConfirmOneEmpSent(const OEEmployee& employee);
    bool ConfirmOnePayItemSent(const OEPayrollItem& item);
    PSStatErrCode ApplyPayrollRs(OEPayrollRs& payroll);
    void StepDone(std::int32_t phase, std::int32_t done = 0, std::int32_t total = 0);

    // Download
    struct UpdateProgress;
    PSStatErrCode ApplyUpdate(OEPayrollUpdateRs& response, UpdateProgress& progress);
    PSStatErrCode PrepareUpload(const UpdateProgress& progress);
    UploadHold FindHold(const UpdateProgress& progress) const;
    bool UploadLacksTaxes() const;
    bool MustTellOfHistory(const UpdateProgress& progress, bool stops) const;
    DataUse UseOfData(OEPayrollUpdateRs& response, bool isReturning) const;
    bool SettleUpdate(const OEPayrollUpdateRs& response, DataUse use);
    bool DisplayComplSettingsMessage(const OEPayrollUpdateRs& response);
    static void SyncGuidelineStatus(const OEGuidelineStatus* status);
    static PSStatErrCode UpdateGuidelineStatus(const OEGuidelineStatus* status);
    void RestrictDownload();
    bool FileLacksPayroll(OEPayrollUpdateRs& response, bool orVoids = true) const;
    PSStatErrCode Renumber(Renumbering& renumbering, const NextIds& next, const NextIds& stored);
    bool Download(OEPayrollUpdateData& data, UpdateProgress& progress);
    bool StoreTokenAndSettlePaychecks(const OEPayrollUpdateRs& response);
    bool ResetPaychecksNotReceived(const OEPayrollUpdateRs& response);
    PSStatErrCode TakeStartOfTaxService(const OEPayrollUpdateRs& response, OEString& message);
    PSStatErrCode StoreStatusesOfUpdate(const OEPayrollUpdateRs& response, OEString& message);
    void RebuildUploads();                           // has the queued uploads rebuilt before they are sent
    static PSStatErrCode Failed(PSStatErrCode code); // records the code and returns it

    // Any response
    // Whether it does so now, and no first upload is under way.
    bool BeginsTaxService(const OEPayrollUpdateRs& response) const;
    bool BeginTaxService(const OEPayrollUpdateRs& response, bool accepted, OEString& message);
    // The end clears the IDs by which the response's data finds its records, so it must be applied after the data.
    static bool EndsTaxService(const OEPayrollUpdateRs& response);
    PSStatErrCode UpdateServiceStatuses(const OEPayrollUpdateRs& response, OEString& message);
    bool StoreTokenAndIds(const OEPayrollUpdateRs& response, bool raiseLocalIds);
    // Call after the outermost commit: a shared token ahead of the company file's marks that file as an old copy.
    static void ShareToken(const OEPayrollUpdateRs& response); // and the next IDs
    // The user sees PSStatSuccessWithText only if it has a detail.
    static void RecordStatus(PSStatErrKind kind, PSStatErrCode code, TextId detail = {});
    // Writes the payroll preferences and shows the service's message, if there is one.
    static bool Finish(const OEString& message, bool recovered); // false if a preference was not stored

    COfxPayrollQueue* m_pQueue;
    std::int32_t m_nDone = 0; // records of the response that is being processed
    std::int32_t m_nTotal = 1;
    std::map<std::int32_t, std::vector<VXComplianceItemSettingGroup>> m_complianceSettings; // by record number
    bool m_bComplianceSettingsValidated = false;
    // The last entries that the upload has read in the logs of deleted records and of voided paychecks. A request that
    // this manager has not built counts as one with all entries.
    std::uint32_t m_lastDeleted = UINT32_MAX;
    std::uint32_t m_lastVoided = UINT32_MAX;
    bool m_sendsPaychecks = false;                 // false before the service starts: they are locked but not sent
    std::unordered_set<std::uint32_t> m_surelyNew; // lines of the paychecks that were never sent before the last post
    UnansweredPaychecks m_unanswered;
    bool m_lostHistory = false;        // in this update: paychecks of a first upload never arrived
    bool m_freedTooOldDeposit = false; // in this update: it never arrived, and can no longer be sent
};

CPayrollServiceManager* GetActivePayrollServiceManager(); // null while there is no exchange
