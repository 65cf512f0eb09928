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
// Changes the stored item's list under the item's lock. The changes on other objects of the item are not written.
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
    for (const std::uint32_t tax : RecordsWhere("type BETWEEN 6 AND 10")) taxes.push_back({tax});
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
    const auto join = [tax = static_cast<std::uint32_t>(GetRecNum())](std::vector<AffectedTax>& taxes) {
        if (!SetOf(taxes).contains(tax)) taxes.push_back({tax});
    };
    for (const std::uint32_t record : RecordsWhere("w2_tracking = 1 AND type NOT BETWEEN 6 AND 10")) {
        if (!ChangeTaxes(static_cast<std::int32_t>(record), join)) return false;
    }
    return transaction.Commit();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}
