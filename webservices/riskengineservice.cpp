#include "webservices/riskengineservice.h"

#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/product.h"
#include "host/hostshell/tokenstore.h"
#include "host/windows/identifiers.h"
#include "service/cloudbridge.h"
#include "webservices/json.h"

#include <cstring>
#include <exception>
#include <optional>

namespace {

constexpr std::size_t bufferSize = 260;

// Returns nothing if the request fails. The bridge accepts only https addresses.
std::optional<std::string> SendRequest(const Util::TString& url) {
    using Send = std::int32_t(Util::TString, Util::TString, Util::TString, Util::TString, Util::TString&);
    Util::TString reply;
    std::int32_t result = E_FAIL;
    const LibraryCall call =
        CallBridge<Send>("SendRequest", [&](const auto& send) { result = send(url, "", "", "GET", reply); });
    if (call == LibraryCall::NoLibrary) return {};
    Log::Trace("BankAccountChangeUpdateToPSP: cloudgate dll is loaded");
    if (call == LibraryCall::NoEntry) return {};
    if (result == 0) return reply.str();
    Log::Error("BankAccountUpdate: Failed to Get Session Id from Kount");
    return {};
}

// The response contains a session ID, so only its length is logged.
void ParseResponseToSessionId(const std::string& response, Util::TString& id) {
    try {
        const boost::property_tree::ptree tree = json::Read(response);
        if (!tree.empty()) id = tree.get<std::string>("kount_session");
    } catch (const std::exception& exception) {
        Log::Error("Failed to parse kount response: %d bytes. Exception: %s", response.size(), exception.what());
    }
}

} // namespace

RiskEngineService::RiskEngineService()
    : m_tokenName("PayrollBankAccountUpdateService"), m_section("PayrollRiskEngine"), m_key("DeviceId") {}

// Errors are only logged, because an upload continues without a session ID.
void RiskEngineService::GetKountSessionId(Util::TString& id) {
    try {
        Util::TString url, merchant;
        if (!GetKountUrl(url, merchant)) return;
        const std::string address = Util::FormatText("%s?m=%s&k=%s", url, merchant, GetDeviceId());
        if (const std::optional<std::string> response = SendRequest(address)) ParseResponseToSessionId(*response, id);
    } catch (const std::exception& exception) {
        Log::Error("Failed to Get Risk Session Id. Exception: %s", exception.what());
    }
}

bool RiskEngineService::GetKountUrl(Util::TString& url, Util::TString& merchant) const {
    SimpleAuthTokenStore& store = SimpleAuthTokenStore::GetInstance();
    return store.GetAttribute(m_tokenName, "KountURL", url) && store.GetAttribute(m_tokenName, "MerchantId", merchant);
}

std::string RiskEngineService::GetDeviceId() const {
    const Util::TString file = GetVXDataIniFileName();
    char id[bufferSize] = "";
    _UtilGetPrivateProfileString(m_section.c_str(), m_key.c_str(), "", id, sizeof id, file.c_str(), __FILE__, __LINE__);
    if (*id != '\0') return id;
    const std::string fresh = NewUuidText();
    _UtilWritePrivateProfileString(m_section.c_str(), m_key.c_str(), fresh.c_str(), file.c_str(), __FILE__, __LINE__);
    return fresh;
}

void getSessionId(char* id) {
    Util::TString session;
    RiskEngineService().GetKountSessionId(session);
    std::strcpy(id, session.GetLength() < bufferSize ? session.c_str() : "");
}
