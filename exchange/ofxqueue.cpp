#include "exchange/ofxqueue.h"

#include "exchange/newofx.h"
#include "exchange/ofxtransport.h"
#include "exchange/performancemonitor.h"
#include "foundation/checkedreads.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/parser.h"
#include "host/ofxmodel/utility.h"
#include "service/payrollstatus.h"
#include "service/psdebug.h"

#include <algorithm>
#include <string>
#include <utility>

class COfxQueueEdListChanged : public CNotify<CNotifyDataEdListElement> {
public:
    explicit COfxQueueEdListChanged(COfxQueue& queue) : m_queue(queue) {}
    void OnNotify(const CNotifyDataEdListElement* change) override { m_queue.OnEdListElementChanged(*change); }

private:
    COfxQueue& m_queue;
};

namespace {

constexpr std::uint32_t initialCapacity = 0x10000;
constexpr std::uint32_t capacityIncrement = 0x80000;

// Deletes a request file but not the requests in it, which the queue items own.
struct DeleteFileKeepRequests {
    void operator()(OEFileRq* file) const {
        for (std::uint32_t i = file->GetNumberOfRequest(); i-- > 0;) {
            const OERequest* const request = file->GetRequest(i);
            for (std::uint32_t set = request->GetNumMessageSet(); set-- > 0;) Empty(*request->GetMessageSet(set));
        }
        delete file;
    }
    static void Empty(OEMessageSetRq& set) {
        set.DisconnectSignOnRq();
        for (std::uint32_t i = set.GetNumSync(); i-- > 0;) set.DisconnectSync(i);
        for (std::uint32_t i = set.GetNumTrans(); i-- > 0;) set.DisconnectTrans(i);
    }
};
using RequestFile = std::unique_ptr<OEFileRq, DeleteFileKeepRequests>;

bool IsSignOn(const COfxQueueItem& item) {
    return item.GetOfxRequest() && item.GetOfxRequest()->GetType() == OE_ID_SONRQ;
}

void SetReplyHeaders(OEFileRs& file) {
    const std::pair<const char*, const char*> headers[] = {
        {"OFXHEADER", "100"},    {"DATA", OEFile::DefaultData}, {"VERSION", "102"},
        {"SECURITY", "NONE"},    {"ENCODING", "USASCII"},       {"CHARSET", OEFile::DefaultCharset},
        {"COMPRESSION", "NONE"}, {"OLDFILEUID", "NONE"},        {"NEWFILEUID", "NONE"},
    };
    for (const auto& [name, value] : headers) file.SetHeader(name, value);
}

// Secrets in the value are masked by the parser.
std::string Describe(const OEParseException& exception) {
    std::string line = "Error in OFX Response: " + std::string(exception.warning.View());
    const auto add = [&](const char* before, std::string_view text) {
        if (!text.empty()) line.append(before).append(text);
    };
    add(" in ", OETagDictionary::GetName(exception.aggregate));
    add(", invalid tag: ", exception.invalidTag.View());
    add(", tag: ", exception.tag.View());
    add(", value: ", exception.value.View());
    if (exception.offset) add(", at offset: ", std::to_string(*exception.offset));
    return line + "\n";
}

} // namespace

bool SendPayrollErrorLogging() { return DeveloperSetting("SendPayrollErrorLogging") == "Y"; }

// --- items

COfxQueueItem::~COfxQueueItem() = default;

std::shared_ptr<CWendraSummaryData> COfxQueueItem::GetRequestSummary() { return {}; }
std::shared_ptr<CWendraSummaryData> COfxQueueItem::GetResponseSummary() { return {}; }

bool COfxQueueItem::AddRequestToMessageSet(OERequest* request) {
    if (m_state != REQUEST_ACTIVE) return true;
    m_state = REQUEST_WAITING;
    OEMessageSetRq* const set = GetRequestMessageSet(request);
    if (!set) return false;
    if (m_pOfxRequest->GetType() == OE_ID_SONRQ) {
        set->DisconnectSignOnRq(); // another item owns the previous sign-on
        set->SetSignOnRq(m_pOfxRequest.get());
    } else if (IsSyncRequest()) {
        set->AppendSync(m_pOfxRequest.get());
    } else {
        set->AppendTrans(m_pOfxRequest.get());
    }
    return true;
}

OEMessageSetRq* COfxQueueItem::GetRequestMessageSet(OERequest* request) {
    if (!m_pOfxRequest) {
        Log::CheckFailed("m_pOfxRequest != OE_NULL");
        return nullptr;
    }
    if (m_pOfxRequest->GetType() == OE_ID_UNKNOWN) {
        Log::CheckFailed("m_pOfxRequest->GetType() != OE_ID_UNKNOWN");
        return nullptr;
    }
    const OETagID tag = m_queue.MsgIDToMsgSetID(m_pOfxRequest->GetType());
    if (OEMessageSetRq* const existing = request->FindMessageSet(tag)) return existing;

    OEMessageSetRq* const created =
        NewOfx(&OEFactory::NewMessageSetRq, "((pFactory) && ((pMessageSet=pFactory->NewMessageSetRq()) !=0))")
            .release();
    if (!created) return nullptr;
    created->SetTag(tag);
    request->AppendMessageSet(created);
    return created;
}

void COfxQueueItem::Dump(std::int16_t index) {
    constexpr const char* states[] = {"REQUEST_ACTIVE", "REQUEST_PENDING", "REQUEST_WAITING", "REQUEST_INACTIVE"};
    std::string line =
        "Queue Item  " + std::to_string(index) + "  " + OEUtility::ObjectToString(m_pOfxRequest.get()).GetText() +
        "   m_state:" + states[m_state] + "  \n";
    constexpr std::size_t maxLineLength = 1000;
    line.resize(std::min(line.size(), maxLineLength));
    Log::Plain(Util::LogTrace, line);
}

// --- the list

std::int32_t COfxQueue::CompareItems(const COfxQueueItem& a, const COfxQueueItem& b) {
    return std::int32_t{IsSignOn(b)} - std::int32_t{IsSignOn(a)};
}

COfxQueue::COfxQueue(CompareFunction compare)
    : m_compare(compare),
      m_notifier(std::make_unique<COfxQueueEdListChanged>(*this)),
      m_parseLoggingWas(OEParseLogger::IsOn()) {
    if (SendPayrollErrorLogging()) Log::Trace("Send Payroll: OESDK Error Logging Enabled\n");
    else OEParseLogger::SetOn(false);
}

COfxQueue::COfxQueue(const COfxQueue& other)
    : m_compare(other.m_compare), m_notifier(std::make_unique<COfxQueueEdListChanged>(*this)) {}

COfxQueue& COfxQueue::operator=(const COfxQueue& other) {
    m_compare = other.m_compare;
    return *this;
}

COfxQueue::~COfxQueue() {
    if (m_parseLoggingWas) OEParseLogger::SetOn(*m_parseLoggingWas);
    m_notifier.reset();
}

std::uint32_t COfxQueue::AddQueueItem(std::unique_ptr<COfxQueueItem> item) {
    const auto before = [this](const auto& a, const auto& b) { return m_compare(*a, *b) < 0; };
    const auto place = std::ranges::upper_bound(m_items, item, before);
    const auto added = m_items.insert(place, std::move(item)); // inserting may invalidate begin()
    return static_cast<std::uint32_t>(added - m_items.begin());
}

std::uint32_t COfxQueue::BuildAndAddItem(std::unique_ptr<COfxQueueItem> item) {
    return UnlessReadFails([&] { return item->BuildRequest(); }) ? AddQueueItem(std::move(item)) : noIndex;
}

COfxQueueItem* COfxQueue::GetItem(std::uint32_t index) const {
    return index < m_items.size() ? m_items[index].get() : nullptr;
}

std::uint32_t COfxQueue::CountActiveItems() const {
    return static_cast<std::uint32_t>(
        std::ranges::count(m_items, REQUEST_ACTIVE, [](const auto& item) { return item->m_state; }));
}

void COfxQueue::ActivateFirstPendingItemOfKinds(std::initializer_list<std::int32_t> kinds) {
    const auto found = std::ranges::find_if(m_items, [&](const auto& item) {
        return item->m_state == REQUEST_PENDING && std::ranges::find(kinds, item->m_kind) != kinds.end();
    });
    if (found != m_items.end()) (*found)->m_state = REQUEST_ACTIVE;
}

void COfxQueue::MarkItemsOfKind(std::int32_t kind) {
    for (const auto& item : m_items)
        if (item->m_kind == kind) item->m_dataChanged = true;
}

void COfxQueue::Dump() {
    Log::Plain(Util::LogTrace, GetDumpName().View());
    std::int16_t index = 0;
    for (const auto& item : m_items) item->Dump(++index);
}

// --- sending

bool COfxQueue::SendRequest() {
    bool compress = CompressFirstRequest();
    auto timeout = static_cast<std::int16_t>(GetDefaultTimeout());
    if (CountActiveItems() == 0) return false;
    do {
        const SendResult result = SendOneRequest(compress, timeout);
        if (result == SendFailed) return false;
        if (result == SendGood) ActivateNextPendingRequest();
        timeout = GetDefaultLongTimeout();
    } while (CountActiveItems() > 0);
    return true;
}

COfxQueue::SendResult COfxQueue::SendOneRequest(bool& compress, std::int16_t timeout) {
    if (!PreparePendingItems()) return SendFailed;
    std::unique_ptr<OEBuffer> request;
    {
        const StepTiming timing("CreateRequestBuffer_Ofx");
        request = BuildRequestBuffer();
    }
    if (!request || !PrepareWaitingItemsToSend()) return SendFailed;

    OEBuffer reply(initialCapacity, capacityIncrement);
    const std::int16_t limit = GetRequestSessionTimeout(timeout);
    COfxHttpRequestManager* const manager = GetOfxHttpRequestManager();
    if (!manager) return SendFailed;
    {
        const StepTiming timing("GetResponseFromServer_Ofx");
        if (!manager->LoadReplyBuffer(GetServerURL().GetText(), request, &reply, limit, compress)) return SendFailed;
    }
    const StepTiming timing("ProcessResponseFromServer_Ofx");
    return ProcessResponseBuffer(&reply) ? SendGood : SendFailed;
}

bool COfxQueue::PreparePendingItems() {
    for (std::uint32_t i = 0; i < m_items.size(); ++i)
        if (m_items[i]->m_state == REQUEST_PENDING && !PrepareItem(*m_items[i])) return false;
    if (m_refreshDue) RefreshItemsRequestData();
    return true;
}

bool COfxQueue::PrepareItem(COfxQueueItem& item) {
    const ScopedValue filling(m_filling, true);
    m_currentKind = item.m_kind;
    return item.PrepareRequestData();
}

std::unique_ptr<OEBuffer> COfxQueue::BuildRequestBuffer() {
    // A sign-on left over from a failed send would not be sent again, and may contain a wrong PIN.
    std::erase_if(m_items, [](const auto& item) { return item->m_state == REQUEST_WAITING && IsSignOn(*item); });
    if (!AddSignOnQueueItem()) {
        Log::CheckFailed("AddSignOnQueueItem()");
        return nullptr;
    }
    const RequestFile file(
        NewOfx(&OEFactory::NewFileRq, "((pFactory) && ((pOfxFileRq=pFactory->NewFileRq()) !=0))").release());
    if (!file) return nullptr;
    OERequest* const request =
        NewOfx(&OEFactory::NewRequest, "((pFactory) && ((pOfxRequest=pFactory->NewRequest()) !=0))").release();
    if (!request) return nullptr;
    file->AppendRequest(request);
    return BuildRequestMsgSetWrappers(request) ? CreateBuffer(file.get()) : nullptr;
}

bool COfxQueue::BuildRequestMsgSetWrappers(OERequest* request) {
    return std::ranges::all_of(m_items, [&](const auto& item) { return item->AddRequestToMessageSet(request); });
}

std::unique_ptr<OEBuffer> COfxQueue::CreateBuffer(OEFileRq* file) {
    auto buffer = std::make_unique<OEBuffer>(initialCapacity, capacityIncrement);
    file->SetHeader("OFXHEADER", "100");
    file->SetHeader("DATA", OEFile::DefaultData);
    file->SetHeader("VERSION", "102");
    OEString message;
    if (!CheckAllRequiredTags(file, message)) return nullptr;
    const OEBuildStatus status = CreateBuilder()->Build(file, buffer.get());
    return ValidBuildRequestStatus(status, buffer.get()) ? std::move(buffer) : nullptr;
}

std::unique_ptr<OEBuilder> COfxQueue::CreateBuilder() { return std::make_unique<OEBuilder>(OELineEndLf, 0); }

bool COfxQueue::CheckAllRequiredTags(OEFileRq* file, OEString& message) {
    if (OEUtility::AllRequiredPresent(file)) return true;
    message = "Request file missing required tags in ";
    message += OEUtility::ObjectToString(file);
    return false;
}

bool COfxQueue::PrepareWaitingItemsToSend() {
    return std::ranges::all_of(
        m_items, [](const auto& item) { return item->m_state != REQUEST_WAITING || item->PrepareToSend(); });
}

OETagID COfxQueue::MsgIDToMsgSetID(OETagID request) {
    return request == OE_ID_SONRQ ? OE_ID_SIGNONMSGSRQV1 : OE_ID_UNKNOWN;
}

std::int32_t COfxQueue::GetDefaultTimeout() { return PayrollStatus::GetSignonTimeoutInSeconds(); }
std::int16_t COfxQueue::GetDefaultLongTimeout() { return PayrollStatus::GetDataXferTimeoutInSeconds(); }

// --- the reply

bool COfxQueue::ProcessResponseBuffer(OEBuffer* reply) {
    OESimpleParser parser;
    if (!SendPayrollErrorLogging()) parser.SetLogging(false);
    const auto file = NewOfx(&OEFactory::NewFileRs, "((pFactory) && ((pOfxFileRs=pFactory->NewFileRs()) !=0))");
    if (!file) return false;
    SetReplyHeaders(*file);
    const OEParseStatus status = parser.Parse(reply, file.get());
    OEString message;
    return CheckResponseParseStatus(&parser, status, message) && CheckAllRequiredTags(file.get(), message) &&
           ProcessResponseObjectTree(file.get());
}

bool COfxQueue::CheckResponseParseStatus(OESimpleParser* parser, OEParseStatus status, OEString& message) {
    const bool readable = status == OEParseGood || status == OEParseUnknownSkipped;
    message = readable ? OEString() : OEUtility::ObjectToString(parser->GetFailingObject());
    if (SendPayrollErrorLogging()) {
        for (std::uint32_t i = 0; i < parser->GetNumException(); ++i)
            Log::Plain(Util::LogError, Describe(*parser->GetException(i)));
    }
    return status == OEParseGood;
}

bool COfxQueue::CheckAllRequiredTags(OEFileRs* file, OEString& message) {
    if (OEUtility::AllRequiredPresent(file)) return true;
    message = OEUtility::ObjectToString(file);
    return false;
}

bool COfxQueue::ProcessResponseObjectTree(OEFileRs* file) {
    if (!DispatchResponses(*file)) return false;
    RefreshItemsRequestData();
    return true;
}

bool COfxQueue::DispatchResponses(OEFileRs& file) {
    const ScopedValue processing(m_processingResponses, true);
    if (file.GetNumberOfResponse() != 1) return false;
    const OEResponse& response = *file.GetResponse(0);
    for (std::uint32_t i = 0; i < response.GetNumMessageSet(); ++i) {
        const OEMessageSetRs& set = *response.GetMessageSet(i);
        if (set.GetSignOnRs() && !FindAndProcessResponse(set.GetSignOnRs(), SignOnResponse)) return false;
        for (std::uint32_t sync = 0; sync < set.GetNumSync(); ++sync)
            if (!FindAndProcessResponse(set.GetSync(sync), SyncResponse)) return false;
        for (std::uint32_t trans = 0; trans < set.GetNumTrans(); ++trans)
            if (!FindAndProcessResponse(set.GetTrans(trans), TransactionResponse)) return false;
    }
    return std::ranges::all_of(m_items, [](const auto& item) { return item->CheckResponseReceived(); });
}

bool COfxQueue::FindAndProcessResponse(OEDataObj* response, AResponseType) {
    const auto found = std::ranges::find_if(
        m_items, [&](const auto& item) { return item->m_state == REQUEST_WAITING && item->MatchRequest(response); });
    if (found == m_items.end()) return HandleResponseNotMatched(response);

    COfxQueueItem* const item = found->get(); // processing the response may change the list
    item->m_pOfxResponse = response;
    const bool good = item->ProcessResponse();
    if (good) OnQueueItemResponseDataChanged(item);
    std::erase_if(m_items, [&](const auto& other) { return other.get() == item; });
    return good;
}

// --- changes in the company file

void COfxQueue::OnEdListElementChanged(const CNotifyDataEdListElement& change) {
    for (std::uint32_t i = 0; i < m_items.size(); ++i) m_items[i]->OnEdListElementChanged(change);
    if (!m_processingResponses) RefreshItemsRequestData();
}

// Rebuilding one request can change records that another item depends on. The rounds are limited so that two items
// cannot trigger each other forever.
void COfxQueue::RefreshItemsRequestData() {
    m_refreshDue = true;
    if (m_filling) return;
    for (std::size_t round = 0; m_refreshDue && round <= m_items.size(); ++round) RefreshOnce();
}

void COfxQueue::RefreshOnce() {
    const ScopedValue filling(m_filling, true);
    m_refreshDue = false;
    for (std::uint32_t i = 0; i < m_items.size(); ++i) {
        COfxQueueItem& item = *m_items[i];
        if (item.m_state == REQUEST_WAITING) continue; // the reply must match the request as it was sent
        m_currentKind = item.m_kind;
        if (item.RefreshRequestData()) OnQueueItemRequestDataChanged(&item);
    }
}
