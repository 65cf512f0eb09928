/*
 * Plays the service's staff, who change a company's records between its exchanges. Work takes a
 * snapshot of the holdings, picks one kind of change and lets the matching method apply it through
 * m_staff. Many changes also leave an ID in m_changed or m_added. These are inserted only after
 * the staff call has returned, so a refused change leaves no trace there.
 */
#include "tests/simulation/provider.h"

#include "app/host/localservice.h"
#include "host/ofxmodel/codes.h"

#include <algorithm>
#include <ctime>
#include <stdexcept>

using host::ServiceHoldings;
using std::to_string;

namespace {

// %F gives year, month and day with leading zeros, so these texts sort by date, which Work relies
// on.
std::string DayOf(std::time_t now) {
    char text[16];
    std::strftime(text, sizeof text, "%F", std::localtime(&now));
    return text;
}

} // namespace

std::string Provider::ChangePerson(const ServiceHoldings& held) {
    // The newest person is the most likely to have no paychecks.
    const ServiceHoldings::Person& person = Pick(2) ? held.people.back() : held.people[Pick(held.people.size())];
    const std::int64_t id = person.id;
    switch (Pick(3)) {
    case 0: return "added person " + to_string(m_staff.AddEmployee("Ann", NewName()));
    case 1:
        m_staff.RenameEmployee(id, "Bo", NewName());
        m_changed.insert("person " + to_string(id));
        return "renamed person " + to_string(id);
    default:
        m_staff.DeleteEmployee(id);
        // A deleted person is recorded by unique ID, a renamed one by number. The reference stays
        // valid after the deletion because it points into the snapshot.
        m_changed.insert(person.uniqueId);
        return "deleted person " + to_string(id);
    }
}

// A company cannot have a second item for a tax or for direct deposit, nor be without the first.
std::string Provider::ChangeItem(const ServiceHoldings& held) {
    const ServiceHoldings::Item& item = Pick(2) ? held.items.back() : held.items[Pick(held.items.size())];
    // Items for a tax or direct deposit always take case 0, a rename, and draw no random number
    // here.
    switch (item.kind == "TAXITEM" || item.kind == "DIRDEPITEM" ? 0 : Pick(3)) {
    case 0:
        m_staff.RenameItem(item.id, NewName());
        m_changed.insert("item " + to_string(item.id));
        return "renamed item " + to_string(item.id);
    case 1: return "added item " + to_string(m_staff.AddItem(NewName(), item.id)) + " like " + to_string(item.id);
    default:
        m_staff.DeleteItem(item.id);
        m_changed.insert(item.uniqueId);
        return "deleted item " + to_string(item.id);
    }
}

std::string Provider::ChangePaycheck(const ServiceHoldings& held, const std::string& day) {
    const ServiceHoldings::Entry& paycheck = held.paychecks[Pick(held.paychecks.size())];
    const std::string name = "paycheck " + to_string(paycheck.id);
    // A voided paycheck can only get a new memo or number, so it is never voided or returned
    // again. Otherwise 4 and 5 both reach the default, which makes adding a paycheck twice as
    // likely as each other change.
    switch (Pick(paycheck.voided ? 2 : 6)) {
    case 0: m_staff.SetPaycheckMemo(paycheck.id, NewName()); return "changed the memo of " + name;
    case 1: m_staff.SetCheckNumber(paycheck.id, to_string(Pick(100'000))); return "changed the number of " + name;
    case 2:
        m_staff.VoidPaycheck(paycheck.id);
        m_added.undated.insert(paycheck.id); // the void does not undo a new date in the company file
        m_added.settled.insert(paycheck.uniqueId);
        return "voided " + name;
    case 3:
        m_added.transactions.insert(m_staff.ReturnDeposit(paycheck.id, day, "Account closed"));
        m_added.settled.insert(paycheck.uniqueId);
        return "returned the deposit of " + name;
    default:
        const std::int64_t id = m_staff.AddPaycheck(Pick(2) ? day : paycheck.date, paycheck.id);
        m_added.paychecks.insert(id);
        return "added paycheck " + to_string(id) + " like " + name;
    }
}

std::string Provider::ChangeTransaction(const ServiceHoldings& held, const std::string& day) {
    // With no transactions there is nothing to edit, so one is added; this also keeps Pick below
    // from getting a size of 0.
    if (held.transactions.empty() || Pick(3) == 0) {
        const std::int64_t item = held.items[Pick(held.items.size())].id;
        const std::int64_t id = m_staff.AddAdjustment(day, item, static_cast<std::int64_t>(1 + Pick(100'00)));
        m_added.transactions.insert(id);
        return "added transaction " + to_string(id) + " for item " + to_string(item);
    }
    const ServiceHoldings::Entry& transaction = held.transactions[Pick(held.transactions.size())];
    // A liability check without a unique ID only gets a new memo. A deletion is recorded by unique
    // ID, which this one does not have.
    const bool isWithdrawal = transaction.type == OELiabilityCheckTx && transaction.uniqueId.empty();
    const bool deletes = !isWithdrawal && Pick(2);
    if (deletes) m_staff.DeleteTransaction(transaction.id);
    else m_staff.SetTransactionMemo(transaction.id, NewName());
    m_changed.insert(deletes ? transaction.uniqueId : "transaction " + to_string(transaction.id));
    return (deletes ? "deleted transaction " : "changed the memo of transaction ") + to_string(transaction.id);
}

// Neither change concerns a single record, so m_changed and m_added stay as they are.
std::string Provider::ChangeAccount() {
    if (Pick(2)) {
        m_staff.Warn(warningTitle, "Pay in by Friday.");
        return "left a warning";
    }
    m_staff.SetLegalName(NewName());
    return "changed the legal name";
}

std::string Provider::Work(std::uint64_t seed, std::int64_t now) {
    // Seeding on each call makes the step depend on its arguments and the current holdings, not on
    // how many numbers earlier steps drew.
    m_random.seed(seed);
    const ServiceHoldings held = m_service.Holdings(m_userId);
    // This also protects the call of front() below and the choice in ChangePaycheck, which need at
    // least one paycheck.
    if (held.paychecks.empty()) return "nothing has arrived yet";
    // The later date wins: with today at 2026-03-02 and a first paycheck of 2026-03-05, the change
    // is dated 2026-03-05.
    const std::string day = std::max(DayOf(now), held.paychecks.front().date); // not before the service began
    try {
        // Of ten values, people, items and transactions get two each, the account gets one, and 7
        // to 9 go to paychecks.
        switch (Pick(10)) {
        case 0:
        case 1: return ChangePerson(held);
        case 2:
        case 3: return ChangeItem(held);
        case 4:
        case 5: return ChangeTransaction(held, day);
        case 6: return ChangeAccount();
        default: return ChangePaycheck(held, day);
        }
    } catch (const std::runtime_error& refusal) {
        // A refusal is an ordinary outcome of a random choice, so it is returned as text and the
        // simulation goes on.
        return std::string("refused: ") + refusal.what();
    }
}
