/*
 * Posts a text through the HTTP client, or through a scripted transport set by tests, and keeps
 * the reply until it is read. A post stores headers, body and a separate read result in the
 * request, so headers can be looked up and the body fetched afterwards. The access object owns the
 * requests and passes their progress and log messages to the callbacks. One-shot test results can
 * replace the outcome of opening, posting or reading.
 */
#include "host/ofxmodel/network.h"

#include "host/ofxmodel/testhooks.h"
#include "host/windows/http.h"

#include <strings.h>
#include <algorithm>
#include <atomic>
#include <optional>

namespace {

constexpr std::int32_t failureSeverity = 2; // passed to the log callback

std::atomic<std::int32_t> liveRequests = 0;

// Judges the post by its status line and leaves a broken body to the read. With failures other
// than a bad address or a cancel, status 0 means that no status line arrived and gives
// OENetNoConnection, while 500 gives OENetRefused.
OENetStatus StatusOf(const HttpReply& reply) {
    switch (reply.failure) {
    case HttpReplied: return reply.status == HttpStatusOk ? OENetGood : OENetRefused;
    case HttpBadAddress: return OENetBadAddress;
    case HttpCancelled: return OENetAborted;
    default: break;
    }
    // A body that is truncated after a good status line is reported by ReadReply.
    if (reply.status == HttpStatusOk) return OENetGood;
    return reply.status ? OENetRefused : OENetNoConnection;
}

bool Recording() {
    const OETestHooks& hooks = OETestHooks::Get();
    return hooks.record || hooks.transport;
}

} // namespace

// Carries two results: how the post ended, and the reply with its own read result. The two may
// differ, as when a good status line is followed by a body that breaks off.
struct OENetRequest::Outcome {
    OENetStatus status;
    Reply reply;
};

OENetRequest::OENetRequest(OENetAccess& access) : m_access(access) { ++liveRequests; }

OENetRequest::~OENetRequest() { --liveRequests; }

std::int32_t OETestHooks::LiveRequests() { return liveRequests; }

bool OENetRequest::IsSecure() const { return !OETestHooks::Get().notSecure; }

bool OENetRequest::VerifiesServer() const { return !OETestHooks::Get().notVerifying; }

void OENetRequest::Abort() { m_aborted = true; }

// The abort flag is looked at after the callback has run, so an Abort called from inside the
// callback takes effect with this very return value. Waiting is reported once per post, at the
// first call that is not about sending; receiving is reported once there are bytes.
bool OENetRequest::Notify(bool sending, std::uint64_t soFar, std::uint64_t total) {
    if (sending) {
        m_access.Notify(OEOpSending, soFar, total);
        return !m_aborted;
    }
    if (!m_waiting) {
        m_waiting = true;
        m_access.Notify(OEOpWaiting);
    }
    if (soFar) m_access.Notify(OEOpReceiving, soFar, total);
    return !m_aborted;
}

OENetStatus OENetRequest::Post(const char* url, OEBuffer* body, const char* headers) {
    OETestHooks& hooks = OETestHooks::Get();
    // Cleared before any early return, so that headers and body of an earlier post cannot be taken
    // for those of this one.
    m_reply = {};
    m_waiting = false;
    if (m_aborted) return OENetAborted;
    const std::string address = url ? url : "";
    // The caller's lines are joined in front without a separator, which is why they must bring
    // their own line ends.
    const std::string lines = std::string(headers ? headers : "") + "Content-Type: application/x-ofx\r\n" +
                              (m_access.m_agent.empty() ? "" : "User-Agent: " + m_access.m_agent + "\r\n");
    std::string content(body ? body->View() : std::string_view());
    if (Recording()) hooks.posts.push_back({address, lines, content, m_timeout, m_access.m_agent});
    // The exchange empties the hook, so a forced status applies to one post. The reply stays empty
    // then, and its read result is good.
    if (const auto forced = std::exchange(hooks.post, std::nullopt)) return *forced;
    m_access.Notify(OEOpConnecting);
    Outcome outcome = hooks.transport ? ExchangeWithTestTransport(address, lines, content)
                                      : Exchange(address, lines, std::move(content));
    m_reply = std::move(outcome.reply);
    return m_aborted ? OENetAborted : outcome.status;
}

OENetRequest::Outcome OENetRequest::Exchange(const std::string& url, const std::string& headers, std::string body) {
    HttpRequest request{.method = "POST", .url = url, .headers = headers, .body = std::move(body)};
    // Seconds become milliseconds: 90 gives 90000, and the largest value, 32767, gives 32767000,
    // which still fits. Zero or a negative number leaves both limits alone.
    if (m_timeout > 0) request.connectLimit = request.idleLimit = static_cast<std::uint32_t>(m_timeout) * 1000;
    request.progress = [this](HttpPhase phase, std::uint64_t soFar, std::uint64_t total) {
        return Notify(phase == HttpPhase::Sending, soFar, total);
    };
    HttpReply reply = HttpClient::Send(request);
    if (reply.failure != HttpReplied) m_access.Log(reply.message, failureSeverity);
    return {StatusOf(reply),
            {std::move(reply.headers), std::move(reply.body), reply.failure ? OENetReplyBroken : OENetGood}};
}

OENetRequest::Outcome OENetRequest::ExchangeWithTestTransport(const std::string& url, const std::string& headers,
                                                              const std::string& body) {
    const OETestReply scripted = OETestHooks::Get().transport(url, headers, body);
    if (scripted.noConnection) return {OENetNoConnection, {}};
    Reply reply{scripted.headers, {}, scripted.breaksOff ? OENetReplyBroken : OENetGood};
    // Plays the same sequence of notifications as a real exchange: everything sent, then waiting,
    // then the pieces of the body.
    bool goOn = Notify(true, body.size(), body.size()) && Notify(false, 0, 0);
    std::uint64_t total = 0;
    for (const std::string& piece : scripted.body) total += piece.size();
    for (std::size_t at = 0; goOn && at < scripted.body.size(); ++at) {
        reply.body += scripted.body[at];
        goOn = Notify(false, reply.body.size(), total);
        // The hook runs between two pieces, not after the last one. It may abort the request,
        // hence the second look at the flag below.
        if (scripted.between && at + 1 < scripted.body.size()) scripted.between(at);
        goOn = goOn && !m_aborted;
    }
    return {scripted.status == HttpStatusOk ? OENetGood : OENetRefused, std::move(reply)};
}

bool OENetRequest::GetResponseHeader(const char* name, OEString& out) const {
    // Names are compared without regard to case and the first match wins. A null name matches
    // nothing, and `out` is left untouched if there is no match.
    const auto found = std::ranges::find_if(
        m_reply.headers, [&](const auto& header) { return name && strcasecmp(header.first.c_str(), name) == 0; });
    if (found == m_reply.headers.end()) return false;
    out = found->second;
    return true;
}

OENetStatus OENetRequest::ReadReply(OEBuffer* out) {
    if (m_aborted) return OENetAborted;
    if (const auto forced = std::exchange(OETestHooks::Get().read, std::nullopt)) return *forced;
    // A body that broke off is not handed out in part: the buffer stays as it was and the caller
    // gets the broken status.
    if (m_reply.read == OENetGood && out)
        out->Append(m_reply.body.data(), static_cast<std::uint32_t>(m_reply.body.size()));
    return m_reply.read;
}

OENetAccess::OENetAccess() = default;
OENetAccess::~OENetAccess() = default;

// The void pointers of the callback carry numbers.
void OENetAccess::Notify(OEOpCode op, std::uint64_t a, std::uint64_t b) const {
    if (Recording()) OETestHooks::Get().operations.push_back(op);
    if (m_session) m_session(op, reinterpret_cast<void*>(a), reinterpret_cast<void*>(b));
}

void OENetAccess::Log(const std::string& message, std::int32_t severity) const {
    if (m_log) m_log(message.c_str(), severity, "connection");
}

OENetStatus OENetAccess::InitConnection() {
    if (const auto forced = std::exchange(OETestHooks::Get().init, std::nullopt)) return *forced;
    Notify(OEOpOpening);
    return OENetGood;
}

OENetRequest* OENetAccess::NewNetRequest() {
    if (OETestHooks::Get().noNetRequest) return nullptr;
    // The returned pointer is borrowed. It is valid until DeleteNetRequest or the end of this
    // access object.
    return m_requests.emplace_back(new OENetRequest(*this)).get();
}

void OENetAccess::DeleteNetRequest(OENetRequest* request) {
    // A pointer that is not held here, null included, matches no entry and changes nothing.
    std::erase_if(m_requests, [&](const auto& held) { return held.get() == request; });
}

OENetStatus OENetAccess::EndConnection() {
    Notify(OEOpEnded);
    return OENetGood;
}
