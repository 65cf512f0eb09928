/*
 * Turns a company's books and its account at the service into maps of named records and fields,
 * and compares two such maps. For the books, OfFile names rows by service IDs, AddRows copies
 * their columns with references resolved, and AddLists then adds the lists that AddRows skips. For
 * an account, TextsSince reads the stored texts, Elements splits them and Flattened turns tags
 * into paths. OfFile reads whichever company is open, so its result has to be taken before another
 * one is opened. Differences needs two maps of the same kind, because one kind names fields by
 * table and column and the other by tag path.
 */
#include "tests/sync/stores.h"

#include "host/ledgerentries/payitem.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <algorithm>
#include <memory>
#include <set>
#include <stdexcept>

namespace stores {
namespace {

using std::to_string;

// --- the company file

std::string TextOf(const std::string& query, std::int64_t record) {
    // A reference that finds no record becomes "none", so two files with different dangling
    // numbers still agree.
    Statement row(query);
    return std::string(row.Bind(1, record).Step() ? row.Text(0) : "none");
}

std::string ItemId(std::int64_t record) { return TextOf("SELECT service_id FROM pay_item WHERE rec = ?", record); }

// Replaces a record number by the name or service ID of that record.
std::string Resolved(const std::string& field, const Statement& row, int column) {
    static const std::map<std::string, std::set<std::string>> references{
        {"name",
         {"line.name", "line.employee", "line.customerJob", "trans.payee", "pay_item.tax_authority",
          "pay_year.employee"}},
        {"account",
         {"line.account", "pay_item.expense_account", "pay_item.liability_account",
          "payroll_preferences.ServiceLiabAccnt"}},
        {"class", {"line.payClass", "employee.Class"}},
        {"pay_item", {"line.payItem", "pay_year.payItem"}}};
    // These references are compared by name, because the same account or vendor can have another
    // record number in a second file.
    for (const auto& [table, fields] : references) {
        if (fields.contains(field)) return TextOf("SELECT name FROM " + table + " WHERE rec = ?", row.Int(column));
    }
    // A transaction has no name to compare here, so its service ID stands in for the record
    // number.
    if (field == "employee.LastCheckMaster")
        return TextOf("SELECT payrollServiceID FROM trans WHERE rec = ?", row.Int(column));
    // A zero counts as the same amount as a blank.
    if (field.ends_with("_state") && row.Int(column - 1) == 0) return "zero";
    // The test above looks at the column to the left, so it relies on each amount standing
    // directly before its "_state" column in the table.
    return std::string(row.Text(column));
}

// `key` is an SQL expression that names a row; `rest` selects the rows of the table, which is called "r".
void AddRows(Records& records, const std::string& table, const std::string& key, const std::string& rest) {
    // Record numbers, and the lists that AddLists reads.
    static const std::set<std::string> passed{
        "rec", "trans", "Earnings", "CustomItems", "LocalItems", "DirDepAccts", "affected_taxes"};
    // The names come in table order, the same order in which "r.*" delivers the values, so one
    // index serves both.
    std::vector<std::string> columns;
    for (Statement all("SELECT name FROM pragma_table_info('" + table + "')"); all.Step();)
        columns.emplace_back(all.Text(0));
    // The key is selected after "r.*" and is therefore the last column, whatever tables `rest`
    // joins.
    for (Statement row("SELECT r.*, " + key + " FROM " + table + " r " + rest); row.Step();) {
        // Tables that use the same key add to one record, as name and employee do. The table
        // prefix keeps their fields apart. Two rows of one table with the same key would overwrite
        // each other, so a key has to be unique within its table.
        Fields& fields = records[std::string(row.Text(row.Columns() - 1))];
        for (std::size_t i = 0; i < columns.size(); ++i) {
            const std::string field = table + "." + columns[i];
            if (!passed.contains(columns[i])) fields[field] = Resolved(field, row, static_cast<int>(i));
        }
    }
}

// A zero amount is "zero" whatever its flags are. Otherwise the flags count too: value 1500 with
// flags 2 gives "1500/2".
std::string Amount(const BalType& amount) {
    return amount.value == 0 ? "zero" : to_string(amount.value) + "/" + to_string(amount.flags);
}

// Joins each list into one text in the employee's own order, so the same entries in another order
// count as a difference. Payroll items appear by service ID, since their record numbers differ
// between files.
void AddLists(Fields& fields, const CPayrollEmployee& employee) {
    std::string earnings, custom, local, accounts;
    for (std::int16_t i = 0; i < employee.GetNumEarnings(); ++i)
        earnings +=
            ItemId(employee.GetEarningsPayItem(i).GetRecNum()) + " " + Amount(employee.GetEarningsAmount(i)) + ";";
    for (std::int16_t i = 0; i < employee.GetNumCustomItems(); ++i) {
        custom += ItemId(employee.GetCustomItemsPayItem(i).GetRecNum()) + " " +
                  Amount(employee.GetCustomItemsAmount(i)) + " " + Amount(employee.GetCustomItemsLimit(i)) + ";";
    }
    for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i) {
        local += ItemId(employee.GetLocalItemsPayItem(i).GetRecNum()) + " " +
                 to_string(employee.GetLocalItemsLocality(i)) + " " + employee.GetLocalItemsW2LocalName(i).str() + ";";
    }
    for (std::int16_t i = 0; i < employee.GetNumDirDep(); ++i) {
        const DirDepAcctTag account = employee.GetDirDepAcct(i);
        accounts += std::string(account.name) + " " + account.routingNumber + " " + account.accountNumber + " " +
                    to_string(account.kind) + " " + Amount(account.amount) + ";";
    }
    fields["employee.DirDepAccts"] = accounts;
    fields["employee.Earnings"] = earnings;
    fields["employee.CustomItems"] = custom;
    fields["employee.LocalItems"] = local;
}

// Collects the taxes in a set, so neither their order nor a repeated entry makes a difference.
void AddLists(Fields& fields, const CCPayItem& item) {
    std::set<std::string> taxes;
    for (const auto& tax : item.GetAffectedTaxes()) taxes.insert(ItemId(tax.item));
    taxes.erase(""); // a standard tax that was never numbered
    fields["pay_item.affected_taxes"] = testing::PrintToString(taxes);
}

// --- the account

// Names each value by its path. The second element with the same path ends in "#2", and so on.
Fields Flattened(const std::string& text) {
    // For "<A><B>1<B>2</A>" the result is "A.B" = "1" and "A.B#2" = "2". `open` holds the path
    // prefixes of the elements not yet closed, starting with an empty one for the top level.
    Fields fields;
    std::vector<std::string> open{""};
    std::map<std::string, std::int32_t> counts;
    for (const std::string& element : Elements(text)) {
        const std::size_t end = element.find('>');
        const std::string tag = element.substr(1, end - 1);
        if (tag.starts_with('/')) {
            // The name of the closing tag is not compared, so a value must come without a closing
            // tag; one would close its parent instead.
            open.pop_back();
            continue;
        }
        std::string path = open.back() + tag;
        // The count belongs to the full path including the parent's own number, so the children of
        // "A#2" are counted afresh.
        if (const std::int32_t count = ++counts[path]; count > 1) path += "#" + to_string(count);
        // An element without text counts as a container. It leaves no field of its own and needs a
        // closing tag to keep the later paths right.
        if (end + 1 == element.size()) open.push_back(path + ".");
        else fields[path] = element.substr(end + 1);
    }
    return fields;
}

// Removes each "#n" up to the next dot, or to the end if none follows: "A#2.B#3" becomes "A.B".
std::string WithoutCounts(std::string field) {
    for (std::size_t at = 0; (at = field.find('#', at)) != std::string::npos;)
        field.erase(at, field.find('.', at) - at);
    return field;
}

} // namespace

Records OfFile() {
    Records records;
    AddRows(records, "preferences", "'company'", "");
    AddRows(records, "payroll_preferences", "'company'", "");
    // The same expression names the rows of name and employee and the employee lists below, which
    // brings all three into one record.
    const std::string person = "'person ' || PayrollServiceID";
    AddRows(records, "name", person, "JOIN employee USING (rec) WHERE NOT deleted");
    AddRows(records, "employee", person, "JOIN name USING (rec) WHERE NOT deleted");
    AddRows(records, "pay_item", "'item ' || service_id", "WHERE NOT deleted AND service_id > 0");
    const std::string transaction = "iif(view IN (20, 22), 'paycheck ', 'transaction ') || payrollServiceID";
    AddRows(records, "trans", transaction, "WHERE payrollServiceID > 0");
    AddRows(records, "line",
            transaction + " || ', item ' || ifnull(service_id, 0) || ', line ' || "
                          "row_number() OVER (PARTITION BY trans, payItem ORDER BY position)",
            "JOIN trans t ON t.rec = trans LEFT JOIN pay_item i ON i.rec = payItem WHERE payrollServiceID > 0");
    // The left join keeps totals whose employee is not found, and printf shows their missing ID as
    // 0.
    AddRows(records, "pay_year",
            "printf('totals of person %d, item %d, %d/%d', PayrollServiceID, service_id, quarter, year)",
            "LEFT JOIN employee e ON e.rec = r.employee JOIN pay_item i ON i.rec = payItem");
    // This has to use the same keys as the calls above, or the lists would land in records of
    // their own.
    for (Statement all("SELECT rec, " + person + " FROM employee JOIN name USING (rec) WHERE NOT deleted"); all.Step();)
        AddLists(records[std::string(all.Text(1))], CPayrollEmployee(static_cast<std::int32_t>(all.Int(0))));
    for (Statement all("SELECT rec, 'item ' || service_id FROM pay_item WHERE NOT deleted AND service_id > 0");
         all.Step();)
        AddLists(records[std::string(all.Text(1))], CCPayItem(static_cast<std::int32_t>(all.Int(0))));
    return records;
}

std::vector<std::string> TextsSince(const std::string& path, std::int64_t token) {
    // Opening without the create flag keeps a wrong path from leaving a new, empty database
    // behind.
    sqlite3* file = nullptr;
    sqlite3_open_v2(path.c_str(), &file, SQLITE_OPEN_READWRITE, nullptr);
    const std::unique_ptr<sqlite3, int (*)(sqlite3*)> holder(file, sqlite3_close);
    std::vector<std::string> texts;
    // Without captures the lambda can serve as a C callback, so the list arrives through the void
    // pointer. Returning 0 lets the query go on to the next row.
    const auto take = [](void* to, int, char** values, char**) {
        static_cast<std::vector<std::string>*>(to)->emplace_back(values[0]);
        return 0;
    };
    const std::string query =
        "SELECT text FROM record WHERE NOT deleted AND changed > " + to_string(token) + " ORDER BY kind, id";
    // The exception copies the message before unwinding closes the file, which owns that text.
    if (sqlite3_exec(file, query.c_str(), take, &texts, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(file));
    return texts;
}

std::vector<std::string> Elements(const std::string& text) {
    std::vector<std::string> elements;
    for (const char letter : text) {
        // Text before the first tag becomes an element of its own, and an empty text gives no
        // elements. Nothing is dropped, so joining the elements gives the text back.
        if (letter == '<' || elements.empty()) elements.emplace_back();
        elements.back() += letter;
    }
    return elements;
}

Records OfAccount(const std::string& path) {
    Records records;
    for (const std::string& text : TextsSince(path, 0)) {
        Fields fields = Flattened(text);
        // A text with none of these IDs is the company information. The others are named by path
        // and ID, as in "PAYCHKMOD.PAYCHKID 12", so callers can select a kind by the start of the
        // name.
        std::string name = "company";
        for (const char* id : {"EMPMOD.EMPID", "PITEMMOD.PITEMID", "PAYCHKMOD.PAYCHKID", "PAYROLLTXMOD.PAYROLLTXID"}) {
            if (fields.contains(id)) name = id + (" " + fields[id]);
        }
        records[name] = std::move(fields);
    }
    return records;
}

std::map<std::string, std::string> Differences(const Records& first, const Records& second) {
    std::map<std::string, std::string> found;
    const auto value = [](const Fields& fields, const std::string& field) {
        const auto it = fields.find(field);
        // Printed strings have quotes around them, so a missing field cannot be mistaken for one
        // whose value is the word nothing.
        return it == fields.end() ? "nothing" : testing::PrintToString(it->second);
    };
    for (const auto& [name, fields] : second) {
        if (!first.contains(name)) found[name] = "only in the second";
    }
    for (const auto& [name, fields] : first) {
        const auto other = second.find(name);
        if (other == second.end()) found[name] = "only in the first";
        if (other == second.end() || other->second == fields) continue;
        // The union of both sides is needed to see fields that only the second one has.
        Fields both = fields;
        both.insert(other->second.begin(), other->second.end());
        for (const auto& entry : both) {
            const std::string one = value(fields, entry.first), two = value(other->second, entry.first);
            // Repeated elements share one entry once their counts are gone. try_emplace keeps the
            // first example found, and later records with the same field do not replace it.
            if (one != two) found.try_emplace(WithoutCounts(entry.first), name + ": " + one + ", then " + two);
        }
    }
    return found;
}

} // namespace stores
