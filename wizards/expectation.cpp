#include "wizards/expectation.h"

#include "host/corekit/log.h"
#include "host/wagecalc/payrolltaxengine.h"

CVfyExpectation::CVfyExpectation(const CVfyEmpAmts& amounts, DateType32 first, DateType32 last, Kind kind,
                                 const char* caller, const CVfyEmpAmts::RecordSet* items)
    : m_amounts(amounts), m_first(first), m_last(last), m_kind(kind), m_caller(caller) {
    VXPTaxComplainceHelper::CheckPayrollTaxEngineUsage(m_useEngine, m_compare);
    m_engineWorked =
        m_useEngine && amounts.ComputeCorrectionsUsePayrollTaxEngine(
                           first, last, kind == Kind::Taxes ? &m_taxes : nullptr, &m_wageBases, &m_incomes, items);
}

std::optional<CVfyTaxAmounts> CVfyExpectation::For(const CVfyPayItemAmts& tax) {
    std::optional<CVfyTaxAmounts> builtIn;
    if (!m_useEngine || m_compare) builtIn = m_amounts.ComputeExpectedTax(tax, m_first, m_last);
    const std::optional<CVfyTaxAmounts> engine = FromEngine(tax);
    if (!engine) return builtIn;
    m_usedLaws.insert(tax.item->GetTaxLaw());
    if (builtIn) LogMismatches(*tax.item, *builtIn, *engine);
    return engine;
}

// A tax that applies but has no result is unknown, not zero: the engine may not be allowed to correct it.
std::optional<CVfyTaxAmounts> CVfyExpectation::FromEngine(const CVfyPayItemAmts& tax) const {
    if (!m_engineWorked) return std::nullopt;
    if (!tax.Total(m_first, m_last).recalculate) return CVfyTaxAmounts();
    const std::int32_t law = tax.item->GetTaxLaw();
    if (!(m_kind == Kind::Taxes ? m_taxes : m_wageBases).contains(law)) return std::nullopt;
    const auto valueIn = [law](const CVfyEmpAmts::CentsByLaw& values) {
        return values.contains(law) ? BalFromCents(values.at(law)) : BalType();
    };
    return CVfyTaxAmounts{valueIn(m_taxes), valueIn(m_wageBases), valueIn(m_incomes)};
}

void CVfyExpectation::LogMismatches(const CCPayItem& item, const CVfyTaxAmounts& builtIn,
                                    const CVfyTaxAmounts& engine) const {
    const auto compare = [&](BalType CVfyTaxAmounts::*value, const char* what, const char* ours, const char* theirs) {
        if (builtIn.*value == engine.*value) return;
        Log::Error(
            "%s - Mismatch in %s information from Payroll Tax Engine Wage base correction. Tax Id %d, Payroll "
            "item %d, Name %s for employee %s. %s from VX :  %I64d %s from PTE  %I64d",
            m_caller, what, item.GetTaxLaw(), item.GetRecNum(), item.GetName(), m_amounts.GetEmployee().GetName(), ours,
            BalToCents(builtIn.*value), theirs, BalToCents(engine.*value));
    };
    if (m_kind == Kind::Taxes) return compare(&CVfyTaxAmounts::tax, "Tax", "Tax", "Tax");
    compare(&CVfyTaxAmounts::wageBase, "Wage base", "Wagebase", "Wabebase");
    compare(&CVfyTaxAmounts::income, "ISTT", "ISTT", "ISTT");
}

void CVfyExpectation::LogUnusedLaws() const {
    if (!m_compare) return;
    const auto log = [&](const CVfyEmpAmts::CentsByLaw& values, const char* what) {
        for (const auto& [law, cents] : values) {
            if (m_usedLaws.contains(law)) continue;
            Log::Error("%s - Additional Tax items detected in PTE correction for employee %s. Tax id %d. %s %I64d",
                       m_caller, m_amounts.GetEmployee().GetName(), law, what, cents);
        }
    };
    log(m_taxes, "Tax calculated");
    log(m_wageBases, "Wage base Value");
    log(m_incomes, "ISTT Value");
}
