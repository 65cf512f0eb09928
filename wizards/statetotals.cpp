#include "wizards/statetotals.h"

#include "host/hostbase/states.h"
#include "wizards/dollarsum.h"
#include "wizards/payiteminfo.h"

void CountyStateTaxAccumulator::AccumulateTotals(const Util::TString& county, const PayrollItemInfo& item,
                                                 double amount, double taxableWagesAndTips) {
    CountyStateTaxTotals& totals = m_counties[county];
    AddDollars(totals.amount, amount);
    AddDollars(totals.taxableWagesAndTips, taxableWagesAndTips);
    totals.stateName = item.GetState() != 0 ? StateNameFromStateType(item.GetState()) : Util::TString("NONE");
    totals.countyName = county;
}
