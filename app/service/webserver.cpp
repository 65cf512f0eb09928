#include "app/service/webserver.h"

#include "app/service/certificate.h"

#include <httplib.h>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <stdexcept>
#include <thread>

namespace {

using namespace std::chrono_literals;

constexpr std::size_t threads = 16;
constexpr auto longestSilence = 10min;
constexpr auto patience = 2min; // with a client on a busy machine

// The header promises the whole body, but the connection ends half-way.
void Cut(std::string body, const char* mediaType, httplib::Response& response) {
    const std::size_t length = body.size();
    response.set_content_provider(
        length, mediaType, [body = std::move(body)](std::size_t offset, std::size_t, httplib::DataSink& sink) {
            return offset == 0 && sink.write(body.data(), body.size() / 2);
        });
}

void NeverEnd(std::string body, const char* mediaType, httplib::Response& response) {
    response.set_content_provider(mediaType, [body = std::move(body)](std::size_t offset, httplib::DataSink& sink) {
        static const std::string blanks(65536, ' ');
        return offset == 0 ? sink.write(body.data(), body.size() / 2) : sink.write(blanks.data(), blanks.size());
    });
}

} // namespace

class WebServer::Server {
public:
    Server(const Certificate& certificate, std::function<WebReply(const WebRequest&)> handler)
        : m_handler(std::move(handler)), m_server(certificate.Get(), certificate.Key()) {
        m_server.new_task_queue = [] { return new httplib::ThreadPool(threads); };
        m_server.set_keep_alive_max_count(1);
        m_server.set_payload_max_length(maxRequestBytes);
        m_server.set_tcp_nodelay(true);
        m_server.set_read_timeout(patience);
        m_server.set_write_timeout(patience);
        const auto handle = [this](const httplib::Request& request, httplib::Response& response) {
            Respond(request, response);
        };
        m_server.Post(R"((?:/\w+)*/payrollwebexchange\.dll)", handle);
        m_server.Post(R"((?:/\w+)*/BillPaymentWebServices)", handle);
        m_server.Post("/efile/engine", handle);
        m_server.Get("/pages/.*", handle);
        m_server.Post("/pages/.*", handle);
        m_server.Post("/EWSAdapter/.*", handle);
        m_server.Get("/channels/[^/]+", handle);
        m_port = m_server.is_valid() ? m_server.bind_to_any_port("127.0.0.1") : -1;
        if (m_port <= 0) throw std::runtime_error("No port on 127.0.0.1 could be opened. Check the network settings.");
        m_thread = std::thread([this] {
            m_server.listen_after_bind();
            m_ended = true;
        });
    }
    ~Server() {
        m_stops = true;
        while (!m_server.is_running() && !m_ended) std::this_thread::sleep_for(1ms); // it cannot be stopped before
        m_server.stop();
        m_thread.join();
    }
    Server(const Server&) = delete;
    Server& operator=(const Server&) = delete;

    std::uint16_t Port() const { return static_cast<std::uint16_t>(m_port); }

private:
    void Respond(const httplib::Request& request, httplib::Response& response) {
        const std::size_t query = request.target.find('?');
        WebReply reply = m_handler(
            {.body = request.body,
             .compressed = request.has_header(compressionHeader),
             .authorization = request.get_header_value("Authorization"),
             .realm = request.get_header_value("halvern_realmid"),
             .contentType = request.get_header_value("Content-Type"),
             .source = request.get_header_value("halvern_autosrksource"),
             .path = request.path,
             .query = query == std::string::npos ? "" : request.target.substr(query + 1)});
        response.status = reply.status;
        for (const auto& [name, value] : reply.headers) response.set_header(name, value);
        const char* const mediaType = reply.mediaType.c_str();
        switch (reply.delivery) {
        case WebReply::Delivery::Whole: return response.set_content(std::move(reply.body), mediaType);
        case WebReply::Delivery::Cut: return Cut(std::move(reply.body), mediaType, response);
        case WebReply::Delivery::Endless: return NeverEnd(std::move(reply.body), mediaType, response);
        case WebReply::Delivery::Silence: return StaySilent();
        }
    }

    void StaySilent() const {
        const auto end = std::chrono::steady_clock::now() + longestSilence;
        while (!m_stops && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(10ms);
    }

    std::function<WebReply(const WebRequest&)> m_handler;
    httplib::SSLServer m_server;
    std::atomic<bool> m_stops = false;
    std::atomic<bool> m_ended = false;
    int m_port = -1;
    std::thread m_thread;
};

WebServer::WebServer(const Certificate& certificate, std::function<WebReply(const WebRequest&)> handler)
    : m_server(std::make_unique<Server>(certificate, std::move(handler))) {}

WebServer::~WebServer() = default;

std::uint16_t WebServer::Port() const { return m_server->Port(); }
