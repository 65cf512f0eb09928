#include "rules/workerscompcommands.h"

#include "foundation/addresses.h"
#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/windows/results.h"
#include "service/behaviours.h"
#include "service/bpipdmgr.h"
#include "service/derozurirav.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace {

struct AccessPoint {
    std::string_view code;
    BPUrlType page;
    const char* hostSetting; // with `path`, the address of last resort
    const char* path;
};

constexpr AccessPoint accessPoints[] = {
    {"IHB", HealthBenefit, "HealthBenefitHost", "/vxdt"},
    {"LLP", LaborLawCompliance, "ComplianceHost", "/landing"},
    {"WC", WorkersCompEligible, "WorkersCompHost", "/24"},
};

constexpr char defaultWindowOptions[] = "HideURL=y&unique=y&Height=320&Width=540&XOffset=10&YOffset=10";

// Returns the path segment and the tracking values that follow the page's address.
std::string AddressSuffix(const CArguments& arguments) {
    const auto piece = [&](const char* prefix, const char* argument) {
        const Util::TString value = arguments.GetString(argument);
        return value.IsEmpty() ? std::string() : prefix + Util::EncodeURIComponent(value, Util::UriEncodePlus).str();
    };
    const std::string source = piece("/?utm_source=", "utmsource");
    if (source.empty()) return piece("/", "tcode");
    return piece("/", "tcode") + source + piece("&utm_medium=", "utmmedium") + piece("&utm_campaign=", "utmcampaign");
}

// Returns the address to use without one from the catalogue; empty if there is none.
std::string FallbackAddress(const AccessPoint& point, const CArguments& arguments) {
    const std::string given = arguments.GetString("url").str();
    if (!given.empty()) return given + AddressSuffix(arguments);
    const std::string host = AddressSetting(point.hostSetting);
    return host.empty() ? host : "https://" + host + point.path + AddressSuffix(arguments);
}

// The options follow the address in the browser command, so an address among them is dropped.
std::string WindowOptions(const CArguments& arguments) {
    const CArguments given(arguments.GetString("bparams"));
    CArguments kept;
    Util::TString name, value;
    for (std::int32_t i = 0; given.GetArgument(i, &name, &value); ++i) {
        if (Util::CompareStrings(name, "url", Util::CaseIgnored) != 0) kept.PutString(name, value);
    }
    return kept.GetCount() > 0 ? kept.ToText() : defaultWindowOptions;
}

std::int32_t OpenWithServiceParameters(const AccessPoint& point, std::string address) {
    if (point.page == WorkersCompEligible) address += address.find('?') == std::string::npos ? '?' : '&';
    std::string parameters;
    if (const ClassicPayrollService* record = CachedClassicServiceRecord()) {
        BPIPDMgr().GetBeyondPayrollParam(record->GetServiceLevel(), point.page, parameters);
    }
    return BPIPDMgr().LaunchCEFBrowser(address + parameters);
}

} // namespace

std::int32_t BeyondPayrollGenericWebCommand::Execute(const CArguments& arguments, const VXCommandMap*) const {
    const std::string code = arguments.GetString("ap").str();
    if (code.empty()) {
        Log::Trace(
            "BeyondPayrollGenericWebCommand::Execute - No access point information was passed for the command!!!");
        return S_FALSE;
    }
    const auto point = std::ranges::find(accessPoints, code, &AccessPoint::code);
    if (point == std::end(accessPoints)) {
        Log::Trace("BeyondPayrollGenericWebCommand::Execute - Invalid access point passed!!!");
        return E_NOTIMPL;
    }
    const std::string options = WindowOptions(arguments);
    std::string address;
    if (!EmployeeManagement::SubscriptionDrivenBehaviors().HasSupportedSubscriptionType() ||
        !BPIPDMgr().GetBeyondPayrollUrl(point->page, address)) {
        return BPIPDMgr().LaunchBrowser(FallbackAddress(*point, arguments), options, "", false);
    }
    address += AddressSuffix(arguments);
    if (strcasestr(options.c_str(), "external=y")) return BPIPDMgr().LaunchBrowser(address, options, "", false);
    return OpenWithServiceParameters(*point, address);
}

std::int32_t WorkersCompSummaryMenuCommand::Execute(const CArguments&, const VXCommandMap*) const {
    return ExecuteCommand(CCommandAndArgs("vxw:workers_comp_summary_report"));
}
