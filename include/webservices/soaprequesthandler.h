#pragma once
// Posts one SOAP request over HTTPS and reads values from the reply:
//
//     SoapRequestHandler handler(url, headers, envelope);
//     if (handler.RunSoapRequestAndProcessResponse() == 0) code = handler.GetValue("//S:Envelope/S:Body/Code");
//
// Results are 0 for success, 1 if there is no reply or it is not well-formed, and negative if no document could be
// created. Requests and replies hold secrets and are never logged.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <map>
#include <memory>

class XmlDocument;

class PAYROLL_API SoapRequestHandler {
public:
    SoapRequestHandler();
    SoapRequestHandler(const Util::TString& url, const Util::TString& headers, const Util::TString& body);
    ~SoapRequestHandler();
    SoapRequestHandler(const SoapRequestHandler&) = delete;
    // Copies the request and loads the reply that the source has received.
    SoapRequestHandler& operator=(const SoapRequestHandler& source);

    std::int32_t Initialize(); // creates an empty document

    // Returns the first line of the reply, up to the end of its envelope; "" on any failure.
    Util::TString SendSoapRequest(const Util::TString& url, const Util::TString& headers, Util::TString& body);
    std::int32_t RunSoapRequestAndProcessResponse(); // sends the stored request and loads the reply
    std::int32_t LoadResponseXml(const Util::TString& reply);

    // Returns the text of the first element on that path, or "". Prefixes are compared as they are written.
    Util::TString GetValue(Util::TString path);
    // Loads the reply and fills in the value of each path that selects an element.
    std::int32_t SoapResponseParser(const Util::TString& reply, std::map<Util::TString, Util::TString>& values);

private:
    void EmptyDocument();

    std::unique_ptr<XmlDocument> m_document;
    Util::TString m_url;
    Util::TString m_headers;
    Util::TString m_body;
    Util::TString m_reply;
};
