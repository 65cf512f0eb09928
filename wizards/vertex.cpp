#include "wizards/vertex.h"

#include "host/companysettings/prefs.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/product.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/small/statereset.h"
#include "host/wagecalc/employee.h"
#include "host/windows/taxengine.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace {

// --- the engine's codes

struct TaxCode {
    std::int32_t jurisdiction = 0;
    std::int32_t tax = 0;
    bool operator==(const TaxCode&) const = default;
};

struct CodeRow {
    std::int32_t key;
    TaxCode code;
};

constexpr CodeRow codesByKind[] = {
    {1, {0, 11}}, {2, {1, 11}}, {3, {2, 11}},  {4, {5, 11}},  {5, {6, 11}},  {6, {7, 11}},  {7, {3, 11}},
    {8, {4, 11}}, {9, {20, 0}}, {10, {30, 1}}, {11, {31, 1}}, {12, {28, 1}}, {13, {29, 1}},
};

constexpr CodeRow codesByLaw[] = {
    {142, {23, 1}}, {170, {24, 1}}, {167, {23, 1}}, {168, {22, 1}}, {174, {23, 1}}, {176, {22, 1}},
    {155, {23, 1}}, {164, {25, 1}}, {166, {22, 1}}, {165, {23, 1}}, {154, {23, 1}}, {156, {23, 1}},
    {158, {23, 1}}, {160, {25, 1}}, {161, {23, 1}}, {162, {23, 1}}, {56, {42, 0}},  {55, {42, 0}},
};

std::optional<TaxCode> FindCode(std::span<const CodeRow> table, std::int32_t key) {
    const auto found = std::ranges::find(table, key, &CodeRow::key);
    return found == table.end() ? std::nullopt : std::optional(found->code);
}

std::int32_t StateCode(VxEnumerations::StateType state) {
    constexpr std::int32_t scale = 10'000'000;
    constexpr std::int32_t codes[] = {
        2,  1,  4,  3,  5,  6,  7,  9,  8,  10, 11, 12, 16, 13, 14, 15, 17, 18, 19, 22, 21, 20, 23, 24, 26, 25,
        27, 34, 35, 28, 30, 31, 32, 29, 33, 36, 37, 38, 39, 72, 40, 41, 42, 43, 44, 45, 47, 46, 48, 50, 49, 51};
    return state >= 1 && state <= std::ssize(codes) ? codes[state - 1] * scale : 0;
}

std::int32_t FilingStatusCode(std::uint32_t status) {
    constexpr std::int32_t codes[] = {1, 4, 2, 3, 4, 5, 6, 7, 8, 9, 1, 10}; // by the host's status
    return status < std::size(codes) ? codes[status] : codes[0];
}

// --- state

constexpr double noResult = -1;
constexpr std::size_t maxEntries = 20;

struct Entry {
    TaxCode code;
    std::int32_t payItem = 0;
    double own = noResult;
    double ofEngine = noResult;
};

TaxEngine* engine = nullptr;
std::vector<Entry> entries;

// Returns null if the entry is new and the table is full.
Entry* EntryFor(TaxCode code) {
    const auto found = std::ranges::find(entries, code, &Entry::code);
    if (found != entries.end()) return &*found;
    return entries.size() < maxEntries ? &entries.emplace_back(Entry{code}) : nullptr;
}

HRESULT Raised(HRESULT result) {
    if (result < 0) RaiseComError(result);
    return result;
}

template <class Operation, class... Arguments>
HRESULT Call(Operation operation, Arguments&&... arguments) {
    return engine ? Raised((engine->*operation)(std::forward<Arguments>(arguments)...)) : E_FAIL;
}

HRESULT OpenEngine() {
    TaxEngine* created = nullptr;
    if (const HRESULT result = CreateTaxEngine(created); result < 0) return result;
    const std::string database =
        ReadSetting(GetVXDataIniFileName().str(), "PayrollService", "TaxEngineDatabase").value_or("");
    const HRESULT result = Raised(created->Open(database, "", "", ""));
    if (result >= 0) engine = created;
    return result;
}

// --- the paycheck

double PayPeriodsElapsed(DateType32 date, std::int32_t periodsAYear) {
    const double dayOfYear = DateMinusDate(date, BeginningOfYear(date)) + 1;
    const std::int32_t month = date.GetMonth();
    const double day = date.GetDay();
    const double months = month - 1 + day / MonthToDate(DateToMonth(date), LastDayOfPeriod).GetDay();
    switch (periodsAYear) {
    case PaidDaily: return dayOfYear;
    case PaidWeekly: return dayOfYear / 7;
    case PaidBiweekly: return dayOfYear / 14;
    case PaidSemimonthly: return 2 * months;
    case PaidMonthly: return months;
    case PaidQuarterly: {
        const std::int32_t earlierQuarters = (month - 1) / 3;
        if (date == QuarterToDate(DateToQuarter(date), LastDayOfPeriod)) return earlierQuarters + 1;
        return earlierQuarters + (day + 30 * ((month - 1) % 3)) / 90; // with months of 30 days
    }
    default: return 1;
    }
}

// Returns today's rate of the first tax line that passes the test, or 0.
template <class Test>
double RateOf(const CPaycheck& paycheck, Test test) {
    CPaycheck& lines = const_cast<CPaycheck&>(paycheck); // it loads its lines on first use
    for (std::int32_t i = 0; const CCalcPayItem* line = lines.GetPayLine(CPaycheck::taxLines, i); ++i) {
        if (test(*line)) return Bal2Double(line->GetTaxRate(GetSystemDate()));
    }
    return 0;
}

HRESULT SetCompanyRate(const CPaycheck& paycheck, PayItemKind type) {
    const auto isIt = [&](const CCPayItem& tax) { return tax.GetPayItemType() == type && !tax.GetIsEmployeeRec(); };
    return Call(&TaxEngine::SetCompanyRate, type, RateOf(paycheck, isIt));
}

HRESULT Start(std::optional<TaxCode> code) {
    return code ? Call(&TaxEngine::Start, code->jurisdiction, code->tax) : E_FAIL;
}

HRESULT SetDollars(TaxParameter parameter, BalType amount) {
    const double dollars = std::clamp<double>(Bal2Double(amount), INT32_MIN, INT32_MAX);
    return Call(&TaxEngine::Set, parameter, static_cast<std::int32_t>(dollars));
}

// --- results

HRESULT SetOwnResult(std::optional<TaxCode> code, std::int32_t payItem, double tax) {
    if (!code) return E_FAIL;
    Entry* const entry = EntryFor(*code);
    if (!entry) return S_FALSE;
    entry->payItem = payItem;
    entry->own = std::fabs(tax);
    return S_OK;
}

HRESULT ReadEngineResults() {
    for (bool first = true;; first = false) {
        TaxResult next;
        if (const HRESULT result = Call(&TaxEngine::NextResult, first, next); result < 0) return result;
        Entry* const entry = next.found ? EntryFor({next.jurisdiction, next.tax}) : nullptr;
        if (!entry) return S_OK;
        entry->ofEngine = next.amount;
    }
}

std::string NameOf(const Entry& entry) {
    if (entry.payItem != 0) return CCPayItem(entry.payItem).GetName().str();
    std::string jurisdiction, tax;
    Call(&TaxEngine::GetJurisdictionName, entry.code.jurisdiction, jurisdiction);
    Call(&TaxEngine::GetTaxName, entry.code.tax, tax);
    return Util::FormatText("%s (%s)", jurisdiction, tax);
}

void LogComparison() {
    constexpr char row[] = "%40s %15s %15s %15s\n";
    const auto shown = [](double tax) { return tax < 0 ? "Invalid" : Util::FormatText("%1.2f", tax); };
    Log::Trace("\n\n**************** Vertex COM Tax Calculation Stats\n");
    if (!entries.empty()) Log::Trace(row, "Tax Name", "VX Tax Table Result", "Vertex Result", "Difference");
    for (const Entry& entry : entries) {
        const bool both = entry.own >= 0 && entry.ofEngine >= 0;
        Log::Trace(row, NameOf(entry), shown(entry.own), shown(entry.ofEngine),
                   both ? Util::FormatText("%1.2f", entry.own - entry.ofEngine) : "--");
    }
    Log::Trace("**************** End of Vertex COM Tax Calculation Stats\n");
}

} // namespace

HRESULT CVtxTaxCalc::InitPaycheckInfo(DateType32 checkDate, DateType32 periodDate, const CPaycheck& paycheck) {
    const CPayrollEmployee employee(paycheck.GetPayee());
    const std::int32_t periods = employee.GetPayPeriod();
    const auto isFuta = [](const CCPayItem& tax) { return tax.GetSpecial() == FederalUnemployment; };
    const std::function<HRESULT()> steps[] = {
        [&] { return engine ? S_OK : OpenEngine(); },
        [&] { return Call(&TaxEngine::SetStateLived, StateCode(employee.GetStateLived())); },
        [&] { return Call(&TaxEngine::SetStateWorked, StateCode(employee.GetStateWorked())); },
        [&] { return Call(&TaxEngine::SetPeriodsAYear, periods); },
        [&] { return Call(&TaxEngine::SetPeriodsElapsed, PayPeriodsElapsed(periodDate, periods)); },
        [&] { return Call(&TaxEngine::SetCheckDate, checkDate.GetMonth(), checkDate.GetDay(), checkDate.GetYear()); },
        [&] { return Call(&TaxEngine::SetFutaRate, RateOf(paycheck, isFuta)); },
        [&] { return SetCompanyRate(paycheck, StateUnemploymentItem); },
        [&] { return SetCompanyRate(paycheck, StateDisabilityItem); },
    };
    for (const auto& step : steps) {
        if (const HRESULT result = step(); result < 0) return result;
    }
    return S_OK;
}

HRESULT CVtxTaxCalc::StartParams(VtxTaxCalcType kind) { return Start(FindCode(codesByKind, kind)); }

HRESULT CVtxTaxCalc::StartVXOtherTaxParams(std::int16_t law) { return Start(FindCode(codesByLaw, law)); }

HRESULT CVtxTaxCalc::SetParamFilingStatus(std::uint32_t status) {
    return Call(&TaxEngine::Set, TaxParameter::FilingStatus, FilingStatusCode(status));
}

HRESULT CVtxTaxCalc::SetParamAllowances(std::int16_t allowances) {
    return Call(&TaxEngine::Set, TaxParameter::Allowances, allowances);
}

HRESULT CVtxTaxCalc::SetParamExtraTaxAmt(BalType amount) { return SetDollars(TaxParameter::ExtraTax, amount); }

HRESULT CVtxTaxCalc::SetParamWageBase(BalType amount) { return SetDollars(TaxParameter::WageBase, amount); }

HRESULT CVtxTaxCalc::SetParamYTDWageBase(BalType amount) {
    return SetDollars(TaxParameter::YearToDateWageBase, amount);
}

HRESULT CVtxTaxCalc::SetParamYTDTaxAmt(BalType amount) { return SetDollars(TaxParameter::YearToDateTax, amount); }

HRESULT CVtxTaxCalc::EndParams() { return Call(&TaxEngine::End); }

HRESULT CVtxTaxCalc::SetVXTaxCalcResult(VtxTaxCalcType kind, std::int32_t payItem, double tax) {
    return SetOwnResult(FindCode(codesByKind, kind), payItem, tax);
}

HRESULT CVtxTaxCalc::SetVXOtherTaxCalcResult(std::int16_t law, std::int32_t payItem, double tax) {
    return SetOwnResult(FindCode(codesByLaw, law), payItem, tax);
}

HRESULT CVtxTaxCalc::DisplayCalcResults() {
    if (!engine) {
        Log::Error("Error: No Vertex COM object!\n");
        return E_FAIL;
    }
    if (const HRESULT result = engine->Calculate(); result < 0) {
        Log::Error("Error: Vertex COM couldn't calculate taxes!\n");
        return Raised(result);
    }
    if (const HRESULT result = ReadEngineResults(); result < 0) return result;
    LogComparison();
    return S_OK;
}

HRESULT CVtxTaxCalc::Clear(std::uint8_t release) {
    TaxEngine* const used = engine;
    entries.clear();
    if (release) engine = nullptr;
    if (used) Raised(used->Reset());
    return S_OK;
}

const StateReset stateReset([] {
    engine = nullptr;
    entries.clear();
});
