#pragma once
// Posts one request file of the exchange over https and reads the reply. The gateway decides about compression: a
// request is packed when the reply before it carried the gateway's compression header.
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
    // A packed request takes the place of the one given.
    virtual bool LoadReplyBuffer(const char* url, std::unique_ptr<OEBuffer>& request, OEBuffer* reply,
                                 std::int16_t timeout, bool& compress);
    virtual ~COfxHttpRequestManager() = default;
    virtual bool ShouldCompressNextRequest(OENetRequest* /*request*/) { return false; }
    virtual OEString GetCompressionHeaders() { return {}; }
    virtual std::unique_ptr<OEBuffer> CompressRequest(OEBuffer* request);     // null = it goes as it is
    virtual std::unique_ptr<OEBuffer> DeCompressResponse(OEBuffer* response); // null = failed
    virtual bool ValidNetStatusAfterSend(OENetRequest* /*request*/, OENetStatus status) { return status == OENetGood; }
    virtual bool ValidNetStatusAfterReply(OENetStatus status) { return status == OENetGood; }
    virtual OENetAccess* GetNetAccess() = 0;
    virtual OENetRequest* GetNetRequest() = 0;

protected:
    COfxHttpRequestManager() = default;
    COfxHttpRequestManager(const COfxHttpRequestManager&) = default;
    COfxHttpRequestManager& operator=(const COfxHttpRequestManager&) = default;
};

// For the payroll service: connection and status log are the session's, which must live as long as this object.
class PAYROLL_API COfxPayrollHttpRequestManager : public COfxHttpRequestManager {
public:
    explicit COfxPayrollHttpRequestManager(PSSessionBase* session) : m_session(*session) {}

    // Developers may let a file answer instead of the service; true = it will.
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

    PSSessionBase& m_session;
    bool m_useLocalFile = false;
    std::string m_localFile;
};

// Where the payroll service takes requests, in this company's case; "" when nobody has set it. The address may hold a
// key: it is never logged.
std::string PayrollExchangeURL();

// The lines with which a signed-in user sends, each with its line end; none without authorization. A text that would
// end its line early is left out.
std::string SignedInHeaders(std::string authorization, std::string realmID);
