#include "host/ofxmodel/network.h"

#include "host/ofxmodel/testhooks.h"
#include "host/windows/http.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <strings.h>

namespace {

std::atomic<std::int32_t> liveRequests = 0;

OENetStatus StatusOf(const HttpReply& reply) {
    switch (reply.failure) {
    case HttpReplied: return reply.status == 200 ? OENetGood : OENetRefused;
    case HttpBadAddress: return OENetBadAddress;
    case HttpCancelled: return OENetAborted;
    default: break;
    }
    // A body that breaks off after a good status line is told when it is read.
    if (reply.status == 200) return OENetGood;
    return reply.status ? OENetRefused : OENetNoConnection;
}

bool Recording() {
    const OETestHooks& hooks = OETestHooks::Get();
    return hooks.record || hooks.transport;
}

} // namespace

struct OENetRequest::Outcome {
    OENetStatus status;
    Reply reply;
};

OENetRequest::OENetRequest(OENetAccess& access) : access_(access) {
    ++liveRequests;
}

OENetRequest::~OENetRequest() {
    --liveRequests;
}

std::int32_t OETestHooks::LiveRequests() {
    return liveRequests;
}

bool OENetRequest::IsSecure() const {
    return !OETestHooks::Get().notSecure;
}

bool OENetRequest::VerifiesServer() const {
    return !OETestHooks::Get().notVerifying;
}

void OENetRequest::Abort() {
    aborted_ = true;
}

bool OENetRequest::Tell(bool sending, std::uint64_t soFar, std::uint64_t total) {
    if (sending) {
        access_.Tell(OEOpSending, soFar, total);
        return !aborted_;
    }
    if (!waiting_) {
        waiting_ = true;
        access_.Tell(OEOpWaiting);
    }
    if (soFar) access_.Tell(OEOpReceiving, soFar, total);
    return !aborted_;
}

OENetStatus OENetRequest::Post(const char* url, OEBuffer* body, const char* headers) {
    OETestHooks& hooks = OETestHooks::Get();
    reply_ = {};
    waiting_ = false;
    if (aborted_) return OENetAborted;
    const std::string address = url ? url : "";
    const std::string lines = std::string(headers ? headers : "") + "Content-Type: application/x-ofx\r\n" +
                              (access_.agent_.empty() ? "" : "User-Agent: " + access_.agent_ + "\r\n");
    const std::string content(body ? body->View() : std::string_view());
    if (Recording()) hooks.posts.push_back({address, lines, content, timeout_, access_.agent_});
    if (const auto forced = std::exchange(hooks.post, std::nullopt)) return *forced;
    access_.Tell(OEOpConnecting);
    Outcome outcome = hooks.transport ? Played(address, lines, content) : Exchange(address, lines, content);
    reply_ = std::move(outcome.reply);
    return aborted_ ? OENetAborted : outcome.status;
}

OENetRequest::Outcome OENetRequest::Exchange(const std::string& url, const std::string& headers,
                                             const std::string& body) {
    HttpRequest request{.method = "POST", .url = url, .headers = headers, .body = body};
    if (timeout_ > 0) request.connectLimit = request.standstillLimit = static_cast<std::uint32_t>(timeout_) * 1000;
    request.progress = [this](HttpPhase phase, std::uint64_t soFar, std::uint64_t total) {
        return Tell(phase == HttpPhase::Sending, soFar, total);
    };
    HttpReply reply = HttpClient::Send(request);
    if (reply.failure != HttpReplied) access_.Log(reply.message, 2);
    return {StatusOf(reply),
            {std::move(reply.headers), std::move(reply.body), reply.failure ? OENetReplyBroken : OENetGood}};
}

OENetRequest::Outcome OENetRequest::Played(const std::string& url, const std::string& headers,
                                           const std::string& body) {
    const OETestReply answer = OETestHooks::Get().transport(url, headers, body);
    if (answer.noConnection) return {OENetNoConnection, {}};
    Reply reply{answer.headers, {}, answer.breaksOff ? OENetReplyBroken : OENetGood};
    bool goOn = Tell(true, body.size(), body.size()) && Tell(false, 0, 0);
    std::uint64_t total = 0;
    for (const std::string& piece : answer.body) total += piece.size();
    for (std::size_t at = 0; goOn && at < answer.body.size(); ++at) {
        reply.body += answer.body[at];
        goOn = Tell(false, reply.body.size(), total);
        if (answer.between && at + 1 < answer.body.size()) answer.between(at);
        goOn = goOn && !aborted_;
    }
    return {answer.status == 200 ? OENetGood : OENetRefused, std::move(reply)};
}

bool OENetRequest::GetResponseHeader(const char* name, OEString& out) const {
    const auto found = std::ranges::find_if(
        reply_.headers, [&](const auto& header) { return name && strcasecmp(header.first.c_str(), name) == 0; });
    if (found == reply_.headers.end()) return false;
    out = found->second;
    return true;
}

OENetStatus OENetRequest::ReadReply(OEBuffer* out) {
    if (aborted_) return OENetAborted;
    if (const auto forced = std::exchange(OETestHooks::Get().read, std::nullopt)) return *forced;
    if (reply_.read == OENetGood && out)
        out->Append(reply_.body.data(), static_cast<std::uint32_t>(reply_.body.size()));
    return reply_.read;
}

OENetAccess::OENetAccess() = default;
OENetAccess::~OENetAccess() = default;

// The void pointers of the callback carry numbers.
void OENetAccess::Tell(OEOpCode op, std::uint64_t a, std::uint64_t b) const {
    if (Recording()) OETestHooks::Get().operations.push_back(op);
    if (session_) session_(op, reinterpret_cast<void*>(a), reinterpret_cast<void*>(b));
}

void OENetAccess::Log(const std::string& message, std::int32_t severity) const {
    if (log_) log_(message.c_str(), severity, "connection");
}

OENetStatus OENetAccess::InitConnection() {
    if (const auto forced = std::exchange(OETestHooks::Get().init, std::nullopt)) return *forced;
    Tell(OEOpOpening);
    return OENetGood;
}

OENetRequest* OENetAccess::NewNetRequest() {
    if (OETestHooks::Get().noNetRequest) return nullptr;
    return requests_.emplace_back(new OENetRequest(*this)).get();
}

void OENetAccess::DeleteNetRequest(OENetRequest* request) {
    std::erase_if(requests_, [&](const auto& held) { return held.get() == request; });
}

OENetStatus OENetAccess::EndConnection() {
    Tell(OEOpEnded);
    return OENetGood;
}
