#include "host/ledgerentries/taxability.h"

#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/testing.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"

#include <algorithm>
#include <set>

namespace {
// Changes the stored item's tax list under the item's lock. Unsaved changes on other objects of the item are not
// written.
template <class Change>
bool ChangeTaxes(std::int32_t record, Change change) {
    CPayItem item(record);
    if (!item.IsValid()) return false;
    const WriteLockGuard lock(item);
    if (!lock) return false;
    RollbackOnExit transaction;
    if (!transaction) return false;
    change(item.EditFields().affectedTaxes);
    return (!item.NeedsToBeWritten() || item.Save()) && transaction.Commit();
}

bool WriteTaxes(std::int32_t item, const std::vector<AffectedTax>& taxes) {
    return ChangeTaxes(item, [&](std::vector<AffectedTax>& stored) { stored = taxes; });
}

std::string IsTaxCondition() {
    return "type BETWEEN " + std::to_string(FederalTaxItem) + " AND " + std::to_string(OtherTaxItem);
}

std::vector<std::uint32_t> RecordsWhere(const std::string& condition) {
    std::vector<std::uint32_t> records;
    if (!CompanyFile::Active()) return records;
    Statement items("SELECT rec FROM pay_item WHERE deleted = 0 AND " + condition + " ORDER BY rec");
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
    m_taxes.clear();
    if (!m_record || !PayItemRecord::Table().Load(static_cast<std::uint32_t>(m_record), item)) return false;
    m_taxes = std::move(item.affectedTaxes);
    return true;
}

CCPayItem PayItemTaxListHdrType::GetItem(std::int32_t index) const {
    if (index < 0 || index >= GetCount()) return CCPayItem();
    return CCPayItem(static_cast<std::int32_t>(m_taxes[static_cast<std::size_t>(index)].item));
}

void PayItemTaxListHdrType::AddToList(const CCPayItem& tax) {
    const auto record = static_cast<std::uint32_t>(tax.GetRecNum());
    if (tax.IsValid() && !SetOf(m_taxes).contains(record)) m_taxes.push_back({record});
}

bool PayItemTaxListHdrType::Write() { return WriteTaxes(m_record, m_taxes); }

std::vector<AffectedTax> DefaultTaxability(std::int32_t w2Tracking) {
    std::vector<AffectedTax> taxes;
    if (w2Tracking != wagesTracking) return taxes;
    for (const std::uint32_t tax : RecordsWhere(IsTaxCondition())) taxes.push_back({tax});
    return taxes;
}

bool IsTaxabilitySetToDefault(const CCPayItem* item, std::uint16_t, std::uint8_t) {
    return item && SetOf(item->GetAffectedTaxes()) == SetOf(DefaultTaxability(item->GetW2Tracking()));
}

std::int32_t CCPayItem::SetDefaultTaxability() {
    if (LedgerTests::defaultTaxabilityResult < 0) return LedgerTests::defaultTaxabilityResult;
    return IsValid() && WriteTaxes(GetRecNum(), DefaultTaxability(GetW2Tracking())) ? 0 : -1;
}

bool CCPayItem::TaxSetDefaultItems() try {
    if (!IsValid()) return false;
    if (!IsTax()) return true;
    RollbackOnExit transaction;
    if (!transaction) return false;
    const auto addTax = [tax = static_cast<std::uint32_t>(GetRecNum())](std::vector<AffectedTax>& taxes) {
        if (!SetOf(taxes).contains(tax)) taxes.push_back({tax});
    };
    const std::string isWage = "w2_tracking = " + std::to_string(wagesTracking) + " AND NOT (" + IsTaxCondition() + ")";
    for (const std::uint32_t record : RecordsWhere(isWage)) {
        if (!ChangeTaxes(static_cast<std::int32_t>(record), addTax)) return false;
    }
    return transaction.Commit();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}
