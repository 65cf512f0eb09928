// The user's edits with everything that follows from them at the payroll service, and what is left of one that fails.
#include "app/host/edits.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "rules/restrictiongate.h"
#include "service/derozurirav.h"
#include "sync/payrollservicehelper.h"
#include "tests/fixture/fixture.h"

#include <algorithm>
#include <functional>

namespace {

using host::EditOutcome;
using host::EditResult;

std::int64_t Number(const std::string& question) {
    Statement statement(question);
    return statement.Step() ? statement.Int(0) : -1;
}

// Everything that the company file holds.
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

// Where two of them part: table, row and column, but no values, some of which are secrets.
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

std::unique_ptr<CPaycheck> Open(std::uint32_t record) {
    std::unique_ptr<CPaycheck> paycheck;
    EXPECT_EQ(CPaycheck::Create(record, std::make_unique<TXNConfirmUI>(), paycheck), 0);
    return paycheck;
}

// Taxes and direct deposit go through the service since 6 March; the payroll of the 19th waits to be sent.
class Edits : public PayrollTest {
public:
    Edits() {
        StandStill({3, 12, 2026});
        example::MakeBakery(":memory:");
        example::GiveServices();
        host::CompanyIsOpen();
    }

    std::uint32_t Find(const std::string& where) const {
        return static_cast<std::uint32_t>(Number("SELECT min(rec) FROM trans WHERE view = 20 AND " + where));
    }
    std::uint32_t ByDeposit() const {
        return Find("onlineState = 1 AND rec IN (SELECT trans FROM line WHERE ddAccountNumber <> '')");
    }
    // The service has everything that waited.
    void ServiceHasAll() {
        RunSql("UPDATE trans SET onlineState = 2, payrollEverSent = 1, onService = 1 WHERE onlineState = 1");
        counters.SetServerNextPayCheckID(counters.GetLocalNextPayCheckID());
    }
    void UserConfirmsVoid(bool confirms) {
        desk.OnForm(form::ConfirmVoid::Id, [confirms](FormDriver& form) {
            EXPECT_FALSE(form.Press(FormButton::Ok)); // not before it was ticked
            form.Tick(form::ConfirmVoid::Understood, true);
            form.Press(confirms ? FormButton::Ok : FormButton::Cancel);
        });
    }
    void UserSeesVoidAndSend() {
        desk.OnForm(form::SendAfterVoid::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    }

    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
};

} // namespace

TEST_F(Edits, ACopiedPaycheckIsNewToTheService) {
    const std::uint32_t original = ByDeposit();
    ServiceHasAll();
    const std::uint32_t next = counters.GetLocalNextPayCheckID();
    const std::unique_ptr<CPaycheck> copy = host::CopyPaycheck(original);
    ASSERT_TRUE(copy);
    copy->SetDate({3, 26, 2026});
    copy->SetMemo("");
    const EditResult result = host::SaveTransaction(*copy);
    EXPECT_TRUE(result && result.marked);

    const std::unique_ptr<CPaycheck> made = Open(copy->GetRecNum());
    EXPECT_NE(made->GetRecNum(), original);
    EXPECT_EQ(made->GetPayrollServiceID(), next);
    EXPECT_EQ(counters.GetLocalNextPayCheckID(), next + 1);
    EXPECT_EQ(made->GetOnlineState(), ONLINE_TO_SEND);
    EXPECT_TRUE(made->GetOnService());
    EXPECT_EQ(made->GetPayrollEverSent(), 0);
    EXPECT_EQ(made->GetAccountLine().GetCleared(), 2);
    EXPECT_STREQ(made->GetMemo(), "Direct Deposit");
    const std::string record = std::to_string(made->GetRecNum()), before = std::to_string(original);
    EXPECT_EQ(Number("SELECT sum(amount) FROM line WHERE trans = " + record), 0);
    // The same pay, on top of what the original brought the year to.
    const std::string lines =
        " FROM line a JOIN line b USING (position) WHERE a.trans = " + before + " AND b.trans = " + record;
    EXPECT_EQ(Number("SELECT count(*)" + lines + " AND a.amount = b.amount"),
              Number("SELECT count(*) FROM line WHERE trans = " + before));
    EXPECT_EQ(Number("SELECT sum(b.ytdBefore - a.ytdBefore - a.amount)" + lines + " AND a.hours NOT NULL"), 0);
}

TEST_F(Edits, APaycheckStaysInItsQuarter) {
    ServiceHasAll();
    const std::unique_ptr<CPaycheck> paycheck = Open(ByDeposit() ? ByDeposit() : Find("onlineState = 2"));
    paycheck->SetDate({3, 27, 2026});
    EXPECT_TRUE(host::SaveTransaction(*paycheck));
    EXPECT_EQ(Open(paycheck->GetRecNum())->GetOnlineState(), ONLINE_TO_SEND); // it has changed
    desk.Answer(text::PaycheckDateMovesQuarter);
    paycheck->SetDate({4, 2, 2026});
    const EditResult refused = host::SaveTransaction(*paycheck);
    EXPECT_EQ(refused.outcome, EditOutcome::Refused);
    EXPECT_EQ(refused.code, static_cast<std::int32_t>(0x80041067));
    EXPECT_EQ(Open(paycheck->GetRecNum())->GetDate(), DateType32(3, 27, 2026));
}

TEST_F(Edits, TheServiceHearsOfAVoidWhatItHadBefore) {
    ServiceHasAll();
    const std::uint32_t record = Find("onlineState = 2");
    const std::string lines = "FROM line WHERE trans = " + std::to_string(record);
    const std::int64_t taxes =
        Number("SELECT total(abs(amount)) " + lines +
               " AND payItem IN (SELECT rec FROM pay_item "
               "WHERE type BETWEEN 6 AND 10) AND major = 0 AND amount <> 0");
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

    // Saving it again tells nothing new.
    const std::uint32_t last = log.LastEntry();
    paycheck->SetMemo("void, see the new one");
    EXPECT_TRUE(host::SaveTransaction(*paycheck));
    EXPECT_EQ(log.LastEntry(), last);
}

TEST_F(Edits, OnlyWhatTheServiceNeverGotIsDeleted) {
    const std::uint32_t waiting = Find("onlineState = 1");
    EXPECT_TRUE(host::DeleteTransaction(*Open(waiting)));
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE rec = " + std::to_string(waiting)), 0);
    EXPECT_EQ(CWendraDeletedItemsLog().FirstPaycheck(), 0u);

    // Sent while its window was open.
    const std::unique_ptr<CPaycheck> paycheck = Open(Find("onlineState = 1"));
    ServiceHasAll();
    const EditResult refused = host::DeleteTransaction(*paycheck);
    EXPECT_EQ(refused.outcome, EditOutcome::Refused);
    EXPECT_EQ(refused.code, RESULT_ITEM_ON_SERVICE);
    EXPECT_EQ(refused.reason, "You cannot delete this transaction. It has items that the payroll service uses.");
}

TEST_F(Edits, PeopleAndPayrollItemsTravelOnceTheyHaveChanged) {
    RunSql("UPDATE employee SET toSend = 0");
    RunSql("UPDATE pay_item SET to_send = 0");
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    employee.SetTel1("555-0100");
    EXPECT_TRUE(host::SaveEmployee(employee));
    EXPECT_EQ(Number("SELECT count(*) FROM employee WHERE toSend = 1"), 1);
    EXPECT_EQ(host::DeleteEmployee(employee).outcome, EditOutcome::Refused); // was paid

    const std::int16_t next = counters.GetLocalNextEmployeeID();
    CPayrollEmployee fresh(CAbstractEdListElement::newRecord);
    fresh.SetName("Ida Brandt");
    EXPECT_TRUE(host::SaveEmployee(fresh));
    EXPECT_EQ(CPayrollEmployee(fresh.GetRecNum()).GetPayrollServiceID(), next);
    CPayrollEmployee again(CAbstractEdListElement::newRecord);
    again.SetName("Ida Brandt");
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

TEST_F(Edits, NothingSlipsPastTheServiceWhileItsRecordCannotBeRead) {
    ServiceHasAll();
    desk.AllowBoxes();
    CPayrollEmployee fresh(CAbstractEdListElement::newRecord);
    fresh.SetName("Ida Brandt");
    ASSERT_TRUE(host::SaveEmployee(fresh));
    const std::uint32_t sent = Find("onlineState = 2");
    const std::string before = WholeFile();

    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw", .record = 1000}, -1);
    EXPECT_TRUE(DoRestrictionsApply(RestrictIfActive, false));
    EXPECT_FALSE(host::DeleteTransaction(*Open(sent)));
    EXPECT_FALSE(host::VoidTransaction(*Open(sent)));
    EXPECT_FALSE(host::SaveTransaction(*host::CopyPaycheck(sent)));
    EXPECT_FALSE(host::DeleteEmployee(fresh));
    EXPECT_EQ(Difference(WholeFile(), before), "");

    ClearRefusals();
    EXPECT_TRUE(host::DeleteEmployee(fresh));
    EXPECT_NE(CWendraDeletedItemsLog().FirstEmp(), 0);
}

TEST_F(Edits, WhatOnlyADraftUsesIsNotDeleted) {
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

TEST_F(Edits, SomebodyElsesRecordIsLeftAlone) {
    const std::uint32_t record = Find("onlineState = 1");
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

// Every edit again and again, with a failure at each place where the company file can fail.
TEST_F(Edits, AnEditHappensWholeOrNotAtAll) {
    ServiceHasAll();
    desk.AllowBoxes();
    UserConfirmsVoid(true);
    UserSeesVoidAndSend();
    const std::uint32_t sent = Find("onlineState = 2"), old = Find("onlineState = 0");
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
            CPayrollEmployee fresh(CAbstractEdListElement::newRecord);
            fresh.SetName("Ida Brandt");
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
    // Inside a host transaction that is given up, so that each begins from the same company.
    const auto run = [](const std::function<EditResult()>& edit, std::string& after, const auto& spoil) {
        CompanyFile::Active()->Begin();
        spoil();
        const EditResult result = edit();
        const bool struck = !HasRefusals();
        ClearRefusals();
        after = WholeFile();
        CompanyFile::Active()->Abort();
        return std::pair(static_cast<bool>(result), struck);
    };
    for (const auto& edit : edits) {
        const std::string before = WholeFile();
        std::string done, after;
        ASSERT_TRUE(run(edit, done, [] {}).first);
        for (const StoreOperation fails : {StoreOperation::Begin, StoreOperation::Write, StoreOperation::End}) {
            std::int32_t failures = 0;
            for (std::int32_t place = 0; place < 500; ++place) {
                const auto [saved, struck] = run(edit, after, [&] { Refuse(fails, {}, 1, 3, place); });
                EXPECT_EQ(Difference(after, saved ? done : before), "") << "saved " << saved << ", place " << place;
                failures += !saved;
                if (!struck) break;
            }
            EXPECT_GT(failures, 0);
        }
        EXPECT_TRUE(edit());
    }
}
