#pragma once
// The service's side of the exchange: turns a request's text into the reply's text. Companies sign on, enrol, fetch
// changes and send their payroll data.
#include "app/service/faults.h"

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

struct WebReply;
struct WebRequest;

class Exchange {
public:
    explicit Exchange(std::string folder) : m_folder(std::move(folder)) {}

    WebReply Respond(const WebRequest& request);

    // Appends a line to the service's log. It must hold no secrets: only the user ID, the request and its outcome.
    void Log(const std::string& userId, std::string_view request, const std::string& outcome) const;

    const std::string& Folder() const { return m_folder; }
    std::mutex& Mutex() { return m_mutex; } // one request or command at a time

    // The one signed-in user, by the value of the authorization header. It is kept until the service ends. Call both
    // with the mutex held.
    void SignIn(std::string authorization) { m_authorization = std::move(authorization); }
    bool IsSignedIn(const WebRequest& request) const;

    Faults faults;
    std::atomic<std::int64_t> clockAhead = 0; // seconds

private:
    class RequestHandler;
    std::string m_folder;
    std::string m_authorization;
    std::mutex m_mutex;
};
