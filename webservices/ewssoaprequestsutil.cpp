#include "webservices/ewssoaprequestsutil.h"

#include "foundation/addresses.h"
#include "host/commandhub/arguments.h"
#include "host/corekit/log.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/switches.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/machine.h"
#include "service/featurestatuschange.h"
#include "service/payrollstatus.h"
#include "service/putils.h"
#include "webservices/ewsreplies.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <initializer_list>

namespace {

constexpr char envelopeHead[] =
    R"(<S:Envelope xmlns:S="http://schemas.xmlsoap.org/soap/envelope/")"
    R"( xmlns:SOAP-ENV="http://schemas.xmlsoap.org/soap/envelope/">)"
    R"(<SOAP-ENV:Header/><S:Body xmlns:ns2="urn:halvern:ews">)";
constexpr char endpointPath[] = "/EWSAdapter/services/EWSAdapter/v1_10?wsdl=";
constexpr char contentType[] = "Content-Type: text/xml\r\n";
constexpr char accepted[] = "0"; // a response code

// --- requests

std::string Element(const std::string& name, const std::string& content) {
    return "<" + name + ">" + content + "</" + name + ">";
}

std::string Value(const std::string& name, Util::TextView text) { return Element(name, Util::XMLEncode(text)); }

// Every request begins with the same three values.
std::string Envelope(const Util::TString& head, const char* operation, const char* request, const std::string& rest) {
    const std::string opening =
        Value("IpAddress", "127.0.0.1") + Value("DateTimeStamp", GetDateTimeStamp()) + Value("PSID", GetPsid());
    return head.str() + Element(operation, Element(request, opening + rest)) + "</S:Body></S:Envelope>";
}

std::string SubscriptionNumber() {
    const Util::TString id = CSubscriptionStatus::GetInstance()->GetPayrollSubscriptionID();
    return std::to_string(std::clamp<std::int64_t>(std::strtoll(id.c_str(), nullptr, 10), INT32_MIN, INT32_MAX));
}

std::string RepeatedBlock(SoapRequestHandler& queryReply, const std::string& block,
                          std::initializer_list<const char*> fields) {
    std::string content;
    for (const char* field : fields)
        content += Value(field, ews::QueryValue(queryReply, "CompanyResponse/" + block + "/" + field));
    return Element(block, content);
}

// --- replies

// Without any, an update would blank the account.
bool HasContactData(SoapRequestHandler& queryReply) {
    return std::ranges::any_of(
        std::array{"PayrollAdmin", "MailingAddress", "PrimaryPrincipal"}, [&](const char* block) {
            return !ews::QueryValue(queryReply, std::string("CompanyResponse/") + block).IsEmpty();
        });
}

Util::TString AddServiceValue(SoapRequestHandler& reply, const std::string& path) {
    return reply.GetValue("//S:Envelope/S:Body/ns2:Add_ServiceResponse/AddServiceResponse/" + path);
}

Util::TString UpdateValue(SoapRequestHandler& reply, const std::string& path) {
    return reply.GetValue("//S:Envelope/S:Body/ns2:Update_AccountResponse/UpdateAccountResponse/" + path);
}

// The day on which the provider was last asked for the status of the service that was added; empty once it is active.
constexpr char dayAsked[] = "CREWLANESTATUSASKEDSTAMP";

std::string DayAsked() {
    std::string day;
    DBPreferences::GetCompanyDBPreference(dayAsked, day); // stays empty if it was never written
    return day;
}

Util::TString Today() { return DateToString(GetSystemDate(), FourDigitYear); }

void StorePreference(const char* name, const Util::TString& value) {
    if (!DBPreferences::SetCompanyDBPreference(name, value).Succeeded())
        Log::Error("AutoEnableSrkRequest: The automatic enabling could not be recorded.");
}

} // namespace

EWSSoapRequestsUtil::EWSSoapRequestsUtil()
    : m_realmID(PayrollStatus::GetRealmID()),
      m_oAuth2Header(PayrollStatus::GetOAuth2HeaderString()),
      m_soapEnvelopeHead(envelopeHead) {
    if (m_oAuth2Header.str().find_first_of("\r\n") != std::string::npos) { // it would add header lines
        Log::Error("The authorization header has more than one line and is not sent.");
        m_oAuth2Header.Empty();
    }
    if (const std::string host = AddressSetting("AccountServiceHost"); !host.empty())
        m_defaultEwsUrl = "https://" + host + endpointPath;
    m_ewsUrl = KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE(ews::switchSection, "EwsAdapterSoapUrl");
    if (m_ewsUrl.IsEmpty()) m_ewsUrl = m_defaultEwsUrl;
}

bool EWSSoapRequestsUtil::CanMakeSOAPCall(const Util::TString&) const {
    // The object may have been made for the company that was open before.
    return !m_realmID.IsEmpty() && m_realmID == PayrollStatus::GetRealmID() && !CheckRealmUnhealthy() &&
           InternetGetConnectedState();
}

void EWSSoapRequestsUtil::TrackingEWSSoapRequests(Util::TString, Util::TString, Util::TString, Util::TString,
                                                  Util::TString, Util::TString) const {}

void EWSSoapRequestsUtil::QueryAccountSoapRequestSetup(Util::TString& url, Util::TString& headers,
                                                       Util::TString& body) {
    url = m_ewsUrl;
    headers = contentType + m_oAuth2Header.str();
    const std::string company = Element("Company", Value("EIN", GetEmpIDDigits()));
    body = Envelope(m_soapEnvelopeHead, "ns2:Query_Account", "QueryAccountRequest",
                    company + Value("SubscriptionNumber", SubscriptionNumber()));
}

void EWSSoapRequestsUtil::AddServiceSoapRequestSetup(Util::TString& url, Util::TString& headers,
                                                     Util::TString& body) const {
    url = m_ewsUrl;
    headers = contentType + ("halvern_autosrksource: VXDT\r\n" + m_oAuth2Header.str());
    body = Envelope(m_soapEnvelopeHead, "ns2:Add_Service", "AddServiceRequest",
                    "<Services><Stubrook></Stubrook></Services>\t\t<ForceRandomDollar>false</ForceRandomDollar>");
}

void EWSSoapRequestsUtil::UpdateAccountSoapRequestSetup(SoapRequestHandler& queryReply, Util::TString& url,
                                                        Util::TString& headers, Util::TString& body) {
    url = m_ewsUrl;
    headers = contentType + m_oAuth2Header.str();
    std::string company = Value("EIN", GetEmpIDDigits()) + Value("RealmId", m_realmID);
    company += RepeatedBlock(queryReply, "PayrollAdmin", {"FirstName", "LastName", "JobTitle", "EMail", "WorkPhone"});
    company += RepeatedBlock(queryReply, "MailingAddress", {"AddressLine1", "City", "State", "Zip"});
    company += RepeatedBlock(queryReply, "PrimaryPrincipal", {"FirstName", "LastName", "EMail", "WorkPhone"});
    body = Envelope(m_soapEnvelopeHead, "ns2:Update_Account", "UpdateAccountRequest", Element("Company", company));
}

bool EWSSoapRequestsUtil::GetQueryAccountDetailsFromEWS(SoapRequestHandler& reply) {
    Util::TString url, headers, body;
    QueryAccountSoapRequestSetup(url, headers, body);
    SoapRequestHandler query(url, headers, body);
    if (query.RunSoapRequestAndProcessResponse() != S_OK) {
        Log::Trace("AutoEnableSrkRequest: Error during Query Account SOAP Request");
        return false;
    }
    reply = query;
    return true;
}

bool EWSSoapRequestsUtil::UpdateRealm(SoapRequestHandler& queryReply) {
    Util::TString code = ews::QueryValue(queryReply, ews::responseCode);
    if (code == accepted || HasContactData(queryReply)) {
        Util::TString url, headers, body;
        UpdateAccountSoapRequestSetup(queryReply, url, headers, body);
        SoapRequestHandler update(url, headers, body);
        update.RunSoapRequestAndProcessResponse(); // without a reply the code is empty
        code = UpdateValue(update, ews::responseCode);
    }
    if (code == accepted) return true;
    Log::Trace("UpdateRealm: Got an error code:%s during Update Account SOAP Request.", code);
    return false;
}

bool EWSSoapRequestsUtil::AddSRKServiceAndSyncWithDT() {
    Util::TString url, headers, body;
    AddServiceSoapRequestSetup(url, headers, body);
    SoapRequestHandler addition(url, headers, body);
    if (addition.RunSoapRequestAndProcessResponse() != S_OK) {
        Log::Trace("AutoEnableSrkRequest: Got an error during Add Service Soap Request");
        return false;
    }
    if (const Util::TString code = AddServiceValue(addition, ews::responseCode); code != accepted) {
        Log::Trace("AutoEnableSrkRequest: Got an error code:%s during Add Service SOAP Request", code);
        return false;
    }
    Log::Trace("AutoEnableSrkRequest: Added SRK Service");
    if (!SyncAddServiceSrkCloudV2Status(addition)) return false;
    NoteSrkStatus();
    StorePreference("CREWLANEAUTOENABLEDSTAMP", Today());
    StorePreference("CREWLANEAUTOENABLED", "TRUE");
    return true;
}

bool EWSSoapRequestsUtil::IsSrkStatusMissing() { return !IsFeatureAvailable(FeatureSRK2) && !DayAsked().empty(); }

bool EWSSoapRequestsUtil::MayAskForSrkStatus() { return IsSrkStatusMissing() && Today() != DayAsked(); }

void EWSSoapRequestsUtil::NoteSrkStatus() {
    const Util::TString day = IsFeatureAvailable(FeatureSRK2) ? Util::TString() : Today();
    if (day != DayAsked()) StorePreference(dayAsked, day);
}

bool EWSSoapRequestsUtil::SyncAddServiceSrkCloudV2Status(SoapRequestHandler& reply) {
    const Util::TString srkStatus = AddServiceValue(reply, ews::srkStatus);
    return SyncSrkCloudV2Status(srkStatus, AddServiceValue(reply, ews::cloudStatus));
}

bool EWSSoapRequestsUtil::SyncSrkCloudV2Status(const Util::TString& srkStatus, const Util::TString& cloudStatus) {
    if (srkStatus.IsEmpty() || cloudStatus.IsEmpty()) return true;
    CArguments statuses; // not parsed from a text, in which a status could add arguments
    statuses.PutString("FeatureStatusSRK2", srkStatus);
    statuses.PutString("FeatureStatusCloud2", cloudStatus);
    RollbackOnExit transaction; // paystubs online need the cloud upload
    return transaction && ProcessSignupRespArgumentsV2(statuses) == S_OK && transaction.Commit();
}
