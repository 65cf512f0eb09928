#pragma once
// The totals that tax forms need by place: the county tax by county, and the unemployment taxes by state.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <map>

class PayrollItemInfo;

inline constexpr std::int32_t countyTaxLaw = 59;

struct CountyStateTaxTotals {
    double amount = 0;
    double taxableWagesAndTips = 0;
    Util::TString stateName;
    Util::TString countyName;
};

// The figures of one state. The two FUTA figures are those of its last transaction; the others are sums.
struct FUTASUITotals {
    double futaTax = 0;
    double futaWages = 0;
    double totalWages = 0;
    double suiTax = 0;
    double suiCreditWages = 0; // state unemployment wages, up to the FUTA limit for each employee
};

class PAYROLL_API CountyStateTaxAccumulator {
public:
    using CountyTotals = std::map<Util::TString, CountyStateTaxTotals>; // by the county's name

    void AccumulateTotals(const Util::TString& county, const PayrollItemInfo& item, double amount,
                          double taxableWagesAndTips);
    const CountyTotals& GetCountyTotals() const { return m_counties; }

    // These are always 0: the amounts are in the counties' totals.
    double GetAmount() const { return 0; }
    double GetTaxableWagesAndTips() const { return 0; }

private:
    CountyTotals m_counties;
};
