#pragma once
// The expected taxes or wage bases of one employee and period. They come from the payroll tax engine if the host uses
// it, else from the tax table. If the host wants both compared, differences are logged, and the engine's values count
// where it has any.
#include "wizards/adjustment.h"
#include "wizards/empamounts.h"

class CVfyExpectation {
public:
    using Kind = CVfyAdjustment::Kind;

    // `caller` is the name that log lines begin with. The engine computes only `items`, unless that is null.
    CVfyExpectation(const CVfyEmpAmts& amounts, DateType32 first, DateType32 last, Kind kind, const char* caller,
                    const CVfyEmpAmts::RecordSet* items = nullptr);

    std::optional<CVfyTaxAmounts> For(const CVfyPayItemAmts& tax); // nullopt if it cannot be computed
    bool ReturnsPayOfUnknownRate(const CVfyPayItemAmts& tax) const {
        return m_amounts.ReturnsPayOfUnknownRate(tax, m_first, m_last);
    }
    void LogUnusedLaws() const; // those of the engine that For was not called for

private:
    std::optional<CVfyTaxAmounts> FromEngine(const CVfyPayItemAmts& tax) const;
    void LogMismatches(const CCPayItem& item, const CVfyTaxAmounts& builtIn, const CVfyTaxAmounts& engine) const;

    const CVfyEmpAmts& m_amounts;
    DateType32 m_first, m_last;
    Kind m_kind;
    const char* m_caller;
    bool m_useEngine = false;
    bool m_compare = false;
    bool m_engineWorked = false;
    CVfyEmpAmts::CentsByLaw m_taxes, m_wageBases, m_incomes;
    std::set<std::int32_t> m_usedLaws;
};
