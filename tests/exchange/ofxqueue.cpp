// The passes of a queue, with fake items and a fake server.
#include "exchange/ofxqueue.h"

#include "exchange/ofxtransport.h"
#include "exchange/queueitemtype.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"
#include "host/ofxmodel/ofxmodel.h"
#include "host/ofxmodel/testhooks.h"
#include "tests/fixture/fixture.h"

#include <functional>
#include <string>
#include <vector>

namespace {

using Events = std::vector<std::string>;

// Replies to each post with the next text that the test has set, and records the requests.
class Server : public COfxHttpRequestManager {
public:
    bool LoadReplyBuffer(const char* url, std::unique_ptr<OEBuffer>& request, OEBuffer* reply, std::int16_t timeout,
                         bool& compress) override {
        EXPECT_STREQ(url, "https://here");
        requests.emplace_back(request->View());
        timeouts.push_back(timeout);
        compressed.push_back(compress);
        compress = true;
        if (replies.empty()) return false;
        reply->Append(replies.front().data(), static_cast<std::uint32_t>(replies.front().size()));
        replies.erase(replies.begin());
        return true;
    }
    OENetAccess* GetNetAccess() override { return nullptr; }
    OENetRequest* GetNetRequest() override { return nullptr; }

    std::vector<std::string> requests, replies;
    std::vector<std::int16_t> timeouts;
    std::vector<bool> compressed;
};

class Item : public COfxQueueItem {
public:
    Item(COfxQueue& queue, std::int32_t kind, Events& events, OETagID type = OE_ID_HALVPS_PAYROLLUPDATERQ)
        : COfxQueueItem(queue, kind), m_events(events), m_type(type) {}
    ~Item() override { Record("deleted"); }

    bool BuildRequest() override {
        if (m_type == OE_ID_SONRQ) {
            auto signOn = std::make_unique<PayrollSignOnRq>();
            signOn->SetDtClient([] {
                OEPayrollDateTime now;
                now.Set(1700000000);
                return now;
            }());
            signOn->SetUserId("12345");
            signOn->SetUserPass("secret77");
            signOn->SetLanguage("ENG");
            signOn->SetAppIdString("VXW");
            signOn->SetAppVerString("1");
            m_pOfxRequest = std::move(signOn);
        } else {
            auto sync = std::make_unique<OESyncRq>();
            sync->SetType(m_type);
            sync->SetToken("17");
            sync->SetRejectIfMissing(false);
            m_pOfxRequest = std::move(sync);
        }
        return good;
    }
    bool PrepareRequestData() override {
        Record("prepares");
        if (fills) fills();
        return good;
    }
    bool ProcessResponse() override {
        Record("processed");
        if (fills) fills();
        return good;
    }
    bool MatchRequest(const OEDataObj* response) override {
        return response->GetType() == (m_type == OE_ID_SONRQ ? OE_ID_SONRS : OE_ID_HALVPS_PAYROLLUPDATERS);
    }
    void OnEdListElementChanged(const CNotifyDataEdListElement&) override { m_dataChanged = true; }
    bool RefreshRequestData() override {
        if (!m_dataChanged) return false;
        Record("refreshed");
        if (fills) fills();
        m_dataChanged = false;
        return true;
    }
    bool IsSyncRequest() override { return true; }

    bool good = true;
    std::function<void()> fills;

private:
    void Record(const char* what) { m_events.push_back(what + std::to_string(m_kind)); }

    Events& m_events;
    OETagID m_type;
};

class Queue : public COfxQueue {
public:
    explicit Queue(Events& events) : m_events(events) {}

    Item& Add(std::int32_t kind, OfxRequestState state = REQUEST_ACTIVE, OETagID type = OE_ID_HALVPS_PAYROLLUPDATERQ) {
        auto item = std::make_unique<Item>(*this, kind, m_events, type);
        Item& added = *item;
        added.SetState(state);
        BuildAndAddItem(std::move(item));
        return added;
    }
    void ActivateNextPendingRequest() override {
        m_events.push_back("next");
        ActivateFirstPendingItemOfKinds({DataQueueItem, UsageDataQueueItem});
    }
    OETagID MsgIDToMsgSetID(OETagID request) override {
        return request == OE_ID_SONRQ ? COfxQueue::MsgIDToMsgSetID(request) : OE_ID_HALVPS_PAYROLLMSGSRQV1;
    }
    bool AddSignOnQueueItem() override {
        if (!GetItem(0) || GetItem(0)->GetKind() != SignOnQueueItem) Add(SignOnQueueItem, REQUEST_ACTIVE, OE_ID_SONRQ);
        return true;
    }
    std::int16_t GetRequestSessionTimeout(std::int16_t timeout) override { return timeout; }
    OEString GetServerURL() override { return "https://here"; }
    COfxHttpRequestManager* GetOfxHttpRequestManager() override { return &server; }
    SendResult SendOneRequest(bool& compress, std::int16_t timeout) override {
        const SendResult result = COfxQueue::SendOneRequest(compress, timeout);
        return result == SendGood && stops ? SendGoodButStop : result;
    }
    bool HandleResponseNotMatched(OEDataObj* response) override {
        m_events.push_back("unknown");
        return COfxQueue::HandleResponseNotMatched(response);
    }

    Server server;
    bool stops = false;

private:
    Events& m_events;
};

constexpr char signOn[] = "<SIGNONMSGSRSV1><SONRS><STATUS><CODE>0<SEVERITY>0</STATUS><DTSERVER>20240102030405"
                          "</SONRS></SIGNONMSGSRSV1>";

std::string Reply(const std::string& payroll, const std::string& signsOn = signOn) {
    return "<OFX>" + signsOn + "<PAYROLLMSGSRSV1>" + payroll + "</PAYROLLMSGSRSV1></OFX>";
}

const std::string update = "<PAYROLLUPDATERS><TOKEN>18<PAYCHKNEXTID>1<PAYROLLTXNEXTID>1<EMPNEXTID>1<PITEMNEXTID>1"
                           "</PAYROLLUPDATERS>";

void Change() {
    const CNotifyDataEdListElement data;
    CNotify<CNotifyDataEdListElement>::NotifyAll(&data);
}

class OfxQueue : public PayrollTest {
public:
    ~OfxQueue() override {
        queue.reset();
        EXPECT_EQ(OETestHooks::LiveObjects(), objects);
    }
    Events TakeEvents() { return std::exchange(events, {}); }

    std::int32_t objects = OETestHooks::LiveObjects();
    Events events;
    std::unique_ptr<Queue> queue = std::make_unique<Queue>(events);
};

TEST_F(OfxQueue, PassesGoOnWhileRequestsAreActive) {
    queue->Add(UpdateQueueItem);
    queue->Add(DataQueueItem, REQUEST_PENDING);
    queue->Add(7, REQUEST_INACTIVE);
    queue->server.replies = {Reply(update), Reply(update)};
    EXPECT_TRUE(queue->SendRequest());
    EXPECT_EQ(TakeEvents(), (Events{"prepares2", "processed4", "deleted4", "processed1", "deleted1", "next",
                                    "processed4", "deleted4", "processed2", "deleted2", "next"}));
    ASSERT_EQ(queue->server.requests.size(), 2u);
    EXPECT_EQ(queue->server.timeouts, (std::vector<std::int16_t>{120, 300}));
    EXPECT_EQ(queue->server.compressed, (std::vector<bool>{false, true}));
    const std::string& first = queue->server.requests[0];
    EXPECT_TRUE(first.starts_with("OFXHEADER:100\r\nDATA:OFXSGML\r\nVERSION:102\r\n\r\n<OFX>")) << first;
    EXPECT_LT(first.find("<USERPASS>secret77"), first.find("<PAYROLLUPDATERQ>"));
    EXPECT_EQ(queue->GetItems().size(), 1u); // the inactive item stays
}

TEST_F(OfxQueue, OnlyActiveRequestsAreSent) {
    queue->Add(DataQueueItem, REQUEST_PENDING);
    EXPECT_FALSE(queue->SendRequest());
    queue->Add(UpdateQueueItem);
    queue->stops = true; // no request is activated after the successful pass
    queue->server.replies = {Reply(update)};
    EXPECT_TRUE(queue->SendRequest());
    EXPECT_EQ(queue->server.requests.size(), 1u);
    EXPECT_EQ(queue->GetItem(0)->GetState(), REQUEST_PENDING);
}

TEST_F(OfxQueue, RepliesThatCannotBeUsedFail) {
    const std::string whole = Reply(update);
    const std::string replies[] = {
        "",
        whole + whole,                                                     // two responses
        whole.substr(0, whole.size() / 2),                                 // broken off
        Reply(""),                                                         // no response to the update
        Reply(update + update),                                            // no item expects the second response
        Reply(update, "<SIGNONMSGSRSV1><SONRS></SONRS></SIGNONMSGSRSV1>"), // lacks required elements
    };
    for (const std::string& reply : replies) {
        queue = std::make_unique<Queue>(events);
        queue->Add(UpdateQueueItem);
        queue->server.replies = {reply};
        EXPECT_FALSE(queue->SendRequest()) << reply;
        EXPECT_EQ(queue->server.requests.size(), 1u);
    }
}

TEST_F(OfxQueue, RequestsStayWithTheirItemsWhenBuildingFails) {
    const std::function<void()> faults[] = {
        [] { OETestHooks::Get().noFactory = true; },
        [] { OETestHooks::Get().refused["NewFileRq"] = 1; },
        [] { OETestHooks::Get().refused["NewRequest"] = 1; },
        [] { OETestHooks::Get().refused["NewMessageSetRq"] = 2; },
        [] { OETestHooks::Get().build = OEBuildNoMemory; },
        [] {
            OETestHooks::Get().required[{OE_ID_SONRQ, OE_ID_RQEIN}] = true;
        },
    };
    for (const auto& fault : faults) {
        queue = std::make_unique<Queue>(events);
        Item& item = queue->Add(UpdateQueueItem);
        queue->AddSignOnQueueItem();
        fault();
        EXPECT_FALSE(queue->BuildRequestBuffer());
        OETestHooks::Reset();
        EXPECT_EQ(static_cast<OESyncRq*>(item.GetOfxRequest())->GetToken(), "17");
    }
}

TEST_F(OfxQueue, TheSignOnComesFirst) {
    const auto add = [&](std::int32_t kind, OETagID type) {
        return queue->BuildAndAddItem(std::make_unique<Item>(*queue, kind, events, type));
    };
    EXPECT_EQ(add(UpdateQueueItem, OE_ID_HALVPS_PAYROLLUPDATERQ), 0u);
    EXPECT_EQ(add(DataQueueItem, OE_ID_HALVPS_PAYROLLUPDATERQ), 1u);
    EXPECT_EQ(add(SignOnQueueItem, OE_ID_SONRQ), 0u);
    EXPECT_EQ(add(UsageDataQueueItem, OE_ID_HALVPS_PAYROLLUPDATERQ), 3u);
    EXPECT_EQ(queue->GetItem(1)->GetKind(), UpdateQueueItem);
    EXPECT_FALSE(queue->GetItem(4));
}

TEST_F(OfxQueue, AnItemThatCannotBeBuiltIsDropped) {
    auto item = std::make_unique<Item>(*queue, UpdateQueueItem, events);
    item->good = false;
    EXPECT_EQ(queue->BuildAndAddItem(std::move(item)), COfxQueue::noIndex);
    EXPECT_EQ(TakeEvents(), (Events{"deleted1"}));
    EXPECT_TRUE(queue->GetItems().empty());
}

TEST_F(OfxQueue, AFailureEndsThePass) {
    queue->Add(UpdateQueueItem);
    queue->Add(DataQueueItem, REQUEST_PENDING).good = false;
    EXPECT_FALSE(queue->SendRequest());
    EXPECT_TRUE(queue->server.requests.empty());

    queue = std::make_unique<Queue>(events);
    queue->Add(UpdateQueueItem).good = false;
    queue->Add(DataQueueItem, REQUEST_PENDING);
    queue->server.replies = {Reply(update)};
    TakeEvents();
    EXPECT_FALSE(queue->SendRequest());
    EXPECT_EQ(TakeEvents(), (Events{"prepares2", "processed4", "deleted4", "processed1", "deleted1"}));
}

TEST_F(OfxQueue, ASecondTrySignsOnAgain) {
    Item& item = queue->Add(UpdateQueueItem);
    EXPECT_FALSE(queue->SendRequest()); // there is no reply
    item.SetState(REQUEST_ACTIVE);
    queue->server.replies = {Reply(update)};
    EXPECT_TRUE(queue->SendRequest());
    EXPECT_EQ(queue->server.requests.at(1), queue->server.requests.at(0));
}

// A changed record rebuilds requests, but never one that is being filled or has been sent.
TEST_F(OfxQueue, ChangedRecordsRefreshRequests) {
    queue->Add(UpdateQueueItem);
    Item& data = queue->Add(DataQueueItem, REQUEST_PENDING);
    Change();
    EXPECT_EQ(TakeEvents(), (Events{"refreshed1", "refreshed2"}));

    data.fills = Change;
    queue->server.replies = {Reply(update), Reply(update)};
    EXPECT_TRUE(queue->SendRequest());
    const Events all = TakeEvents();
    EXPECT_EQ(Events(all.begin(), all.begin() + 3), (Events{"prepares2", "refreshed1", "refreshed2"}));
    EXPECT_EQ(std::ranges::count(all, "processed2"), 1);
}

// A rebuilt request has a new ID, which the reply to the posted one would not match.
TEST_F(OfxQueue, ARequestThatAwaitsItsResponseIsNotRebuilt) {
    queue->Add(UpdateQueueItem, REQUEST_WAITING);
    queue->Add(DataQueueItem, REQUEST_PENDING);
    Change();
    EXPECT_EQ(TakeEvents(), (Events{"refreshed2"}));
}

TEST_F(OfxQueue, ChangesWhileResponsesAreAppliedWaitForTheLastOne) {
    queue->Add(UpdateQueueItem).fills = Change;
    queue->Add(DataQueueItem, REQUEST_PENDING);
    queue->stops = true;
    queue->server.replies = {Reply(update)};
    EXPECT_TRUE(queue->SendRequest());
    EXPECT_EQ(TakeEvents(), (Events{"prepares2", "processed4", "deleted4", "processed1", "deleted1", "refreshed2"}));
}

TEST_F(OfxQueue, LogsContainNoSecrets) {
    WriteFile("VXData.ini", "[PayrollService]\nSendPayrollErrorLogging=Y\n");
    queue = std::make_unique<Queue>(events);
    queue->AddSignOnQueueItem();
    queue->Dump();
    EXPECT_TRUE(log.Has("\nOfx Queue:\n"));
    EXPECT_TRUE(log.Has("Queue Item  1  <SONRQ>"));
    EXPECT_TRUE(log.Has("m_state:REQUEST_ACTIVE"));
    EXPECT_FALSE(log.Has("secret77"));

    queue->server.replies = {Reply("<PAYROLLUPDATERS><SSN>900-00-1234<TOKEN>1</PAYROLLUPDATERS>")};
    queue->SendRequest();
    EXPECT_TRUE(log.Has("Error in OFX Response: "));
    EXPECT_FALSE(log.Has("900-00-1234"));
}

} // namespace
