#include "exchange/ofxtransport.h"

#include "exchange/ofxcopies.h"
#include "exchange/payprogd.h"
#include "foundation/addresses.h"
#include "foundation/supportmodes.h"
#include "host/corekit/log.h"
#include "host/corekit/memory.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/messages.h"
#include "host/ofxmodel/network.h"
#include "host/small/squeeze.h"
#include "host/wageassets/resources.h"
#include "host/windows/paths.h"
#include "resources/forms.h"
#include "service/payrollstatus.h"
#include "service/psdebug.h"
#include "service/servicesguide.h"
#include "sync/nonddhelper.h"

#include <charconv>
#include <optional>
#include <string_view>
#include <utility>

namespace {

constexpr char compressionHeader[] = "Halvern-VOZ-Compression";
constexpr char statusHeader[] = "Halvern-VOZ-Status";
constexpr std::size_t maxReplyFileName = 255;

// --- compression

constexpr std::int32_t compressorOption = 1;
constexpr std::uint32_t workAreaSize = 36312, blockSize = 4096;
constexpr std::uint32_t outputCapacity = 0x10000, outputIncrement = 0x80000;

struct Stream {
    const OEBuffer& in;
    OEBuffer& out;
    std::uint32_t at = 0;
};

std::uint32_t ReadPart(void* context, char* buffer, std::uint32_t size) {
    auto& stream = *static_cast<Stream*>(context);
    const std::uint32_t count = stream.in.Read(stream.at, buffer, size);
    stream.at += count;
    return count;
}

bool WritePart(void* context, const char* data, std::uint32_t size) {
    static_cast<Stream*>(context)->out.Append(data, size);
    return true;
}

struct FreeBlock {
    void operator()(void* block) const { Util::GetMemoryManager()->Free(block); }
};

std::unique_ptr<OEBuffer> RunCompressor(const OEBuffer& in, decltype(&VXCompressor::Compress) operation) {
    const std::unique_ptr<void, FreeBlock> workArea(Util::GetMemoryManager()->Allocate(workAreaSize));
    const std::unique_ptr<VXCompressor, decltype(&VXCompressionFactory::DeleteCompressor)> compressor(
        VXCompressionFactory::GetCompressor(VXCompressionFactory::ZlibKind), &VXCompressionFactory::DeleteCompressor);
    if (!workArea || !compressor) return nullptr;
    auto out = std::make_unique<OEBuffer>(outputCapacity, outputIncrement);
    Stream stream{in, *out};
    const std::int32_t result =
        (compressor.get()->*operation)(ReadPart, WritePart, &stream, workArea.get(), blockSize, compressorOption);
    return result == 0 ? std::move(out) : nullptr;
}

// --- headers

// Strips trailing line ends. Returns "" if the text contains another line break.
std::string OneLine(std::string text) {
    text.erase(text.find_last_not_of("\r\n") + 1);
    return text.find_first_of("\r\n") == text.npos ? text : "";
}

std::string CompanyHeaders() {
    const NonDDHelper& helper = NonDDHelper::GetInstance();
    if (!helper.GetNonDDEligibilityStatus()) return {};
    return SignedInHeaders(helper.OAuth2HeaderForUser(), PayrollStatus::GetRealmID().str());
}

// Maps the gateway's status header to a code. A failed post without that header also counts as a gateway error.
PSStatErrCode GatewayCode(const OEString& header) {
    const std::string_view text = header.View();
    std::uint32_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number ? PSStatusLog::MapVOZStatusToPSStat(number) : PSStatErrCode{PSStatGatewayError};
}

bool AskForReplyFile(std::string& name) {
    std::int16_t button = 0;
    const auto nothing = [](FormWinTag*, FormEventType, FormObjTag*, std::int16_t, std::int64_t, std::int64_t) {
        return std::int64_t{0};
    };
    name = "RS.OFX";
    return FormWinCreate(GetVXPInstance(), form::ReplyFile::Id, nothing, nullptr, 0, nullptr, true, &button,
                         {{form::ReplyFile::FileName, &name, maxReplyFileName}}) &&
           button == FormButton::Ok;
}

} // namespace

std::string SignedInHeaders(std::string authorization, std::string realmID) {
    authorization = OneLine(std::move(authorization));
    realmID = OneLine(std::move(realmID));
    if (authorization.empty()) return {};
    std::string lines = authorization + "\r\n";
    if (!realmID.empty()) lines += "halvern_realmid: " + realmID + "\r\n";
    return lines;
}

std::string PayrollExchangeURL() {
    using EmployeeManagement::ServicesGuide;
    const NonDDHelper& helper = NonDDHelper::GetInstance();
    if (helper.GetNonDDEligibilityStatus() && !helper.OAuth2HeaderForUser().empty()) {
        Util::TString gateway;
        if (ServicesGuide::GetGatewayEmpUrl(gateway)) return gateway.str();
    }
    if (std::string url = ServicesGuide::GetDDepositEmpUrl(); !url.empty()) return url;
    const std::string host = AddressSetting("ExchangeHost");
    return host.empty() ? "" : "https://" + host + "/payroll/payrollwebexchange.dll";
}

// --- any server

bool COfxHttpRequestManager::LoadReplyBuffer(const char* url, std::unique_ptr<OEBuffer>& request, OEBuffer* reply,
                                             std::int16_t timeout, bool& compress) {
    OENetRequest* const post = GetNetAccess() ? GetNetRequest() : nullptr;
    if (!post) return false;
    post->SetTimeout(timeout);

    std::string headers = CompanyHeaders();
    if (compress) {
        if (std::unique_ptr<OEBuffer> compressed = CompressRequest(request.get())) {
            request = std::move(compressed);
            headers.insert(0, GetCompressionHeaders().GetText());
        } else {
            compress = false;
        }
    }
    const OENetStatus sent =
        headers.empty() ? post->Post(url, request.get()) : post->Post(url, request.get(), headers.c_str());
    if (!ValidNetStatusAfterSend(post, sent)) return false;
    compress = ShouldCompressNextRequest(post);
    return ValidNetStatusAfterReply(post->ReadReply(reply));
}

std::unique_ptr<OEBuffer> COfxHttpRequestManager::CompressRequest(OEBuffer* request) {
    return RunCompressor(*request, &VXCompressor::Compress);
}

std::unique_ptr<OEBuffer> COfxHttpRequestManager::DeCompressResponse(OEBuffer* response) {
    return RunCompressor(*response, &VXCompressor::Decompress);
}

// --- the payroll service

OENetAccess* COfxPayrollHttpRequestManager::GetNetAccess() { return m_session->InitConnection(); }
OENetRequest* COfxPayrollHttpRequestManager::GetNetRequest() { return m_session->NewNetRequest(); }

OEString COfxPayrollHttpRequestManager::GetCompressionHeaders() {
    return OEString(std::string(compressionHeader) + ": 2\r\n");
}

bool COfxPayrollHttpRequestManager::ShouldCompressNextRequest(OENetRequest* request) {
    OEString ignored;
    return request->GetResponseHeader(compressionHeader, ignored);
}

std::unique_ptr<OEBuffer> COfxPayrollHttpRequestManager::CompressRequest(OEBuffer* request) {
    std::unique_ptr<OEBuffer> compressed = COfxHttpRequestManager::CompressRequest(request);
    if (!compressed) return nullptr;
    const std::uint32_t before = request->GetLength(), after = compressed->GetLength();
    Log::Trace("PS_INFO: Compressed request, old length = %ld, new length = %ld.\n", before, after);
    if (PSDebugFlag("DebugShowCompression", false)) {
        VXInfoMsgO({HERE}, Util::FormatText(
                               "Compressed request - original length = %ld, compressed length = %ld.", before, after));
    }
    return compressed;
}

bool COfxPayrollHttpRequestManager::OFXValidNetStatus(PSStatDesc desc, OENetStatus status) {
    const PSStatErrCode code = PSStatusLog::MapOENetToPSStat(status);
    m_session->SetStatus(desc, PSKindNetwork, code);
    return PSStatusLog::IsStatusOK(code);
}

bool COfxPayrollHttpRequestManager::ValidNetStatusAfterSend(OENetRequest* request, OENetStatus status) {
    if (OFXValidNetStatus(PSStepPostRequest, status)) return true;
    OEString header;
    request->GetResponseHeader(statusHeader, header);
    m_session->SetStatus(PSStepReadReply, PSKindGateway, GatewayCode(header), header.GetText());
    return false;
}

bool COfxPayrollHttpRequestManager::ValidNetStatusAfterReply(OENetStatus status) {
    return OFXValidNetStatus(PSStepReadReply, status);
}

bool COfxPayrollHttpRequestManager::LoadReplyBuffer(const char* url, std::unique_ptr<OEBuffer>& request,
                                                    OEBuffer* reply, std::int16_t timeout, bool& compress) {
    if (PSDebugFlag("DebugShowOFXRequest", false)) ShowOfxText(*request, "OFX Request to Server", RequestCopyName());
    const std::string address = m_localFile.empty() ? url : std::string(url) + "?" + m_localFile;
    const bool loaded =
        m_useLocalFile ? ReadLocalReply(*reply)
                       : COfxHttpRequestManager::LoadReplyBuffer(address.c_str(), request, reply, timeout, compress);
    if (loaded && PSDebugFlag("DebugShowOFXResponse", false))
        ShowOfxText(*reply, "OFX Reply from Server", ReplyCopyName());
    return loaded;
}

bool COfxPayrollHttpRequestManager::ReadLocalReply(OEBuffer& reply) {
    if (const std::optional<std::string> text = ReadWholeFile(m_localFile.c_str())) {
        reply.Append(text->data(), static_cast<std::uint32_t>(text->size()));
        return true;
    }
    VXWarnMsgO({HERE}, Util::FormatText("Couldn't open local OFX response file:\n   [%s]", m_localFile));
    m_session->SetStatus(PSStepReadReply, PSKindResponses, PSStatStarted);
    return false;
}

bool COfxPayrollHttpRequestManager::MaybeGetResponseFileName() {
    m_useLocalFile = PSDebugFlag("DebugOFXResponseFileLocal", false);
    m_localFile.clear();
    if (GetSupportModes().qaTest) {
        m_localFile = DeveloperSetting("DebugOFXResponseFile").substr(0, maxReplyFileName);
        if (m_localFile == "ASK" && !(m_useLocalFile = AskForReplyFile(m_localFile))) m_localFile.clear();
    }
    if (m_localFile.empty()) m_useLocalFile = false;
    return m_useLocalFile;
}
