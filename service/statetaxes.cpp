#include "service/statetaxes.h"

#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/taxtable.h"
#include "service/servicestates.h"

bool IsRequiredTaxType(PayItemTypeType type, VxEnumerations::StateType state) {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    if (!TaxServiceIsInUse() || state == 0 || !table) return false;
    if (!VXPStateFieldNeeds(static_cast<std::int16_t>(type), state)) return false;
    const std::int32_t category = type == StateUnemploymentItem ? UnemploymentTax : DisabilityTax;
    const TaxLaw* const law = table->GetLaw(category, CTaxTable::JurisdictionOfState(state), 0);
    return law && law->present && (law->flags & TaxLaw::Required) != 0;
}

void GetApplicableOtherTaxesFromTaxTable(TaxBaseNestedTypesProvider::TaxLawID* laws,
                                         VxEnumerations::StateType workState, VxEnumerations::StateType residentState) {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    const auto append = [&](VxEnumerations::StateType state, bool work) {
        const std::int32_t jurisdiction = CTaxTable::JurisdictionOfState(state);
        for (std::int32_t i = 0; const TaxLaw* law = table->GetLaw(OtherTax, jurisdiction, i); ++i) {
            if (table->AppliesTo(law->law, jurisdiction, work)) *laws++ = law->law;
        }
    };
    if (table) append(workState, true);
    if (table && residentState != workState) append(residentState, false);
    *laws = 0;
}

bool IsLocalityUserDefined(std::int16_t locality) { return locality == otherLocalTax; }
