/*
 * Accepts TLS connections on a background thread and serves them one after another, so a handler
 * that waits holds up the next client. The constructor has the port open before it returns, and a
 * test can connect at once. Each complete request is stored under the mutex and then passed to the
 * handler, which answers through a Wire. The destructor raises m_stops, which the accept loop and
 * Wire both watch, and joins the thread.
 */
#pragma once
// A small HTTPS server on the loopback address, with its own certificate authority. Each connection carries one
// request; the test's handler writes the response, whole or in pieces.
#include "app/service/certificate.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

using TestCertificate = Certificate;

class HttpsServer {
public:
    struct Request {
        // Keeps the line break of the last header line, but not the blank line after it.
        std::string head; // request line and header lines
        std::string body;
        std::string Line() const { return head.substr(0, head.find("\r\n")); }
    };

    // The connection that the handler writes to. Send returns false if the client has disconnected.
    class Wire {
    public:
        // Borrows both arguments, so a handler must not keep the Wire after it returns.
        Wire(SSL* ssl, const std::atomic<bool>& stops) : m_ssl(ssl), m_stops(stops) {}
        bool Send(const std::string& bytes) {
            return !m_stops && SSL_write(m_ssl, bytes.data(), static_cast<int>(bytes.size())) > 0;
        }
        void Wait(std::int32_t milliseconds) const {
            // Sleeps in slices of 10 ms, so that a handler waiting for a minute still ends soon
            // after the server is told to stop. The time is rounded up: 25 ms takes three slices.
            for (; milliseconds > 0 && !m_stops; milliseconds -= 10)
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }

    private:
        SSL* m_ssl;
        const std::atomic<bool>& m_stops;
    };
    using Handler = std::function<void(const Request&, Wire&)>;

    // Extra headers must be whole lines ending in a line break, because Content-Length follows
    // them directly.
    static std::string Response(std::int32_t status, const std::string& body, const std::string& headers = "") {
        return "HTTP/1.1 " + std::to_string(status) + " X\r\n" + headers +
               "Content-Length: " + std::to_string(body.size()) + "\r\nConnection: close\r\n\r\n" + body;
    }

    explicit HttpsServer(Handler handler, const std::string& host = "localhost",
                         const TestCertificate& authority = Authority())
        : m_handler(std::move(handler)),
          m_certificate(host, &authority),
          m_context(SSL_CTX_new(TLS_server_method()), SSL_CTX_free) {
        // Writing to a client that has hung up would otherwise end the whole test process. The
        // setting applies to the process and is not undone.
        std::signal(SIGPIPE, SIG_IGN);
        SSL_CTX_use_certificate(m_context.get(), m_certificate.Get());
        SSL_CTX_use_PrivateKey(m_context.get(), m_certificate.Key());
        m_listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        // The port is still 0 here, so the system picks a free one and getsockname reads it back.
        // Servers can therefore run side by side.
        if (bind(m_listener, reinterpret_cast<sockaddr*>(&address), size) != 0 || listen(m_listener, 16) != 0 ||
            getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size) != 0)
            throw std::runtime_error("The test server has no port.");
        m_port = ntohs(address.sin_port);
        // Started last, because Serve uses the listener and the TLS context from its first moment.
        m_thread = std::thread([this] { Serve(); });
    }
    ~HttpsServer() {
        // The order matters: the thread sees the flag and ends, and only then is the listener
        // closed that it was polling.
        m_stops = true;
        m_thread.join();
        close(m_listener);
    }
    HttpsServer(const HttpsServer&) = delete;
    HttpsServer& operator=(const HttpsServer&) = delete;

    std::string Url(const std::string& path = "/", const std::string& scheme = "https") const {
        return scheme + "://localhost:" + std::to_string(m_port) + path;
    }
    std::vector<Request> Requests() {
        // Returns a copy made under the lock, since the thread may add a request at any moment.
        const std::lock_guard lock(m_mutex);
        return m_requests;
    }

    // The default authority of all servers, and a file with its certificate.
    static const TestCertificate& Authority() {
        static const TestCertificate authority("Test Authority");
        return authority;
    }
    static std::string AuthorityFile() {
        // Written on the first call and removed when the process exits. The process number keeps
        // test programs that run at the same time from sharing a file.
        static const struct File {
            std::filesystem::path path =
                std::filesystem::temp_directory_path() / ("authority-" + std::to_string(getpid()) + ".pem");
            File() { Authority().Write(path); }
            ~File() { std::filesystem::remove(path); }
        } file;
        return file.path.string();
    }

private:
    void Serve() {
        while (!m_stops) {
            pollfd waiting{m_listener, POLLIN, 0};
            // Wakes up every 20 ms to look at m_stops even if nobody connects.
            if (poll(&waiting, 1, 20) <= 0) continue;
            const int connection = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
            if (connection < 0) continue;
            // A client that stops reading or writing blocks a single call for at most 5 seconds,
            // and with it the thread and the destructor.
            const timeval limit{5, 0};
            setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
            setsockopt(connection, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
            const std::unique_ptr<SSL, decltype(&SSL_free)> ssl(SSL_new(m_context.get()), SSL_free);
            SSL_set_fd(ssl.get(), connection);
            // Clients that reject the certificate end here, so they leave no entry in m_requests.
            if (SSL_accept(ssl.get()) == 1) HandleRequest(ssl.get());
            close(connection);
        }
    }

    void HandleRequest(SSL* ssl) {
        Request request;
        std::string got;
        std::size_t end = std::string::npos;
        std::size_t length = 0;
        // Reads until the head, its 4-byte separator and the announced body are there. With the
        // separator at 100 and a length of 8, that is 112 bytes.
        while (end == std::string::npos || got.size() < end + 4 + length) {
            char buffer[16384];
            const int count = SSL_read(ssl, buffer, sizeof buffer);
            // A request cut short is neither recorded nor answered.
            if (count <= 0) return;
            got.append(buffer, static_cast<std::size_t>(count));
            // Once the end of the head is known, later pieces only add to the body and the length
            // is not parsed again.
            if (end != std::string::npos || (end = got.find("\r\n\r\n")) == std::string::npos) continue;
            const auto at = got.find("Content-Length: ");
            // A match beyond the head belongs to the body and is ignored, as is no match at all,
            // since npos is not below end.
            if (at < end) length = std::stoul(got.substr(at + 16));
        }
        request.head = got.substr(0, end + 2);
        request.body = got.substr(end + 4);
        {
            // Recorded before the handler runs, so a client that has its reply also finds its
            // request listed. The lock is released first, or Requests would block while a handler
            // waits.
            const std::lock_guard lock(m_mutex);
            m_requests.push_back(request);
        }
        Wire wire(ssl, m_stops);
        m_handler(request, wire);
        SSL_shutdown(ssl);
    }

    Handler m_handler;
    TestCertificate m_certificate;
    std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> m_context;
    int m_listener = -1;
    std::uint16_t m_port = 0;
    std::atomic<bool> m_stops = false;
    std::mutex m_mutex;
    std::vector<Request> m_requests;
    std::thread m_thread;
};
