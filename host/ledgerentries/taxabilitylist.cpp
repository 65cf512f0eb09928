#include "host/ledgerentries/taxability.h"
#include "host/ledgerentries/testing.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/records.h"

#include <algorithm>

namespace {
constexpr std::int32_t rowNameWidth = 42;
}

void CTaxabilityList::LoadFor(const CCPayItem& item) {
    m_rows.clear();
    const std::vector<AffectedTax> affected = item.GetAffectedTaxes();
    for (const CCPayItem& tax : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        if (!tax.IsTax()) continue;
        const bool affectsTax = std::ranges::count(affected, ReferenceTo(tax), &AffectedTax::item) != 0;
        m_rows.push_back({.item = tax, .name = CutToWidth(tax.GetName(), rowNameWidth), .affectsTax = affectsTax});
    }
}

bool CTaxabilityList::StoreFor(const CCPayItem& item) const {
    PayItemTaxListHdrType taxes(item);
    for (const Row& row : m_rows) {
        if (row.affectsTax) taxes.AddToList(row.item);
    }
    return taxes.Write();
}

CTaxabilityList::Row CTaxabilityList::GetItem(std::int32_t index) const {
    return index >= 0 && index < GetNumVisibleItems() ? m_rows[static_cast<std::size_t>(index)] : Row{};
}

void CTaxabilityList::SetItem(std::int32_t index, const Row& row) {
    if (index >= 0 && index < GetNumVisibleItems()) m_rows[static_cast<std::size_t>(index)] = row;
}

void CTaxabilityList::SetAffectsTax(std::int32_t index, std::uint8_t flag) {
    if (index >= 0 && index < GetNumVisibleItems()) m_rows[static_cast<std::size_t>(index)].affectsTax = flag;
}

// Wages are subject to every tax, and the user cannot change that.
void CNonGrossTaxabilityList::Initialize(std::int32_t w2Tracking, bool isNew) {
    const bool wages = w2Tracking == wagesTracking;
    for (Row& row : m_rows) {
        row.mayChange = !wages;
        if (isNew) row.affectsTax = wages;
    }
}

bool CNonGrossTaxabilityList::Fix(std::int32_t w2Tracking, Util::TString& changes) {
    if (w2Tracking != wagesTracking) return false;
    std::string names;
    for (Row& row : m_rows) {
        if (row.affectsTax) continue;
        row.affectsTax = 1;
        names += '\n' + row.name;
    }
    changes += names;
    return !names.empty();
}

void CNonGrossTaxabilityList::ListDependencies(std::int32_t, std::int32_t, Util::TString& first,
                                               Util::TString& second) const {
    first += LedgerTests::dependencies[0];
    second += LedgerTests::dependencies[1];
}

std::int32_t CNonGrossTaxabilityList::CheckConsistency() const { return LedgerTests::consistencyResult; }
