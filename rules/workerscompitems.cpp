#include "rules/workerscompitems.h"

#include "foundation/recordchange.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/recordstore/lists.h"
#include "service/psmark.h"

namespace {

constexpr std::int32_t createIfMissing = 1; // for CAccnt::FindSpecial

// Returns false if the item has to be sent and cannot get a service ID.
bool NumberAndMark(CCPayItem& item) {
    if (item.GetPayrollServiceID() == 0) item.SetPayrollServiceID();
    PSMarkToSend(&item);
    return item.GetPayrollServiceID() != 0 || !item.GetToSend();
}

// Runs `store` on a new item, inside a host transaction and with the list locked.
template <class Store>
bool WithNewItem(Store store) {
    CCPayItem item(CCPayItem::newRecord);
    const WriteLockGuard lock(item);
    const ListLockHolder list(EdListLockList(GetPayItemListPtr()));
    if (!lock || !list) return false;
    RollbackOnExit transaction;
    const ReadWatch reads;
    return transaction && store(item) && !reads.Failed() && transaction.Commit();
}

bool HasWorkersCompItem() { return CCPayItem().FindSpecialPayItem(WorkersComp).IsValid(); }

} // namespace

bool ProvideWorkersCompItem() {
    if (HasWorkersCompItem()) return true;
    return WithNewItem([](CCPayItem& item) {
        if (HasWorkersCompItem()) return true; // another user has just created it
        item.SetPayItemType(ContributionItem);
        item.SetSpecial(WorkersComp);
        item.SetExpenseAccount(CAccnt::FindSpecial(PayrollExpenses, createIfMissing));
        item.SetLiabilityAccount(CAccnt::FindSpecial(PayrollLiabilities, createIfMissing));
        return item.SetUniqueName("Workers Compensation") && item.SetupPaymentTemplate() >= 0 && NumberAndMark(item) &&
               item.Save();
    });
}

bool ChangeWorkersCompItem(std::int32_t record, const WorkersCompPolicy& policy) {
    CCPayItem item(record);
    ListLockHolder list;
    const auto edit = [&] {
        list.reset(EdListLockList(GetPayItemListPtr()));
        if (!list || !item.ValidateName(policy.itemName).Succeeded()) return false;
        item.SetTaxAuthority(policy.taxAuthority);
        item.SetStateID(policy.stateId);
        item.SetName(policy.itemName);
        item.SetPolicyExpiryDate(policy.expiry);
        return !item.NeedsToBeWritten() || NumberAndMark(item);
    };
    return ChangeRecord(item, edit) == RecordChange::Done;
}

bool CreateOvertimeItem(const char* name, BalType multiplier) {
    return WithNewItem([&](CCPayItem& item) {
        item.SetPayItemType(HourlyItem);
        item.SetOTMultiplier(multiplier);
        item.SetExpenseAccount(CAccnt::FindSpecial(PayrollExpenses, createIfMissing));
        item.SetW2Tracking(wagesTracking);
        return item.SetUniqueName(name) && NumberAndMark(item) && item.Save() && item.SetDefaultTaxability() >= 0;
    });
}
