#include "host/windows/http.h"

#include "host/small/statereset.h"
#include "host/windows/curladdress.h"
#include "host/windows/paths.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <strings.h>
#include <algorithm>
#include <chrono>
#include <memory>

namespace {

using namespace std::chrono_literals;
using SteadyClock = std::chrono::steady_clock;

// Progress is reported at least every 100 ms: at the first poll after `reportInterval`.
constexpr auto reportInterval = 50ms;
constexpr auto pollInterval = 40ms;
constexpr std::size_t maxMessageLength = 2000;

struct State {
    std::string authorities; // PEM
    std::function<void()> onWait;
    std::int32_t failure = 0;
    std::int32_t failures = 0;
    bool recording = false;
    std::vector<HttpRequest> sent;
    std::string lastProblem;
};
State& Client() {
    static State state;
    return state;
}

using Handle = std::unique_ptr<CURL, decltype(&curl_easy_cleanup)>;
using Multi = std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)>;
using Lines = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

HttpReply Failed(HttpFailure failure, std::string message) {
    HttpReply reply;
    reply.failure = failure;
    reply.unsent = failure == HttpBadAddress || failure == HttpNoConnection || failure == HttpNoRequest;
    reply.message = std::move(message);
    reply.message.resize(std::min(reply.message.size(), maxMessageLength));
    return reply;
}

bool IsLoopback(const std::string& host) {
    in_addr address{};
    if (inet_pton(AF_INET, host.c_str(), &address) == 1)
        return ntohl(address.s_addr) >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET;
    return strcasecmp(host.c_str(), "localhost") == 0 || host == "[::1]";
}

bool HasLine(const std::vector<std::string>& lines, std::string_view name) {
    return std::any_of(lines.begin(), lines.end(), [&](const std::string& line) {
        return line.size() > name.size() && line[name.size()] == ':' &&
               strncasecmp(line.c_str(), name.data(), name.size()) == 0;
    });
}

std::vector<std::string> HeaderLines(std::string_view headers) {
    std::vector<std::string> lines;
    while (!headers.empty()) {
        const auto end = std::min(headers.find("\r\n"), headers.size());
        if (end > 0) lines.emplace_back(headers.substr(0, end));
        headers.remove_prefix(std::min(end + 2, headers.size()));
    }
    return lines;
}

void Add(Lines& list, const std::string& line) {
    if (curl_slist* longer = curl_slist_append(list.get(), line.c_str())) {
        (void)list.release();
        list.reset(longer);
    }
}

// Converts header lines for curl, which drops a header without a value unless it ends with ";", and adds its own
// default headers unless they are listed without a value.
Lines ForCurl(const std::vector<std::string>& lines) {
    Lines list(nullptr, curl_slist_free_all);
    for (const std::string& line : lines) {
        const auto colon = line.find(':');
        const bool empty = colon != std::string::npos && line.find_first_not_of(" \t", colon + 1) == std::string::npos;
        Add(list, empty ? line.substr(0, colon) + ';' : line);
    }
    for (const char* own : {"Accept", "Content-Type", "Expect"})
        if (!HasLine(lines, own)) Add(list, std::string(own) + ':');
    return list;
}

// One request in progress.
class Transfer {
public:
    Transfer(const HttpRequest& request, const std::string& url, const std::string& host)
        : m_request(request),
          m_lines(ForCurl(HeaderLines(request.headers))),
          m_handle(curl_easy_init(), curl_easy_cleanup),
          m_multi(curl_multi_init(), curl_multi_cleanup) {
        if (!m_handle || !m_multi) throw std::bad_alloc();
        Set(CURLOPT_URL, url.c_str());
        SetUp(host);
    }
    ~Transfer() { curl_multi_remove_handle(m_multi.get(), m_handle.get()); }
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    HttpReply Run();

private:
    template <typename Value>
    void Set(CURLoption option, Value value) {
        curl_easy_setopt(m_handle.get(), option, value);
    }
    void SetUp(const std::string& host);
    void SetMethod();
    void SetTrust();

    static std::size_t TakeHeader(char* data, std::size_t, std::size_t size, void* self);
    static std::size_t TakeBody(char* data, std::size_t, std::size_t size, void* self);

    curl_off_t Number(CURLINFO what) const {
        curl_off_t value = 0;
        curl_easy_getinfo(m_handle.get(), what, &value);
        return value;
    }
    bool Report(bool last);
    bool IsIdleTooLong();
    bool GoOn();
    HttpReply Finish(CURLcode result);
    HttpReply MakeReply(HttpFailure failure, std::string message);

    const HttpRequest& m_request;
    Lines m_lines;
    Handle m_handle;
    Multi m_multi;
    HttpReply m_reply;
    bool m_headersComplete = false;
    bool m_tooLong = false;
    std::uint64_t m_moved = 0;
    SteadyClock::time_point m_movedAt = SteadyClock::now();
    SteadyClock::time_point m_reportedAt{};
    HttpPhase m_phase = HttpPhase::Sending;
};

void Transfer::SetUp(const std::string& host) {
    Set(CURLOPT_PROTOCOLS_STR, "https");
    Set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
    Set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    Set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(m_request.connectLimit));
    if (IsLoopback(host)) Set(CURLOPT_NOPROXY, "*");
    Set(CURLOPT_HTTPHEADER, m_lines.get());
    Set(CURLOPT_HEADERFUNCTION, &TakeHeader);
    Set(CURLOPT_HEADERDATA, this);
    Set(CURLOPT_WRITEFUNCTION, &TakeBody);
    Set(CURLOPT_WRITEDATA, this);
    SetMethod();
    SetTrust();
}

void Transfer::SetMethod() {
    const bool post = !m_request.body.empty() || m_request.method == "POST" || m_request.method == "PUT";
    if (post) {
        Set(CURLOPT_POST, 1L);
        Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(m_request.body.size()));
        Set(CURLOPT_POSTFIELDS, m_request.body.data());
    }
    if (m_request.method == "HEAD") Set(CURLOPT_NOBODY, 1L);
    else if (m_request.method != (post ? "POST" : "GET")) Set(CURLOPT_CUSTOMREQUEST, m_request.method.c_str());
}

void Transfer::SetTrust() {
    std::string& authorities = Client().authorities;
    if (authorities.empty()) return;
    // The added authorities replace the system's CA file, so the system's CA folder is set as well.
    curl_blob blob{authorities.data(), authorities.size(), CURL_BLOB_COPY};
    Set(CURLOPT_CAINFO_BLOB, &blob);
    Set(CURLOPT_CAPATH, "/etc/ssl/certs");
}

std::size_t Transfer::TakeHeader(char* data, std::size_t, std::size_t size, void* self) {
    auto& transfer = *static_cast<Transfer*>(self);
    std::string_view line(data, size);
    while (!line.empty() && (line.back() == '\r' || line.back() == '\n')) line.remove_suffix(1);
    if (line.substr(0, 5) == "HTTP/") {
        transfer.m_reply.headers.clear();
        transfer.m_headersComplete = false;
        return size;
    }
    if (line.empty()) transfer.m_headersComplete = true;
    const auto colon = line.find(':');
    if (colon == std::string_view::npos) return size;
    const auto value = std::min(line.find_first_not_of(" \t", colon + 1), line.size());
    transfer.m_reply.headers.emplace_back(line.substr(0, colon), line.substr(value));
    return size;
}

std::size_t Transfer::TakeBody(char* data, std::size_t, std::size_t size, void* self) {
    auto& transfer = *static_cast<Transfer*>(self);
    std::string& body = transfer.m_reply.body;
    transfer.m_tooLong = size > transfer.m_request.replyLimit - body.size();
    if (transfer.m_tooLong) return 0;
    body.append(data, size);
    return size;
}

// Reports progress to the callback. The result of the last report is ignored: the reply has arrived, and the server has
// acted on the request.
bool Transfer::Report(bool last) {
    const auto now = SteadyClock::now();
    const auto sent = static_cast<std::uint64_t>(Number(CURLINFO_SIZE_UPLOAD_T));
    const auto received = static_cast<std::uint64_t>(Number(CURLINFO_SIZE_DOWNLOAD_T));
    const bool sending = !last && received == 0 && sent < m_request.body.size();
    const bool phaseChanges = !sending && m_phase == HttpPhase::Sending;
    if (sent + received != m_moved) m_movedAt = now;
    m_moved = sent + received;
    if (!last && !phaseChanges && now - m_reportedAt < reportInterval) return true;

    const auto call = [&](HttpPhase phase, std::uint64_t soFar, std::uint64_t total) {
        if (Client().onWait) Client().onWait();
        return !m_request.progress || m_request.progress(phase, soFar, total);
    };
    bool goOn = true;
    if (sending || phaseChanges) goOn = call(HttpPhase::Sending, sent, m_request.body.size());
    if (!sending && goOn) {
        const auto total = std::max<curl_off_t>(0, Number(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T));
        goOn = call(HttpPhase::Receiving, received, static_cast<std::uint64_t>(total));
        m_phase = HttpPhase::Receiving;
    }
    m_reportedAt = SteadyClock::now();
    m_movedAt += m_reportedAt - now; // time spent in the callback does not count as idle
    return goOn;
}

// The idle limit starts only once connected; until then the connect limit applies.
bool Transfer::IsIdleTooLong() {
    if (Number(CURLINFO_PRETRANSFER_TIME_T) == 0) m_movedAt = SteadyClock::now();
    return SteadyClock::now() - m_movedAt > std::chrono::milliseconds(m_request.idleLimit);
}

HttpReply Transfer::MakeReply(HttpFailure failure, std::string message) {
    HttpReply reply = Failed(failure, std::move(message));
    if (!m_headersComplete) return reply;
    long status = 0;
    curl_easy_getinfo(m_handle.get(), CURLINFO_RESPONSE_CODE, &status);
    reply.status = static_cast<std::int32_t>(status);
    reply.headers = std::move(m_reply.headers);
    reply.body = std::move(m_reply.body);
    return reply;
}

// Uses curl's generic text, since its detailed one names the host. Errors that users commonly see get our own wording.
std::string ErrorText(CURLcode result) {
    switch (result) {
    case CURLE_COULDNT_RESOLVE_HOST: return "The server was not found.";
    case CURLE_COULDNT_CONNECT: return "The server does not answer.";
    case CURLE_PEER_FAILED_VERIFICATION: return "The certificate of the server is not trusted.";
    default: return curl_easy_strerror(result);
    }
}

HttpReply Transfer::Finish(CURLcode result) {
    if (m_tooLong) return MakeReply(HttpTransport, "The reply is too long.");
    if (result != CURLE_OK) {
        HttpReply reply = MakeReply(HttpTransport, ErrorText(result));
        reply.unsent = result == CURLE_COULDNT_RESOLVE_PROXY || result == CURLE_COULDNT_RESOLVE_HOST ||
                       result == CURLE_COULDNT_CONNECT || result == CURLE_PEER_FAILED_VERIFICATION;
        return reply;
    }
    if (!m_headersComplete) return MakeReply(HttpTransport, "The reply broke off.");
    Report(true);
    return MakeReply(HttpReplied, "");
}

HttpReply Transfer::Run() {
    curl_multi_add_handle(m_multi.get(), m_handle.get());
    for (int running = 1; running;) {
        if (const CURLMcode code = curl_multi_perform(m_multi.get(), &running); code != CURLM_OK)
            return MakeReply(HttpTransport, curl_multi_strerror(code));
        if (!running) break;
        if (!Report(false)) return MakeReply(HttpCancelled, "The transfer was cancelled.");
        if (IsIdleTooLong()) return MakeReply(HttpTransport, "The time limit was reached.");
        curl_multi_poll(m_multi.get(), nullptr, 0, static_cast<int>(pollInterval.count()), nullptr);
    }
    int left = 0;
    const CURLMsg* message = curl_multi_info_read(m_multi.get(), &left);
    return Finish(message ? message->data.result : CURLE_RECV_ERROR);
}

HttpReply Perform(const HttpRequest& request) {
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    State& client = Client();
    if (client.recording) client.sent.push_back(request);
    if (client.failures > 0) {
        --client.failures;
        return Failed(static_cast<HttpFailure>(client.failure), "A test asked for this failure.");
    }
    if (ready != CURLE_OK) return Failed(HttpTransport, "The network library is not ready.");
    CurlAddress address;
    if (!address.SetHttps(request.url)) return Failed(HttpBadAddress, "The address is not a secure one.");
    // A line end inside a value would inject another header line.
    for (const std::string& line : HeaderLines(request.headers))
        if (line.find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos)
            return Failed(HttpTransport, "A header line holds a line end.");
    return Transfer(request, address.Part(CURLUPART_URL), address.Part(CURLUPART_HOST)).Run();
}

} // namespace

std::optional<std::string> HttpReply::Header(std::string_view name) const {
    for (const auto& [found, value] : headers)
        if (found.size() == name.size() && strncasecmp(found.data(), name.data(), name.size()) == 0) return value;
    return {};
}

HttpReply HttpClient::Send(const HttpRequest& request) {
    HttpReply reply = Perform(request);
    Client().lastProblem = reply.failure == HttpCancelled ? "" : reply.message;
    return reply;
}

const std::string& HttpClient::LastProblem() { return Client().lastProblem; }

bool HttpClient::TrustAuthority(const std::string& path) {
    const auto text = ReadWholeFile(path.c_str());
    if (!text || text->find("-----BEGIN CERTIFICATE-----") == std::string::npos) return false;
    if (Client().authorities.find(*text) == std::string::npos) Client().authorities += *text + '\n';
    return true;
}

void HttpClient::OnWait(std::function<void()> call) { Client().onWait = std::move(call); }

void HttpClient::Fail(std::int32_t failure, std::int32_t times) {
    Client().failure = failure;
    Client().failures = times;
}

void HttpClient::Record(bool on) {
    Client().recording = on;
    Client().sent.clear();
}

const std::vector<HttpRequest>& HttpClient::Sent() { return Client().sent; }

void HttpClient::Reset() {
    const auto onWait = std::move(Client().onWait);
    Client() = {};
    Client().onWait = onWait;
}

const StateReset stateReset = StateReset::ToLoadTimeValue(Client());
