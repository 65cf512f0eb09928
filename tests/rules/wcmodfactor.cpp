#include "tests/rules/workerscomp.h"

#include "app/host/edits.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/modeless.h"
#include "host/hostbase/query.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/recordstore/testing.h"
#include "host/wagecalc/employee.h"
#include "resources/messages.h"
#include "resources/texts/multiuser.h"

namespace {

namespace field = form::ChangeRate;

constexpr DateType32 january{1, 1, 2025}, july{7, 1, 2025}, october{10, 1, 2025};

class ModFactor : public WorkersCompTest {
public:
    ModFactor() { Manager().AddModRateChangedListener({this, &ModFactor::Count}); }
    void Count() { ++changes; }

    // Opens the edit window, which stays open after the user's actions unless they close it.
    void Edit(const std::function<void(FormDriver&)>& user) {
        desk.OnForm(field::Id, user);
        Manager().ShowExpModEditWindow();
        host::RunMessages();
    }
    static bool Enter(FormDriver& form, const char* rate, const char* date) { // returns whether the window closed
        EXPECT_TRUE(form.Type(field::NextFactor, rate) && form.Type(field::NextDate, date));
        form.Press(FormButton::Ok);
        return !form.IsOpen();
    }

    std::int32_t changes = 0;
};

TEST_F(ModFactor, AFutureRateReplacesThePlannedOneAndABlankOneCancelsIt) {
    EXPECT_EQ(Manager().GetCurrentExpModRate(), Percent(100));
    EXPECT_EQ(Manager().GetCurrentExpModRateDate(), LowDate);
    const struct {
        BalType rate;
        DateType32 date;
        const char* stored;
        std::int32_t changes;
    } steps[] = {
        {blankRate, {}, "", 0},
        {Percent(80), july, "80 from 07/01/2025", 1},
        {Percent(90), october, "90 from 10/01/2025", 2},
        {Percent(95), today, "95 from 03/04/2025, 90 from 10/01/2025", 3},
        {Percent(97), today, "97 from 03/04/2025, 90 from 10/01/2025", 4},
        {blankRate, january, "97 from 03/04/2025", 5},
    };
    for (const auto& step : steps) {
        EXPECT_TRUE(Manager().SetExpModRate(step.rate, step.date));
        EXPECT_EQ(StoredFactors(), step.stored);
        EXPECT_EQ(changes, step.changes);
    }
}

TEST_F(ModFactor, ARateNeedsADateAndIsNotNegative) {
    const EffectiveRate invalid[] = {{Percent(90), {}}, {Percent(90), {2, 30, 2025}}, {-Percent(90), july}};
    for (const EffectiveRate& entry : invalid) {
        EXPECT_FALSE(Manager().SetExpModRate(entry.rate, entry.start)) << &entry - invalid;
        EXPECT_EQ(StoredFactors(), "");
    }
    EXPECT_EQ(changes, 0);
}

TEST_F(ModFactor, TheHistoryIsReadByDateAndKeepsAnotherUsersRate) {
    RateHistory others(RateHistory::companyFactor);
    ASSERT_TRUE(others.ReadFromDisk(0));
    others.Set(january, Percent(95));
    ASSERT_TRUE(others.WriteToDisk(0));
    ASSERT_TRUE(Manager().SetExpModRate(Percent(80), july));

    EXPECT_EQ(Manager().GetExpModRate(DateSub(january, 1)), Percent(100));
    EXPECT_EQ(Manager().GetExpModRate(DateSub(july, 1)), Percent(95));
    EXPECT_EQ(Manager().GetExpModRate(july), Percent(80));
    EXPECT_EQ(Manager().GetNextExpModRate(), Percent(80));
    Manager().DumpRateHistory();
    EXPECT_TRUE(log.Has("01/01/2025\t06/30/2025") && log.Has("8810 Office"));
    StopClockAt(july);
    EXPECT_EQ(Manager().GetCurrentExpModRateDate(), july);
    EXPECT_TRUE(Manager().GetNextExpModRate().IsEmpty());
}

TEST_F(ModFactor, AFailedStoreChangesNothing) {
    ASSERT_TRUE(Manager().SetExpModRate(Percent(80), july));
    using enum StoreOperation;
    for (const StoreOperation operation : {Begin, Read, Write, End}) {
        Refuse(operation, {}, -1);
        EXPECT_FALSE(Manager().SetExpModRate(Percent(90), october));
        EXPECT_EQ(Manager().GetNextExpModRate(), Percent(80));
        ClearRefusals();
        EXPECT_EQ(StoredFactors(), "80 from 07/01/2025");
    }
    EXPECT_EQ(changes, 1);
    Refuse(Write);
    desk.Answer(text::RateNotSaved);
    Edit([](FormDriver& form) { Enter(form, "90", "10/01/2025"); });
}

TEST_F(ModFactor, WithoutACompanyThereIsNoRate) {
    host::CloseCompany();
    DateType32 date;
    BalType rate;
    DateType32 *starts = &date, *ends = &date;
    BalType* rates = &rate;
    EXPECT_EQ(Manager().GetExpModRateHistory(&starts, &ends, &rates), 0);
    EXPECT_FALSE(starts || ends || rates);
    EXPECT_TRUE(Manager().GetCurrentExpModRate().IsEmpty() && Manager().GetCurrentExpModRateDate().IsZero());
    EXPECT_FALSE(Manager().SetExpModRate(Percent(90), july));
}

TEST_F(ModFactor, TheWindowsValidateStoreReplaceAndCancel) {
    desk.Answer(text::FactorIsNegative);
    desk.Answer(text::FactorDateMissing);
    desk.OnForm(form::NewRate::Id, [](FormDriver& form) {
        EXPECT_FALSE(Enter(form, "-5", "07/01/2025"));
        EXPECT_FALSE(Enter(form, "80", ""));
        EXPECT_EQ(form.Selected(), field::NextDate);
        SetLaunchApproval(ProgramFeature::Payroll, false);
        EXPECT_FALSE(Enter(form, "80", "07/01/2025"));
        SetLaunchApproval(ProgramFeature::Payroll, true);
        EXPECT_TRUE(Enter(form, "80", "07/01/2025"));
    });
    Manager().ShowExpModCreateWindow();
    host::RunMessages();
    EXPECT_EQ(StoredFactors(), "80 from 07/01/2025");

    Edit([](FormDriver& form) {
        EXPECT_EQ(form.Text(field::NextDate), "07/01/2025");
        EXPECT_FALSE(form.IsEnabled(field::CurrentFactor) || form.IsEnabled(field::CurrentDate));
        form.Type(field::NextFactor, "90");
        Manager().SetExpModRate(Percent(95), january); // must not replace what was typed
        EXPECT_EQ(form.Text(field::CurrentDate), "01/01/2025");
        form.Type(field::NextDate, "10/01/2025");
        form.Press(FormButton::Ok);
    });
    EXPECT_EQ(StoredFactors(), "95 from 01/01/2025, 90 from 10/01/2025");
    Edit([](FormDriver& form) { form.Type(field::NextFactor, ""), form.Press(FormButton::Cancel); });
    EXPECT_EQ(Manager().GetNextExpModRate(), Percent(90));
    Edit([](FormDriver& form) { form.Type(field::NextFactor, ""), form.Press(FormButton::Ok); });
    EXPECT_EQ(StoredFactors(), "95 from 01/01/2025");
    Edit([](FormDriver& form) { form.Press(FormButton::Ok); });
    EXPECT_THAT(ModelessWindows(), testing::IsEmpty());
}

void WritePaycheckWithCode() {
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Transaction);
    ASSERT_TRUE(query.DoQuery().Succeeded() && query.First());
    const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(query.GetTransPtrType(0));
    paycheck->SetDate(CPayrollEmployee(paycheck->GetPayee()).GetLastCheckDate()); // that payroll still waits
    ASSERT_TRUE(paycheck->GetPayLine(CPaycheck::salaryLines, 0)->workersCompCode.StringToItem("8810 Office"));
    ASSERT_TRUE(host::SaveTransaction(*paycheck));
}

TEST_F(ModFactor, PaychecksWithCodesBringOneNotice) {
    ASSERT_NO_FATAL_FAILURE(WritePaycheckWithCode());
    desk.OnPage([](PageDriver& page) { page.Close(); });
    Edit([](FormDriver& form) { EXPECT_TRUE(Enter(form, "80", "07/01/2025")); });
    desk.AnswerMessage(message::RateChangeAfterPaychecks, "Get Help");
    Edit([](FormDriver& form) {
        EXPECT_FALSE(Enter(form, "95", "01/01/2025"));
        EXPECT_TRUE(Enter(form, "95", "01/01/2025"));
    });
    host::RunMessages();
    EXPECT_THAT(desk.pages, testing::ElementsAre("help:HAP_PAYROLL_WORKERS_COMP_RATE_CHANGE_EFFECTS"));
}

TEST_F(ModFactor, OneWindowOpensAtATimeAndNoneOutlivesTheCompany) {
    const auto leaveOpen = [](FormDriver&) {};
    Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::Payroll});
    desk.Answer(text::LockNotTaken);
    Edit(leaveOpen);
    RefuseForm(field::Id);
    Edit(leaveOpen);
    ListTests::RefusePermission(payItemList, ListActionNew);
    Manager().ShowExpModCreateWindow();
    EXPECT_TRUE(ModelessWindows().empty() && HeldLocks().empty());

    Edit(leaveOpen);
    Edit(leaveOpen);
    EXPECT_EQ(ModelessWindows().size(), 1u);
    EXPECT_EQ(HeldLocks().size(), 1u);
    host::CloseCompany();
    EXPECT_THAT(ModelessWindows(), testing::IsEmpty());
}

} // namespace
