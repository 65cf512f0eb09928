#include "app/service/webserver.h"

#include "app/service/certificate.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <httplib.h>
#include <stdexcept>
#include <thread>

namespace {

using namespace std::chrono_literals;

constexpr const char* compression = "Halvern-VOZ-Compression";
constexpr const char* mediaType = "application/x-ofx";
constexpr std::size_t longestRequest = 512u << 20;
constexpr std::size_t threads = 16;
constexpr auto longestSilence = 10min;

// The header promises the whole body, but the connection ends half-way.
void Cut(std::string body, httplib::Response& response) {
    const std::size_t length = body.size();
    response.set_content_provider(length, mediaType, [body = std::move(body)](std::size_t offset, std::size_t,
                                                                             httplib::DataSink& sink) {
        return offset == 0 && sink.write(body.data(), body.size() / 2);
    });
}

void NeverEnd(std::string body, httplib::Response& response) {
    response.set_content_provider(mediaType, [body = std::move(body)](std::size_t offset, httplib::DataSink& sink) {
        static const std::string blanks(65536, ' ');
        return offset == 0 ? sink.write(body.data(), body.size() / 2) : sink.write(blanks.data(), blanks.size());
    });
}

}

class WebServer::Server {
public:
    Server(const Certificate& certificate, std::function<WebReply(const WebRequest&)> handler)
        : handler_(std::move(handler)), server_(certificate.Get(), certificate.Key()) {
        server_.new_task_queue = [] { return new httplib::ThreadPool(threads); };
        server_.set_keep_alive_max_count(1);
        server_.set_payload_max_length(longestRequest);
        server_.set_tcp_nodelay(true);
        const auto answer = [this](const httplib::Request& request, httplib::Response& response) {
            Answer(request, response);
        };
        server_.Post(R"((?:/\w+)*/payrollwebexchange\.dll)", answer);
        // Update channels: what the application ships with is the newest there is.
        server_.Get(R"(/channels/[^/]+)", [](const httplib::Request&, httplib::Response& response) {
            response.status = 204;
        });
        port_ = server_.is_valid() ? server_.bind_to_any_port("127.0.0.1") : -1;
        if (port_ <= 0)
            throw std::runtime_error("No port on 127.0.0.1 could be opened. Check the network settings.");
        thread_ = std::thread([this] {
            server_.listen_after_bind();
            ended_ = true;
        });
    }
    ~Server() {
        stops_ = true;
        while (!server_.is_running() && !ended_) std::this_thread::sleep_for(1ms); // it cannot be stopped before
        server_.stop();
        thread_.join();
    }
    Server(const Server&) = delete;
    Server& operator=(const Server&) = delete;

    std::uint16_t Port() const { return static_cast<std::uint16_t>(port_); }

private:
    void Answer(const httplib::Request& request, httplib::Response& response) {
        const auto has = [&](const char* header) { return !request.get_header_value(header).empty(); };
        WebReply reply = handler_({.body = request.body,
                                   .compressed = request.has_header(compression),
                                   .namesUser = has("Authorization") && has("halvern_realmid")});
        response.status = reply.status;
        for (const auto& [name, value] : reply.headers) response.set_header(name, value);
        switch (reply.delivery) {
        case WebReply::Delivery::Whole: return response.set_content(std::move(reply.body), mediaType);
        case WebReply::Delivery::Cut: return Cut(std::move(reply.body), response);
        case WebReply::Delivery::Endless: return NeverEnd(std::move(reply.body), response);
        case WebReply::Delivery::Silence: return StaySilent();
        }
    }

    void StaySilent() const {
        const auto end = std::chrono::steady_clock::now() + longestSilence;
        while (!stops_ && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(10ms);
    }

    std::function<WebReply(const WebRequest&)> handler_;
    httplib::SSLServer server_;
    std::atomic<bool> stops_ = false;
    std::atomic<bool> ended_ = false;
    int port_ = -1;
    std::thread thread_;
};

WebServer::WebServer(const Certificate& certificate, std::function<WebReply(const WebRequest&)> handler)
    : server_(std::make_unique<Server>(certificate, std::move(handler))) {}

WebServer::~WebServer() = default;

std::uint16_t WebServer::Port() const {
    return server_->Port();
}
