#pragma once
// The Send Center's side of a send. The program derives its own class, which is notified of each response while that is
// still readable, and gets the texts to show:
//
//     SendCenter center;
//     if (center.Init(false)) {
//         show(center.GetRequestSummary(data), center.GetRequestDetail(data));
//         center.GoOnline(); // EnableRequest(data, false) before it leaves the payroll out
//     }
//     center.DeleteQueue(); // always: the records of the upload stay locked until then
//
// Every further try starts with ClearQueue and Init, also after DeleteQueue: a request that was sent is not sent again,
// and without a queue Init returns false.
//
// The host holds a VXPLock from Init to DeleteQueue, and no host transaction: with one, nothing is sent.
//
// Nothing is sent from here for a company that only uploads in the background, and Init tells the user so. For such a
// company the host runs the commands in webservices/wendravxcommandfactory.h, and PSSendUpdateRequestOnly.
#include "api.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/psstat.h"
#include "exchange/summarylinetype.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <memory>

class COLSUIMessageHandler;

class PAYROLL_API COnlinePayroll {
public:
    using ItemType = COnlineSendManager::ItemType;
    enum PatchAction : std::int32_t { AskForPatch = 0, AnnouncePatch = 1, InstallPatch = 2 };

    COnlinePayroll(); // uses a COLSUIMessageHandler
    explicit COnlinePayroll(COLSMessageHandler* handler);
    COnlinePayroll(const COnlinePayroll& other); // a copy shares the send
    COnlinePayroll& operator=(const COnlinePayroll& other);

    // The two notifications come from within GoOnline, while the queue is in use: they must not call GoOnline,
    // ClearQueue or DeleteQueue.
    //
    // Called when a response has arrived, for each `detail` with index 0, 1, 2 ... for as long as it returns true. The
    // host returns false once GetResponseSummary is empty, and shows the details of the others: that of the update can
    // name voids and paychecks that the company file lacks, and does so once.
    virtual bool OnResponseDataChanged(ItemType /*group*/, ItemType /*detail*/, std::int16_t /*index*/) {
        return false;
    }
    virtual void OnVendorResponse(const Util::TString& title, const Util::TString& report) = 0;

    bool Init(std::uint8_t stopBeforeFundingQuestions); // returns false if nothing may be sent
    // Also shows the outcome to the user. The payroll was sent if afterwards GetStatusLog() has a successful code and
    // GetItemOfType(PayrollData) is null: the update before it can hold it back. The result does not show this, since
    // it is also false if a vendor payment could not be booked. If a cut-off has passed since Init(false), the warnings
    // and questions of Init come again first.
    bool GoOnline();
    const PSStatusLog& GetStatusLog() const { return m_log; } // of the last GoOnline
    // In place of Init, prepares an update alone, without questions: no payroll is sent, and no vendor is paid. After
    // an Init that has returned true it changes nothing.
    bool AddQueueItems(CPayrollDataRequestSummary*);
    void ClearQueue();
    void DeleteQueue();

    bool CreateCompanyAdjustmentTxns();
    void EnableRequest(ItemType type, bool enable);
    DateType32 GetAccessDate() const;
    COfxQueueItem* GetItemOfType(ItemType type) const;
    bool IsThereNothingToSend() const;
    void ReInitRequestSummary(ItemType type);
    void ReInitResponseSummary(ItemType type);
    bool GetForcefullyCloseSendCenter() const { return m_forceClose; }
    void SetForcefullyCloseSendCenter(bool close) { m_forceClose = close; }

    // Texts for the user. A summary stays valid until the next summary is requested, and a detail until the next
    // detail.
    const char* GetRequestSummary(ItemType type);
    const char* GetRequestSummary(ItemType type, SummaryLineType line);
    const char* GetRequestDetail(ItemType type);
    const char* GetResponseSummary(ItemType type, ItemType detail, std::int16_t index);
    const char* GetResponseDetail(ItemType type, ItemType detail, std::int16_t index);
    const char* GetVendorResponseSummary() const;

    static bool CheckForPatches(PatchAction action);

protected:
    ~COnlinePayroll(); // only the derived class is destroyed directly

private:
    Util::TString m_summaryText;
    Util::TString m_detailText;
    bool m_forceClose = false;
    PSStatusLog m_log;
    std::shared_ptr<COLSUIMessageHandler> m_ownHandler; // null when another one was given; outlives the manager
    std::shared_ptr<COnlineSendManager> m_sendManager;
};
