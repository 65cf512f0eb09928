// What the payroll service has received after a first good send, over the network and with everything that lies on the
// way, is what the company file holds, field by field.
#include "app/example/example.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "host/journalengine/records.h"
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/parser.h"
#include "host/windows/machine.h"
#include "include/foundation/psmark.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/infile.h"

#include <filesystem>
#include <map>
#include <sqlite3.h>

namespace {

using sent::Elements;
using testing::ContainerEq;

// A record as the service keeps it.
Elements Kept(const std::string& text) {
    const std::string whole = "<OFX><PAYROLLMSGSRSV1><PAYROLLUPDATERS><PAYROLLUPDATEDATA>" + text +
                              "</PAYROLLUPDATEDATA></PAYROLLUPDATERS></PAYROLLMSGSRSV1></OFX>";
    OEBuffer buffer;
    buffer.Append(whole.data(), static_cast<std::uint32_t>(whole.size()));
    OEFileRs file;
    EXPECT_EQ(OESimpleParser().Parse(&buffer, &file), OEParseGood);
    const OEPayrollUpdateData* const data =
        file.GetResponse(0)->GetMessageSet(0)->GetSync(0)->GetPayrollUpdateData();
    return sent::Of(data ? data->GetContent().children.at(0).object : nullptr);
}

enum Kind : std::int64_t { Person, Item, Paycheck, Transaction };

// The account of the only company, by kind and ID.
std::map<std::pair<std::int64_t, std::int64_t>, Elements> Account(const std::string& folder, const std::string& userId) {
    std::map<std::pair<std::int64_t, std::int64_t>, Elements> records;
    sqlite3* file = nullptr;
    EXPECT_EQ(sqlite3_open((folder + "/" + userId + ".account").c_str(), &file), SQLITE_OK);
    const auto add = [](void* to, int, char** values, char**) {
        const std::pair key(std::stoll(values[0]), std::stoll(values[1]));
        static_cast<decltype(records)*>(to)->emplace(key, Kept(values[2]));
        return 0;
    };
    EXPECT_EQ(sqlite3_exec(file, "SELECT kind, id, text FROM record WHERE kind < 4", add, &records, nullptr), SQLITE_OK);
    sqlite3_close(file);
    return records;
}

// Whichever example; answers how many records of each kind were compared.
template <class Example>
class Received : public Example {
public:
    Received() : service_((this->Folder() / "service").string()) {
        example::GiveServices();
        SetConnected(true);
        this->SetCatalogue("DirectDeposit", "DDEmpPayUrl", service_.Address());
        this->desk.AllowBoxes();
        this->desk.OnDialog("pin", [](Values& values) {
            values["pin"] = "4711";
            return true;
        });
    }

    std::map<std::int64_t, std::int32_t> SendAndCompare() {
        const host::SendReport report = host::SendPayroll();
        EXPECT_TRUE(report.sent) << report.status << " " << report.message;
        const std::vector<std::string> companies = service_.Companies();
        if (companies.size() != 1) return {};
        held_ = Account((this->Folder() / "service").string(), companies[0]);
        const std::size_t all = held_.size();
        NameRecord name;
        for (std::uint32_t at = 0; (at = NameRecord::Table().LoadNext(at, name, "type = 2")) != 0;) {
            const infile::Rows rows(at);
            Expect(Person, rows.pay.PayrollServiceID, infile::Employee(rows));
        }
        PayItemRecord item;
        for (std::uint32_t at = 0; (at = PayItemRecord::Table().LoadNext(at, item)) != 0;)
            Expect(Item, item.serviceId, infile::PayItem(at));
        TransRecord trans;
        for (std::uint32_t at = 0; (at = TransTable().LoadNext(at, trans, "payrollServiceID > 0")) != 0;) {
            const bool isPaycheck = trans.view == TVIEW_PAYCHECK || trans.view == TVIEW_BEGINBALCHECK;
            Expect(isPaycheck ? Paycheck : Transaction, trans.payrollServiceID,
                   isPaycheck ? infile::Paycheck(at) : infile::Transaction(at));
        }
        EXPECT_TRUE(held_.empty()) << held_.size() << " of " << all << " are not in the company file";
        return counts_;
    }

private:
    static std::int64_t TakeStamp(Elements& record) {
        const auto stamp = record.extract("MODTIMESTAMP");
        return stamp ? std::stoll(stamp.mapped()) : 0;
    }
    void Expect(Kind kind, std::int64_t id, Elements expected) {
        SCOPED_TRACE("kind " + std::to_string(kind) + ", ID " + std::to_string(id));
        const auto found = held_.find({kind, id});
        ASSERT_NE(found, held_.end());
        found->second.erase("I.PAYSTUBINFO");
        // The confirmation has taken the record's send mark away since, which moves its stamp.
        const std::int64_t received = TakeStamp(found->second);
        EXPECT_GT(received, 0);
        EXPECT_LE(received, TakeStamp(expected));
        EXPECT_THAT(found->second, ContainerEq(expected));
        held_.erase(found);
        ++counts_[kind];
    }

    host::LocalService service_;
    std::map<std::pair<std::int64_t, std::int64_t>, Elements> held_;
    std::map<std::int64_t, std::int32_t> counts_;
};

class BakeryReceived : public Received<BakeryTest> {};
class GarageReceived : public Received<GarageTest> {};

TEST_F(BakeryReceived, WhatTheServiceReceived) {
    auto compared = SendAndCompare();
    EXPECT_EQ(compared[Person], 8);
    EXPECT_GT(compared[Item], 20);
    EXPECT_EQ(compared[Paycheck], 6);
}

TEST_F(GarageReceived, WhatTheServiceReceived) {
    ASSERT_TRUE(MarkPayrollServiceTxs({1, 1, 2000}, nullptr, false, true, ClearEverSent)); // its cloud has nothing yet
    auto compared = SendAndCompare();
    EXPECT_GT(compared[Person], 0);
    EXPECT_GT(compared[Paycheck], 0);
}

} // namespace
