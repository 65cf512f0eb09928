#include "host/ledgerentries/taxability.h"

#include "host/ledgerentries/testing.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <set>

namespace {
// The item's row without its object's other changes.
bool WriteTaxes(std::int32_t item, const std::vector<AffectedTax>& taxes) {
    PayItemRecord before;
    const auto record = static_cast<std::uint32_t>(item);
    if (item <= 0 || !PayItemRecord::Table().Load(record, before)) return false;
    PayItemRecord now = before;
    now.affectedTaxes = taxes;
    return PayItemRecord::Table().Update(record, before, now);
}

std::vector<std::uint32_t> RecordsWhere(const char* condition) {
    std::vector<std::uint32_t> records;
    if (!CompanyFile::Active()) return records;
    Statement items("SELECT rec FROM pay_item WHERE deleted = 0 AND " + std::string(condition) + " ORDER BY rec");
    while (items.Step()) records.push_back(static_cast<std::uint32_t>(items.Int(0)));
    return records;
}

std::set<std::uint32_t> SetOf(const std::vector<AffectedTax>& taxes) {
    std::set<std::uint32_t> items;
    for (const AffectedTax& tax : taxes) items.insert(tax.item);
    return items;
}
} // namespace

bool PayItemTaxListHdrType::Read(std::int32_t) {
    PayItemRecord item;
    taxes_.clear();
    if (!record_ || !PayItemRecord::Table().Load(static_cast<std::uint32_t>(record_), item)) return false;
    taxes_ = std::move(item.affectedTaxes);
    return true;
}

CCPayItem PayItemTaxListHdrType::GetItem(std::int32_t index) const {
    if (index < 0 || index >= GetCount()) return CCPayItem();
    return CCPayItem(static_cast<std::int32_t>(taxes_[static_cast<std::size_t>(index)].item));
}

void PayItemTaxListHdrType::AddToList(const CCPayItem& tax) {
    const auto record = static_cast<std::uint32_t>(tax.GetRecNum());
    if (tax.IsValid() && !SetOf(taxes_).contains(record)) taxes_.push_back({record});
}

bool PayItemTaxListHdrType::Write() {
    return WriteTaxes(record_, taxes_);
}

std::vector<AffectedTax> DefaultTaxability(std::int32_t w2Tracking) {
    std::vector<AffectedTax> taxes;
    if (w2Tracking != wagesTracking) return taxes;
    for (const std::uint32_t tax : RecordsWhere("type BETWEEN 6 AND 10")) taxes.push_back({tax});
    return taxes;
}

bool IsTaxabilitySetToDefault(const CCPayItem* item, std::uint16_t, std::uint8_t) {
    return item && SetOf(item->Fields().affectedTaxes) == SetOf(DefaultTaxability(item->GetW2Tracking()));
}

std::int32_t CCPayItem::SetDefaultTaxability() {
    if (LedgerTests::defaultTaxabilityResult < 0) return LedgerTests::defaultTaxabilityResult;
    return IsValid() && WriteTaxes(GetRecNum(), DefaultTaxability(GetW2Tracking())) ? 0 : -1;
}

void CCPayItem::TaxSetDefaultItems() {
    if (!IsValid() || !IsTax()) return;
    for (const std::uint32_t record : RecordsWhere("w2_tracking = 1 AND type NOT BETWEEN 6 AND 10")) {
        PayItemTaxListHdrType taxes(CCPayItem(static_cast<std::int32_t>(record)));
        if (!taxes.Read()) continue;
        taxes.AddToList(*this);
        taxes.Write();
    }
}
