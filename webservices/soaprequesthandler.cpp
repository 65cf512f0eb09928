#include "webservices/soaprequesthandler.h"

#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/windows/http.h"
#include "host/windows/xml.h"

#include <string>
#include <string_view>

namespace {

constexpr std::uint32_t timeLimit = 5000; // milliseconds, for each step of a request
constexpr std::uint64_t replyLimit = 1 << 20;

void LogFailure(const HttpReply& reply) {
    switch (reply.failure) {
    case HttpBadAddress: return Log::Trace("SoapRequestHandler SendSoapRequest: Error in parsing URL");
    case HttpNoConnection: return Log::Trace("SoapRequestHandler SendSoapRequest: Unable to create a connection");
    case HttpNoRequest: return Log::Trace("SoapRequestHandler SendSoapRequest: Unable to open connection");
    case HttpSendRefused: return Log::Trace("SoapRequestHandler SendSoapRequest: Error in sending HTTP Request");
    case HttpReplied:
        return Log::Trace("SoapRequestHandler SendSoapRequest: Response Code Error Code :%lu", reply.status);
    default: return Log::Error("SendSoapRequest: Error in sending HTTP Request - Exception = %s", reply.message);
    }
}

// The service sends the envelope on one line, and may send more after it.
std::string_view EnvelopeOf(std::string_view body) {
    constexpr std::string_view endTag = "</S:Envelope>";
    const std::string_view line = body.substr(0, body.find('\n'));
    const std::int64_t end = Util::FindString(line, endTag, 0, Util::CaseIgnored);
    return end > 0 ? line.substr(0, static_cast<std::size_t>(end) + endTag.size()) : line;
}

// A document type is refused: its entities would stay in the values as text, and an update would send them back.
std::int32_t Load(XmlDocument& document, const Util::TString& text) {
    return document.loadXML(Util::FindString(text, "<!DOCTYPE") < 0 ? text.c_str() : "");
}

} // namespace

SoapRequestHandler::SoapRequestHandler() = default;

SoapRequestHandler::SoapRequestHandler(const Util::TString& url, const Util::TString& headers,
                                       const Util::TString& body)
    : m_url(url), m_headers(headers), m_body(body) {
    Initialize();
}

SoapRequestHandler::~SoapRequestHandler() = default;

SoapRequestHandler& SoapRequestHandler::operator=(const SoapRequestHandler& source) {
    if (this == &source) return *this;
    m_url = source.m_url;
    m_headers = source.m_headers;
    m_body = source.m_body;
    EmptyDocument();
    LoadResponseXml(source.m_reply);
    return *this;
}

std::int32_t SoapRequestHandler::Initialize() {
    constexpr char failed[] = "Initialize: could not create DOMDocument.";
    try {
        m_document = Util::MSXML_XML::CreateDOMDocumentPtr();
    } catch (const std::exception&) {
        Log::Trace(failed);
        return S_FALSE;
    }
    if (m_document) return S_OK;
    Log::Error(failed);
    return E_FAIL;
}

void SoapRequestHandler::EmptyDocument() {
    if (m_document) m_document->loadXML("");
}

Util::TString SoapRequestHandler::SendSoapRequest(const Util::TString& url, const Util::TString& headers,
                                                  Util::TString& body) {
    try {
        HttpRequest request;
        request.method = "POST";
        request.url = url.str();
        request.headers = headers.str();
        request.body = body.c_str();
        request.connectLimit = timeLimit;
        request.idleLimit = timeLimit;
        request.replyLimit = replyLimit;
        const HttpReply reply = HttpClient::Send(request);
        if (reply.failure == HttpReplied && reply.status == HttpStatusOk) return std::string(EnvelopeOf(reply.body));
        LogFailure(reply);
    } catch (const std::exception& exception) {
        Log::Error("SendSoapRequest: Unexpected Error. Exception: %s", exception.what());
    }
    return {};
}

std::int32_t SoapRequestHandler::RunSoapRequestAndProcessResponse() {
    EmptyDocument();
    m_reply = SendSoapRequest(m_url, m_headers, m_body);
    return m_reply.IsEmpty() ? S_FALSE : LoadResponseXml(m_reply);
}

std::int32_t SoapRequestHandler::LoadResponseXml(const Util::TString& reply) {
    if (!m_document) {
        const std::int32_t created = Initialize();
        if (!m_document) return created;
    }
    if (reply.IsEmpty()) return S_FALSE;
    try {
        const std::int32_t loaded = Load(*m_document, reply);
        if (loaded != S_OK) Log::Trace("LoadResponseXml: Error in Loading XML Data to DOM Parser");
        return loaded;
    } catch (const std::exception& exception) {
        Log::Error("LoadResponseXml: Exception: %s", exception.what());
        return S_FALSE;
    }
}

Util::TString SoapRequestHandler::GetValue(Util::TString path) {
    if (!m_document) return {};
    if (const XmlNode node = m_document->selectSingleNode(path.c_str())) return node.text();
    Log::Trace("key=%s is not present inside map", path);
    return {};
}

std::int32_t SoapRequestHandler::SoapResponseParser(const Util::TString& reply,
                                                    std::map<Util::TString, Util::TString>& values) {
    if (reply.IsEmpty()) {
        Log::Trace("SoapResponseParser: XML Response is empty.");
        return S_FALSE;
    }
    try {
        m_document = Util::MSXML_XML::CreateDOMDocumentPtr();
        if (!m_document) {
            Log::Error("SoapResponseParser: could not create DOMDocument.");
            return E_FAIL;
        }
        if (const std::int32_t loaded = Load(*m_document, reply); loaded != S_OK) {
            Log::Trace("SoapResponseParser: Error in Loading XML Data to DOM Parser");
            return loaded;
        }
        for (auto& [path, value] : values) {
            if (const XmlNode node = m_document->selectSingleNode(path.c_str())) value = node.text();
            else Log::Trace("nodekey=%s is not present inside map", path);
        }
        return S_OK;
    } catch (const std::exception& exception) {
        Log::Error("SoapResponseParser: error while parsing SOAP Response. Exception: %s", exception.what());
        return S_FALSE;
    }
}
