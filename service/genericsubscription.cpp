#include "service/genericsubscription.h"

#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/switches.h"
#include "host/hostshell/permissions.h"
#include "host/small/remotesession.h"
#include "host/storehost/failedreads.h"
#include "host/windows/webaddress.h"
#include "resources/texts/warnings.h"
#include "service/cefbrowserhandle.h"
#include "service/cloudbridge.h"
#include "service/crewlanehelper.h"
#include "service/derozurirav.h"
#include "service/servicesurlbuilder.h"
#include "service/subscriptionbrowser.h"

namespace {

using EmployeeManagement::ServiceLevel;
using EmployeeManagement::ServicesGuide;
using EmployeeManagement::UrlBuilder;

constexpr std::int32_t requestWithoutPage = 4;

// Returns 0 unless the company has a service that the requested one excludes, or the catalogue is not trusted.
std::int32_t CheckExclusions(FSService service) {
    const ServiceLevel requested(service);
    for (const CWendraAppNum::ServiceType type : EmployeeManagement::SupportedServiceLevels()) {
        const ServiceLevel other(type);
        if (GetServiceFromServiceLevel(other) == service) continue;
        std::uint8_t excluded = 0;
        if (const std::int32_t failure = ServicesGuide::IsESGServiceExcluded(requested, other, excluded))
            return failure;
        const ClassicPayrollService* record = CachedClassicServiceRecord();
        if (excluded && record && record->GetServiceLevel() == other) return SignupExcluded;
    }
    return 0;
}

// Returns the form of the address in which the user is signed in, or the address itself if there is none.
std::string SignedInAddress(const std::string& address) {
    constexpr std::size_t maxLength = 2048;
    using Text = Util::TString;
    Text signedIn;
    try {
        const LoadedLibrary bridge(cloudBridge);
        if (!bridge) return address;
        const auto getUser = bridge.Entry<const char*()>("GetIAMUserId");
        Text user = getUser ? getUser() : "";
        if (user.IsEmpty()) {
            Log::Trace("Loggedin User not found so not calling v2 hydration GetCoreV2HydrationURL API.\n");
            return address;
        }
        Text none, url = address;
        if (const auto hydrate = bridge.Entry<void(Text&, Text&, Text&, Text&)>("GetCoreV2HydrationURL"))
            hydrate(user, none, url, signedIn);
    } catch (...) {
        Log::Trace("Exception while getting hydration url, but flows continues with non-hydration flow.\n");
        return address;
    }
    return signedIn.GetLength() <= maxLength && !HttpsServerOf(signedIn).empty() ? signedIn.str() : address;
}

} // namespace

CGenericSubscription* CGenericSubscription::GetGenericSubscription() { return new CGenericSubscription; }

std::int32_t CGenericSubscription::SetService(FSService service) {
    m_service = service;
    return 0;
}

std::int32_t CGenericSubscription::SetRequest(FSRequest request) {
    m_request = request;
    return 0;
}

std::int32_t CGenericSubscription::DoSignup() {
    if (m_service == 0) return SignupNoService;
    if (m_request == RequestNone || m_request == requestWithoutPage) return SignupNoRequest;
    const ReadWatch reads;
    if (const std::int32_t refusal = ExternalCheck()) return refusal;
    if (const std::int32_t refusal = CheckExclusions(m_service)) return refusal;

    const ServiceLevel level(m_service);
    const EmployeeManagement::CatalogueText url = ServicesGuide::GetESGRequestURL(level, m_request);
    if (url.code != EmployeeManagement::CatalogueFound) return url.code;
    if (HttpsServerOf(url.text).empty()) return EmployeeManagement::CatalogueAbsent;
    const PageRequest page = BuildRequest(level, url.text);
    // With an unread user ID the service would treat the company as a new one.
    if (reads.Failed()) return SignupNothingReturned;
    return ShowPage(level, page);
}

CGenericSubscription::PageRequest CGenericSubscription::BuildRequest(const ServiceLevel& level,
                                                                     const std::string& url) {
    const EmployeeManagement::CatalogueParams params = ServicesGuide::GetESGRequestParams(level, m_request);
    std::string query, body;
    for (const UrlBuilder::NVPair& pair : UrlBuilder::GetRequestPairs(level, m_request, params)) {
        std::string name = pair.name, value = pair.value;
        if (ChangeParam(m_service, m_request, name, value) != 0) continue;
        const bool personal = UrlBuilder::IsPersonalIdentifiableInfo(name.c_str());
        AppendRequestParam(personal ? body : query, name.c_str(), value.c_str());
    }
    for (std::int32_t index = 0;; ++index) {
        std::string name, value;
        if (AddParam(m_service, m_request, index, name, value) == SignupNoParam) break;
        if (!name.empty()) AppendRequestParam(body, name.c_str(), value.c_str());
    }
    return {query.empty() ? url : url + "?" + query, body};
}

std::int32_t CGenericSubscription::ShowPage(const ServiceLevel& level, const PageRequest& page) {
    const std::string url = SignedInAddress(page.url);
    SubscriptionTag record;
    record.owner = this;
    record.level = level;
    record.request = m_request;
    record.servers = {HttpsServerOf(page.url), HttpsServerOf(url)};
    if (IsHttpUrl(url, 0) && !WarnIfNotConnected()) return SignupOffline;
    CrewlaneHelper::TrackManageCloudServicesClicked();

    if (KillSwitchHelper::getInstance().IsFeatureEnabled("Payroll", "EnableEWSCefMigration"))
        CEFBrowserHandle::Instance()->ExecuteCEF(&record, url, page.body);
    else SubscriptionBrowser::ShowModal(record, url, page.body);

    if (record.nextAction != 0) {
        SetNextAction(record.nextAction);
        DoNextAction();
    }
    return record.returned ? SignupDone : SignupNothingReturned;
}

std::int32_t CGenericSubscription::ChangeParam(FSService, FSRequest, std::string&, std::string& value) {
    return value.empty() ? std::int32_t{SignupNoParam} : 0;
}

std::int32_t CGenericSubscription::AddParam(FSService, FSRequest, std::int32_t, std::string&, std::string&) {
    return SignupNoParam;
}

std::int32_t CGenericSubscription::ExternalCheck() {
    const bool allowed =
        !IsFileSample() && ApproveLaunchFeature(ProgramFeature::PayrollSetup, 0, false).ApproveAll().Succeeded();
    return allowed ? 0 : std::int32_t{SignupNotAllowed};
}

std::int32_t CSignupWithNewAction::ChangeParam(FSService, FSRequest, std::string& name, std::string& value) {
    if (Util::CompareStrings(name, "DesiredAction", Util::CaseIgnored) == 0) value = m_desiredAction.str();
    return 0;
}

std::int32_t CSignupWithNewAction::ExternalCheck() {
    if (const std::int32_t refusal = CGenericSubscription::ExternalCheck()) return refusal;
    if (IsHomeCurrencyUSD()) return 0;
    Choice warning;
    warning.caption = text::HomeCurrencyCaption;
    warning.text = text::HomeCurrencyNotDollars;
    MessageContextContainer({HERE}).VXMSG_MessageO(warning);
    return SignupForeignCurrency;
}

FSService ServiceForPages() {
    const FSService service = WhatClassicService();
    return service < 0 ? FSService{CWendraAppNum::SERVICE_4} : service;
}
