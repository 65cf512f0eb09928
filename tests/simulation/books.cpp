#include "tests/simulation/books.h"

#include "app/host/localservice.h"
#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/ledgerentries/name.h"
#include "host/ofxmodel/codes.h"
#include "host/storehost/fieldvalue.h"
#include "host/wagecalc/employee.h"
#include "tests/simulation/reader.h"

#include <algorithm>
#include <cstdio>

namespace {

std::string Dollars(std::int64_t cents) {
    const long long whole = std::abs(cents) / 100, part = std::abs(cents) % 100;
    char text[32];
    std::snprintf(text, sizeof text, "%s%lld.%02lld", cents < 0 ? "-" : "", whole, part);
    return text;
}

std::string Day(std::int64_t raw) {
    char text[32];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d", static_cast<int>(raw >> 16), static_cast<int>(raw >> 8 & 255),
                  static_cast<int>(raw & 255));
    return text;
}

// One entry of either side. Lines with a zero amount are left out.
class Entry {
public:
    explicit Entry(const std::string& start) : m_text(start) {}
    void Line(std::int64_t item, std::int64_t cents) {
        if (cents != 0) m_lines.push_back(" " + std::to_string(item) + ":" + Dollars(cents));
    }
    std::string Text() {
        std::ranges::sort(m_lines);
        for (const std::string& line : m_lines) m_text += line;
        return m_text;
    }

private:
    std::string m_text;
    Entries m_lines;
};

std::string Head(const char* kind, std::int64_t id, const std::string& uniqueId, std::int64_t person,
                 const std::string& date, std::int64_t cents, bool isVoid) {
    return std::string(kind) + " " + std::to_string(id) + " " + uniqueId + ", person " + std::to_string(person) + ", " +
           date + ", " + Dollars(cents) + (isVoid ? ", void;" : ";");
}

// Unique IDs are not compared: a person or item that a download has recreated has a new one in the company file.
std::string Record(const char* kind, std::int64_t id, const std::string& name) {
    return std::string(kind) + " " + std::to_string(id) + " " + name;
}

std::int64_t DepositItem(const host::ServiceHoldings& holdings) {
    const auto item = std::ranges::find(holdings.items, "DIRDEPITEM", &host::ServiceHoldings::Item::kind);
    return item == holdings.items.end() ? 0 : item->id;
}

bool IsWithdrawal(const host::ServiceHoldings::Entry& transaction) {
    return transaction.type == OELiabilityCheckTx && transaction.uniqueId.empty();
}

// A paycheck's deposits may name any payroll item or none, and those of a withdrawal name none.
std::int64_t DepositsOf(const host::ServiceHoldings::Entry& entry) {
    std::int64_t cents = 0;
    for (const auto& line : entry.lines)
        cents += line.kind == "DIRDEPLINE" || (line.kind == "TXLINE" && line.item == 0) ? line.cents : 0;
    return cents;
}

// --- the users' edits

// Returns 0 for other numbers, such as those in the provider's names, which have fewer digits.
std::int64_t EnteredNumber(std::string text) {
    std::erase_if(text, [](unsigned char character) { return !std::isdigit(character); });
    const std::int64_t number = text.empty() ? 0 : std::stoll(text) % UserEdits::numbers;
    return number < UserEdits::numbers / 10 ? 0 : number;
}

// Returns the amount of the first deduction in an employee's list.
std::string FirstAmountIn(const std::string& customItems) {
    EmployeeRecord employee;
    const std::vector<Field>& fields = EmployeeRecord::Table().Core().Fields();
    UnpackList(*std::ranges::find(fields, std::string_view("CustomItems"), &Field::name), customItems, &employee);
    return employee.customItems.empty() ? "" : std::to_string(employee.customItems.front().amount.value);
}

struct EditedField {
    std::string uniqueId; // of its record
    std::string name;     // with that
    std::string record;   // as the provider names it
    std::int64_t value;
    bool waits; // to be sent
};

std::vector<EditedField> EditedFields(const std::string& companyFile) {
    const struct {
        std::string columns;
        std::string from;
        std::vector<std::string> fields;
    } sources[] = {
        {"printf('%X-%d', rec, created), 'person ' || PayrollServiceID, ToSend",
         "name JOIN employee USING (rec) WHERE deleted = 0 AND type = " + std::to_string(EmployeeName),
         {"phone1", "CustomItems"}},
        {"printf('%X-%d', rec, created), 'item ' || service_id, to_send",
         "pay_item WHERE deleted = 0",
         {"name", "default_amount"}},
        {"trans || '-' || timeStamp, 'transaction ' || payrollServiceID, onlineState = " +
             std::to_string(ONLINE_TO_SEND),
         "trans t JOIN line l ON trans = t.rec AND position = 0 WHERE isVoid = 0 AND t.view = " +
             std::to_string(TVIEW_LIABCHECK),
         {"memo"}}};
    const Reader file(companyFile);
    std::vector<EditedField> found;
    for (const auto& source : sources) {
        for (const std::string& field : source.fields) {
            file.Each("SELECT " + source.columns + ", " + field + " FROM " + source.from, [&](const Reader::Row& row) {
                const std::string value = row.Text(3);
                const std::int64_t number = EnteredNumber(field == "CustomItems" ? FirstAmountIn(value) : value);
                found.push_back({row.Text(0), field + " of " + row.Text(0), row.Text(1), number, row.Int(2) != 0});
            });
        }
    }
    return found;
}

} // namespace

Books EntriesOfFile(const std::string& companyFile, Uploads uploads, const StaffRecords& ofStaff) {
    const Reader file(companyFile);
    Books books{.mayLackRecords = uploads == Uploads::AllInUse};
    const auto add = [&](const std::string& entry, bool optional) {
        books.all.push_back(entry);
        if (optional && uploads != Uploads::All) books.optional.push_back(entry);
    };
    const auto addRecord = [&](const char* kind) {
        return [&add, kind](const Reader::Row& row) { add(Record(kind, row.Int(0), row.Text(1)), row.Int(2) != 0); };
    };
    const bool depositsOnly = uploads == Uploads::Deposits; // such a company does not number its payroll items
    if (!depositsOnly) {
        file.Each("SELECT e.PayrollServiceID, n.name || CASE WHEN n.hidden THEN ', inactive' ELSE '' END, "
                  "n.hidden OR e.ReleaseDate > 0 FROM name n JOIN employee e USING (rec) WHERE n.deleted = 0 "
                  "AND n.type = " +
                      std::to_string(EmployeeName),
                  addRecord("person"));
        file.Each("SELECT n.service_id, n.name, 0 FROM pay_item n WHERE n.deleted = 0", addRecord("item"));
    }
    // The main line of a paycheck has the amount that is paid from the bank account. A transaction without amounts
    // counts as void: a download brings no other sign of a void payment.
    file.Each(
        "SELECT t.rec, t.payrollServiceID, t.timeStamp, t.view, e.PayrollServiceID, t.date, l.amount, "
        "t.isVoid OR NOT EXISTS (SELECT 1 FROM line WHERE trans = t.rec AND amount <> 0), "
        "t.isVoid AND NOT t.payrollEverSent FROM trans t "
        "JOIN line l ON l.trans = t.rec AND l.position = 0 LEFT JOIN employee e ON e.rec = l.name "
        "WHERE t.payrollServiceID > 0 AND t.isDraft = 0",
        [&](const Reader::Row& row) {
            const std::int64_t view = row.Int(3);
            const bool isPaycheck = view == TVIEW_PAYCHECK || view == TVIEW_BEGINBALCHECK;
            if (isPaycheck && Day(row.Int(5)) < ofStaff.firstPayday) return;
            // The service's own withdrawals have no unique ID at the service.
            const bool isStaffs = (isPaycheck ? ofStaff.paychecks : ofStaff.transactions).contains(row.Int(1));
            const std::string uniqueId = view == TVIEW_LIABCHECK || isStaffs ? "" : row.Text(0) + "-" + row.Text(2);
            const std::int64_t cents = view == TVIEW_PAYCHECK ? -row.Int(6) : row.Int(6);
            const std::string date = isPaycheck && ofStaff.undated.contains(row.Int(1)) ? "" : Day(row.Int(5));
            Entry entry(Head(isPaycheck ? "paycheck" : "transaction", row.Int(1), uniqueId, row.Int(4), date, cents,
                             row.Int(7) != 0));
            file.Each("SELECT i.service_id, l.amount FROM line l LEFT JOIN pay_item i ON i.rec = l.payItem "
                      "WHERE l.position > 0 AND l.minor = 0 AND " +
                          std::string(depositsOnly && isPaycheck ? "l.ddAccountNumber <> '' AND " : "") +
                          "l.trans = " + row.Text(0),
                      [&](const Reader::Row& line) { entry.Line(depositsOnly ? 0 : line.Int(0), line.Int(1)); });
            add(entry.Text(), row.Int(8) != 0);
        });
    std::ranges::sort(books.all);
    std::ranges::sort(books.optional);
    return books;
}

Entries EntriesOfService(const host::ServiceHoldings& holdings, Uploads uploads, const StaffRecords& ofStaff) {
    Entries entries;
    const std::int64_t depositItem = DepositItem(holdings); // the line of a returned deposit names no item
    if (uploads != Uploads::Deposits) {
        for (const auto& one : holdings.people)
            entries.push_back(Record("person", one.id, one.name + (one.inactive ? ", inactive" : "")));
        for (const auto& one : holdings.items) entries.push_back(Record("item", one.id, one.name));
    }
    const auto add = [&](const char* kind, const std::vector<host::ServiceHoldings::Entry>& all,
                         const std::set<std::int64_t>& staffs) {
        for (const auto& one : all) {
            // For a void the service receives only the void flag, so its amounts count as zero.
            const bool isPayment = &all == &holdings.transactions && one.type == OELiabilityCheckTx;
            const bool isUndated = &all == &holdings.paychecks && ofStaff.undated.contains(one.id);
            if (&all == &holdings.paychecks && one.date < ofStaff.firstPayday) continue;
            Entry entry(Head(kind, one.id, isPayment || staffs.contains(one.id) ? "" : one.uniqueId, one.person,
                             isUndated ? "" : one.date, one.voided ? 0 : one.cents, one.voided));
            for (const auto& line : one.lines) {
                const bool isOfPaycheck = &all == &holdings.paychecks;
                if (uploads == Uploads::Deposits && isOfPaycheck && line.kind != "DIRDEPLINE") continue;
                const std::int64_t item = line.item == 0 ? depositItem : line.item;
                entry.Line(uploads == Uploads::Deposits ? 0 : item, one.voided ? 0 : line.cents);
            }
            entries.push_back(entry.Text());
        }
    };
    add("paycheck", holdings.paychecks, ofStaff.paychecks);
    add("transaction", holdings.transactions, ofStaff.transactions);
    std::ranges::sort(entries);
    return entries;
}

std::set<std::string> WithdrawalsOfService(const host::ServiceHoldings& holdings) {
    std::set<std::string> found;
    for (const auto& one : holdings.transactions)
        if (IsWithdrawal(one)) found.insert(Head("withdrawal", one.id, "", 0, one.date, one.cents, one.voided));
    return found;
}

void Deposits::Observe(const host::ServiceHoldings& holdings, const StaffRecords& ofStaff, DateType32 today) {
    for (const auto& paycheck : holdings.paychecks) {
        if (ofStaff.paychecks.contains(paycheck.id) || m_voided.contains(paycheck.uniqueId)) continue;
        auto& [ordered, payDate] = m_ordered[paycheck.uniqueId];
        ordered = std::max(ordered, -DepositsOf(paycheck));
        if (!paycheck.voided || payDate.IsZero()) payDate = StringToDate(paycheck.date);
        if (!paycheck.voided) continue;
        m_voided.insert(paycheck.uniqueId);
        DateType32 cutoff = payDate; // the void can come with a new date, but the money moves on the old one
        for (std::int32_t left = 2; left > 0; left -= DateIsBusinessDay(cutoff) ? 1 : 0) cutoff = DateSub(cutoff, 1);
        if (today <= cutoff && !ofStaff.settled.contains(paycheck.uniqueId)) ordered = 0;
    }
    for (const auto& transaction : holdings.transactions)
        if (IsWithdrawal(transaction)) m_withdrawn[transaction.id] = DepositsOf(transaction);
}

void Deposits::TakeFirstUpload(const host::ServiceHoldings& holdings, StaffRecords& ofStaff) {
    for (const auto& paycheck : holdings.paychecks) {
        if (!m_ordered.contains(paycheck.uniqueId)) ofStaff.paychecks.insert(paycheck.id);
        if (paycheck.voided) m_voided.insert(paycheck.uniqueId);
    }
}

std::int64_t Deposits::Withdrawn() const {
    std::int64_t cents = 0;
    for (const auto& withdrawal : m_withdrawn) cents += withdrawal.second;
    return cents;
}

std::int64_t Deposits::Ordered() const {
    std::int64_t cents = 0;
    for (const auto& paycheck : m_ordered) cents += paycheck.second.cents;
    return cents;
}

void UserEdits::Observe(const std::string& companyFile) {
    if (m_fileIsLost) return;
    for (const EditedField& field : EditedFields(companyFile)) {
        std::int64_t& newest = m_newest[field.name];
        newest = std::max(newest, field.value);
    }
}

void UserEdits::FileIsLost(const std::string& companyFile) {
    m_newest.clear();
    for (const EditedField& field : EditedFields(companyFile))
        if (!field.waits) m_newest[field.name] = field.value;
    m_fileIsLost = true;
}

Entries UserEdits::Undone(const std::string& companyFile, const std::set<std::string>& changedByProvider) {
    Entries undone;
    for (const EditedField& field : EditedFields(companyFile)) {
        const std::int64_t newest = std::exchange(m_newest[field.name], field.value);
        if (field.value < newest && !changedByProvider.contains(field.record) &&
            !changedByProvider.contains(field.uniqueId))
            undone.push_back(field.name + ": " + std::to_string(field.value) + ", not " + std::to_string(newest));
    }
    m_fileIsLost = false;
    return undone;
}

Entries LeftOvers(const std::string& companyFile, Uploads uploads) {
    const Reader file(companyFile);
    Entries found;
    const auto check = [&](const std::string& what, const std::string& sql) {
        file.Each(sql, [&](const Reader::Row& row) { found.push_back(what + " " + row.Text(0)); });
    };
    check("still marked: transaction", "SELECT rec FROM trans WHERE onlineState = " + std::to_string(ONLINE_TO_SEND));
    if (uploads != Uploads::Deposits) {
        check(
            "still marked: person", "SELECT rec FROM employee JOIN name USING (rec) WHERE toSend <> 0 AND deleted = 0");
        check("still marked: payroll item", "SELECT rec FROM pay_item WHERE to_send <> 0 AND deleted = 0");
    }
    constexpr std::int32_t deletedItemsLogTable = 325, voidPaycheckLogTable = 326;
    check("still in a log: table", "SELECT tab || ', record ' || rec FROM raw WHERE tab IN " +
                                       InList({deletedItemsLogTable, voidPaycheckLogTable}));
    check("not balanced: transaction",
          "SELECT trans FROM line GROUP BY trans HAVING max(account) > 0 AND sum(amount) <> 0");
    check("twice the same service ID:",
          "SELECT payrollServiceID || ' of view ' || view FROM trans WHERE payrollServiceID > 0 "
          "GROUP BY view IN " +
              InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK}) + ", payrollServiceID HAVING count(*) > 1");
    file.Each("PRAGMA integrity_check", [&](const Reader::Row& row) {
        if (row.Text(0) != "ok") found.push_back("damaged: " + row.Text(0));
    });
    return found;
}

std::string Differences(const Books& file, const Entries& service) {
    std::string text;
    const auto list = [&](const char* where, const Entries& these, const Entries& those) {
        Entries only;
        std::ranges::set_difference(these, those, std::back_inserter(only));
        for (const std::string& entry : only) text += std::string(where) + entry + "\n";
    };
    // Returns whether it is a person or payroll item whose name the company file lacks, also under another ID.
    const auto isDeletedRecord = [&](const std::string& entry) {
        if (!entry.starts_with("person ") && !entry.starts_with("item ")) return false;
        const std::string name = entry.substr(entry.find(' ', entry.find(' ') + 1));
        return std::ranges::none_of(file.all, [&](const std::string& own) { return own.ends_with(name); });
    };
    Entries known, held = service;
    if (file.mayLackRecords) std::erase_if(held, isDeletedRecord);
    std::ranges::set_union(service, file.optional, std::back_inserter(known));
    list("only in the company file: ", file.all, known);
    list("only at the service:      ", held, file.all);
    return text;
}
