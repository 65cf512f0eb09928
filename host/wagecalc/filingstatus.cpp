#include "host/wagecalc/filingstatus.h"

#include "host/wagecalc/taxtable.h"

std::int32_t CStateWHFStatusPickList::mSetState(VxEnumerations::StateType state) const {
    const CTaxTable* table = CTaxTable::GetTaxTable();
    const TaxLaw* law = table ? table->GetLaw(StateWithholdingTax, CTaxTable::JurisdictionOfState(state), 0) : nullptr;
    return law ? law->statusVersion : 0;
}

std::int32_t CStateWHFStatusPickList::mSetState(std::int16_t locality) const {
    const CTaxTable* table = CTaxTable::GetTaxTable();
    const TaxLaw* law = table ? table->FindLocality(locality) : nullptr;
    return law ? law->statusVersion : 0;
}
