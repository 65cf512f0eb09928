#pragma once
// Posts one request file of the exchange over https and reads the reply. The gateway decides about compression: a
// request is compressed when the reply before it carried the gateway's compression header.
#include "api.h"
#include "exchange/psstat.h"
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <memory>
#include <string>

class OENetAccess;
class OENetRequest;
class PSSessionBase;

class PAYROLL_API COfxHttpRequestManager {
public:
    // If the request is compressed, the compressed buffer replaces `request`.
    virtual bool LoadReplyBuffer(const char* url, std::unique_ptr<OEBuffer>& request, OEBuffer* reply,
                                 std::int16_t timeout, bool& compress);
    virtual ~COfxHttpRequestManager() = default;
    virtual bool ShouldCompressNextRequest(OENetRequest* /*request*/) { return false; }
    virtual OEString GetCompressionHeaders() { return {}; }
    virtual std::unique_ptr<OEBuffer> CompressRequest(OEBuffer* request);     // null if compression fails
    virtual std::unique_ptr<OEBuffer> DeCompressResponse(OEBuffer* response); // null on failure
    virtual bool ValidNetStatusAfterSend(OENetRequest* /*request*/, OENetStatus status) { return status == OENetGood; }
    virtual bool ValidNetStatusAfterReply(OENetStatus status) { return status == OENetGood; }
    virtual OENetAccess* GetNetAccess() = 0;
    virtual OENetRequest* GetNetRequest() = 0;
};

// The manager for the payroll service. It uses the connection and status log of the session, which must outlive it.
class PAYROLL_API COfxPayrollHttpRequestManager : public COfxHttpRequestManager {
public:
    explicit COfxPayrollHttpRequestManager(PSSessionBase* session) : m_session(session) {}

    // A developer setting can read the reply from a file instead of the service. Returns true if that is the case.
    bool MaybeGetResponseFileName();

    bool LoadReplyBuffer(const char* url, std::unique_ptr<OEBuffer>& request, OEBuffer* reply, std::int16_t timeout,
                         bool& compress) override;
    bool ShouldCompressNextRequest(OENetRequest* request) override;
    OEString GetCompressionHeaders() override;
    std::unique_ptr<OEBuffer> CompressRequest(OEBuffer* request) override;
    bool ValidNetStatusAfterSend(OENetRequest* request, OENetStatus status) override;
    bool ValidNetStatusAfterReply(OENetStatus status) override;
    OENetAccess* GetNetAccess() override;
    OENetRequest* GetNetRequest() override;
    bool OFXValidNetStatus(PSStatDesc desc, OENetStatus status);

private:
    bool ReadLocalReply(OEBuffer& reply);

    PSSessionBase* m_session;
    bool m_useLocalFile = false;
    std::string m_localFile;
};

// Returns the URL of the payroll service for this company, or "" if none is configured. The URL may contain a key, so
// it is never logged.
std::string PayrollExchangeURL();

// Returns the HTTP headers of a signed-in user, each with its line end, or "" without authorization. A value that
// contains a line break is left out.
std::string SignedInHeaders(std::string authorization, std::string realmID);
