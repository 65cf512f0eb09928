// Valid downloads are damaged at random and go through a whole update. HOSTILE_SEEDS=N runs N seeds.
#include "host/companysettings/dynamicprefs.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/locks.h"
#include "tests/exchange/service.h"
#include "tests/sync/stores.h"
#include "tests/sync/withlocalservice.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <random>

namespace {

using namespace withservice;
using std::to_string;
using testing::IsEmpty;

class Mutator {
public:
    explicit Mutator(std::uint32_t seed) : m_random(seed) {}

    std::size_t Pick(std::size_t count) { return m_random() % count; }

    std::string Mutated(const std::string& text) {
        std::vector<std::string> elements = stores::Elements(text);
        for (std::size_t left = 1 + Pick(3); left > 0 && !elements.empty(); --left) Mutate(elements);
        std::string result;
        for (const std::string& element : elements) result += element;
        return result;
    }

    std::string notes; // what was changed

private:
    static std::string Tag(const std::string& element) { return element.substr(0, element.find('>') + 1); }

    std::string HostileValue() {
        static const std::vector<std::string> values{
            "0",
            "1",
            "2",
            "7",
            "26",
            "-1",
            "255",
            "32766",
            "32767",
            "32768",
            "65537",
            "2147483648",
            "4294967294",
            "4294967295",
            "4294967297",
            "9223372036854775807",
            "-9223372036854775808",
            "92233720368547758.07",
            "-999999999999.99",
            "0.000000001",
            "12.5%",
            "Y",
            "N",
            "^@~*",
            "__OFX_EMPTY_STRING__",
            "00000000",
            "20250231",
            "99991231",
            "19000101",
            "%s%n%d",
            "'; DROP TABLE trans; --",
            "a:b::c",
            "&lt;b&gt;&amp;",
            "\xff\xfe\x01",
            "Checking",
            "Rosa Albers",
            "Salary",
            std::string(300, 'x'),
            std::string(70'000, '9')};
        return values[Pick(values.size())];
    }

    void Mutate(std::vector<std::string>& elements) {
        // IDs and amounts decide the most, so they are looked for a few times.
        std::size_t at = Pick(elements.size());
        for (std::size_t tries = Pick(4); tries > 0; --tries) {
            if (!Tag(elements[at]).ends_with("ID>") && !Tag(elements[at]).ends_with("AMT>")) at = Pick(elements.size());
        }
        std::string& element = elements[at];
        const std::string other = elements[Pick(elements.size())];
        constexpr std::size_t shown = 60;
        notes += element.substr(0, shown) + " became ";
        switch (Pick(10)) {
        case 0:
        case 1: element.clear(); break;
        case 2: element += other; break;
        case 3: element = Tag(element) + other.substr(Tag(other).size()); break;
        case 4: element = Tag(other) + element.substr(Tag(element).size()); break;
        case 5:
            if (!element.empty()) element[Pick(element.size())] = static_cast<char>(Pick(256));
            break;
        default: element = Tag(element) + HostileValue();
        }
        notes += testing::PrintToString(element.substr(0, shown)) + "\n";
    }

    std::mt19937 m_random;
};

// Returns what is wrong with the records of the open company.
Texts Damage() {
    Texts found;
    for (const char* query :
         {"SELECT 'unbalanced ' || trans FROM line GROUP BY trans HAVING max(account) > 0 AND count(*) > 1 AND "
          "total(amount) <> 0",
          "SELECT 'no main line ' || rec FROM trans WHERE rec NOT IN (SELECT trans FROM line WHERE position = 0)",
          "SELECT 'stray line ' || rec FROM line WHERE trans NOT IN (SELECT rec FROM trans)",
          "SELECT 'paycheck without employee ' || trans FROM line JOIN trans ON trans.rec = trans WHERE view IN (20, "
          "22) "
          "AND position = 0 AND name NOT IN (SELECT rec FROM employee JOIN name USING (rec) WHERE NOT deleted)",
          "SELECT 'line without item ' || rec FROM line WHERE hasPayItem AND "
          "payItem NOT IN (SELECT rec FROM pay_item WHERE NOT deleted)",
          "SELECT 'half an employee ' || rec FROM employee WHERE rec NOT IN (SELECT rec FROM name)",
          "SELECT 'employee ID ' || PayrollServiceID FROM employee JOIN name USING (rec) WHERE NOT deleted "
          "GROUP BY 1 HAVING count(*) > 1 OR PayrollServiceID < 1",
          "SELECT 'item ID ' || service_id FROM pay_item WHERE NOT deleted AND service_id <> 0 "
          "GROUP BY 1 HAVING count(*) > 1 OR service_id < 0",
          "SELECT 'paycheck ID ' || payrollServiceID FROM trans WHERE view IN (20, 22) AND payrollServiceID <> 0 "
          "GROUP BY 1 HAVING count(*) > 1"}) {
        found.merge(Rows(query));
    }
    return found;
}

// The bakery has sent its payroll, and the staff have added, changed and deleted records of every kind.
class HostileDownload : public WithLocalService {
public:
    HostileDownload() : WithLocalService(Plan::TaxService, {4, 2, {}}) {}

    void SetUp() override {
        Hire("Gone");
        AddItem("Night shift");
        ASSERT_TRUE(Send().sent);
        const host::ServiceHoldings held = service.Holdings(userId);
        WorkAtTheService(held);
        records = stores::TextsSince(AccountPath(), held.token);
        records.push_back("<EMPDELID>" + to_string(held.people.back().id));
        records.push_back("<PITEMDELID>" + to_string(held.items.back().id));
        records.push_back("<PAYROLLTXDELID>1");
        oldToken = to_string(held.token);
        MakeSecondCopy();
        for (const std::int16_t id : {form::ChooseAccount::Id, form::ChooseName::Id, form::ChooseClass::Id,
                                      form::ChooseItem::Id, form::ChooseCode::Id}) {
            desk.OnForm(id, [](FormDriver& form) { form.CloseBox(); });
        }
    }

    // Applies the download to a fresh copy of the file.
    bool Apply(const std::string& download) {
        host::CloseCompany();
        std::filesystem::copy_file(Path("second"), Path("first"), std::filesystem::copy_options::overwrite_existing);
        host::OpenCompany(Path("first"), "Rosa");
        FakeService hostile;
        hostile.more = "<PAYROLLUPDATEDATA>" + download + "</PAYROLLUPDATEDATA>";
        OETestHooks::Get().posts.clear();
        const bool updated = Update().updated;
        host::RunMessages();
        EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken().str(), updated ? hostile.token : oldToken);
        EXPECT_EQ(CompanyFile::Active()->Depth(), 0);
        EXPECT_THAT(HeldLocks(), IsEmpty());
        EXPECT_THAT(Damage(), IsEmpty());
        return updated;
    }

    // The counters follow the service's before the download is applied.
    static stores::Records Stored() {
        stores::Records all = stores::OfFile();
        std::erase_if(
            all["company"], [](const auto& field) { return field.first.find(".LocalNext") != std::string::npos; });
        return all;
    }

    template <class Run>
    static void ForEachSeed(Run run) {
        const char* const wanted = std::getenv("HOSTILE_SEEDS");
        const auto seeds = static_cast<std::uint32_t>(wanted ? std::stoul(wanted) : 150);
        std::uint32_t applied = 0;
        for (std::uint32_t seed = 1; seed <= seeds; ++seed) {
            SCOPED_TRACE("seed " + to_string(seed));
            Mutator mutator(seed);
            applied += run(mutator);
        }
        EXPECT_GT(applied, seeds / 10);
        EXPECT_GT(seeds - applied, seeds / 10);
    }

    std::vector<std::string> records; // none needs another
    std::string oldToken;

private:
    void WorkAtTheService(const host::ServiceHoldings& held) {
        staff.SetLegalName("Mill Bread Inc.");
        staff.RenameEmployee(1, "Bo", "Ray");
        OEEmployeeMod twin;
        twin.SetAddrInfo(new OEAddrInfo);
        twin.GetAddrInfo()->SetFirst("Twin");
        staff.Add(twin, 2);
        for (const auto& item : held.items) {
            if (item.name == "401(k)" || item.name == "Hourly") staff.AddItem("Other " + item.name, item.id);
            if (item.name == "NY - Unemployment Company") staff.RenameItem(item.id, "Unemployment");
            if (item.name != "Federal Withholding") continue;
            OEPayrollTxMod booked; // the first adjustment affects no account
            booked.SetAccountName("Payroll Expenses");
            booked.SetAmount(OEPayrollAmount(0, OEPrecisionInteger(-12'34, 2)));
            staff.Add(booked, staff.AddAdjustment("2025-03-12", item.id, 12'34));
        }
        staff.AddPaycheck("2025-03-12", 1);
        staff.AddPaycheck("2025-03-12", 2);
        staff.ReturnDeposit(Deposit(), "2025-03-12", "Account closed");
        staff.VoidPaycheck(2);
        staff.SetCheckNumber(3, "4711");
        staff.SetTransactionMemo(1, "Taxes");
    }
};

TEST_F(HostileDownload, ARecordThatIsRefusedLeavesNoTrace) {
    for (const std::string& record : records) ASSERT_TRUE(Apply(record)) << record;
    ASSERT_FALSE(Apply("<PAYCHKMOD><PAYCHKID>0</PAYCHKMOD>"));
    const stores::Records before = Stored();
    ForEachSeed([&](Mutator& mutator) {
        const std::string& record = records[mutator.Pick(records.size())];
        const std::string download = mutator.Mutated(record);
        SCOPED_TRACE(stores::Elements(record)[0] + "\n" + mutator.notes);
        if (Apply(download)) return true;
        EXPECT_THAT(stores::Differences(before, Stored()), IsEmpty());
        return false;
    });
}

TEST_F(HostileDownload, ATransactionStaysInBalance) {
    const std::string line = "<TXLINE><PITEMID>15<AMT>5.00</TXLINE></PAYROLLTXMOD>";
    for (const OEPayrollTxType type : {OELiabilityAdjustmentTx, OERefundTx, OEDirectDepositTx}) {
        const std::string head =
            "<PAYROLLTXMOD><PAYROLLTXID>9<DTTX>20250312<ACCTNAME>Checking<PAYROLLTXTYPE>" + to_string(type);
        EXPECT_TRUE(Apply(head + "<AMT>-5.00" + line)) << type;
        EXPECT_FALSE(Apply(head + "<AMT>-5.01" + line)) << type;
    }
    // A change that names no account keeps the stored one, so its lines need theirs too.
    EXPECT_TRUE(Apply("<PAYROLLTXMOD><PAYROLLTXID>1<PAYROLLTXTYPE>3<AMT>-5.00" + line));
    EXPECT_EQ(Number("SELECT count(*) FROM line WHERE abs(amount) = 500 AND account > 0"), 2);
}

TEST_F(HostileDownload, AWholeDownloadLeavesOnlyWholeRecords) {
    std::string valid;
    for (const std::string& record : records) valid += record;
    ASSERT_TRUE(Apply(valid));
    ForEachSeed([&](Mutator& mutator) {
        const std::string download = mutator.Mutated(valid);
        SCOPED_TRACE(mutator.notes);
        return Apply(download);
    });
}

} // namespace
