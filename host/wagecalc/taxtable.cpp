#include "host/wagecalc/taxtable.h"

#include "host/ledgerentries/payitem.h"
#include "host/small/statereset.h"
#include "host/storehost/columns.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"

#include <algorithm>

namespace {
std::unique_ptr<CTaxTable>& Table() {
    static std::unique_ptr<CTaxTable> table;
    return table;
}
} // namespace

std::optional<std::int64_t> TaxLaw::LimitInCents() const {
    if (!limit || !limit->HasValue() || limit->IsPercentage()) return std::nullopt;
    return BalToCents(*limit);
}

std::int32_t TaxCategoryOf(std::int16_t payItemType) {
    switch (payItemType) {
    case StateWithholdingItem: return StateWithholdingTax;
    case StateDisabilityItem: return DisabilityTax;
    case StateUnemploymentItem: return UnemploymentTax;
    case OtherTaxItem: return OtherTax;
    default: return FederalWithholdingTax;
    }
}

CTaxTable* CTaxTable::GetTaxTable(bool) { return Table().get(); }

CTaxTable& CTaxTable::Fill(TaxTableData data) {
    if (!Table()) Table() = std::make_unique<CTaxTable>();
    Table()->m_data = std::move(data);
    return *Table();
}

void CTaxTable::Remove() { Table().reset(); }

std::int32_t CTaxTable::GetTaxTableStatus(DateType32 date) const {
    if (date < m_data.validFrom) return TooOld;
    if (m_data.validUntil.IsZero() || date <= m_data.validUntil) return Usable | Current;
    return date <= m_data.graceUntil ? Usable | InGracePeriod : 0;
}

std::int32_t CTaxTable::CountLaws(std::int32_t category, std::int32_t jurisdiction) const {
    return static_cast<std::int32_t>(std::ranges::count_if(
        m_data.laws, [&](const TaxLaw& law) { return law.category == category && law.jurisdiction == jurisdiction; }));
}

const TaxLaw* CTaxTable::GetLaw(std::int32_t category, std::int32_t jurisdiction, std::int32_t index) const {
    for (const TaxLaw& law : m_data.laws) {
        if (law.category == category && law.jurisdiction == jurisdiction && index-- == 0) return &law;
    }
    return nullptr;
}

const TaxLaw* CTaxTable::FindLaw(std::int32_t law) const {
    const auto found = std::ranges::find(m_data.laws, law, &TaxLaw::law);
    return found == m_data.laws.end() ? nullptr : &*found;
}

const TaxLaw* CTaxTable::FindLocality(std::int16_t locality) const {
    const auto found = std::ranges::find(m_data.laws, locality, &TaxLaw::locality);
    return locality == 0 || found == m_data.laws.end() ? nullptr : &*found;
}

bool CTaxTable::AcceptsLaw(std::int32_t law) const {
    const TaxLaw* found = FindLaw(law);
    return found && found->present;
}

bool CTaxTable::AppliesTo(std::int32_t law, std::int32_t jurisdiction, bool work) const {
    const TaxLaw* found = FindLaw(law);
    return found && found->jurisdiction == jurisdiction && (work ? found->appliesToWork : found->appliesToResident);
}

bool CTaxTable::Ask(std::int32_t law, std::int32_t property) const {
    const TaxLaw* found = FindLaw(law);
    if (!found) return false;
    if (property >= NeedsMisc1 && property <= NeedsMisc3) return found->needsMisc[property - NeedsMisc1];
    return property == RateFromItem && found->rateFromItem;
}

bool CTaxTable::ShowsRate(std::int32_t law) const {
    const TaxLaw* found = FindLaw(law);
    return found && found->showsRate;
}

bool CTaxTable::GetRate(std::int32_t law, BalType& rate) const {
    const TaxLaw* found = FindLaw(law);
    if (!found || !found->rate) return false;
    rate = *found->rate;
    return true;
}

bool CTaxTable::GetLimit(std::int32_t law, BalType& limit) const {
    const TaxLaw* found = FindLaw(law);
    if (!found || !found->limit) return false;
    limit = *found->limit;
    return true;
}

bool CTaxTable::StateRule(std::int32_t rule, std::int32_t jurisdiction) const {
    const auto found = m_data.stateRules.find(rule);
    return found != m_data.stateRules.end() && std::ranges::count(found->second, jurisdiction) > 0;
}

std::optional<std::int32_t> CTaxTable::GetTrackingEntry(std::int32_t w2Tracking) const {
    if (!m_data.tracking.contains(w2Tracking)) return std::nullopt;
    return w2Tracking;
}

const CTaxTrackInfo* CTaxTable::FindTrackInfo(std::int32_t entry) const {
    const auto found = m_data.tracking.find(entry);
    return found == m_data.tracking.end() ? nullptr : &found->second;
}

std::int32_t CTaxTrackInfo::AffectsLaw(std::int32_t law) const {
    constexpr std::int32_t defaultEffect = 16;
    const auto found = effects.find(law);
    return found == effects.end() ? defaultEffect : found->second;
}

// ---- free functions

void GetPayItemRateFromTable(std::int16_t, VxEnumerations::StateType, std::int16_t, std::int32_t, std::int16_t special,
                             std::int32_t, BalType& rate, DateType32) {
    if (special == FederalUnemployment && Table()) Table()->GetRate(FutaWithCreditLaw, rate);
}

bool VXPStateFieldNeeds(std::int16_t type, VxEnumerations::StateType state) {
    return Table() && Table()->CountLaws(TaxCategoryOf(type), CTaxTable::JurisdictionOfState(state)) > 0;
}

void MapCompanyPaidToMajorMinor(std::int32_t kind, std::uint8_t& major, std::uint8_t& minor) {
    major = kind == MajorHalf;
    minor = kind == MinorHalf;
}

void FindAllStatesLivedOrWorked(VxEnumerations::StateType (&states)[53], std::int16_t& count) {
    count = 0;
    if (!CompanyFile::Active()) return;
    Statement read("SELECT StateLived FROM employee e JOIN name n ON n.rec = e.rec WHERE n.deleted = 0 UNION "
                   "SELECT StateWorked FROM employee e JOIN name n ON n.rec = e.rec WHERE n.deleted = 0 ORDER BY 1");
    while (read.Step() && count < std::ssize(states)) {
        if (read.Int(0) != 0) states[count++] = static_cast<VxEnumerations::StateType>(read.Int(0));
    }
}

void CheckForNewTaxes() {} // does nothing: items are never created from the table automatically

const StateReset stateReset(CTaxTable::Remove);
