#pragma once
// The one HTTP client. Only https, with certificate and host name verified; no cookies, no redirects, and no header
// line beyond what HTTP needs. Address, header lines and bodies can hold secrets and are never logged.
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

enum class HttpPhase : std::uint8_t { Sending, Receiving };

enum HttpFailure : std::int32_t {
    HttpReplied = 0,      // whatever the status
    HttpBadAddress = 1,   // cannot be parsed, or is not https
    HttpNoConnection = 2, // this and the next two occur only through HttpClient::Fail
    HttpNoRequest = 3,
    HttpSendRefused = 4,
    HttpTransport = 5, // name lookup, connection, certificate, time-out, truncated or oversized reply
    HttpCancelled = 6,
};

enum HttpStatus : std::int32_t { HttpStatusOk = 200, HttpStatusNoContent = 204 };

struct HttpRequest {
    std::string method = "GET";
    std::string url;
    std::string headers; // lines separated by CR LF, sent unchanged and in this order
    std::string body;
    std::uint32_t connectLimit = 30000;    // milliseconds allowed for connecting
    std::uint32_t idleLimit = 60000;       // milliseconds allowed without any data transferred
    std::uint64_t replyLimit = 256u << 20; // bytes of the body
    // Gets the bytes so far and the total (0 = unknown) at least every 100 ms, even when idle. Returns false to cancel.
    std::function<bool(HttpPhase phase, std::uint64_t soFar, std::uint64_t total)> progress;
};

struct HttpReply {
    std::int32_t failure = HttpReplied;
    std::string message; // of a failure, at most 2000 characters
    // These are also set if the transfer failed after the header lines.
    std::int32_t status = 0;
    std::vector<std::pair<std::string, std::string>> headers;
    std::string body;
    bool unsent = false; // it failed before the server could get any of the request

    std::optional<std::string> Header(std::string_view name) const; // case-insensitive
};

class HttpClient {
public:
    static HttpReply Send(const HttpRequest& request); // blocks until the reply arrives
    // Why the last request got no reply, as a sentence for users; "" if it got one or was cancelled.
    static const std::string& LastProblem();

    // Trusts the certificate authority in this PEM file besides the system's. Returns false if the file contains none.
    static bool TrustAuthority(const std::string& path);
    // Runs before each progress call, with or without a callback: the open form stays alive during a transfer.
    static void OnWait(std::function<void()> call);

    // For tests: the next requests are not sent and end with this failure.
    static void Fail(std::int32_t failure, std::int32_t times = 1);
    // For tests: clears the recorded requests, and starts or stops recording.
    static void Record(bool on);
    static const std::vector<HttpRequest>& Sent();
    static void Reset(); // clears the added authorities, forced failures and recorded requests
};

#pragma GCC visibility pop
