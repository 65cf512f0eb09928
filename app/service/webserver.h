#pragma once
// The service's side of HTTPS, on a free port of the loopback address. main.cpp routes the requests.
#include "host/windows/http.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class Certificate;

enum WebStatus : std::int32_t {
    WebSeeOther = 303,
    WebBadRequest = 400,
    WebUnauthorized = 401,
    WebForbidden = 403,
    WebNotFound = 404,
    WebServerError = 500,
    WebBadGateway = 502,
    WebUnavailable = 503,
};

inline constexpr char compressionHeader[] = "Halvern-VOZ-Compression";
inline constexpr std::uint32_t maxRequestBytes = 512u << 20; // before and after decompression

struct WebRequest {
    std::string_view body;     // lives as long as the handler runs
    bool compressed = false;   // the request has the compression header
    std::string authorization; // the values of these headers; "" if missing
    std::string realm;
    std::string contentType;
    std::string source; // the program that adds paystubs online
    std::string path;
    std::string query; // as it was sent, without the "?"
};

struct WebReply {
    // Whole, or broken on purpose.
    enum class Delivery : std::uint8_t { Whole, Cut, Endless, Silence };

    std::int32_t status = HttpStatusOk;
    std::vector<std::pair<std::string, std::string>> headers;
    std::string body;
    Delivery delivery = Delivery::Whole;
    std::string mediaType = "application/x-ofx";
};

class WebServer {
public:
    // The handler runs on threads of the server, several at a time.
    WebServer(const Certificate& certificate, std::function<WebReply(const WebRequest&)> handler);
    ~WebServer(); // aborts requests in progress
    WebServer(const WebServer&) = delete;
    WebServer& operator=(const WebServer&) = delete;

    std::uint16_t Port() const;

private:
    class Server;
    std::unique_ptr<Server> m_server;
};
