// The callbacks that the payroll core provides to lower-level modules.
#include "host/ledgerentries/hooks.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"

#include <tuple>

namespace {
// Returns the tax table's law that matches the item's type, state or locality, and payer.
std::int16_t LawOf(const CPayItem& item) {
    const CTaxTable* table = CTaxTable::GetTaxTable();
    if (!table || !item.IsTax()) return 0;
    const std::int32_t category = TaxCategoryOf(item.GetPayItemType());
    if (category == FederalWithholdingTax && item.GetSpecial() != FederalWithholding) return 0;
    const VxEnumerations::StateType state =
        item.GetPayItemType() == OtherTaxItem && item.GetState() == 0
            ? CPayItem::GetLocalityState(item.GetLocality())
            : item.GetState();
    const std::int32_t jurisdiction = CTaxTable::JurisdictionOfState(state);
    for (std::int32_t i = 0; const TaxLaw* law = table->GetLaw(category, jurisdiction, i); ++i) {
        const bool samePayer = (law->payer == TaxLaw::EmployeePays) == (item.GetIsEmployeeRec() != 0);
        if (samePayer && law->locality == item.GetLocality()) return static_cast<std::int16_t>(law->law);
    }
    return 0;
}

const TaxLaw* Describe(std::int32_t law) {
    const CTaxTable* table = CTaxTable::GetTaxTable();
    return table ? table->DescribeLaw(law) : nullptr;
}

bool IsSelfAdjusting(std::int32_t number) {
    const TaxLaw* law = Describe(number);
    return law && law->selfAdjusting;
}

bool IsQuarterlySelfAdjusting(std::int32_t number) {
    const TaxLaw* law = Describe(number);
    return law && law->quarterlySelfAdjusting;
}

VxEnumerations::StateType StateOfLocality(std::int16_t locality) {
    const CTaxTable* table = CTaxTable::GetTaxTable();
    const TaxLaw* law = table ? table->FindLocality(locality) : nullptr;
    return law ? CTaxTable::StateOfJurisdiction(law->jurisdiction) : 0;
}

// Does not notify the listeners of the employee's record, because this is not an edit.
bool StoreLastCheck(std::uint32_t employee, DateType32 date, std::uint32_t trans) {
    EmployeeRecord before;
    const bool stored = EmployeeRecord::Table().Load(employee, before);
    if (std::tie(date, trans) == std::tie(before.LastCheckDate, before.LastCheckMaster)) return true;
    EmployeeRecord now = before;
    now.LastCheckDate = date;
    now.LastCheckMaster = trans;
    return stored ? EmployeeRecord::Table().Update(employee, before, now)
                  : EmployeeRecord::Table().Insert(now, employee) != 0;
}

std::int32_t CountLines() { return static_cast<std::int32_t>(LineTable().Count()); }
std::int32_t CountTransactions() { return static_cast<std::int32_t>(TransTable().Count()); }

const bool known = [] {
    GetLedgerHooks().taxLaw = LawOf;
    GetLedgerHooks().isSelfAdjusting = IsSelfAdjusting;
    GetLedgerHooks().isQuarterlySelfAdjusting = IsQuarterlySelfAdjusting;
    GetLedgerHooks().localityState = StateOfLocality;
    SetLastCheckCall(StoreLastCheck);
    SetTransactionCounts(CountLines, CountTransactions);
    return true;
}();
} // namespace
