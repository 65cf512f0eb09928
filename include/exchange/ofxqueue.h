#pragma once
// The request queue of one exchange. Each item owns one request and handles its response. Sending runs in passes:
// pending items collect their data, the active ones are sent in one file with the sign-on first, and each response in
// the reply goes to the first item that accepts it. An item leaves the queue once its response is processed.
#include "api.h"
#include "host/hostbase/payloads.h"
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/builder.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/object.h"
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <vector>

class COfxHttpRequestManager;
class COfxQueue;
class COfxQueueEdListChanged;
class CWendraSummaryData;
class OEFileRq;
class OEFileRs;
class OEMessageSetRq;
class OERequest;
class OESimpleParser;

enum OfxRequestState : std::int32_t {
    REQUEST_ACTIVE = 0,   // is sent in the next pass
    REQUEST_PENDING = 1,  // collects its data and is sent in a later pass
    REQUEST_WAITING = 2,  // sent; its response is awaited
    REQUEST_INACTIVE = 3, // never sent
};

enum AResponseType : std::int32_t { SignOnResponse = 0, SyncResponse = 1, TransactionResponse = 2 };

class PAYROLL_API COfxQueueItem {
public:
    COfxQueueItem(COfxQueue& queue, std::int32_t kind) : m_queue(queue), m_kind(kind) {}
    virtual ~COfxQueueItem();
    COfxQueueItem(const COfxQueueItem&) = delete;
    COfxQueueItem& operator=(const COfxQueueItem&) = delete;

    virtual bool BuildRequest() = 0; // creates m_pOfxRequest; on failure the item is dropped
    virtual bool PrepareRequestData() { return true; }
    virtual bool ProcessResponse() = 0; // processes m_pOfxResponse
    virtual bool MatchRequest(const OEDataObj* response) = 0;
    virtual std::shared_ptr<CWendraSummaryData> GetRequestSummary();
    virtual std::shared_ptr<CWendraSummaryData> GetResponseSummary();
    virtual void OnDataChanged(std::int32_t /*kind*/) {}
    virtual void OnEdListElementChanged(const CNotifyDataEdListElement& /*change*/) {}
    virtual bool RefreshRequestData() { return false; } // returns true if the request was rebuilt
    virtual bool PrepareToSend() { return true; }
    virtual bool CheckResponseReceived() { return m_state != REQUEST_WAITING; }
    virtual void Dump(std::int16_t index);
    virtual bool IsSyncRequest() { return false; }
    virtual bool AddRequestToMessageSet(OERequest* request);

    std::int32_t GetKind() const { return m_kind; }
    OfxRequestState GetState() const { return m_state; }
    void SetState(OfxRequestState state) { m_state = state; }
    OEDataObj* GetOfxRequest() const { return m_pOfxRequest.get(); }

protected:
    friend class COfxQueue;
    // Returns the message set for this item's request, and creates it if it is missing.
    OEMessageSetRq* GetRequestMessageSet(OERequest* request);

    std::unique_ptr<OEDataObj> m_pOfxRequest;
    OEDataObj* m_pOfxResponse = nullptr; // owned by the parsed reply; valid only during ProcessResponse
    COfxQueue& m_queue;
    bool m_dataChanged = false; // the request must be built again before the next pass
    OfxRequestState m_state = REQUEST_ACTIVE;
    std::int32_t m_kind;
};

class PAYROLL_API COfxQueue {
public:
    static constexpr std::uint32_t noIndex = 0xFFFFFFFF;
    // Returns less than 0 if `a` sorts before `b`. Equal items keep their insertion order.
    using CompareFunction = std::int32_t (*)(const COfxQueueItem& a, const COfxQueueItem& b);
    static std::int32_t CompareItems(const COfxQueueItem& a, const COfxQueueItem& b); // the sign-on first

    enum SendResult : std::int32_t {
        SendFailed = 0,
        SendGood = 1,        // the next pending request may be activated
        SendGoodButStop = 2, // nothing more is activated
    };

    explicit COfxQueue(CompareFunction compare = CompareItems);
    virtual ~COfxQueue();
    // An item belongs to one queue, so a copy starts without items, and assignment keeps the target's own.
    COfxQueue(const COfxQueue& other);
    COfxQueue& operator=(const COfxQueue& other);

    virtual OETagID MsgIDToMsgSetID(OETagID request);
    virtual bool SendRequest();
    virtual bool UseLongTimeout() { return false; }
    virtual void Dump();
    virtual OEString GetDumpName() { return "\nOfx Queue:\n"; }
    virtual SendResult SendOneRequest(bool& compress, std::int16_t timeout);
    virtual void ActivateNextPendingRequest() = 0;
    virtual std::unique_ptr<OEBuffer> BuildRequestBuffer();
    virtual std::unique_ptr<OEBuffer> CreateBuffer(OEFileRq* file);
    virtual bool PrepareWaitingItemsToSend();
    virtual bool ProcessResponseBuffer(OEBuffer* reply);
    virtual bool ProcessResponseObjectTree(OEFileRs* file);
    virtual bool AddSignOnQueueItem() = 0;
    virtual OEString GetServerURL() = 0;
    virtual std::int32_t GetDefaultTimeout();     // seconds, of the first pass
    virtual std::int16_t GetDefaultLongTimeout(); // seconds, of the later passes
    virtual std::int16_t GetRequestSessionTimeout(std::int16_t /*timeout*/) { return 0; }
    virtual std::unique_ptr<OEBuilder> CreateBuilder();
    virtual bool CompressFirstRequest() { return false; }
    virtual bool ValidBuildRequestStatus(OEBuildStatus status, OEBuffer* /*built*/) { return status == OEBuildGood; }
    virtual bool CheckResponseParseStatus(OESimpleParser* parser, OEParseStatus status, OEString& message);
    virtual bool CheckAllRequiredTags(OEFileRs* file, OEString& message);
    virtual bool CheckAllRequiredTags(OEFileRq* file, OEString& message);
    virtual bool BuildRequestMsgSetWrappers(OERequest* request);
    virtual bool HandleResponseNotMatched(OEDataObj* /*response*/) { return false; }
    virtual void OnQueueItemRequestDataChanged(COfxQueueItem* /*item*/) {}
    virtual void OnQueueItemResponseDataChanged(COfxQueueItem* /*item*/) {}
    virtual COfxHttpRequestManager* GetOfxHttpRequestManager() = 0; // owned by the queue; may be null
    virtual void* GetSpareObject() { return nullptr; }

    using Items = std::vector<std::unique_ptr<COfxQueueItem>>;
    const Items& GetItems() const { return m_items; }
    COfxQueueItem* GetItem(std::uint32_t index) const;               // null if out of range
    std::uint32_t AddQueueItem(std::unique_ptr<COfxQueueItem> item); // returns its index
    // Builds the item's request, then adds the item. If building fails, drops the item and returns `noIndex`.
    std::uint32_t BuildAndAddItem(std::unique_ptr<COfxQueueItem> item);
    std::uint32_t CountActiveItems() const;
    void ActivateFirstPendingItemOfKinds(std::initializer_list<std::int32_t> kinds);
    void MarkItemsOfKind(std::int32_t kind); // their requests must be built again
    // Lets the item collect its data. Refreshes for changed records are deferred until it has finished.
    bool PrepareItem(COfxQueueItem& item);
    bool FindAndProcessResponse(OEDataObj* response, AResponseType type);
    void RefreshItemsRequestData();
    std::int32_t GetCurrentItemKind() const { return m_currentKind; } // of the item that prepares its data

private:
    friend class COfxQueueEdListChanged;
    void OnEdListElementChanged(const CNotifyDataEdListElement& change);
    bool PreparePendingItems();
    bool DispatchResponses(OEFileRs& file);
    void RefreshOnce();

    Items m_items;
    CompareFunction m_compare;
    std::int32_t m_currentKind = 0;
    bool m_processingResponses = false;
    bool m_filling = false;    // an item fills its request, which must not be replaced meanwhile
    bool m_refreshDue = false; // a refresh was requested while m_filling
    std::unique_ptr<COfxQueueEdListChanged> m_notifier;
    std::optional<bool> m_parseLoggingWas; // empty in a copy, which leaves the logger alone
};

// Whether the developer setting that logs parser errors is on.
bool SendPayrollErrorLogging();
