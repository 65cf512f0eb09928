// End-to-end test: after a first successful send over the network, the records at the payroll service match the
// company file field by field.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "host/journalengine/records.h"
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/parser.h"
#include "host/postings/transaction.h"
#include "host/windows/machine.h"
#include "service/psmark.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/infile.h"

#include <sqlite3.h>
#include <filesystem>
#include <map>

namespace {

using sent::Elements;
using testing::ContainerEq;

// Parses a record that the service has stored.
Elements ParseRecord(const std::string& text) {
    // The parser reads only complete responses, so the single record gets the elements that would
    // surround it in one.
    const std::string whole = "<OFX><PAYROLLMSGSRSV1><PAYROLLUPDATERS><PAYROLLUPDATEDATA>" + text +
                              "</PAYROLLUPDATEDATA></PAYROLLUPDATERS></PAYROLLMSGSRSV1></OFX>";
    OEBuffer buffer;
    buffer.Append(whole.data(), static_cast<std::uint32_t>(whole.size()));
    OEFileRs file;
    EXPECT_EQ(OESimpleParser().Parse(&buffer, &file), OEParseGood);
    const OEPayrollUpdateData* const data = file.GetResponse(0)->GetMessageSet(0)->GetSync(0)->GetPayrollUpdateData();
    return sent::Of(data ? data->GetContent().children.at(0).object : nullptr);
}

// The values are those of the kind column in the service's file, so the order of the names must
// not change.
enum Kind : std::int64_t { Person, Item, Paycheck, Transaction };

using Records = std::map<std::pair<std::int64_t, std::int64_t>, Elements>; // by kind and ID

// Returns the records that the service has stored for a company.
Records Account(const std::string& folder, const std::string& userId) {
    Records records;
    sqlite3* file = nullptr;
    EXPECT_EQ(sqlite3_open((folder + "/" + userId + ".account").c_str(), &file), SQLITE_OK);
    // SQLite calls this once for each row and hands on the pointer to the records. It captures
    // nothing, so it can serve as a C callback, and it returns 0 because any other value would end
    // the query.
    const auto add = [](void* to, int, char** values, char**) {
        const std::pair key(std::stoll(values[0]), std::stoll(values[1]));
        Elements elements = ParseRecord(values[2]);
        elements.erase("I.PAYSTUBINFO");
        static_cast<Records*>(to)->emplace(key, std::move(elements));
        return 0;
    };
    // The service's own withdrawals are skipped, because the company downloads them and does not send them.
    constexpr const char* sent = "SELECT kind, id, text FROM record WHERE kind < 3 OR "
                                 "(kind = 3 AND text NOT LIKE '%<ONSERVICE>Y%')";
    EXPECT_EQ(sqlite3_exec(file, sent, add, &records, nullptr), SQLITE_OK);
    sqlite3_close(file);
    return records;
}

constexpr const char* payrollTransactions = "view IN (20, 21, 22, 23, 32)";

// Sends an example company to a service that runs locally, then compares the service's file with
// the company file. A test calls Open, SaveAll and SendAndCompare in this order.
class Received : public PayrollTest {
public:
    Received() : m_service((Folder() / "service").string()) {
        SetConnected(true);
        // Directs the send to the address of the local service.
        SetCatalogue("DirectDeposit", "DDEmpPayUrl", m_service.Address());
        desk.AllowBoxes();
        desk.OnDialog("pin", [](Values& values) {
            values["pin"] = "4711";
            return true;
        });
    }

    // All pay dates are in the future, so no deposit is too late for the bank.
    void Open(void (&make)(const std::string&, const example::Size&)) {
        // The newest pay date is 60 days ahead.
        make(":memory:", {.employees = 8, .payDates = 4, .newest = DateAdd(GetSystemDate(), 60)});
        example::GiveServices();
        host::CompanyIsOpen();
    }

    // Saves every payroll transaction again, so that old ones are sent too.
    static void SaveAll() {
        // `last` moves on only after a transaction has been saved, so the search goes on from the
        // record just handled.
        for (std::uint32_t at = 0, last = 0; (at = TransTable().LoadNext(last, m_row, payrollTransactions)) != 0;
             last = at) {
            std::unique_ptr<CTransaction> transaction;
            ASSERT_GE(CTransaction::Create(at, std::make_unique<TXNConfirm>(), transaction), 0);
            // The record number makes each memo different, so a memo that ended up on the wrong
            // transaction would show.
            transaction->SetMemo(("Seen " + std::to_string(at)).c_str());
            const host::EditResult saved = host::SaveTransaction(static_cast<CPayrollTransaction&>(*transaction));
            EXPECT_TRUE(saved) << at << ": " << saved.reason;
        }
    }

    // Returns the number of matching records of each kind.
    std::map<std::int64_t, std::int32_t> SendAndCompare() {
        // Read before the send, so that the service is compared with what the company had and not
        // with what the send added.
        Records expected = InFile();
        const host::SendReport report = host::SendPayroll();
        EXPECT_TRUE(report.sent) << report.status << " " << report.message;
        const std::vector<std::string> companies = m_service.Companies();
        // Unless exactly one company has arrived, the result is empty and every expected record is
        // reported as missing.
        Records held = companies.size() == 1 ? Account((Folder() / "service").string(), companies[0]) : Records();
        const Records now = InFile(); // with what the service has booked in the company's name
        for (const auto& [key, elements] : held)
            EXPECT_TRUE(now.contains(key)) << "nothing has kind " << key.first << " and ID " << key.second;
        std::map<std::int64_t, std::int32_t> same;
        for (auto& [key, elements] : expected) {
            SCOPED_TRACE("kind " + std::to_string(key.first) + ", ID " + std::to_string(key.second));
            const auto found = held.find(key);
            EXPECT_NE(found, held.end());
            if (found == held.end()) continue;
            // Taking the stamps also removes them from both records, so the comparison below
            // ignores them. The service may hold a later stamp, but not an earlier one.
            EXPECT_LE(TakeStamp(elements), TakeStamp(found->second)); // the send may number and mark a record first
            EXPECT_THAT(found->second, ContainerEq(elements));
            // Adds 1 only for an equal record. A difference is reported above, and the loop goes
            // on to the next record.
            same[key.first] += found->second == elements;
        }
        return same;
    }

private:
    // A record without a stamp counts as 0.
    static std::int64_t TakeStamp(Elements& record) {
        const auto stamp = record.extract("MODTIMESTAMP");
        return stamp ? std::stoll(stamp.mapped()) : 0;
    }
    // Builds the same keys as Account, from kind and service ID, but takes the elements from the
    // tables of the company file. This makes the two sets comparable record by record.
    static Records InFile() {
        Records records;
        NameRecord name;
        for (std::uint32_t at = 0; (at = NameRecord::Table().LoadNext(at, name, "type = 2")) != 0;) {
            const infile::Rows rows(at);
            records[{Person, rows.pay.PayrollServiceID}] = infile::Employee(rows);
        }
        PayItemRecord item;
        for (std::uint32_t at = 0; (at = PayItemRecord::Table().LoadNext(at, item)) != 0;)
            records[{Item, item.serviceId}] = infile::PayItem(at);
        TransRecord trans;
        // Transactions that have no service ID yet are left out, because they have no key to
        // compare by.
        for (std::uint32_t at = 0; (at = TransTable().LoadNext(at, trans, "payrollServiceID > 0")) != 0;) {
            // Paychecks of both views share one kind and need their own conversion.
            const bool isPaycheck = trans.view == TVIEW_PAYCHECK || trans.view == TVIEW_BEGINBALCHECK;
            records[{isPaycheck ? Paycheck : Transaction, trans.payrollServiceID}] =
                isPaycheck ? infile::Paycheck(at) : infile::Transaction(at);
        }
        return records;
    }

    host::LocalService m_service;
    // Static because SaveAll is static.
    static inline TransRecord m_row;
};

TEST_F(Received, WhatTheServiceReceivedOfTheBakery) {
    Open(example::MakeBakery);
    SaveAll();
    auto same = SendAndCompare();
    // All eight employees from Open must match. The lower limits below keep the test from passing
    // when hardly anything was sent, and a kind without any match reads as 0.
    EXPECT_EQ(same[Person], 8);
    EXPECT_GT(same[Item], 20);
    EXPECT_GT(same[Paycheck], 20);
    EXPECT_GT(same[Transaction], 1);
}

TEST_F(Received, WhatTheServiceReceivedOfTheGarage) {
    Open(example::MakeGarage);
    SaveAll();
    // The garage makes no demand on the number of other transactions, but those that it has are
    // still compared in SendAndCompare.
    auto same = SendAndCompare();
    EXPECT_EQ(same[Person], 8);
    EXPECT_GT(same[Item], 20);
    EXPECT_GT(same[Paycheck], 20);
}

} // namespace
