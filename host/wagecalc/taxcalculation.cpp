#include "host/wagecalc/taxtable.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr double itemRateUnitsInPerCent = 1000;

BalType PerCent(double value) {
    BalType rate = Double2Bal(value, BalQuantity);
    rate.flags |= BalType::Percentage;
    return rate;
}

// Returns the part of the gross pay that is still below the law's limit.
std::int64_t WagesUnderLimit(const TaxLaw& law, std::int64_t gross, std::int64_t before) {
    const std::optional<std::int64_t> limit = law.LimitInCents();
    return limit ? std::clamp<std::int64_t>(*limit - before, 0, std::max<std::int64_t>(gross, 0)) : gross;
}
} // namespace

std::int64_t TaxBaseProxy::Given(std::int32_t number) const {
    const auto found = m_given.find(number);
    return found == m_given.end() ? 0 : found->second;
}

std::optional<BalType> TaxBaseProxy::RateOf(const TaxLaw& law, bool byRateBox) const {
    if (byRateBox && !m_rateBox.empty()) return PerCent(std::strtod(m_rateBox.c_str(), nullptr));
    if (law.rateFromItem) return PerCent(static_cast<double>(Given(ItemRate)) / itemRateUnitsInPerCent);
    return law.rate;
}

void TaxBaseProxy::Calculate(bool byRateBox) {
    if (m_calculate) return SetResult(m_calculate(m_given));
    const TaxLaw* law = FindLaw(static_cast<std::int32_t>(Given(Law)));
    const std::optional<BalType> rate = law ? RateOf(*law, byRateBox) : std::nullopt;
    if (!rate || !rate->HasValue()) return SetResult({.error = true});
    const std::int64_t wages = WagesUnderLimit(*law, Given(Gross), Given(GrossBefore));
    SetResult({wages, BalToCents(BalMultiply(BalFromCents(wages), *rate))});
}

void TaxBaseProxy::SetResult(const Result& result) {
    m_wages = result.wages;
    m_tax = result.tax;
    m_error = result.error;
}

void TaxBaseProxy::cc_calcsdi() { Calculate(true); }

std::int64_t TaxBaseProxy::cc_calcwhtax() {
    SetResult(m_calculate ? m_calculate(m_given) : Result());
    return m_tax;
}

std::unique_ptr<CTaxTrackInfo> TaxBaseProxy::GetTaxTrackInfo(std::int32_t entry, std::uint32_t) const {
    const CTaxTrackInfo* info = FindTrackInfo(entry);
    return info ? std::make_unique<CTaxTrackInfo>(*info) : nullptr;
}

bool TaxBaseProxy::cc_GetMiscInfoOfLaw(std::int32_t, std::int32_t law, std::uint32_t taxDate,
                                       MiscInfoOfLaw& out) const {
    const TaxLaw* found = FindLaw(law);
    if (!found || found->effectiveBegin.IsZero()) return false;
    const DateType32 date = DateType32::FromRaw(taxDate);
    out = {date >= found->effectiveBegin && (found->effectiveEnd.IsZero() || date <= found->effectiveEnd),
           found->effectiveBegin, found->effectiveEnd};
    return true;
}
