// The user's edits, their effects on what is sent to the payroll service, and the rollback of an edit that fails.
#include "app/host/edits.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/deposits.h"
#include "app/host/host.h"
#include "app/host/latepayroll.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtablefile.h"
#include "resources/forms.h"
#include "resources/texts/confirmations.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "rules/paycheckrules.h"
#include "rules/restrictiongate.h"
#include "service/derozurirav.h"
#include "service/psidshared.h"
#include "service/psmark.h"
#include "sync/employeenotification.h"
#include "sync/payrollservicehelper.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>

namespace {

using host::EditOutcome;
using host::EditResult;

std::int64_t Number(const std::string& sql) {
    Statement statement(sql);
    return statement.Step() ? statement.Int(0) : -1;
}

// Returns a dump of all tables of the company file.
std::string WholeFile() {
    std::vector<std::string> tables;
    Statement names("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name");
    while (names.Step()) tables.emplace_back(names.Text(0));
    std::string all;
    for (const std::string& table : tables) {
        all += "\n[" + table + "]\n";
        Statement rows("SELECT * FROM \"" + table + "\" ORDER BY 1, 2");
        while (rows.Step()) {
            for (int i = 0; i < rows.Columns(); ++i) all.append(rows.Text(i)) += '|';
            all += '\n';
        }
    }
    return all;
}

// Returns the table, row and column where two dumps first differ. Values are left out, since some are secrets.
std::string Difference(const std::string& a, const std::string& b) {
    if (a == b) return "";
    const std::string same(a.begin(), std::ranges::mismatch(a, b).in1);
    const std::size_t table = same.rfind("\n["), row = same.rfind('\n');
    const auto count = [&](std::size_t from, char what) {
        return std::to_string(std::ranges::count(same.substr(from), what));
    };
    return same.substr(table + 1, same.find(']', table) - table) + " row " + count(table + 1, '\n') + ", column " +
           count(row, '|');
}

// A new employee with what the tax service requires.
CPayrollEmployee Newcomer() {
    constexpr VxEnumerations::StateType newYork = 35;
    CPayrollEmployee employee(CPayrollEmployee::newRecord);
    employee.SetName("Ida Brandt"), employee.SetTaxID("123-45-6781");
    employee.UpdateAddress("1 Lane", "", "Albany", newYork, "12201");
    employee.SetStateLived(newYork), employee.SetStateWorked(newYork);
    return employee;
}

std::unique_ptr<CPaycheck> Open(std::uint32_t record) {
    std::unique_ptr<CPaycheck> paycheck;
    EXPECT_EQ(CPaycheck::Create(record, std::make_unique<TXNConfirmUI>(), paycheck), 0);
    return paycheck;
}

// Taxes and direct deposit go through the service since 6 March; the payroll of the 19th is not sent yet.
class Edits : public PayrollTest {
public:
    Edits() {
        StopClockAt({3, 12, 2026});
        example::MakeBakery(":memory:");
        example::GiveServices();
        host::CompanyIsOpen();
    }

    std::uint32_t Find(OnlineStateType state, const std::string& condition = "TRUE") const {
        return static_cast<std::uint32_t>(
            Number("SELECT min(rec) FROM trans WHERE view = " + std::to_string(TVIEW_PAYCHECK) +
                   " AND onlineState = " + std::to_string(state) + " AND " + condition));
    }
    std::uint32_t ByDeposit() const {
        return Find(ONLINE_TO_SEND, "rec IN (SELECT trans FROM line WHERE ddAccountNumber <> '')");
    }
    // Simulates a successful send of all pending transactions.
    void MarkAllAsSent() {
        RunSql("UPDATE trans SET onlineState = ?, payrollEverSent = ?, onService = 1 WHERE onlineState = ?",
               ONLINE_SENT, EverSent, ONLINE_TO_SEND);
        counters.SetServerNextPayCheckID(counters.GetLocalNextPayCheckID());
    }
    void UserConfirmsVoid(bool confirms) {
        desk.OnForm(form::ConfirmVoid::Id, [confirms](FormDriver& form) {
            EXPECT_FALSE(form.Press(FormButton::Ok)); // OK is refused until the box is ticked
            form.Tick(form::ConfirmVoid::Understood, true);
            form.Press(confirms ? FormButton::Ok : FormButton::Cancel);
        });
    }
    void UserSeesVoidAndSend() {
        desk.OnForm(form::SendAfterVoid::Id, [](FormDriver& form) {
            EXPECT_FALSE(form.Press(FormButton::Cancel)); // the paycheck is void already
            form.Press(FormButton::Ok);
        });
    }

    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
};

} // namespace

TEST_F(Edits, ACopiedPaycheckIsNewToTheService) {
    const std::uint32_t original = ByDeposit();
    MarkAllAsSent();
    const std::uint32_t next = counters.GetLocalNextPayCheckID();
    const std::unique_ptr<CPaycheck> copy = host::CopyPaycheck(original);
    ASSERT_TRUE(copy);
    copy->SetDate({3, 26, 2026});
    copy->SetMemo("");
    const EditResult result = host::SaveTransaction(*copy);
    EXPECT_TRUE(result && result.marked);

    const std::unique_ptr<CPaycheck> saved = Open(copy->GetRecNum());
    EXPECT_NE(saved->GetRecNum(), original);
    EXPECT_EQ(saved->GetPayrollServiceID(), next);
    EXPECT_EQ(counters.GetLocalNextPayCheckID(), next + 1);
    EXPECT_EQ(saved->GetOnlineState(), ONLINE_TO_SEND);
    EXPECT_TRUE(saved->GetOnService());
    EXPECT_EQ(saved->GetPayrollEverSent(), 0);
    EXPECT_EQ(saved->GetAccountLine().GetCleared(), 2);
    EXPECT_STREQ(saved->GetMemo(), "Direct Deposit");
    const std::string record = std::to_string(saved->GetRecNum()), before = std::to_string(original);
    EXPECT_EQ(Number("SELECT sum(amount) FROM line WHERE trans = " + record), 0);
    // The copy has the same amounts, and its year-to-date values include the original.
    const std::string lines =
        " FROM line a JOIN line b USING (position) WHERE a.trans = " + before + " AND b.trans = " + record;
    EXPECT_EQ(Number("SELECT count(*)" + lines + " AND a.amount = b.amount"),
              Number("SELECT count(*) FROM line WHERE trans = " + before));
    EXPECT_EQ(Number("SELECT sum(b.ytdBefore - a.ytdBefore - a.amount)" + lines + " AND a.hours NOT NULL"), 0);
}

TEST_F(Edits, OnlyTheCopyOfACheckIsToBePrinted) {
    EXPECT_TRUE(host::CopyPaycheck(Find(ONLINE_TO_SEND, "document <> ''"))->GetToBePrinted());
    EXPECT_FALSE(host::CopyPaycheck(ByDeposit())->GetToBePrinted());
}

TEST_F(Edits, NoDepositStaysInACheckBecauseItCannotBeRead) {
    const std::uint32_t paycheck = ByDeposit();
    const std::string deposit = " FROM line WHERE ddAccountNumber <> '' AND trans = " + std::to_string(paycheck);
    const auto item = static_cast<std::uint32_t>(Number("SELECT min(payItem)" + deposit));
    Refuse(StoreOperation::Read, {.table = "pay_item", .record = item});
    EXPECT_EQ(host::PayByCheck(paycheck).outcome, EditOutcome::Failed);
    EXPECT_TRUE(host::PayByCheck(paycheck));
    EXPECT_EQ(Number("SELECT count(*)" + deposit), 0);
}

TEST_F(Edits, APaycheckIsNotCopiedWhileAPayrollItemCannotBeRead) {
    Refuse(StoreOperation::Read, {.table = "pay_item"});
    EXPECT_FALSE(host::CopyPaycheck(ByDeposit()));
    EXPECT_TRUE(host::CopyPaycheck(ByDeposit()));
}

TEST_F(Edits, APaycheckCannotMoveToAnotherQuarter) {
    MarkAllAsSent();
    const std::unique_ptr<CPaycheck> paycheck = Open(ByDeposit() ? ByDeposit() : Find(ONLINE_SENT));
    paycheck->SetDate({3, 27, 2026});
    EXPECT_TRUE(host::SaveTransaction(*paycheck));
    EXPECT_EQ(Open(paycheck->GetRecNum())->GetOnlineState(), ONLINE_TO_SEND); // it has changed
    desk.Answer(text::PaycheckDateMovesQuarter);
    paycheck->SetDate({4, 2, 2026});
    const EditResult refused = host::SaveTransaction(*paycheck);
    EXPECT_EQ(refused.outcome, EditOutcome::Refused);
    EXPECT_EQ(refused.code, DATE_MOVES_QUARTER);
    EXPECT_EQ(Open(paycheck->GetRecNum())->GetDate(), DateType32(3, 27, 2026));
}

TEST_F(Edits, VoidingASentPaycheckLogsItsFormerTaxAmounts) {
    MarkAllAsSent();
    const std::uint32_t record = Find(ONLINE_SENT);
    const std::string lines = "FROM line WHERE trans = " + std::to_string(record);
    const std::int64_t taxes = Number(
        "SELECT total(abs(amount)) " + lines +
        " AND payItem IN (SELECT rec FROM pay_item "
        "WHERE type BETWEEN " +
        std::to_string(FederalTaxItem) + " AND " + std::to_string(OtherTaxItem) + ") AND major = 0 AND amount <> 0");
    ASSERT_GT(taxes, 0);

    UserConfirmsVoid(false);
    const std::string before = WholeFile();
    EXPECT_EQ(host::VoidTransaction(*Open(record)).outcome, EditOutcome::Refused);
    EXPECT_EQ(WholeFile(), before);

    UserConfirmsVoid(true);
    UserSeesVoidAndSend();
    const std::unique_ptr<CPaycheck> paycheck = Open(record);
    EXPECT_TRUE(host::VoidTransaction(*paycheck));
    EXPECT_EQ(
        desk.forms, (std::vector<std::int16_t>{form::ConfirmVoid::Id, form::ConfirmVoid::Id, form::SendAfterVoid::Id}));
    EXPECT_EQ(Number("SELECT count(*) " + lines + " AND amount <> 0"), 0);
    EXPECT_EQ(paycheck->GetOnlineState(), ONLINE_TO_SEND);
    std::int64_t logged = 0;
    CWendraVoidPaycheckLog log;
    for (const WendraPaycheckTaxLineTag* line = log.First(); line; line = log.Next()) {
        EXPECT_NE(line->payItem, 0);
        EXPECT_EQ(line->date, paycheck->GetDate());
        logged += std::abs(line->amount.value);
    }
    EXPECT_EQ(logged, taxes);

    // Saving the voided paycheck again adds no log entry.
    const std::uint32_t last = log.LastEntry();
    paycheck->SetMemo("void, see the new one");
    EXPECT_TRUE(host::SaveTransaction(*paycheck));
    EXPECT_EQ(log.LastEntry(), last);
}

// A host may lock the paycheck only after the question.
TEST_F(Edits, TheVoidOfAPaycheckThatWasSentWhileItsWindowWasOpenIsConfirmedToo) {
    const std::unique_ptr<CPaycheck> paycheck = Open(ByDeposit());
    CPaycheckPayrollServiceHelper helper(paycheck.get());
    MarkAllAsSent();
    Refuse(StoreOperation::Lock, {.lock = LockKind::Transaction});
    EXPECT_EQ(helper.Void(), E_FAIL) << "another user has it";
    UserConfirmsVoid(false);
    EXPECT_EQ(helper.Void(), RESULT_VOID_REFUSED);
    UserConfirmsVoid(true);
    EXPECT_EQ(helper.Void(), 0);
    EXPECT_TRUE(HeldLocks().empty());

    ASSERT_EQ(paycheck->Void(), 0);
    EXPECT_EQ(helper.PreLockValidate(), 0);
    const WriteLockGuard lock(*paycheck);
    ASSERT_TRUE(lock);
    EXPECT_EQ(helper.SetDataBeforeRecord(), 0);
    EXPECT_EQ(paycheck->Save(), 0);
    EXPECT_EQ(Open(paycheck->GetRecNum())->GetOnlineState(), ONLINE_TO_SEND);
    EXPECT_NE(CWendraVoidPaycheckLog().First(), nullptr);
}

TEST_F(Edits, TheVoidOfAPaycheckThatIsSentAfterTheQuestionIsRefusedOnce) {
    const std::unique_ptr<CPaycheck> paycheck = Open(ByDeposit());
    CPaycheckPayrollServiceHelper helper(paycheck.get());
    ASSERT_EQ(helper.Void(), 0); // the deposit is stopped, so nothing is asked
    ASSERT_EQ(paycheck->Void(), 0);
    MarkAllAsSent();
    EXPECT_EQ(helper.PreLockValidate(), 0);
    const WriteLockGuard lock(*paycheck);
    EXPECT_EQ(helper.SetDataBeforeRecord(), RESULT_WAS_SENT);
    EXPECT_EQ(helper.PreLockValidate(), 0);
    EXPECT_EQ(helper.SetDataBeforeRecord(), 0);
}

// The service has paid the old amount, and a modification pays nothing.
TEST_F(Edits, TheDepositsOfASentPaycheckCannotBeChanged) {
    const std::uint32_t record = ByDeposit();
    const auto change = [record](std::int64_t cents) {
        const std::unique_ptr<CPaycheck> paycheck = Open(record);
        paycheck->GetPayLine(CPaycheck::salaryLines, 0)->amount.value += cents;
        paycheck->GetPayLine(CPaycheck::depositLines, 0)->amount.value -= cents;
        paycheck->SetMemo("Checked");
        return host::SaveTransaction(*paycheck).code;
    };
    EXPECT_EQ(change(1'00), 0);
    MarkAllAsSent();
    EXPECT_EQ(change(1'00), RESULT_WAS_SENT);
    EXPECT_EQ(change(0), 0);
}

TEST_F(Edits, OnlyUnsentPaychecksCanBeDeleted) {
    const std::uint32_t waiting = Find(ONLINE_TO_SEND);
    EXPECT_TRUE(host::DeleteTransaction(*Open(waiting)));
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE rec = " + std::to_string(waiting)), 0);
    EXPECT_EQ(CWendraDeletedItemsLog().FirstPaycheck(), 0u);

    // The paycheck is sent while its window is open.
    const std::unique_ptr<CPaycheck> paycheck = Open(Find(ONLINE_TO_SEND));
    MarkAllAsSent();
    const std::string before = WholeFile();
    const EditResult refused = host::DeleteTransaction(*paycheck);
    EXPECT_EQ(Difference(WholeFile(), before), "");
    EXPECT_TRUE(HeldLocks().empty());
    EXPECT_EQ(refused.outcome, EditOutcome::Refused);
    EXPECT_EQ(refused.code, RESULT_ITEM_ON_SERVICE);
    EXPECT_EQ(refused.reason, "You cannot delete this transaction. It has items that the payroll service uses.");
}

TEST_F(Edits, ALateDepositIsNotRecreatedBeforeDirectDepositIsActive) {
    ASSERT_TRUE(LoadTaxTable());
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    StopClockAt({3, 25, 2026});
    const std::string before = WholeFile();
    const EditResult renewed = host::RenewPayrolls(host::LateNeverSent()).result;
    EXPECT_EQ(renewed.code, RESULT_DEPOSIT_NOT_ACTIVE);
    EXPECT_THAT(renewed.reason, testing::HasSubstr("Sign up for direct deposit first"));
    EXPECT_EQ(Difference(WholeFile(), before), "");
    EXPECT_TRUE(HeldLocks().empty());
}

// The tax service goes on, and no new paycheck could be written while the late ones wait.
TEST_F(Edits, ALateDepositIsRecreatedAsACheckOnceDirectDepositHasEnded) {
    ASSERT_TRUE(LoadTaxTable());
    SetFeatureStatus(FeatureDD, ESG_FS_TERMINATED);
    const std::int64_t waiting = Number("SELECT count(*) FROM trans WHERE onlineState = 1");
    StopClockAt({3, 25, 2026});
    desk.Answer(text::FirstPaycheckOfQuarter, "Yes");
    const host::Renewal renewal = host::RenewPayrolls(host::LateNeverSent());
    EXPECT_TRUE(renewal.result) << renewal.result.reason;
    EXPECT_THAT(renewal.formerDeposits, testing::HasSubstr("Rosa Albers"));
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE onlineState = 1"), waiting);
    const std::string checks = "SELECT count(*) FROM trans JOIN line ON trans = trans.rec AND position = 0 "
                               "WHERE onlineState = 1 AND toBePrinted AND amount < 0 AND date = ";
    EXPECT_EQ(Number(checks + std::to_string(renewal.date.Raw())), waiting);
}

TEST_F(Edits, AStoredPaycheckAnnouncesItsEmployee) {
    struct Listener : CNotify<CNotifyEmployeeUpdatedByTxn> {
        void OnNotify(const CNotifyEmployeeUpdatedByTxn* change) override {
            employees.push_back(change->GetEmployee()->GetRecNum());
        }
        std::vector<std::int32_t> employees;
    } listener;
    const std::uint32_t record = Find(ONLINE_TO_SEND);
    const std::int32_t employee = Open(record)->GetPayee().GetRecNum();
    EXPECT_TRUE(host::SaveTransaction(*Open(record)));
    EXPECT_TRUE(host::DeleteTransaction(*Open(record)));
    Refuse(StoreOperation::End, {}, -1);
    EXPECT_FALSE(host::SaveTransaction(*Open(Find(ONLINE_TO_SEND))));
    EXPECT_EQ(listener.employees, std::vector({employee, employee}));
}

TEST_F(Edits, ChangedEmployeesAndPayrollItemsAreMarkedForSending) {
    RunSql("UPDATE employee SET toSend = 0");
    RunSql("UPDATE pay_item SET to_send = 0");
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    employee.SetTel1("555-0100");
    EXPECT_TRUE(host::SaveEmployee(employee));
    EXPECT_EQ(Number("SELECT count(*) FROM employee WHERE toSend = 1"), 1);
    EXPECT_EQ(host::DeleteEmployee(employee).outcome, EditOutcome::Refused); // the employee has paychecks

    const std::int16_t next = counters.GetLocalNextEmployeeID();
    CPayrollEmployee fresh = Newcomer();
    EXPECT_TRUE(host::SaveEmployee(fresh));
    EXPECT_EQ(CPayrollEmployee(fresh.GetRecNum()).GetPayrollServiceID(), next);
    CPayrollEmployee again = Newcomer();
    EXPECT_EQ(host::SaveEmployee(again).outcome, EditOutcome::Refused);
    EXPECT_TRUE(host::DeleteEmployee(fresh));
    EXPECT_FALSE(CPayrollEmployee(fresh.GetRecNum()).IsValid());
    EXPECT_EQ(CWendraDeletedItemsLog().FirstEmp(), next);

    CCPayItem item;
    EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).First(item);
    item.SetName("Weekly wage");
    EXPECT_TRUE(host::SavePayItem(item));
    EXPECT_EQ(CCPayItem(item.GetRecNum()).GetToSend(), 1);
    EXPECT_EQ(host::DeletePayItem(item).outcome, EditOutcome::Refused);
}

TEST_F(Edits, ANewPaycheckIsChecked) {
    const std::uint32_t last = ByDeposit();
    const auto pay = [last](DateType32 date) {
        const std::unique_ptr<CPaycheck> copy = host::CopyPaycheck(last);
        copy->SetDate(date);
        return host::SaveTransaction(*copy);
    };
    const auto expectRefused = [&](DateType32 date) {
        const std::int64_t before = Number("SELECT count(*) FROM trans");
        EXPECT_EQ(pay(date).outcome, EditOutcome::Refused);
        EXPECT_EQ(Number("SELECT count(*) FROM trans"), before);
    };
    desk.Answer(text::LastPaycheckNotSent);
    expectRefused({3, 26, 2026});
    MarkAllAsSent();
    desk.Answer(text::FirstPaycheckOfQuarter, "No");
    expectRefused({4, 2, 2026});
    desk.Answer(text::FirstPaycheckOfQuarter, "Yes");
    EXPECT_TRUE(pay({4, 2, 2026}));
    EXPECT_TRUE(pay({4, 2, 2026}));

    PSWriteLocalNextIDs();
    counters.SetLocalNextPayCheckID(counters.GetLocalNextPayCheckID() - 1); // as in a backup
    desk.Answer(text::CompanyFileOutOfDate);
    expectRefused({4, 2, 2026});
}

TEST_F(Edits, AnEmployeeIsChecked) {
    constexpr VxEnumerations::StateType notServed = 16;
    CPayrollEmployee stored = Newcomer();
    ASSERT_TRUE(host::SaveEmployee(stored));
    const struct {
        void (*change)(CPayrollEmployee&);
        TextId message;
        bool saved;
    } cases[] = {
        {[](auto& one) { one.SetTaxID(""); }, text::EnterSSN, false},
        {[](auto& one) { one.UpdateAddress("1 Lane", "", "Albany", 35, "122"); }, text::EnterEmployeeAddress, false},
        {[](auto& one) { one.SetStateWorked(0); }, text::ChooseEmployeeState, false},
        {[](auto& one) { one.SetStateLived(notServed); }, text::StateNotServed, false},
        {[](auto& one) { one.SetStateWorked(notServed); }, text::StateNotServed, false},
        {[](auto& one) {
             one.SetHireDate({3, 2, 2026}), one.SetReleaseDate({3, 1, 2026});
         },
         text::HiredAfterRelease, false},
        {[](auto& one) { one.SetLast("Falk"); }, text::ReportNewName, true},
        {[](auto& one) { one.SetTaxID("123-45-6782"); }, text::ReportNewSSN, true},
    };
    for (const auto& [change, message, saved] : cases) {
        const std::string before = WholeFile();
        CPayrollEmployee employee(stored.GetRecNum());
        change(employee);
        desk.Answer(message);
        EXPECT_EQ(host::SaveEmployee(employee).outcome, saved ? EditOutcome::Done : EditOutcome::Refused)
            << message.entry;
        EXPECT_EQ(WholeFile() != before, saved) << message.entry;
    }
}

TEST_F(Edits, APayrollItemIsChecked) {
    const auto record = static_cast<std::int32_t>(
        Number("SELECT min(rec) FROM pay_item WHERE type = " + std::to_string(StateWithholdingItem)));
    const auto saveWithStateId = [record](const char* id) {
        CCPayItem item(record);
        item.SetStateID(id);
        return host::SavePayItem(item).outcome;
    };
    RunSql("UPDATE pay_item SET state_id = ''");
    EXPECT_EQ(saveWithStateId("12345"), EditOutcome::Done);
    EXPECT_EQ(saveWithStateId("12345"), EditOutcome::Done);
    desk.Answer(text::CannotChangeStateID, "", 2);
    for (const char* id : {"54321", ""}) EXPECT_EQ(saveWithStateId(id), EditOutcome::Refused);

    constexpr std::int16_t unusableTracking = 17;
    CCPayItem item(CCPayItem::newRecord);
    item.SetName("Tools"), item.SetPayItemType(DeductionItem), item.SetW2Tracking(unusableTracking);
    desk.Answer(text::TrackingTypeNotUsable);
    EXPECT_EQ(host::SavePayItem(item).outcome, EditOutcome::Refused);
    CCPayItem stored(record);
    stored.SetW2Tracking(0);
    desk.Answer(text::CannotChangeTracking);
    EXPECT_EQ(host::SavePayItem(stored).outcome, EditOutcome::Refused);
}

TEST_F(Edits, EditsFailWhileTheServiceRecordCannotBeRead) {
    MarkAllAsSent();
    desk.AllowBoxes();
    CPayrollEmployee fresh = Newcomer();
    ASSERT_TRUE(host::SaveEmployee(fresh));
    const std::uint32_t sent = Find(ONLINE_SENT);
    const std::string before = WholeFile();

    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
    constexpr std::uint32_t serviceRecord = 1000;
    Refuse(StoreOperation::Read, {.table = "raw", .record = serviceRecord}, -1);
    EXPECT_TRUE(DoRestrictionsApply(RestrictIfActive, false));
    EXPECT_FALSE(host::DeleteTransaction(*Open(sent)));
    EXPECT_FALSE(host::VoidTransaction(*Open(sent)));
    EXPECT_FALSE(host::SaveTransaction(*host::CopyPaycheck(sent)));
    EXPECT_FALSE(host::DeleteEmployee(fresh));
    CCPayItem item = CCPayItem().FindSpecialPayItem(DirectDeposit);
    item.SetName("Deposits");
    EXPECT_FALSE(host::SavePayItem(item));
    EXPECT_EQ(Difference(WholeFile(), before), "");
    fresh.SetToSend(0);
    PSMarkToSend(&fresh);
    EXPECT_TRUE(fresh.GetToSend());

    ClearRefusals();
    EXPECT_TRUE(host::DeleteEmployee(fresh));
    EXPECT_NE(CWendraDeletedItemsLog().FirstEmp(), 0);
}

TEST_F(Edits, RecordsUsedOnlyByADraftCannotBeDeleted) {
    CPayrollEmployee employee(CPayrollEmployee::newRecord);
    employee.SetName("Dana Draft");
    CCPayItem bonus(CCPayItem::newRecord);
    bonus.SetName("Draft Bonus");
    bonus.SetPayItemType(BonusItem);
    ASSERT_TRUE(employee.Save() && bonus.Save());
    const std::unique_ptr<CPaycheck> draft = Open(0);
    draft->SetPayee(employee);
    draft->SetDate({3, 26, 2026});
    draft->SetDraft(true);
    ASSERT_EQ(draft->Save(), 0);
    EXPECT_EQ(host::DeleteEmployee(employee).outcome, EditOutcome::Refused);
    draft->NewPayLine(CPaycheck::commissionLines)->SetPayItem(bonus);
    ASSERT_EQ(draft->Save(), 0);
    EXPECT_EQ(host::DeletePayItem(bonus).outcome, EditOutcome::Refused);

    ASSERT_EQ(draft->Delete(), 0);
    EXPECT_TRUE(host::DeleteEmployee(employee));
    EXPECT_TRUE(host::DeletePayItem(bonus));
}

TEST_F(Edits, APaycheckVoidedMeanwhileRefusesNewAmounts) {
    const std::unique_ptr<CPaycheck> mine = Open(ByDeposit()), theirs = Open(ByDeposit());
    mine->GetPayLine(CPaycheck::taxLines, 0)->amount = BalFromCents(-12'345);
    ASSERT_EQ(theirs->Void(), 0);
    ASSERT_EQ(theirs->Save(), 0);
    const std::string before = WholeFile();
    const EditResult result = host::SaveTransaction(*mine);
    EXPECT_EQ(result.outcome, EditOutcome::Refused);
    EXPECT_NE(result.reason.find("voided"), std::string::npos);
    EXPECT_EQ(Difference(before, WholeFile()), "");
}

TEST_F(Edits, APaycheckSentMeanwhileIsNotChanged) {
    const std::unique_ptr<CPaycheck> paycheck = Open(ByDeposit());
    paycheck->SetMemo("by check after all");
    MarkAllAsSent();
    const std::string before = WholeFile();
    const EditResult refused = host::SaveTransaction(*paycheck);
    EXPECT_EQ(refused.outcome, EditOutcome::Refused);
    EXPECT_EQ(refused.code, RESULT_WAS_SENT);
    EXPECT_NE(refused.reason, "");
    EXPECT_EQ(Difference(before, WholeFile()), "");
}

TEST_F(Edits, ARecordLockedByAnotherUserIsNotChanged) {
    const std::uint32_t record = Find(ONLINE_TO_SEND);
    const std::string before = WholeFile();
    const std::unique_ptr<CPaycheck> paycheck = Open(record);
    paycheck->SetMemo("mine");
    Refuse(StoreOperation::Lock, {.record = record, .lock = LockKind::Transaction}, -1);
    const EditResult refused = host::SaveTransaction(*paycheck);
    EXPECT_EQ(refused.outcome, EditOutcome::InUse);
    EXPECT_NE(refused.reason, "");
    EXPECT_EQ(host::DeleteTransaction(*Open(record)).outcome, EditOutcome::InUse);
    EXPECT_EQ(WholeFile(), before);
}

// Repeats every edit with a failure injected at each point where the company file can fail.
TEST_F(Edits, EveryEditIsAtomic) {
    MarkAllAsSent();
    desk.AllowBoxes();
    UserConfirmsVoid(true);
    UserSeesVoidAndSend();
    const std::uint32_t sent = Find(ONLINE_SENT), old = Find(ONLINE_NOT_TO_SEND);
    const std::function<EditResult()> edits[] = {
        [&] {
            const std::unique_ptr<CPaycheck> copy = host::CopyPaycheck(sent);
            if (!copy) return EditResult{EditOutcome::Failed};
            copy->SetDate({3, 26, 2026});
            return host::SaveTransaction(*copy);
        },
        [&] {
            std::unique_ptr<CPaycheck> paycheck;
            if (CPaycheck::Create(sent, nullptr, paycheck) < 0) return EditResult{EditOutcome::Failed};
            return host::VoidTransaction(*paycheck);
        },
        [&] {
            std::unique_ptr<CPaycheck> paycheck;
            if (CPaycheck::Create(old, nullptr, paycheck) < 0) return EditResult{EditOutcome::Failed};
            return host::DeleteTransaction(*paycheck);
        },
        [&] {
            CPayrollEmployee fresh = Newcomer();
            return host::SaveEmployee(fresh);
        },
        [&] {
            CPayrollEmployee employee;
            employee.StringToItem("Ida Brandt");
            return host::DeleteEmployee(employee);
        },
        [&] {
            CCPayItem item;
            EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).First(item);
            item.SetName("Weekly wage");
            return host::SavePayItem(item);
        },
    };
    // Each run is inside a host transaction that is rolled back, so that all runs start from the same data.
    const auto run = [](const std::function<EditResult()>& edit, std::string& after, const auto& injectFailure) {
        CompanyFile::Active()->Begin();
        injectFailure();
        const EditResult result = edit();
        const bool triggered = !HasRefusals();
        ClearRefusals();
        after = WholeFile();
        CompanyFile::Active()->Abort();
        return std::pair(static_cast<bool>(result), triggered);
    };
    for (const auto& edit : edits) {
        const std::string before = WholeFile();
        std::string done, after;
        ASSERT_TRUE(run(edit, done, [] {}).first);
        for (const StoreOperation fails : {StoreOperation::Begin, StoreOperation::Write, StoreOperation::End}) {
            std::int32_t failures = 0;
            for (std::int32_t place = 0; place < 500; ++place) {
                const auto [saved, triggered] =
                    run(edit, after, [&] { Refuse(fails, {}, 1, lockHeldElsewhere, place); });
                EXPECT_EQ(Difference(after, saved ? done : before), "") << "saved " << saved << ", place " << place;
                failures += !saved;
                if (!triggered) break;
            }
            EXPECT_GT(failures, 0);
        }
        EXPECT_TRUE(edit());
    }
}
