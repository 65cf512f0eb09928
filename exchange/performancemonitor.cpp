#include "exchange/performancemonitor.h"

#include "foundation/payrolltracking.h"
#include "foundation/trackingreceiver.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/product.h"
#include "host/hostbase/switches.h"
#include "host/hostshell/application.h"
#include "host/small/eventbeacon.h"
#include "host/small/hostinfo.h"
#include "host/small/statereset.h"
#include "host/windows/clock.h"
#include "host/windows/identifiers.h"
#include "host/windows/machine.h"
#include "service/payrollstatus.h"
#include "service/servicestates.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <sstream>
#include <string_view>
#include <utility>

namespace {

// --- switches

constexpr const char* monitorSection = "PayrollPerformance";
constexpr const char* monitorKey = "EnablePerformanceMonitor";

// Each is read when it is first needed.
struct Switches {
    std::optional<bool> monitor;
    std::optional<bool> tracking;
    std::optional<bool> localLog;
} switches;

void ApplyStatusFile(bool& on, const char* section, const char* key) {
    std::int32_t value = 0;
    if (PayrollStatus::GetPaystatValue(section, key, value)) on = value == 1;
}

bool MonitorIsOn() {
    if (!switches.monitor) {
        EventReceiver* const receiver = GetTrackingReceiver();
        switches.monitor = receiver && receiver->IsTrackingOn() &&
                           KillSwitchHelper::getInstance().IsFeatureEnabled(monitorSection, monitorKey);
    }
    bool& on = *switches.monitor;
    on = on && TaxServiceIsActive();
    ApplyStatusFile(on, monitorSection, monitorKey);
    return on;
}

// --- statistics of the company file

// A figure has the name of its member.
#define STATISTIC(name) \
    { #name, &F2Data::name }
constexpr std::pair<const char*, Util::TString F2Data::*> textStatistics[] = {
    STATISTIC(totalAccounts),
    STATISTIC(totalNames),
    STATISTIC(totalEmployees),
    STATISTIC(totalCustomers),
    STATISTIC(totalVendors),
    STATISTIC(totalOtherNames),
    STATISTIC(lastCondenseRun),
    STATISTIC(lastCondenseAsOfDate),
    STATISTIC(lastCondensePayrollDeleted),
    STATISTIC(lastIntegratedAppsAccessed),
    STATISTIC(schemaVersion),
    STATISTIC(companyFileLocation),
    STATISTIC(dateFirstUsedCompanyFile),
    STATISTIC(totalItems),
    STATISTIC(totalClasses),
    STATISTIC(totalTerms),
    STATISTIC(totalShippingMethods),
    STATISTIC(totalCustomerTypes),
    STATISTIC(totalVendorTypes),
    STATISTIC(totalCustomerMessages),
    STATISTIC(totalPaymentMethods),
    STATISTIC(totalMemorizedTransactions),
    STATISTIC(totalMemorizedReports),
    STATISTIC(totalTemplates),
    STATISTIC(totalPayrollItems),
    STATISTIC(totalToDoNotes),
    STATISTIC(totalJobTypes),
    STATISTIC(totalSalesReps),
    STATISTIC(totalPriceLevels),
    STATISTIC(totalSalesTaxCodes),
    STATISTIC(totalAttributeDefinitions),
    STATISTIC(totalVehicles),
    STATISTIC(totalWorkersCompCodes),
    STATISTIC(totalBillingRateLevels),
    STATISTIC(totalPaymentTemplates),
    STATISTIC(totalUMSets),
    STATISTIC(totalPayrollSchedules),
    STATISTIC(totalCurrencies),
    STATISTIC(totalExchangeRateHistories),
    STATISTIC(totalListReviews),
    STATISTIC(totalInventorySites),
    STATISTIC(totalItemSites),
    STATISTIC(totalPriceRules),
};
constexpr std::pair<const char*, std::int32_t F2Data::*> numberStatistics[] = {
    STATISTIC(totalIntegratedApps),      STATISTIC(totalTargets),
    STATISTIC(totalTransactions),        STATISTIC(totalLinks),
    STATISTIC(totalDictionaryEntries),   STATISTIC(totalDBFileFragments),
    STATISTIC(totalNumberOfLoggedUsers), STATISTIC(numberOfUses),
};
#undef STATISTIC

// Joins the zero-terminated entries with semicolons. The field's last byte counts as a terminator, whatever it holds.
std::string VersionHistory(const F2Data& data) {
    std::string_view field(data.versionHistoryOfFile, sizeof data.versionHistoryOfFile - 1);
    field = field.substr(0, field.find(std::string_view("\0\0", 2)));
    if (field.ends_with('\0')) field.remove_suffix(1);
    std::string text(field);
    std::ranges::replace(text, '\0', ';');
    return text;
}

// --- lines

std::string NumberText(double number) {
    std::ostringstream text;
    text << number;
    return text.str();
}

std::string Item(const std::string& name, const std::string& value) { return name + "=" + value + ", "; }

// Returns 32 hexadecimal digits, or "" if no identifier can be made.
std::string NewTransactionId() {
    Guid guid;
    if (FAILED(CoCreateGuid(guid))) return "";
    std::string digits = StringFromGUID2(guid);
    std::erase_if(digits, [](unsigned char character) { return !std::isxdigit(character); });
    return digits;
}

// Measuring must never disturb the work that is measured.
template <class Result, class Work>
Result Guarded(Result onException, Work work) {
    try {
        return work();
    } catch (...) {
        return onException;
    }
}

// Keeps the figures of one company out of the next one's lines.
class PerformanceSystemEventMonitor final : CNotify<NotifyFileOpenAfterOpenComplete>, CNotify<CNotifyDataCloseSystem> {
    void OnNotify(const NotifyFileOpenAfterOpenComplete*) override { PerformanceDataMonitor::ClearTrackingData(); }
    void OnNotify(const CNotifyDataCloseSystem*) override { PerformanceDataMonitor::ClearTrackingData(); }
} systemEventMonitor;

} // namespace

PerformanceDataMonitor* PerformanceDataMonitor::Instance = nullptr;

bool PerformanceDataMonitor::CheckTrackingStatusAndInitInstance() {
    return Guarded(false, [] {
        if (!MonitorIsOn()) return false;
        if (!Instance) Instance = new PerformanceDataMonitor;
        return true;
    });
}

// --- recording

TrackingResponse PerformanceDataMonitor::AddData(const std::string& name, const std::string& text) {
    if (!CheckTrackingStatusAndInitInstance()) return TrackingIsOff;
    return Guarded(TrackingIsOff, [&] {
        return Instance->m_figures.try_emplace(name, text).second ? FigureRecorded : FigureAlreadyThere;
    });
}

TrackingResponse PerformanceDataMonitor::AddData(const std::string& name, double number) {
    return Guarded(TrackingIsOff, [&] { return AddData(name, NumberText(number)); });
}

TrackingResponse PerformanceDataMonitor::AddPerformanceData(const std::string& name) {
    if (!CheckTrackingStatusAndInitInstance()) return TrackingIsOff;
    return Guarded(TrackingIsOff, [&] {
        const std::int64_t now = Ticks100ns();
        std::vector<Sample>& samples = Instance->m_timings[name];
        if (samples.empty() || !samples.back().running) {
            samples.push_back({now, now, true});
            return TimingStarted;
        }
        samples.back().end = now;
        samples.back().running = false;
        return TimingStopped;
    });
}

bool PerformanceDataMonitor::AddGeneralAndSystemData() {
    return Guarded(false, [] {
        F2Data data;
        GetF2Data(data);
        for (const auto& [name, member] : textStatistics) AddData(name, (data.*member).str());
        for (const auto& [name, member] : numberStatistics) AddData(name, data.*member);
        AddData("versionHistoryOfFile", VersionHistory(data));
        AddData("versionHistoryCount", data.versionHistoryCount);

        constexpr std::uint64_t kilobyte = 1024;
        const MemoryStatus memory = GlobalMemoryStatus();
        AddData("totalRAM", static_cast<double>(memory.total / kilobyte));
        AddData("freeRAM", static_cast<double>(memory.free / kilobyte));
        AddData("numberOfProcessors", GetSystemInfo().processors);
        return true;
    });
}

void PerformanceDataMonitor::ClearTrackingData() {
    if (!Instance) return;
    Instance->m_figures.clear();
    Instance->m_timings.clear();
}

// --- sending

std::vector<std::string> PerformanceDataMonitor::FigureItems() const {
    std::vector<std::string> items;
    for (const auto& [name, value] : m_figures) items.push_back(Item(name, value));
    return items;
}

std::vector<std::string> PerformanceDataMonitor::TimingItems() const {
    constexpr double ticksPerSecond = 10'000'000;
    std::vector<std::string> items;
    for (const auto& [name, samples] : m_timings) {
        for (std::size_t i = 0; i < samples.size(); ++i) {
            const double seconds = static_cast<double>(samples[i].end - samples[i].start) / ticksPerSecond;
            items.push_back(Item(samples.size() == 1 ? name : name + "_" + std::to_string(i + 1), NumberText(seconds)));
        }
    }
    return items;
}

void PerformanceDataMonitor::SendDataToSplunk(const std::string& data) {
    if (!switches.localLog) {
        switches.localLog =
            _UtilGetPrivateProfileInt(monitorSection, "EnableVXWinLog", 0, GetVXDataIniFileName().c_str()) != 0;
    }
    const std::string line = Util::FormatText("Event=PayrollPerformance, %s", data);
    TrackPayrollEvent(payrollCategory, line);
    if (*switches.localLog) Log::Trace("%s", line);
}

// Sends as many lines as the items need, and at least one.
void PerformanceDataMonitor::SendItems(const std::string& header, const std::vector<std::string>& items) {
    constexpr std::size_t lineLimit = 1900;
    std::string body = header;
    for (const std::string& item : items) {
        if (body.size() + item.size() >= lineLimit) SendDataToSplunk(std::exchange(body, header));
        body += item;
    }
    SendDataToSplunk(body);
}

bool PerformanceDataMonitor::SendPerformanceData() {
    if (!CheckTrackingStatusAndInitInstance()) return false;
    return Guarded(false, [] {
        Instance->AddGeneralAndSystemData();
        AddData("MultiUserMode", MultiUserMode() ? "True" : "False");
        const std::string id = NewTransactionId();
        if (!id.empty()) {
            const std::string header = Item("PerformanceTID", id);
            SendItems(header + Item("DataType", "CompanyData"), Instance->FigureItems());
            SendItems(header + Item("DataType", "CompanyPerfData"), Instance->TimingItems());
        }
        ClearTrackingData();
        return !id.empty();
    });
}

bool PayrollTracking::IsPayrollTrackingEnabled() {
    constexpr const char* section = "PayrollTracking";
    constexpr const char* key = "EnablePayrollTracking";
    if (!switches.tracking) switches.tracking = KillSwitchHelper::getInstance().IsFeatureEnabled(section, key);
    ApplyStatusFile(*switches.tracking, section, key);
    return *switches.tracking;
}

const StateReset stateReset([] {
    switches = {};
    PerformanceDataMonitor::ClearTrackingData();
});
