#pragma once
// The OFX connection: a request object posts OFX texts over https and returns the replies.
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

class OENetAccess;

class OENetRequest {
public:
    ~OENetRequest();
    OENetRequest(const OENetRequest&) = delete;
    OENetRequest& operator=(const OENetRequest&) = delete;

    void SetTimeout(std::int16_t seconds) { m_timeout = seconds; } // idle time; 0 = the HTTP client's default
    void SetMode(std::int32_t mode) { m_mode = mode; }
    bool IsSecure() const;       // only https is used
    bool VerifiesServer() const; // certificate and host name are checked

    OENetStatus Post(const char* url, OEBuffer* body) { return Post(url, body, nullptr); }
    OENetStatus Post(const char* url, OEBuffer* body, const char* headers); // whole lines, each with its line end
    bool GetResponseHeader(const char* name, OEString& out) const;          // also after a refused post
    OENetStatus ReadReply(OEBuffer* out);
    void Abort(); // aborts the current and every later post and read

private:
    friend class OENetAccess;
    explicit OENetRequest(OENetAccess& access);

    struct Reply {
        std::vector<std::pair<std::string, std::string>> headers;
        std::string body;
        OENetStatus read = OENetGood; // the result of ReadReply
    };
    struct Outcome;
    Outcome Exchange(const std::string& url, const std::string& headers, std::string body);
    Outcome ExchangeWithTestTransport(const std::string& url, const std::string& headers, const std::string& body);
    bool Notify(bool sending, std::uint64_t soFar, std::uint64_t total); // false once aborted

    OENetAccess& m_access;
    std::int16_t m_timeout = 0;
    std::int32_t m_mode = 0;
    bool m_aborted = false;
    bool m_waiting = false;
    Reply m_reply;
};

class OENetAccess {
public:
    OENetAccess();
    virtual ~OENetAccess(); // deletes the remaining requests
    OENetAccess(const OENetAccess&) = delete;
    OENetAccess& operator=(const OENetAccess&) = delete;

    void SetLogCallback(void (*call)(const char* message, std::int32_t severity, const char* area)) { m_log = call; }
    void SetSessionCallback(void (*call)(OEOpCode op, void* a, void* b)) { m_session = call; }
    void SetAgentName(const char* name) { m_agent = name ? name : ""; }
    void SetTempFilePath(const char* path) { m_tempPath = path ? path : ""; }

    OENetStatus InitConnection();
    OENetRequest* NewNetRequest(); // may be null
    void DeleteNetRequest(OENetRequest* request);
    OENetStatus EndConnection();

private:
    friend class OENetRequest;
    void Notify(OEOpCode op, std::uint64_t a = 0, std::uint64_t b = 0) const;
    void Log(const std::string& message, std::int32_t severity) const;

    void (*m_log)(const char*, std::int32_t, const char*) = nullptr;
    void (*m_session)(OEOpCode, void*, void*) = nullptr;
    std::string m_agent;
    std::string m_tempPath;
    std::vector<std::unique_ptr<OENetRequest>> m_requests;
};

class ZNXNetAccess : public OENetAccess {};

#pragma GCC visibility pop
