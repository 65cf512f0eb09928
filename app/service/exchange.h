#pragma once
// The exchange from the service's side: a request's text comes in, the reply's text goes out. Companies sign on, enrol,
// ask for what has changed and send their payroll data.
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

    WebReply Answer(const WebRequest& request);

    const std::string& Folder() const { return m_folder; }
    std::mutex& Mutex() { return m_mutex; } // one request or order at a time

    Faults faults;
    std::atomic<std::int64_t> clockAhead = 0; // seconds
    std::atomic<bool> nameOwnRecords = false; // an update also tells what came from the company itself

private:
    class Talk;
    std::string m_folder;
    std::mutex m_mutex;
};
