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
    HttpNoConnection = 2, // 2 to 4 only when a test asks for them
    HttpNoRequest = 3,
    HttpSendRefused = 4,
    HttpTransport = 5, // name, connection, certificate, time limit, reply broken off or too long
    HttpCancelled = 6,
};

struct HttpRequest {
    std::string method = "GET";
    std::string url;
    std::string headers; // lines parted by CR LF, sent unchanged and in this order
    std::string body;
    std::uint32_t connectLimit = 30000;    // milliseconds until the connection stands
    std::uint32_t standstillLimit = 60000; // milliseconds in which nothing moves
    std::uint64_t replyLimit = 256u << 20; // bytes of the body
    // Bytes so far and in all (0 = unknown). Called at least every 100 ms, also while nothing moves; false cancels.
    std::function<bool(HttpPhase phase, std::uint64_t soFar, std::uint64_t total)> progress;
};

struct HttpReply {
    std::int32_t failure = HttpReplied;
    std::string message; // of a failure, at most 2000 characters
    // Also set when the transfer broke off after the header lines.
    std::int32_t status = 0;
    std::vector<std::pair<std::string, std::string>> headers;
    std::string body;

    std::optional<std::string> Header(std::string_view name) const; // without regard to case
};

class HttpClient {
public:
    static HttpReply Send(const HttpRequest& request); // waits for the answer
    // Why the last request got no answer, as a sentence for users; "" when it got one or was cancelled.
    static const std::string& LastProblem();

    // Adds the authority in this PEM file to the system's; false when there is none in it.
    static bool TrustAuthority(const std::string& path);
    // Runs before each progress call, with or without a callback: the open form stays alive during a transfer.
    static void OnWait(std::function<void()> call);

    // For tests: the next requests end with this failure, unsent.
    static void Fail(std::int32_t failure, std::int32_t times = 1);
    // For tests: keeps the requests from now on, or drops them and stops.
    static void Record(bool on);
    static const std::vector<HttpRequest>& Sent();
    static void Reset(); // no authority added, nothing failing, nothing recorded
};

#pragma GCC visibility pop
