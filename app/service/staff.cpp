#include "app/service/staff.h"

#include "app/service/account.h"
#include "app/service/judge.h"

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace staff {
namespace {

std::string Label(Kind kind, std::int64_t id) { return std::string(Of(kind).label) + " " + std::to_string(id); }

Kind KindOf(const OEDataObj& record) {
    for (std::size_t i = 0; i < kinds.size(); ++i)
        if (kinds[i].changed == record.GetType()) return static_cast<Kind>(i);
    throw std::runtime_error("A change must be an EMPMOD, PITEMMOD, PAYCHKMOD, PAYROLLTXMOD or COINFOMOD record.");
}

KeptRecord Existing(Account& account, Kind kind, std::int64_t id) {
    const auto kept = account.Find(kind, id);
    if (!kept || kept->deleted) throw std::runtime_error(Label(kind, id) + " does not exist at the payroll service.");
    return *kept;
}

// Anybody can send a record without a PIN, so the provider must not pass its content on as its own.
std::unique_ptr<OEDataObj> Trusted(Account& account, const KeptRecord& kept) {
    if (kept.withoutPin && account.IsRestricted())
        throw std::runtime_error(Label(kept.kind, kept.id) + " was sent without a PIN, so it cannot be relied on.");
    return ReadKept(kept);
}

void SetId(OEDataObj& record, Kind kind, std::int64_t id) {
    const std::string text = std::to_string(id);
    switch (kind) {
    case Kind::Person: return static_cast<OEEmployee&>(record).SetEmployeeID(text);
    case Kind::Item: return static_cast<OEPayrollItem&>(record).SetPayrollItemID(text);
    case Kind::Paycheck: return static_cast<OEPayCheck&>(record).SetPayCheckID(text);
    case Kind::Transaction: return static_cast<OEPayrollTx&>(record).SetPayrollTxID(text);
    case Kind::Company: throw std::runtime_error("Company information can only be changed, not added.");
    }
}

// The company could not create a record without these values.
bool IsComplete(Kind kind, const OEDataObj& record) {
    const auto has = [&](OETagID element) { return !ValueOf(record, element).empty(); };
    switch (kind) {
    case Kind::Person: return has(OE_ID_HALVPS_EMPNAME) || record.ValidateTag(OE_ID_HALVPS_ADDRINFO);
    case Kind::Item: return has(OE_ID_HALVPS_PITEMNAME) && !record.GetContent().children.empty();
    case Kind::Paycheck: return has(OE_ID_HALVPS_AMT) && has(OE_ID_HALVPS_ACCTNAME);
    case Kind::Transaction: return has(OE_ID_HALVPS_PAYROLLTXTYPE) && has(OE_ID_HALVPS_DTTX);
    case Kind::Company: break;
    }
    return true;
}

// The company applies only the header of a paycheck that it has already.
void DemandHeaderOnly(const OEDataObj& paycheck) {
    const auto& children = paycheck.GetContent().children;
    const bool hasLines = std::ranges::any_of(children, [](const auto& child) { return child.key >= OEContent::List; });
    if (hasLines || paycheck.ValidateTag(OE_ID_HALVPS_AMT) || paycheck.ValidateTag(OE_ID_HALVPS_DTTX) ||
        paycheck.ValidateTag(OE_ID_HALVPS_EMPID))
        throw std::runtime_error("A paycheck keeps its employee, date and amounts. Void it and add another one.");
}

void Store(Account& account, KeptRecord kept, OEDataObj& record, bool isNew) {
    if (kept.kind != Kind::Company && (kept.id < 1 || kept.id >= Of(kept.kind).highest))
        throw std::runtime_error("The record needs an ID from 1 to " + std::to_string(Of(kept.kind).highest - 1) + ".");
    if (isNew && !IsComplete(kept.kind, record))
        throw std::runtime_error(Named(kept.kind, record) + " is new and lacks values that a new record needs.");
    DemandRequired(record);
    Judge(account, true).Look(kept.kind, record, !isNew);
    if (kept.uniqueId.empty()) kept.uniqueId = ValueOf(record, OE_ID_HALVPS_VXUNIQUEID);
    kept.text = WriteRecord(record, kept.kind);
    account.Hold(kept);
}

bool Mentions(const OEDataObj& object, OETagID element, std::int64_t id) {
    return NumberOf(object, element) == id || std::ranges::any_of(object.GetContent().children, [&](const auto& child) {
               return Mentions(*child.object, element, id);
           });
}

void DemandUnused(Account& account, Kind kind, std::int64_t id) {
    for (const Kind user : {Kind::Person, Kind::Paycheck, Kind::Transaction}) {
        if (user == kind) continue;
        account.Each(user, [&](const KeptRecord& kept) {
            const bool counts = !kept.deleted && !(kept.withoutPin && account.IsRestricted());
            if (counts && Mentions(*ReadKept(kept), Of(kind).id, id))
                throw std::runtime_error(Label(kind, id) + " cannot be deleted: " + Label(user, kept.id) + " uses it.");
        });
    }
}

} // namespace

std::int64_t Add(Account& account, OEDataObj& record, std::int64_t model) {
    Account::RollbackOnExit change(account);
    const Kind kind = KindOf(record);
    if (model != 0) {
        const std::unique_ptr<OEDataObj> copy = Trusted(account, Existing(account, kind, model));
        DropValues(*copy, {OE_ID_HALVPS_VXUNIQUEID, OE_ID_HALVPS_CREATETIMESTAMP, OE_ID_HALVPS_MODTIMESTAMP,
                           OE_ID_HALVPS_VOID, OE_ID_HALVPS_CLEARED, OE_ID_HALVPS_PAYSTUBINFO});
        KeepRest(kind, record, *copy, true);
    }
    const std::int64_t id = account.NextId(kind);
    SetId(record, kind, id);
    // Without a unique ID, the company would take it for its own unanswered paycheck of the same employee and date.
    if (kind == Kind::Paycheck && ValueOf(record, OE_ID_HALVPS_VXUNIQUEID).empty())
        static_cast<OEPayCheck&>(record).SetVXUniqueID("service-" + std::to_string(id));
    Store(account, {.kind = kind, .id = id}, record, true);
    change.Commit();
    return id;
}

void Change(Account& account, OEDataObj& record) {
    Account::RollbackOnExit change(account);
    const Kind kind = KindOf(record);
    KeptRecord kept{.kind = kind, .id = kind == Kind::Company ? 0 : NumberOf(record, Of(kind).id).value_or(0)};
    const auto before = account.Find(kind, kept.id);
    const bool isNew = !before || before->deleted;
    if (!isNew) {
        if (kind == Kind::Paycheck) DemandHeaderOnly(record);
        KeepRest(kind, record, *Trusted(account, *before), true);
        kept.uniqueId = before->uniqueId;
        DropValues(record, {OE_ID_HALVPS_MODTIMESTAMP}); // the company would take the change for its own upload
    }
    Store(account, kept, record, isNew);
    change.Commit();
}

void Delete(Account& account, Kind kind, std::int64_t id) {
    if (kind == Kind::Paycheck || kind == Kind::Company)
        throw std::runtime_error("Only employees, payroll items and payroll transactions can be deleted.");
    Account::RollbackOnExit change(account);
    KeptRecord kept = Existing(account, kind, id);
    if (kind != Kind::Transaction) DemandUnused(account, kind, id);
    kept.text.clear();
    kept.deleted = true;
    account.Hold(kept);
    change.Commit();
}

std::int64_t ReturnDeposit(Account& account, std::int64_t paycheck, const OEPayrollDateTime& date,
                           const std::string& reason) {
    Account::RollbackOnExit change(account);
    const std::unique_ptr<OEDataObj> held = Trusted(account, Existing(account, Kind::Paycheck, paycheck));
    const auto& paid = static_cast<const OEPayCheck&>(*held);
    OEPayrollAmount deposits; // negative, as on the paycheck
    for (std::uint32_t i = 0; i < paid.GetNumDirectDepositLine(); ++i)
        deposits.Add(paid.GetDirectDepositLine(i)->GetAmount());
    const KeptRecord kept{.kind = Kind::Transaction,
                          .id = account.NextId(Kind::Transaction),
                          .uniqueId = "returned deposit of paycheck " + std::to_string(paycheck)};
    if (deposits.IsZero() || paid.GetVoid() || account.FindUnique(kept.kind, kept.uniqueId))
        throw std::runtime_error(Label(Kind::Paycheck, paycheck) + " has no direct deposit that could be returned.");

    OEPayrollTxMod returned; // without an account: the company books it on the one that the service withdraws from
    SetId(returned, kept.kind, kept.id);
    returned.SetPayrollTxType(OEDirectDepositTx);
    returned.SetDateTx(date);
    returned.SetDatePayPeriodEnd(paid.GetDatePayPeriodEnd());
    returned.SetEmployeeID(paid.GetEmployeeID());
    returned.SetEmployeeName(paid.GetEmployeeName());
    returned.SetMemo(reason);
    auto* const line = new OETxLine;
    returned.AppendTxLine(line);
    line->SetIsDirectDeposit(true);
    line->SetAmount(deposits);
    deposits.Negate();
    returned.SetAmount(deposits);
    Store(account, kept, returned, true);
    account.ReleaseDeposit(Existing(account, Kind::Paycheck, paycheck).uniqueId); // a void must not credit it again
    change.Commit();
    return kept.id;
}

} // namespace staff
