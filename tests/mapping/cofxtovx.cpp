#include "mapping/cofxtovx.h"

#include "app/example/services.h"
#include "exchange/payrolllevelhandler.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/journalengine/faults.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/account.h"
#include "host/storehost/refuse.h"
#include "mapping/predownload.h"
#include "mapping/pscpchk.h"
#include "mapping/pscutil.h"
#include "resources/forms.h"
#include "service/psidqueries.h"
#include "tests/fixture/download.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/infile.h"

#include <functional>

namespace {

using download::PaycheckMod;
using download::Transactions;
using testing::ContainerEq;

OEPayrollAmount Dollars(std::int64_t cents) { return VXBalTypeToOfxPayrollAmount(BalFromCents(cents)); }

TransRecord Head(std::uint32_t record) {
    TransRecord head;
    EXPECT_TRUE(TransTable().Load(record, head));
    return head;
}

// The elements of a stored paycheck, without those that identify its record.
sent::Elements Contents(std::uint32_t record) {
    sent::Elements elements = infile::Paycheck(record);
    for (const char* own : {"VXUNIQUEID", "CREATETIMESTAMP", "MODTIMESTAMP", "CLEARED"}) elements.erase(own);
    for (auto& [name, value] : elements)
        if (name.ends_with("QUANTITY") && value == "0.00") value = "0"; // one that was never entered comes back as zero
    return elements;
}

std::map<std::int64_t, std::int64_t> Balances() {
    std::map<std::int64_t, std::int64_t> balances;
    for (Statement rows("SELECT account, sum(amount) FROM line GROUP BY account"); rows.Step();)
        balances[rows.Int(0)] = rows.Int(1);
    return balances;
}

class PaycheckDownload : public BakeryTest {
public:
    PaycheckDownload() {
        example::GiveServices();
        download::MarkAllAsSent();
    }

    bool Apply(const OEPayCheckMod& change) {
        CPreDownloadDataManager().ProcessOfxPayCheck(&change);
        for (std::uint32_t i = 0; i < change.GetNumSalaryLine(); ++i)
            CPreDownloadDataManager().ProcessOfxSalaryLine(change.GetSalaryLine(i));
        for (std::uint32_t i = 0; i < change.GetNumHourlyWageLine(); ++i)
            CPreDownloadDataManager().ProcessOfxHourlyWageLine(change.GetHourlyWageLine(i));
        return OfxPayCheckModToVXTrans(&change, nullptr, nullptr, created);
    }
    static std::uint32_t WithID(std::uint32_t id) {
        return Transactions("payrollServiceID = " + std::to_string(id)).at(0);
    }
    static std::uint32_t PaycheckWith(const std::string& line) {
        return Transactions("view = 20 AND isVoid = 0 AND rec IN (SELECT trans FROM line WHERE " + line + ")").at(0);
    }
    // Returns a copy of the paycheck under an ID that the company doesn't have.
    static std::unique_ptr<OEPayCheckMod> NewLike(std::uint32_t record) {
        auto change = PaycheckMod(record);
        change->SetPayCheckID(std::to_string(newID));
        return change;
    }

    static constexpr std::uint32_t newID = 9000;
    const std::uint32_t paper = PaycheckWith("position = 0 AND amount <> 0");
    bool created = false;
};

TEST_F(PaycheckDownload, EveryPaycheckAndOpeningBalanceComesBack) {
    RunSql("UPDATE line SET amount = 0, wageBase = 0, incomeSubjectToTax = 0 WHERE trans = " + std::to_string(paper) +
           " AND payItem = (SELECT rec FROM pay_item WHERE name = 'Medicare Company')"); // of an exempt employee
    const auto balances = Balances();
    ASSERT_FALSE(Transactions("view = 22").empty());
    for (const std::uint32_t record : Transactions("view IN (20, 22)")) {
        SCOPED_TRACE(record);
        const sent::Elements before = Contents(record);
        const auto change = PaycheckMod(record);
        ASSERT_TRUE(RemoveTrans(NON_EXCLUSIVE, record));
        created = false;
        ASSERT_TRUE(Apply(*change));
        EXPECT_TRUE(created);
        const std::uint32_t restored = WithID(record);
        EXPECT_THAT(Contents(restored), ContainerEq(before));
        EXPECT_EQ(Head(restored).onlineState, ONLINE_SENT);
        EXPECT_EQ(Head(restored).payrollEverSent, EverSent);
        EXPECT_GT(GetPPayrollDynPrefs()->GetLocalNextPayCheckID(), record);
    }
    EXPECT_THAT(Balances(), ContainerEq(balances));
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(PaycheckDownload, AStoredPaycheckTakesOnlyItsTextsAndTheVoid) {
    sent::Elements expected = Contents(paper);
    const auto expect = [&](const char* element, const char* value) { expected.find(element)->second = value; };
    const auto change = PaycheckMod(paper);
    change->SetMemo("Corrected");
    change->GetPayCheckInfo()->SetCheckNumber("123456789012345678901234567890");
    change->SetDateTx(VXDateToOfxPayrollDateTime({1, 2, 2001}));
    change->SetAccountName(ofx::NoValue);
    change->SetAmount(Dollars(1));
    ASSERT_TRUE(Apply(*change));
    EXPECT_FALSE(created);
    EXPECT_TRUE(log.Has("the existing paycheck does not match"));
    expect("MEMO", "Corrected");
    expect("PAYCHKINFO.CHKNUM", "12345678901234567890123");
    EXPECT_THAT(Contents(paper), ContainerEq(expected));

    OEPayCheckMod bare; // without an amount there is nothing to compare
    bare.SetPayCheckID(std::to_string(paper));
    bare.SetMemo(ofx::EmptyText);
    ASSERT_TRUE(Apply(bare));
    expect("MEMO", ofx::NoValue);
    EXPECT_THAT(Contents(paper), ContainerEq(expected));

    change->SetVoid(true);
    ASSERT_TRUE(Apply(*change));
    change->SetVoid(false); // a void is final
    ASSERT_TRUE(Apply(*change));
    EXPECT_TRUE(Head(paper).isVoid);
    EXPECT_TRUE(Transactions("rec IN (SELECT trans FROM line WHERE amount <> 0) AND isVoid").empty());
}

TEST_F(PaycheckDownload, AClassThatTheUserDidNotChooseIsKept) {
    RunSql("UPDATE line SET payClass = 1 WHERE trans = ?", paper);
    const sent::Elements before = Contents(paper);
    ASSERT_NE(before.find("CLASS")->second, ofx::NoValue);
    const auto change = PaycheckMod(paper); // its names are not resolved
    ASSERT_TRUE(OfxPayCheckModToVXTrans(change.get(), nullptr, nullptr, created));
    EXPECT_THAT(Contents(paper), ContainerEq(before));
}

// An upload carries the paycheck's class only if all lines have it.
TEST_F(PaycheckDownload, AClassThatWasNotSentIsKept) {
    CClass other(CClass::newRecord);
    ASSERT_TRUE(other.SaveQualifiedName("Market stall", 0));
    const auto ownClass = [&] {
        Statement line("SELECT payClass FROM line WHERE position = 0 AND trans = ?");
        line.Bind(1, paper).Step();
        return line.Int(0);
    };
    RunSql(
        "UPDATE line SET payClass = CASE position WHEN 0 THEN 1 ELSE ? END WHERE trans = ?", other.GetRecNum(), paper);
    ASSERT_TRUE(Apply(*PaycheckMod(paper)));
    EXPECT_EQ(ownClass(), 1);

    RunSql("UPDATE line SET payClass = 1 WHERE trans = ?", paper);
    const auto change = PaycheckMod(paper);
    change->SetClass(ofx::NoValue); // removed at the service
    ASSERT_TRUE(Apply(*change));
    EXPECT_EQ(ownClass(), 0);
}

TEST_F(PaycheckDownload, OnlyTheServicesVoidEndsTheWaitOfAnUnansweredOrVoidPaycheck) {
    for (const char* waiting : {"payrollEverSent = 2", "isVoid = 1"}) {
        SCOPED_TRACE(waiting);
        RunSql("UPDATE trans SET isVoid = 0");
        const auto change = PaycheckMod(paper);
        Statement("UPDATE trans SET onlineState = 1, " + std::string(waiting)).Step();
        const std::uint8_t mark = Head(paper).payrollEverSent;
        ASSERT_TRUE(Apply(*change));
        EXPECT_EQ(Head(paper).onlineState, ONLINE_TO_SEND);
        EXPECT_EQ(Head(paper).payrollEverSent, mark);
        change->SetVoid(true);
        ASSERT_TRUE(Apply(*change));
        EXPECT_EQ(Head(paper).onlineState, ONLINE_SENT);
        EXPECT_EQ(Head(paper).payrollEverSent, EverSent);
        download::MarkAllAsSent();
    }
}

TEST_F(PaycheckDownload, AFaultyNewPaycheckStoresNothing) {
    using Change = OEPayCheckMod;
    const auto addUnknown = [](auto* line, std::int64_t cents) {
        line->SetPayrollItemID("32000");
        line->SetAmount(Dollars(cents));
        return line;
    };
    const std::pair<const char*, std::function<void(Change&)>> cases[] = {
        {"ID 0", [](Change& c) { c.SetPayCheckID("0"); }},
        {"ID marker", [](Change& c) { c.SetPayCheckID(ofx::NoValue); }},
        {"negative ID", [](Change& c) { c.SetPayCheckID("-7"); }},
        {"highest ID", [](Change& c) { c.SetPayCheckID("4294967295"); }},
        {"ID past 32 bits", [](Change& c) { c.SetPayCheckID("4294967297"); }},
        {"type", [](Change& c) { c.SetPayCheckType(static_cast<OEPayCheckType>(2)); }},
        {"employee past 16 bits", [](Change& c) { c.SetEmployeeID("65537"); }},
        {"date", [](Change& c) { c.SetDateTx(VXDateToOfxPayrollDateTime({})); }},
        {"amount", [](Change& c) { c.SetAmount(Dollars(1)); }},
        {"salary item", [&](Change& c) { c.AppendSalaryLine(addUnknown(new OESalaryLine, 100)); }},
        {"hourly item", [&](Change& c) { c.AppendHourlyWageLine(addUnknown(new OEHourlyWageLine, 0)); }},
        {"other item", [&](Change& c) { c.AppendAdjustmentLine(addUnknown(new OEAdjustmentLine, 0)); }},
        {"tax item", [&](Change& c) { c.AppendTaxLine(addUnknown(new OETaxLine, 0)); }},
        {"deposit item",
         [](Change& c) { c.GetDirectDepositLine(0)->SetPayrollItemID(c.GetTaxLine(0)->GetPayrollItemID()); }},
        {"account number",
         [](Change& c) {
             c.GetDirectDepositLine(0)->GetDirectDepositAccount()->GetBankAccountTo()->SetAccountID(
                 std::string(28, '1'));
         }},
        {"no line", [](Change&) { RefuseNext("NewPayLine"); }},
        {"setter", [](Change&) { RefuseNext("SetMemo"); }},
        {"employee locked", [](Change&) { Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement}); }},
        {"line not written",
         [](Change&) { Refuse(StoreOperation::Write, {.table = "line"}, 1, lockHeldElsewhere, 2); }},
        {"commit", [](Change&) { Refuse(StoreOperation::End); }},
    };
    const std::uint32_t deposit = PaycheckWith("ddAccountNumber <> ''");
    const auto all = Transactions("1");
    const std::uint32_t nextID = GetPPayrollDynPrefs()->GetLocalNextPayCheckID();
    for (const auto& [what, spoil] : cases) {
        SCOPED_TRACE(what);
        const auto change = NewLike(deposit);
        spoil(*change);
        EXPECT_FALSE(Apply(*change));
        EXPECT_EQ(Transactions("1"), all);
        EXPECT_EQ(GetPPayrollDynPrefs()->GetLocalNextPayCheckID(), nextID);
        EXPECT_TRUE(HeldLocks().empty());
    }
    const auto change = NewLike(deposit);
    change->AppendSalaryLine(addUnknown(new OESalaryLine, 0)); // is skipped
    EXPECT_TRUE(Apply(*change));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetLocalNextPayCheckID(), newID + 1);
}

TEST_F(PaycheckDownload, AFailedReadCreatesNoSecondAndNoIncompletePaycheck) {
    const auto stored = PaycheckMod(paper), added = NewLike(paper);
    const std::size_t before = Transactions("1").size();
    ASSERT_TRUE(Apply(*stored)); // resolves the names
    for (const OEPayCheckMod* change : {stored.get(), added.get()}) {
        bool applied = false;
        for (std::int32_t skip = 0; !applied; ++skip) {
            ASSERT_EQ(Transactions("1").size(), before) << skip;
            Refuse(StoreOperation::Read, {}, 1, lockHeldElsewhere, skip);
            applied = OfxPayCheckModToVXTrans(change, nullptr, nullptr, created);
            ClearRefusals();
        }
    }
    EXPECT_EQ(Transactions("1").size(), before + 1);
    sent::Elements expected = Contents(paper);
    expected.find("PAYCHKID")->second = std::to_string(newID);
    ASSERT_TRUE(RemoveTrans(NON_EXCLUSIVE, paper)); // it would count for the year to date of its copy
    EXPECT_THAT(Contents(WithID(newID)), ContainerEq(expected));
}

TEST_F(PaycheckDownload, ACompanyWithDirectDepositOnlyTakesNoNewPaycheck) {
    const auto change = NewLike(paper);
    const auto all = Transactions("1");
    const UploadLevel level{CPayrollLevelHandler(CPayrollLevelHandler::DirectDepositLevel)};
    EXPECT_TRUE(Apply(*change));
    EXPECT_TRUE(created);
    EXPECT_EQ(Transactions("1"), all);
}

TEST_F(PaycheckDownload, APaycheckFromAnAccountThatTheFileLacksIsBookedOnTheServiceAccount) {
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    const auto change = NewLike(paper);
    change->SetAccountName("Old Bank");
    ASSERT_TRUE(Apply(*change));
    EXPECT_EQ(Contents(WithID(newID)).find("ACCTNAME")->second, "Checking");

    CPreDownloadDataManager names;
    GetPPayrollDynPrefs()->SetServiceLiabAccnt(CAccnt(), nullptr);
    EXPECT_TRUE(names.ProcessOfxPayCheck(change.get())); // the stored one has its account
    change->SetPayCheckID(std::to_string(newID + 1));
    desk.AnswerText("Old Bank");
    EXPECT_FALSE(names.ProcessOfxPayCheck(change.get()));
}

TEST_F(PaycheckDownload, ACopyOfAConverterOutlivesItsSource) {
    const auto change = PaycheckMod(paper);
    change->SetMemo("By the copy");
    auto source = std::make_unique<COFXPayCheckToCPaycheck>(change.get(), paper);
    COFXPayCheckToCPaycheck copy(*source);
    source.reset();
    EXPECT_EQ(copy.Convert(), 0);
    EXPECT_EQ(Contents(paper).find("MEMO")->second, "By the copy");
    EXPECT_EQ(COFXPayCheckToCBeginBal(change.get(), paper).Convert(), E_FAIL); // another kind of transaction
}

} // namespace
