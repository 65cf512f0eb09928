#include "sync/downloadmanager.h"

#include "app/example/services.h"
#include "exchange/pspalvosession.h"
#include "exchange/queueguard.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/files.h"
#include "host/hostshell/messages.h"
#include "host/journalengine/store.h"
#include "host/storehost/refuse.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscpitem.h"
#include "mapping/pscptx.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "sync/psmanage.h"
#include "tests/fixture/download.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using download::PaycheckMod;
using download::Transactions;

std::string Rows(const std::string& query) {
    std::string text;
    for (Statement rows(query); rows.Step(); text += '\n')
        for (int column = 0; column < rows.Columns(); ++column) text.append(rows.Text(column)) += '|';
    return text;
}

// What a download can change, without record numbers and time stamps.
std::string Books() {
    return Rows("SELECT t.view, t.payrollServiceID, t.date, t.isVoid, t.onlineState, l.position, l.amount, l.memo "
                "FROM trans t LEFT JOIN line l ON l.trans = t.rec ORDER BY 1, 2, 3, 4, 5, 6, 7") +
           Rows("SELECT year, quarter, amount, wageBase FROM pay_year ORDER BY 1, 2, 3, 4") +
           Rows("SELECT LastCheckDate FROM employee ORDER BY 1") + Rows("SELECT name, deleted FROM name ORDER BY 1") +
           Rows("SELECT name, deleted FROM pay_item ORDER BY 1");
}

CPayrollEmployee Employee(std::int32_t id) {
    CPayrollEmployee employee;
    VXWendraEmpIDToEmp(employee, id);
    return employee;
}

CCPayItem Item(std::int32_t id) {
    CCPayItem item;
    VXWendraPayItemIDToPayItem(item, id);
    return item;
}

class DownloadManager : public BakeryTest {
public:
    static constexpr std::int16_t newID = 900;

    DownloadManager() {
        example::GiveServices();
        download::MarkAllAsSent();
        RunSql("UPDATE employee SET toSend = 0");
        RunSql("UPDATE pay_item SET to_send = 0");
        GetPPayrollDynPrefs()->SetWendraToken("17");
    }

    // Applies the download within an exchange, and returns the status that it recorded.
    PSStatErrCode Update(const std::function<void(CPayrollServiceManager&)>& prepare = [](auto&) {}) {
        PSStatErrCode code = PSStatNothing;
        {
            const QueueGuard queue(OstrelTransfer);
            PSPalvoSession session(queue.Get());
            CPayrollServiceManager& manager = *queue->GetPayrollServiceManager();
            manager.m_bDownloading = 1;
            prepare(manager);
            const bool applied = CDownloadManager(&manager, &data).Update(recreated, companyChanged);
            code = session.GetPayStatusObj().GetErrorCode();
            shows = session.GetPayStatusObj().GetMsgDisplayLevel() != PSShowNothing;
            EXPECT_EQ(applied, code == PSStatSuccess);
        }
        ClearRefusals();
        while (RunNextSequenced()) {
        }
        EXPECT_TRUE(HeldLocks().empty());
        return code;
    }

    OEPayCheckMod& AddPaycheck(std::uint32_t like, std::uint32_t id) {
        OEPayCheckMod* const change = PaycheckMod(like).release();
        change->SetPayCheckID(std::to_string(id));
        if (id != like) change->SetVXUniqueID("another company's");
        data.AppendPayCheckMod(change);
        return *change;
    }
    OEPayrollTxMod& AddPayment(std::uint32_t like, std::uint32_t id) {
        TransTag stored;
        EXPECT_TRUE(TransTag::ReadTrans(like, &stored));
        OEPayrollTxMod* const change = VXTransToOfxPayrollTxMod(&stored).release();
        change->SetPayrollTxID(std::to_string(id));
        change->SetVXUniqueID("another company's");
        data.AppendPayrollTxMod(change);
        return *change;
    }
    void AddEmployee(const std::string& id) {
        auto* const change = new OEEmployeeMod;
        auto* const address = new OEAddrInfo;
        address->SetFirst("Nora");
        address->SetLast("Newman " + id);
        change->SetAddrInfo(address);
        change->SetEmployeeID(id);
        data.AppendEmployeeMod(change);
    }
    void AddItem(const std::string& id) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetPayItemType(HourlyItem);
        item.SetExpenseAccount(CAccnt::FindSpecial(PayrollExpenses));
        OEPayrollItemMod* const change = VXPayrollItemToOfxPayrollItemMod(item).release();
        change->SetPayrollItemID(id);
        change->SetPayrollItemName("Night shift " + id);
        data.AppendPayrollItemMod(change);
    }
    // One change of each kind; the new paycheck belongs to the new employee.
    void AddEverything() {
        AddItem(std::to_string(newID));
        AddEmployee(std::to_string(newID));
        AddPaycheck(paychecks[0], newID).SetEmployeeID(std::to_string(newID));
        AddPaycheck(paychecks[1], paychecks[1]).SetVoid(true);
        AddPayment(payments[0], 0); // cannot be recognized when it comes again
        AddPayment(payments[0], newID).SetDateTx(VXDateToOfxPayrollDateTime({6, 5, 2026})); // not the same again
        data.AppendPayrollTxDelID(std::to_string(payments[1]));
    }

    const std::vector<std::uint32_t> paychecks = Transactions("view = 20 AND isVoid = 0");
    const std::vector<std::uint32_t> payments = Transactions("view = 21");
    OEPayrollUpdateData data;
    bool recreated = false, companyChanged = false, shows = false;
};

TEST_F(DownloadManager, AppliesEachKindUnlessItIsSkipped) {
    AddEverything();
    const std::string before = Books();
    const std::size_t count = Transactions("1").size();
    EXPECT_EQ(Update([](CPayrollServiceManager& manager) {
                  manager.m_bSkipCompanyInfo = manager.m_bSkipPayrollItems = manager.m_bSkipEmployees = 1;
                  manager.m_bSkipPaycheckMods = manager.m_bSkipPayrollTxs = 1;
              }),
              PSStatSuccess);
    EXPECT_EQ(Books(), before);
    EXPECT_FALSE(recreated);

    PrefGetPrefHandle()->SetWarnDupCheck(1);
    ASSERT_EQ(Update(), PSStatSuccess);
    EXPECT_TRUE(recreated);
    EXPECT_EQ(PrefGetPrefHandle()->GetWarnDupCheck(), 1);
    EXPECT_TRUE(Item(newID).IsValid());
    EXPECT_TRUE(Employee(newID).HasPayChecks());
    EXPECT_THAT(Transactions("isVoid"), testing::Contains(paychecks[1]));
    EXPECT_THAT(Transactions("1"), testing::Not(testing::Contains(payments[1])));
    EXPECT_EQ(Transactions("1").size(), count + 2);
    EXPECT_TRUE(Transactions("onlineState <> 2").empty());
}

TEST_F(DownloadManager, TaxesAreAppliedBeforeTheItemsThatAffectThem) {
    const CCPayItem tax = CCPayItem().FindSpecialPayItem(SocialSecurityCompany);
    const CCPayItem addition(std::stoi(Rows("SELECT rec FROM pay_item WHERE type = " + std::to_string(AdditionItem))));
    OEPayrollItemMod* const change = VXPayrollItemToOfxPayrollItemMod(addition).release();
    ASSERT_TRUE(change);
    data.AppendPayrollItemMod(change);
    change->GetAdditionItem()->AppendTaxAffectedPayrollItemID(std::to_string(newID + 1));
    data.AppendPayrollItemMod(VXPayrollItemToOfxPayrollItemMod(tax).release());
    data.GetPayrollItemMod(1)->SetPayrollItemID(std::to_string(newID + 1)); // known under this ID only afterwards
    RunSql("UPDATE pay_item SET service_id = NULL WHERE rec = ?", tax.GetRecNum());
    ASSERT_EQ(Update(), PSStatSuccess);
    EXPECT_TRUE(CCPayItem(addition.GetRecNum()).AffectsTax(tax.GetRecNum()));
}

TEST_F(DownloadManager, CompanyInformationNeedsATokenOrARecovery) {
    auto* const change = new OECompanyInfoMod;
    change->SetLegalName("Millbrook Bread LLC");
    data.SetCompanyInfoMod(change);
    GetPPayrollDynPrefs()->SetWendraToken("");
    EXPECT_EQ(Update(), PSStatSuccess);
    EXPECT_FALSE(companyChanged);
    const auto recovery = [](CPayrollServiceManager& manager) { manager.m_bDisasterRecovery = 1; };
    EXPECT_EQ(Update(recovery), PSStatSuccess);
    EXPECT_TRUE(companyChanged);
    EXPECT_EQ(Update(recovery), PSStatSuccess); // nothing differs any more
    EXPECT_FALSE(companyChanged);
}

TEST_F(DownloadManager, TheSickHoursOfTheYearFollowThePaychecks) {
    OEPayCheckMod& change = AddPaycheck(paychecks[0], newID);
    AddEmployee(std::to_string(newID));
    change.SetEmployeeID(std::to_string(newID));
    change.SetDateTx(VXDateToOfxPayrollDateTime(GetSystemDate()));
    change.GetPayCheckInfo()->SetSickHoursAccrued(VXBalTypeToOfxPayrollAmount(BalFromCents(300)));
    ASSERT_EQ(Update(), PSStatSuccess);
    EXPECT_EQ(Employee(newID).GetSickAccruedYTD().seconds, 3 * 3600);
}

// Within one download, a name can pass from one record to another, also in a circle.
TEST_F(DownloadManager, RecordsTakeOverEachOthersNames) {
    constexpr std::int32_t known = 4, all = 5;
    const auto names = [](const std::string& query) {
        return Rows(query + " >= " + std::to_string(newID) + " ORDER BY 1");
    };
    const auto people = [&] {
        return names("SELECT PayrollServiceID, name FROM name JOIN employee USING (rec) WHERE PayrollServiceID");
    };
    const auto items = [&] { return names("SELECT service_id, name FROM pay_item WHERE service_id"); };
    const auto add = [&](std::int32_t i) {
        AddEmployee(std::to_string(newID + i));
        AddItem(std::to_string(newID + i));
    };
    for (std::int32_t i = 0; i < known; ++i) add(i);
    ASSERT_EQ(Update(), PSStatSuccess);
    add(known);
    // Three change in a circle, and a new record gets the former name of the fourth.
    constexpr std::int32_t nameOf[all] = {1, 2, 0, 7, 3};
    std::string expectedPeople, expectedItems;
    for (std::int32_t i = 0; i < all; ++i) {
        const std::string id = std::to_string(newID + i), other = std::to_string(newID + nameOf[i]);
        data.GetEmployeeMod(i)->GetAddrInfo()->SetLast("Newman " + other);
        data.GetPayrollItemMod(i)->SetPayrollItemName("Night shift " + other);
        expectedPeople += id + "|Nora Newman " + other + "|\n";
        expectedItems += id + "|Night shift " + other + "|\n";
    }
    desk.AllowBoxes();
    EXPECT_EQ(Update(), PSStatSuccess);
    EXPECT_EQ(people(), expectedPeople);
    EXPECT_EQ(items(), expectedItems);
}

// A company can list people of the same first and last name under different names.
TEST_F(DownloadManager, NamesakesDoNotBlockADownload) {
    const std::string listed[] = {"Nora Newman junior", "Nora Newman", "Nora Newman"};
    for (std::int32_t i = 0; i < 3; ++i) {
        AddEmployee(std::to_string(newID + i));
        data.GetEmployeeMod(i)->GetAddrInfo()->SetLast("Newman");
        data.GetEmployeeMod(i)->SetEmployeeName(listed[i]);
    }
    desk.AllowBoxes();
    for (std::int32_t repeat = 0; repeat < 2; ++repeat) {
        EXPECT_EQ(Update(), PSStatSuccess);
        EXPECT_EQ(Employee(newID).GetName(), "Nora Newman junior");
        EXPECT_EQ(Employee(newID + 1).GetName(), "Nora Newman");
        EXPECT_EQ(Employee(newID + 2).GetName(), "Nora Newman 2");
        EXPECT_TRUE(Employee(newID + 2).GetToSend());
        data.GetEmployeeMod(2)->SetEmployeeName("Nora Newman 2"); // it was sent
    }
}

TEST_F(DownloadManager, TwoTaxesOfOneLocalityAndNameStaySeparate) {
    const CCPayItem cityTax(std::stoi(Rows("SELECT rec FROM pay_item WHERE name = 'NY - City Resident'")));
    for (const std::int32_t id : {newID + 0, newID + 1}) {
        data.AppendPayrollItemMod(VXPayrollItemToOfxPayrollItemMod(cityTax).release());
        data.GetPayrollItemMod(data.GetNumPayrollItemMod() - 1)->SetPayrollItemID(std::to_string(id));
    }
    RunSql("UPDATE pay_item SET locality = 0 WHERE rec = ?", cityTax.GetRecNum()); // it is another tax
    ASSERT_EQ(Update(), PSStatSuccess);
    EXPECT_EQ(Item(newID).GetName(), "NY - City Resident 2");
    EXPECT_EQ(Item(newID + 1).GetName(), "NY - City Resident 3");
    EXPECT_TRUE(Item(newID).GetToSend() && Item(newID + 1).GetToSend());
}

// Each attempt fails one operation later than the one before, on top of whatever the earlier attempts have stored.
class FailingDownload : public DownloadManager, public testing::WithParamInterface<StoreOperation> {};

TEST_P(FailingDownload, LosesNothingAndARepeatAppliesItOnce) {
    AddEverything();
    desk.AllowBoxes();
    std::string expected;
    {
        const RollbackOnExit trial;
        ASSERT_EQ(Update(), PSStatSuccess);
        expected = Books();
    }
    std::int32_t failures = 0;
    bool warned = false;
    for (std::int32_t skip = 0;; skip += 1 + skip / 16, ++failures) {
        SCOPED_TRACE(skip);
        const PSStatErrCode code = Update([&](auto&) { Refuse(GetParam(), {}, 1, lockUnavailable, skip); });
        warned |= recreated;
        ASSERT_EQ(Rows("SELECT trans FROM line GROUP BY trans HAVING sum(amount) <> 0"), "");
        if (code == PSStatSuccess) break;
    }
    EXPECT_GT(failures, 3);
    EXPECT_TRUE(warned);
    EXPECT_EQ(Books(), expected);
}

INSTANTIATE_TEST_SUITE_P(Operations, FailingDownload,
                         testing::Values(StoreOperation::Lock, StoreOperation::Read, StoreOperation::Write,
                                         StoreOperation::Begin, StoreOperation::End));

TEST_F(DownloadManager, ARecordOfAnotherUserStopsItBeforeAnythingIsWritten) {
    AddEverything();
    TransRecord head;
    ASSERT_TRUE(TransTable().Load(paychecks[1], head));
    const auto special = static_cast<std::uint32_t>(CCPayItem().FindSpecialPayItem(DirectDeposit).GetRecNum());
    const StoreTarget held[] = {
        {.lock = LockKind::List, .group = nameList},
        {.lock = LockKind::List, .group = payItemList},
        {.record = paychecks[1], .lock = LockKind::Transaction},
        {.record = payments[1], .lock = LockKind::Transaction},
        {.record = head.payee, .lock = LockKind::ListElement, .group = nameList},
        {.record = special, .lock = LockKind::ListElement, .group = payItemList},
        {.lock = LockKind::ListElement, .group = accountList}};
    const std::string before = Books();
    desk.AllowBoxes();
    for (const StoreTarget& record : held) {
        SCOPED_TRACE(&record - held);
        desk.boxes.clear();
        EXPECT_EQ(
            Update([&](auto&) { Refuse(StoreOperation::Lock, record, -1, lockUnavailable); }), PSStatRecordsLocked);
        ASSERT_EQ(desk.boxes.size(), 1u);
        EXPECT_THAT(desk.boxes[0].text, testing::Not(testing::HasSubstr("%")));
        EXPECT_FALSE(shows);
        EXPECT_EQ(Books(), before);
    }
    EXPECT_EQ(Update(), PSStatSuccess);
}

TEST_F(DownloadManager, APaycheckThatWaitsIsChangedOnlyByAVoid) {
    const std::uint32_t voided = paychecks[0], voidedByBoth = paychecks[1], edited = paychecks[2], ended = paychecks[3];
    for (const std::uint32_t record : {voided, voidedByBoth, edited, ended}) {
        OEPayCheckMod& change = AddPaycheck(record, record);
        change.SetMemo("From the service");
        change.SetVoid(record == voidedByBoth || record == ended);
        std::unique_ptr<CPaycheck> paycheck;
        ASSERT_EQ(CPaycheck::Create(record, nullptr, paycheck), 0);
        if (record == voided || record == voidedByBoth) paycheck->Void();
        paycheck->SetOnlineState(ONLINE_TO_SEND);
        ASSERT_EQ(paycheck->Save(), 0);
    }
    ASSERT_EQ(Update(), PSStatSuccess);
    EXPECT_EQ(Transactions("onlineState = 1"), std::vector({voided, voidedByBoth, edited}));
    EXPECT_THAT(Transactions("isVoid"), testing::IsSupersetOf({voided, voidedByBoth, ended}));
    EXPECT_EQ(Transactions("rec IN (SELECT trans FROM line WHERE memo = 'From the service')"), std::vector{ended});
}

TEST_F(DownloadManager, OfWhatWasDeletedHereOnlyEmployeesAndItemsComeBack) {
    AddItem(std::to_string(newID));
    AddEmployee(std::to_string(newID));
    AddPaycheck(paychecks[0], newID);
    AddPayment(payments[0], newID);
    CWendraDeletedItemsLog deleted;
    ASSERT_TRUE(deleted.AppendPayItem(newID) && deleted.AppendEmp(newID) && deleted.AppendEmp(newID + 1) &&
                deleted.AppendPaycheck(newID) && deleted.AppendPayrollTx(newID));
    const auto all = Transactions("1");
    ASSERT_EQ(Update(), PSStatSuccess);
    EXPECT_EQ(Transactions("1"), all);
    EXPECT_FALSE(recreated);
    EXPECT_TRUE(Employee(newID).IsValid() && Item(newID).IsValid());
    EXPECT_EQ(deleted.FirstPayItem(), 0);
    EXPECT_EQ(deleted.FirstEmp(), newID + 1);
    EXPECT_EQ(deleted.FirstPaycheck(), std::uint32_t{newID});
    EXPECT_EQ(deleted.FirstPayrollTx(), std::uint32_t{newID});
}

TEST_F(DownloadManager, ARecordInUseIsSentBackInsteadOfDeleted) {
    constexpr std::int16_t unused = newID, inSetup = newID + 1;
    AddEmployee(std::to_string(unused));
    AddItem(std::to_string(unused));
    AddItem(std::to_string(inSetup));
    ASSERT_EQ(Update(), PSStatSuccess);
    const auto paycheck = PaycheckMod(paychecks[0]);
    const std::int32_t paid = OfxStringToLong(paycheck->GetEmployeeID());
    const std::int32_t tax = OfxStringToLong(paycheck->GetTaxLine(0)->GetPayrollItemID());
    CPayrollEmployee employee = Employee(paid);
    employee.EarningsInsert(0);
    employee.SetEarningsPayItem(0, Item(inSetup));
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));

    // The changes are still in the download; a deletion takes precedence.
    for (const std::int32_t id : {std::int32_t{unused}, paid}) data.AppendEmployeeDelID(std::to_string(id));
    for (const std::int32_t id : {std::int32_t{unused}, std::int32_t{inSetup}, tax})
        data.AppendPayrollItemDelID(std::to_string(id));
    EXPECT_EQ(Update([](auto&) { Refuse(StoreOperation::Write, {.table = "name"}, -1); }), PSStatEmployeesNotApplied);
    ASSERT_EQ(Update(), PSStatSuccess);
    EXPECT_FALSE(Employee(unused).IsValid() || Item(unused).IsValid());
    EXPECT_TRUE(Employee(paid).GetToSend());
    EXPECT_TRUE(Item(inSetup).GetToSend());
    EXPECT_TRUE(Item(tax).GetToSend());
}

TEST_F(DownloadManager, ADeletionFindsADepositAndSparesAPaymentThatWasNeverSent) {
    RunSql("UPDATE trans SET view = ?, payrollServiceID = ? WHERE rec = ?", TVIEW_DEPOSIT, newID, payments[0]);
    RunSql("UPDATE trans SET onlineState = 1, payrollEverSent = 0, payrollServiceID = ? WHERE rec = ?", newID,
           payments[1]);
    data.AppendPayrollTxDelID(std::to_string(newID));
    for (std::int32_t repeat = 0; repeat < 2; ++repeat) {
        ASSERT_EQ(Update(), PSStatSuccess);
        EXPECT_EQ(Transactions("payrollServiceID = " + std::to_string(newID)), std::vector{payments[1]});
    }
}

TEST_F(DownloadManager, IDsOutOfRangeNameNoRecord) {
    AddEmployee(std::to_string(newID));
    AddItem(std::to_string(newID));
    ASSERT_EQ(Update(), PSStatSuccess);
    const std::string before = Books();
    const std::string cutToPayment = std::to_string((std::uint64_t{1} << 32) + payments[0]);
    for (const std::string& id : {std::string("0"), std::string("-1"), std::string(ofx::NoValue),
                                  std::to_string(65536 + newID), cutToPayment}) {
        data.AppendEmployeeDelID(id);
        data.AppendPayrollItemDelID(id);
        data.AppendPayrollTxDelID(id);
    }
    EXPECT_EQ(Update(), PSStatSuccess);
    AddPaycheck(paychecks[0], UINT32_MAX);
    EXPECT_EQ(Update(), PSStatPaychecksNotApplied);
    EXPECT_FALSE(recreated);
    AddEmployee("32767");
    EXPECT_EQ(Update(), PSStatEmployeesNotApplied);
    AddItem("40000");
    EXPECT_EQ(Update(), PSStatPayrollItemsNotApplied);
    EXPECT_EQ(Books(), before);
}

TEST_F(DownloadManager, AsksBeforeItFillsTheDisk) {
    AddEmployee(std::to_string(newID));
    SetDiskFreeSpace(999);
    desk.AnswerText("needs 1000 bytes for this update, but only 999 are free", "No");
    EXPECT_EQ(Update(), PSStatCancelled);
    EXPECT_FALSE(shows || Employee(newID).IsValid());
    desk.AnswerText("only 999", "Yes");
    EXPECT_EQ(Update(), PSStatSuccess);
}

} // namespace
