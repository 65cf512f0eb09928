#pragma once
// Runs one managed send: owns the payroll queue, adds a request for each item type, shows the warnings that precede a
// send, sends, and then downloads payroll updates. Messages of the exchange go to the caller's message handler (see
// olsmessagehandler.h).
//
//     COnlineSendManager manager(&handler, DefaultTransfer);
//     manager.AddItemType(COnlineSendManager::PayrollUpdate);
//     manager.AddItemType(COnlineSendManager::PayrollData);
//     if (!manager.Init(false, true)) return false; // nothing may be sent
//     PSStatusLog log;
//     return manager.GoOnline(log);
#include "foundation/transfertype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <memory>
#include <vector>

class COLSMessageHandler;
class COfxPayrollQueue;
class COfxQueueItem;
class CPayrollDataRequestSummary;
class CWendraSummaryData;
class PSStatusLog;
namespace Util {
class TString;
}

class COnlineSendManager {
public:
    enum ItemType : std::int32_t {
        // Requests
        PayrollUpdate = 1,
        PayrollData = 2,
        UsageData = 10,
        SignOnCheck = 12,

        // Details of a response
        DirectDepositTxs = 5,
        TaxServiceStatus = 6,
        DirectDepositStatus = 7,
        TaxRateUpdates = 9,
        ServerWarning = 11,
    };

    COnlineSendManager(COLSMessageHandler* handler, PayrollServiceTransferType type); // the handler may be null
    ~COnlineSendManager();
    COnlineSendManager(const COnlineSendManager&) = delete;
    COnlineSendManager& operator=(const COnlineSendManager&) = delete;

    void AddItemType(ItemType type) { m_itemTypes.push_back(type); }
    // Creates an empty queue. Returns false if that fails, or if service IDs could not be assigned.
    bool ClearAndInitQueue();
    // Returns false if nothing may be sent. `withWarnings` also shows the warnings; `stopBeforeFundingQuestions` skips
    // those about late funding.
    bool Init(bool stopBeforeFundingQuestions, bool withWarnings);
    bool GoOnline(PSStatusLog& log);
    void DeleteQueue();

    bool AddQueueItems();
    bool AddQueueItemOfType(ItemType type);
    void EnableRequest(ItemType type, bool enable);    // all are sent unless disabled
    COfxQueueItem* GetItemOfType(ItemType type) const; // null if it is not queued, or already processed
    std::shared_ptr<CWendraSummaryData> GetRequestSummary(ItemType type) const;
    std::shared_ptr<CWendraSummaryData> GetResponseSummary(ItemType type) const;
    bool CreateCompanyAdjustmentTxns();
    DateType32 GetAccessDate() const;
    bool IsThereNothingToSend() const; // true if only vendor payments are enabled and none is waiting

    // --- for the queue and its session
    // Whether Init has succeeded for this queue, with the warnings if they were wanted, and GoOnline has not stopped at
    // them since. Without that no vendor is paid.
    bool HavePassedWarnings() const { return m_warningsPassed; }
    COLSMessageHandler* GetMessageHandler() const { return m_handler; }
    bool GetPin(char* pin, std::uint32_t limit) { return GetPinFromHandler(m_handler, pin, limit); }
    // Writes up to `limit` characters and a terminator. Without a handler, asks the user. Returns false if no PIN was
    // given.
    static bool GetPinFromHandler(COLSMessageHandler* handler, char* pin, std::uint32_t limit);
    // Returns true if the handler wants to be called with the next index.
    bool OnResponseDataChanged(ItemType group, ItemType detail, std::int16_t index);
    void RecordVendorResponse(const Util::TString& title, const Util::TString& report);
    void SetForcefullyCloseSendCenter(bool close);
    void SetUseUsageDataTimeout(bool use);

private:
    bool IsFromSendCenter() const { return m_type == DefaultTransfer; } // not in the background, and no PIN check
    bool AssignServiceIDs();
    std::shared_ptr<CPayrollDataRequestSummary> GetDataSummary() const;
    bool ShowSendWarnings(bool stopBeforeFundingQuestions);
    void DropPaymentsThatAreTooOld(CPayrollDataRequestSummary& summary);
    bool AskAboutLateFunding(CPayrollDataRequestSummary& summary);
    bool RepeatOutdatedWarnings();
    bool CheckServiceLiabilityFunds(const CPayrollDataRequestSummary& summary);
    bool RunExchange(PSStatusLog& log);
    std::int32_t GetPayrollUpdate();
    void RecordPayrollUpdate(std::int32_t result);

    std::vector<ItemType> m_itemTypes;
    COfxPayrollQueue* m_pSendQueue = nullptr; // owned
    bool m_firstDataItem = true;
    bool m_initFailed = false; // service IDs could not be assigned
    bool m_warningsPassed = false;
    bool m_asksAboutFunding = false;         // as requested in Init
    const PayrollServiceTransferType m_type; // as requested; with DefaultTransfer each queue chooses its own
    COLSMessageHandler* m_handler;
};
