// Records that the payroll service needs in the company's lists: its vendor, and a payroll item for each state tax.
#include "service/psrecords.h"

#include "foundation/recordchange.h"
#include "host/corekit/log.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/taxtable.h"
#include "resources/texts/service.h"
#include "service/markandnumber.h"
#include "service/psmark.h"

#include <algorithm>
#include <optional>

namespace {

std::optional<TaxCategory> CategoryOf(PayItemTypeType type) {
    switch (type) {
    case StateWithholdingItem: return StateWithholdingTax;
    case StateDisabilityItem: return DisabilityTax;
    case StateUnemploymentItem: return UnemploymentTax;
    case OtherTaxItem: return OtherTax;
    default: return {};
    }
}

// Returns the existing payroll item for a tax, or an invalid item.
CCPayItem FindItem(PayItemTypeType type, VxEnumerations::StateType state, const TaxLaw& tax) {
    const auto itemType = static_cast<std::int16_t>(type);
    CCPayItem item;
    if (type == OtherTaxItem) {
        item.SetLocality(tax.locality);
        return item.FindLocalityPayItem();
    }
    if (type == StateWithholdingItem) return item.FindStatePayItem(itemType, state, CCPayItem::EitherPayer);
    return item.FindStatePayItem(
        itemType, state, tax.payer == TaxLaw::EmployeePays ? CCPayItem::EmployeePaid : CCPayItem::CompanyPaid);
}

// The service keeps the taxes that an addition affects, and sends them back with its next change of it. So it must
// learn of a new one.
bool MarkItemsThatAffect(const CCPayItem& tax) {
    const ReadWatch reads;
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        const std::int16_t type = item.GetPayItemType();
        if (type != AdditionItem && type != DeductionItem && type != ContributionItem) continue;
        CCPayItem marked(item.GetRecNum());
        if (marked.AffectsTax(tax.GetRecNum()) &&
            ChangeRecord(marked, [&] { return MarkAndNumber(marked); }) != RecordChange::Done)
            return false;
    }
    return !reads.Failed();
}

// Stores a new item together with its ID. Returns false if the write fails, or (with a message) if the list is in use.
bool StoreItem(CCPayItem& item) {
    const WriteLockGuard lock(item);
    LockReturnInfoType holder;
    const ListLockHolder list(EdListLockList(GetPayItemListPtr(), &holder));
    if (!list) {
        DelayedEdListInUseMsg(WhoHasTheLock(holder), GetPayItemListPtr());
        return false;
    }
    RollbackOnExit transaction;
    if (!transaction) return false;
    item.FixDiskRecord(1, 0, 0);
    item.SetPayrollServiceID();
    if (item.GetPayrollServiceID() != 0) PSMarkToSend(&item);
    item.SetupPaymentTemplate();
    return item.WriteToDisk(WriteNew) && item.TaxSetDefaultItems() && MarkItemsThatAffect(item) && transaction.Commit();
}

// Returns true if the company lacked an item for the tax and, with `create`, the item was created.
bool CreateStateTax(PayItemTypeType type, VxEnumerations::StateType state, const TaxLaw& tax, bool create) {
    if (tax.name.empty()) return false;
    const bool employeePays = tax.payer == TaxLaw::EmployeePays;
    const ReadWatch reads;
    const CCPayItem existing = FindItem(type, state, tax);
    if (reads.Failed()) return false; // the company may have the item
    if (existing.IsValid() && (existing.GetIsEmployeeRec() != 0) == employeePays) return false;
    if (!create) return true;
    CCPayItem item(CCPayItem::newRecord);
    if (!item.SetUniqueName(tax.name)) return false;
    item.SetPayItemType(static_cast<std::int16_t>(type));
    item.SetState(state);
    if (type == OtherTaxItem) item.SetLocality(tax.locality);
    item.SetIsEmployeeRec(employeePays);
    return StoreItem(item);
}

} // namespace

bool CreatePayrollServiceVendor() {
    CName vendor(CName::newRecord);
    const WriteLockGuard lock(vendor);
    vendor.SetName(ResourceText(text::ServiceVendorName));
    vendor.SetType(VendorName);
    if (vendor.Validate() < 0) { // the vendor already exists
        vendor.ClearNeedsToBeWritten();
        return true;
    }
    const ListLockHolder list(EdListLockList(GetNameListPtr()));
    if (list && vendor.Save()) return true;
    Log::Error("PS_ERROR: the payroll service's name was not added to the names");
    return false;
}

std::int16_t CreateStateTaxes(CLogFile*, PayItemTypeType* types, VxEnumerations::StateType state, bool create,
                              CreateStateTaxesType mode) {
    static constexpr PayItemTypeType allTypes[] = {
        StateWithholdingItem, StateDisabilityItem, StateUnemploymentItem, OtherTaxItem, endOfItemTypes};
    const CTaxTable* table = CTaxTable::GetTaxTable();
    if (state == 0 || !table) return 0;
    const std::int32_t jurisdiction = CTaxTable::JurisdictionOfState(state);
    std::int16_t count = 0;
    for (const PayItemTypeType* type = types ? types : allTypes; *type != endOfItemTypes; ++type) {
        const std::optional<TaxCategory> category = CategoryOf(*type);
        if (!category) {
            Log::CheckFailed("FALSE");
            continue;
        }
        for (std::int32_t i = 0; i < table->CountLaws(*category, jurisdiction); ++i) {
            const TaxLaw* tax = table->GetLaw(*category, jurisdiction, i);
            if (!tax || !tax->present || (mode != AllStateTaxes && !table->AcceptsLaw(tax->law))) continue;
            count = static_cast<std::int16_t>(count + CreateStateTax(*type, state, *tax, create));
        }
    }
    return count;
}
