// The sign-up wizard, walked by a scripted user of the cafe against the local service.
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/dialogkit/wizard.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/hostbase/rawrecord.h"
#include "host/hostbase/working.h"
#include "host/hostshell/application.h"
#include "host/ledgerentries/account.h"
#include "host/recordstore/lists.h"
#include "host/small/hostinfo.h"
#include "host/storehost/refuse.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/taxtablefile.h"
#include "host/windows/machine.h"
#include "host/windows/paths.h"
#include "resources/texts/service.h"
#include "rules/restrictiongate.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "service/firstuploadmarks.h"
#include "service/psdates.h"
#include "service/servicestates.h"
#include "service/validate.h"
#include "tests/sync/withlocalservice.h"
#include "wizards/balancingdata.h"
#include "wizards/initialsend.h"
#include "wizards/othertaxchecks.h"
#include "wizards/psapply.h"
#include "wizards/signuprecord.h"
#include "wizards/taxformreconciler.h"
#include "wizards/wizapply.h"

#include <gmock/gmock.h>
#include <cstring>
#include <random>

namespace {

using namespace withservice;
using namespace form::SignUp;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Pass = host::LocalService::Pass;
using User = std::function<void(WizardDriver&)>;

// No pane is empty, and radio buttons follow a label or a title that is a question.
void ExpectExplained(const WizardDriver& wizard) {
    bool hasContent = false, hasQuestion = wizard.Text(PaneTitleObject).ends_with('?');
    for (const std::int16_t object : wizard.Objects()) {
        if (object == PaneTitleObject || !wizard.IsShown(object)) continue;
        const bool isLabel = wizard.Kind(object) == ObjectKind::Label;
        hasContent |= !isLabel || !wizard.Text(object).empty();
        hasQuestion |= isLabel && !wizard.Text(object).empty();
        EXPECT_TRUE(hasQuestion || wizard.Kind(object) != ObjectKind::RadioButton) << "pane " << wizard.Pane();
    }
    EXPECT_TRUE(hasContent) << "pane " << wizard.Pane();
}

class SignUpWalk : public WithLocalService {
public:
    explicit SignUpWalk(const char* backUp = "No") : WithLocalService(Plan::UploadsOnly) {
        desk.AllowBoxes();
        desk.Answer(text::StateIDsRightQuestion, "Yes", -1);
        desk.Answer(text::NoTrackingQuestion, "Yes", -1);
        desk.Answer(text::BackUpQuestion, backUp, -1);
        desk.Answer(text::SignUpHelpQuestion, "No", -1);
        desk.OnDialog("show_file", [this](Values& values) {
            shownLog = ReadWholeFile(values["path"].c_str()).value_or("");
            return true;
        });
        for (const std::int16_t id : {Id, form::DepositSignUp::Id})
            desk.OnWizard(id, [this](WizardDriver& wizard) { Walk(wizard); });
        AnswerEverything();
    }

    void OpenCafe(DateType32 today = {8, 20, 2025}) {
        host::CloseCompany();
        SetDay(today);
        ASSERT_TRUE(LoadTaxTable());
        example::MakeCafe(Path("cafe"));
        example::GiveServices();
        Open("cafe");
    }

    void Run() {
        const auto held = HeldLocks();
        desk.panes.clear();
        desk.boxes.clear();
        DoWendraApply(ApplySignUp, true, nullptr);
        host::RunMessages();
        EXPECT_EQ(HeldLocks(), held);
        EXPECT_EQ(OpenWorkingDialogs(), 0);
        EXPECT_EQ(CompanyFile::Active()->Depth(), 0);
        EXPECT_FALSE(log.Has("The desk left wizard") || log.Has("has no pane"));
    }
    void RunUntil(std::int16_t pane) {
        m_cancelAt = pane;
        Run();
        m_cancelAt = 0;
        ASSERT_EQ(desk.panes.back(), pane) << Story();
    }
    void RunToTheEnd() {
        Run();
        ASSERT_EQ(desk.panes.back(), SentPane) << Story();
    }
    std::string Story() const {
        std::string panes;
        for (const std::int16_t pane : desk.panes) panes += std::to_string(pane) + " ";
        return panes + testing::PrintToString(desk.Texts());
    }

    void SuspendRestrictions() {
        WriteFile("VXData.ini", "[AccessLock]\nMultiplier=10\nAddend=5\nModulus=10\n"); // the answer is always 5
        desk.OnForm(form::SuspendRestrictions::Id, [](FormDriver& form) {
            form.Type(form::SuspendRestrictions::Answer, "5");
            form.Press(FormButton::Ok);
        });
        PSRestrictionsPasswordManager::AttemptSuspension();
    }

    static std::string UserId() { return CachedClassicServiceRecord()->GetEsWendraUserID(); }

    // These two list the wages, taxes and payments as "kind ID, item: cents".
    Texts AmountsAtService() const {
        const host::ServiceHoldings held = service.Holdings(UserId());
        Texts amounts;
        const auto add = [&](const std::string& kind, const host::ServiceHoldings::Entry& entry) {
            std::map<std::int64_t, std::int64_t> sums;
            for (const auto& line : entry.lines) sums[line.item] += line.cents;
            for (const auto& [item, cents] : sums) {
                if (item == 0 || cents == 0) continue;
                amounts.insert(
                    kind + std::to_string(entry.id) + ", " + std::to_string(item) + ": " + std::to_string(cents));
            }
        };
        for (const auto& paycheck : held.paychecks) add("paycheck ", paycheck);
        for (const auto& transaction : held.transactions) add("transaction ", transaction);
        return amounts;
    }
    static Texts AmountsOfThisYear() {
        return Rows("SELECT printf('%s %d, %d: %d', iif(view = 20, 'paycheck', 'transaction'), t.payrollServiceID, "
                    "service_id, sum(l.amount)) FROM line l JOIN trans t ON t.rec = l.trans "
                    "JOIN pay_item i ON i.rec = l.payItem WHERE NOT minor AND t.date >> 16 = " +
                    std::to_string(GetSystemDate().GetYear()) + " GROUP BY t.rec, i.rec HAVING sum(l.amount)");
    }

    // What the user does on a pane before pressing Next. If that is refused the user cancels.
    std::map<std::int16_t, User> at;
    std::int64_t incomeTaxError = 0; // in cents, in the first quarter
    std::string shownLog;

protected:
    void Walk(WizardDriver& wizard) {
        const std::int32_t shown = wizard.PanesShown();
        constexpr std::int32_t mostPanes = 150; // after a difference, the wizard begins anew
        ASSERT_LT(shown, mostPanes) << Story();
        ExpectExplained(wizard);
        if (wizard.Pane() != m_cancelAt) {
            if (const auto user = at.find(wizard.Pane()); user != at.end()) user->second(wizard);
            if (!wizard.IsOpen() || wizard.PanesShown() != shown) return;
            if (wizard.CanNext() ? wizard.Next() : wizard.Finish()) return;
        }
        wizard.Cancel();
    }

private:
    void AnswerEverything() {
        const auto tick = [this](std::int16_t pane, std::int16_t object) {
            at[pane] = [object](WizardDriver& wizard) { EXPECT_TRUE(wizard.Tick(object, true)) << object; };
        };
        const auto press = [this](std::int16_t pane, std::int16_t button) {
            at[pane] = [button](WizardDriver& wizard) { EXPECT_TRUE(wizard.Press(button)) << button; };
        };
        tick(BankPane, BankConfirmed);
        tick(FrequencyPane, Monthly);
        tick(SchedulePane, StandardSchedule);
        tick(EarlierPayrollPane, PayrollComplete);
        tick(LastPayrollPane, PayrollEntered);
        at[PaymentsDuePane] = [](WizardDriver& wizard) { wizard.Tick(PayMyself, true); };
        press(ApplyPane, SendApplication);
        press(AgreementPane, OpenAgreement);
        press(DifferencesFoundPane, WriteLog);
        press(SendNowPane, SendData);
        at[FederalAmountsPane] = at[TaxAmountsPane] = [this](WizardDriver& wizard) { EnterAmounts(wizard); };
    }

    void EnterAmounts(WizardDriver& wizard) const {
        const BalancingData records(GetSystemDate(), true);
        const std::int32_t quarter = wizard.Text(PaneTitleObject).back() - '1';
        std::int32_t tax = BalancingData::federal;
        std::vector<std::int16_t> fields = {
            IncomeTaxEntry, SocialSecurityWagesEntry, TipsEntry, MedicareWagesEntry, CreditEntry};
        if (wizard.Pane() == TaxAmountsPane) {
            CCPayItem item;
            ASSERT_TRUE(item.StringToItem(wizard.Text(form::Checkup::PaneText).c_str()));
            tax = records.GetTaxes().FindIndex(item.GetRecNum()).value();
            fields = {WageBaseEntry, EmployeeTaxEntry, CompanyTaxEntry};
        }
        for (std::size_t line = 0; line < fields.size(); ++line) {
            const std::int64_t error = fields[line] == IncomeTaxEntry && quarter == 0 ? incomeTaxError : 0;
            const std::int64_t cents = BalToCents(records.Find(quarter, tax)->computed[line]) + error;
            if (!wizard.IsShown(fields[line])) continue;
            EXPECT_TRUE(wizard.Type(fields[line], Money2Str(BalFromCents(cents)).str()));
        }
    }

    std::int16_t m_cancelAt = 0;
};

TEST_F(SignUpWalk, HandsTheYearToTheServiceOnAnyDay) {
    for (const DateType32 day : {DateType32(1, 2, 2025), DateType32(5, 20, 2025), DateType32(12, 29, 2025)}) {
        SCOPED_TRACE(day.GetMonth());
        host::CloseCompany();
        std::filesystem::remove(Path("cafe"));
        OpenCafe(day);
        GetPreferences()->SetEmpID("13-45612" + std::to_string(10 + day.GetMonth())); // a company of its own
        ASSERT_TRUE(PrefsWriteAll(PrefGroupCompany));
        const std::int64_t transactions = Number("SELECT count(*) FROM trans");
        ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
        EXPECT_TRUE(BothServicesAreActive());
        EXPECT_EQ(AmountsAtService(), AmountsOfThisYear());
        EXPECT_EQ(AmountsAtService().empty(), day.GetMonth() == 1);
        EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions) << "nothing is withdrawn or adjusted";
        EXPECT_EQ(std::ranges::count(desk.panes, FederalAmountsPane), (day.GetMonth() - 1) / 3);
        EXPECT_EQ(GetPPayrollDynPrefs()->GetPSOnlineActiveDate(), PSNextBusinessDay(1));
    }
}

TEST_F(SignUpWalk, TheNextPayrollIsSentWithItsDisburseAdvice) {
    OpenCafe();
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    const host::ServiceHoldings before = service.Holdings(UserId());
    PayAgain(before.paychecks.back().id, {8, 29, 2025});
    std::string requests;
    PSRestrictionsPasswordManager::SetQATest();
    WriteFile("VXData.ini", "[PayrollService]\nDebugShowOFXRequest=Y\n");
    desk.OnForm(form::OfxView::Id, [&](FormDriver& form) {
        requests += form.Text(form::OfxView::Text);
        form.Press(FormButton::Ok);
    });
    const std::filesystem::path former = std::filesystem::current_path();
    std::filesystem::current_path(Folder()); // for the copies of the requests
    const host::SendReport report = Send();
    std::filesystem::current_path(former);
    ASSERT_TRUE(report.sent) << report.message;
    EXPECT_THAT(requests, HasSubstr("DISBURSEADVICE>")); // the service refuses one that is off by a cent

    const host::ServiceHoldings after = service.Holdings(UserId());
    ASSERT_EQ(after.transactions.size(), before.transactions.size() + 1);
    const std::int64_t taxes = Number(
        "SELECT sum(abs(amount)) FROM line JOIN pay_item i ON i.rec = payItem WHERE NOT minor AND i.type BETWEEN 6 "
        "AND 10 AND trans = " +
        std::to_string(Paycheck(after.paychecks.back().id)));
    EXPECT_EQ(after.transactions.back().cents, -taxes) << "only the new paycheck's taxes are withdrawn";
}

TEST_F(SignUpWalk, FindsTheAmountsThatTheReconcilerSaved) {
    using namespace VXCPS;
    OpenCafe();
    TaxFormReconciler reconciler(GatherNow);
    const auto file = [&](std::int32_t quarter, FederalOtherType kind, std::int32_t tax, std::int32_t lines) {
        for (std::int32_t line = 0; line < lines; ++line) {
            const BalType recorded = reconciler.GetAmount(quarter, kind, tax, CompanyFileAmount, line);
            reconciler.StoreUserAmount(quarter, kind, tax, line, recorded);
        }
    };
    std::vector<std::string> saved, offered;
    for (const std::int32_t quarter : {0, 1}) {
        file(quarter, FederalTaxes, 0, FederalLine::Payments);
        for (std::int32_t tax = 0; tax < reconciler.GetNumOtherTaxes(); ++tax)
            file(quarter, StateOrLocalTax, tax, TaxLine::Payments);
        // The cafe has no tips, so the wizard cannot have this amount from the payroll.
        const BalType tips = BalFromCents(11 + quarter);
        reconciler.StoreUserAmount(quarter, FederalTaxes, 0, FederalLine::SocialSecurityTips, tips);
        saved.push_back(Money2Str(tips).str());
    }
    ASSERT_TRUE(reconciler.SaveState());

    at[FederalAmountsPane] = [&](WizardDriver& wizard) { offered.push_back(wizard.Text(TipsEntry)); };
    at.erase(TaxAmountsPane);
    RunUntil(SendPane); // nothing is typed, and yet the quarters balance
    EXPECT_EQ(offered, saved);
}

TEST_F(SignUpWalk, WithAStartNextYearSendsNoTransactions) {
    OpenCafe({12, 29, 2025});
    at[StartPane] = [](WizardDriver& wizard) {
        wizard.Tick(StartNextQuarter, true);
        FailQuery(QueryFailure::Fails); // there may be payroll in the next year
        EXPECT_FALSE(wizard.Next());
        EXPECT_FALSE(GetPreferences()->GetBIsEarlySignUp());
    };
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    EXPECT_THAT(desk.panes, Not(Contains(BalancingPane)));
    EXPECT_EQ(AmountsAtService(), Texts{});
    EXPECT_EQ(GetOnTaxServiceDate(), DateType32(1, 1, 2026));
}

TEST_F(SignUpWalk, StartedAgainSkipsTheEnrollmentAndOffersWhatWasEntered) {
    OpenCafe();
    at[LegalAddressPane] = [](WizardDriver& wizard) { wizard.Type(LegalLine2, "Suite} 4"); };
    RunUntil(MailAddressPane);
    at[LegalAddressPane] = [](WizardDriver& wizard) { EXPECT_EQ(wizard.Text(LegalLine2), "SUITE 4"); };
    RunUntil(ComparePane);
    EXPECT_EQ(desk.panes.front(), WelcomePane);

    at.erase(FederalAmountsPane);
    at.erase(TaxAmountsPane);
    RunToTheEnd();
    EXPECT_EQ(desk.panes[0], StepsPane);
    EXPECT_EQ(desk.panes[1], CheckPane);
}

TEST_F(SignUpWalk, KeepsTypedAmountsThatCouldNotBeStored) {
    OpenCafe();
    incomeTaxError = 101;
    std::string typed;
    at[DifferencesFoundPane] = [&](WizardDriver& wizard) {
        wizard.Press(WriteLog);
        at[FederalAmountsPane] = [&](WizardDriver& entries) {
            ClearRefusals();
            typed = entries.Text(IncomeTaxEntry);
            entries.Cancel();
        };
        Refuse(StoreOperation::Write, {.table = "raw"}, -1);
    };
    Run();
    const BalancingData stored(GetSystemDate(), true);
    const BalancingData::Comparison sums = stored.Compare(BalancingData::federal, FederalLine::IncomeTax);
    EXPECT_EQ(BalToCents(sums.Difference()), 101);
    EXPECT_EQ(typed, Money2Str(stored.Find(0, BalancingData::federal)->entered[FederalLine::IncomeTax]).str());
}

TEST_F(SignUpWalk, AFailedEnrollmentLeavesTheSubscriptionAsItWas) {
    OpenCafe();
    const FSService level = WhatClassicService();
    service.Misbehave("cut", 1);
    Run();
    EXPECT_EQ(desk.panes.back(), ApplyPane) << Story();
    EXPECT_TRUE(PSTestServiceStatus(PSBothServices, PSServiceInactive));
    EXPECT_STREQ(CachedClassicServiceRecord()->GetEsServiceKey(), example::cafeSubscription.key);
    EXPECT_EQ(WhatClassicService(), level);
    RunUntil(AppliedPane);
    EXPECT_TRUE(TaxServiceIsPending() && HasPSUserID());
}

TEST_F(SignUpWalk, AFailedUploadCanBeRepeated) {
    OpenCafe();
    service.Misbehave("cut", 1, Pass::Data);
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    EXPECT_EQ(std::ranges::count(desk.panes, NotSentPane), 1);
    EXPECT_EQ(AmountsAtService(), AmountsOfThisYear());
}

TEST_F(SignUpWalk, NeedsAStoredBankAccountThatTheServiceTakes) {
    OpenCafe();
    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    const CoPayAcct stored = payroll.GetServiceBankAccount();
    desk.Answer(text::BankDetailsQuestion, "No", -1);
    at[BankPane] = [](WizardDriver& wizard) { wizard.Type(AccountNumber, std::string(22, '7')); };
    RunUntil(FrequencyPane); // the stored account stays
    EXPECT_THAT(desk.Texts(), Contains(ResourceText(text::StoredBankStays).str()));
    EXPECT_STREQ(payroll.GetServiceBankAccount().accountNumber, stored.accountNumber);

    at[BankPane] = [](WizardDriver& wizard) {
        wizard.Type(AccountNumber, std::string(23, '7'));
        wizard.Tick(BankConfirmed, true);
    };
    RunUntil(BankPane);
    Run();
    EXPECT_EQ(desk.panes.back(), BankPane) << Story();

    ASSERT_TRUE(payroll.SetServiceBankAccount({}));
    at[BankPane] = [&](WizardDriver& wizard) {
        wizard.Type(BankName, stored.bankName);
        wizard.Type(RoutingNumber, stored.routingNumber);
        wizard.Type(AccountNumber, stored.accountNumber);
    };
    Run();
    EXPECT_EQ(desk.panes.back(), ApplyPane) << Story(); // it goes on, but sends no application
    EXPECT_EQ(std::ranges::count(desk.boxes, text::BankDetailsNeeded.entry, &Box::entry), 2);
    EXPECT_FALSE(TaxServiceIsInUse() || HasPSUserID());
}

TEST_F(SignUpWalk, StoresTheStreetAddressThatIsTheMailingAddress) {
    OpenCafe();
    GetPreferences()->SetStrtAddr1("");
    ASSERT_TRUE(PrefsWriteAll(PrefGroupCompany));
    at[MailAddressPane] = [](WizardDriver& wizard) {
        wizard.Type(MailLine1, "7 Harbour Road");
        wizard.Tick(SameStreet, true);
    };
    RunUntil(PrincipalPane);
    EXPECT_EQ(std::ranges::count(desk.panes, StreetAddressPane), 0);
    EXPECT_EQ(GetPreferences()->GetStrtAddr1(), "7 Harbour Road");
}

TEST_F(SignUpWalk, DoesNotMoveTheStartOfAServiceThatHasStarted) {
    OpenCafe();
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    const DateType32 start = GetPPayrollDynPrefs()->GetPSOnlineActiveDate();
    SetFeatureStatus(FeatureDD, ESG_FS_INACTIVE); // else the wizard ends before the upload
    service.SetServices(UserId(), host::LocalService::Status::No, std::nullopt);
    SetDay({11, 12, 2025});
    at[SendNowPane] = [](WizardDriver& wizard) {
        EXPECT_TRUE(wizard.Press(SendData));
        if (wizard.Pane() == SendNowPane) wizard.Cancel();
    };
    Run();
    EXPECT_EQ(desk.panes.back(), SendNowPane) << Story();
    EXPECT_THAT(desk.Texts(), Contains(ResourceText(text::TaxServiceHasStarted).str()));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetPSOnlineActiveDate(), start);
}

// The tax service was turned down or has already started, and direct deposit is still applied for.
TEST_F(SignUpWalk, WaitsWhileDirectDepositIsOnlyAppliedFor) {
    OpenCafe();
    ASSERT_NO_FATAL_FAILURE(RunUntil(CheckPane));
    at[WaitPane] = [](WizardDriver& wizard) {
        wizard.Back();
        EXPECT_EQ(wizard.Pane(), DepositsPane);
        wizard.Cancel();
    };
    for (const std::int32_t taxService : {ESG_FS_INACTIVE, ESG_FS_ACTIVE}) {
        SetFeatureStatus(FeatureTFP, taxService);
        desk.panes.clear();
        Run();
        EXPECT_EQ(std::ranges::count(desk.panes, WaitPane), 1) << Story();
        EXPECT_EQ(std::ranges::count(desk.panes, DepositActivePane), 0) << Story();
    }
    EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_APPLIED_FOR);
}

TEST_F(SignUpWalk, ForTheTaxServiceKeepsAnActiveDirectDepositAlsoWhenItIsWithdrawn) {
    OpenCafe();
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    OpenPayrollServiceWizard(ApplyChooseService, false, nullptr, CWendraAppNum::SERVICE_7);
    EXPECT_TRUE(TaxServiceIsPending() && DirectDepositIsActive());
    desk.Answer(text::WithdrawQuestion, "Yes");
    at[StepsPane] = &WizardDriver::Back;
    at[WelcomePane] = [](WizardDriver& wizard) {
        EXPECT_TRUE(wizard.Press(Withdraw));
        wizard.Cancel();
    };
    Run();
    EXPECT_TRUE(TaxServiceIsOff() && DirectDepositIsActive());
}

// The fault of the first attempt, and whether an update follows it.
class SignUpRepeated : public SignUpWalk, public testing::WithParamInterface<std::pair<std::string, bool>> {};

TEST_P(SignUpRepeated, LeavesTheYearOnceOnBothSides) {
    const auto& [fault, withUpdate] = GetParam();
    OpenCafe();
    const std::int64_t transactions = Number("SELECT count(*) FROM trans");
    // The service refuses a paycheck whose lines don't add up.
    const char* const raiseNetPay =
        "UPDATE line SET amount = amount - ? WHERE position = 0 AND trans = (SELECT "
        "max(rec) FROM trans WHERE view = 20)";
    if (fault == "refused") RunSql(raiseNetPay, 1);
    else service.Misbehave(fault, 1, Pass::Data);
    ASSERT_NO_FATAL_FAILURE(RunUntil(NotSentPane));
    if (fault == "refused") {
        EXPECT_EQ(AmountsAtService(), Texts{});
        RunSql(raiseNetPay, -1);
    }
    if (withUpdate) Update();
    EXPECT_EQ(SignUpUploadCanBeRepeated(), fault == "cut" && withUpdate);
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    EXPECT_TRUE(BothServicesAreActive());
    EXPECT_EQ(AmountsAtService(), AmountsOfThisYear());
    EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions);
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE onlineState = 1"), 0);
    EXPECT_FALSE(SignUpUploadCanBeRepeated());
}

INSTANTIATE_TEST_SUITE_P(
    Faults, SignUpRepeated,
    testing::ValuesIn(std::vector<SignUpRepeated::ParamType>{
        {"refused", false}, {"refused", true}, {"cut", false}, {"cut", true}, {"gateway-down", true}}));

TEST_F(SignUpWalk, APayrollAfterACutUploadAndAnUpdateIsPaidByAnOrdinarySend) {
    OpenCafe();
    service.Misbehave("cut", 1, Pass::Data);
    ASSERT_NO_FATAL_FAILURE(RunUntil(NotSentPane));
    Update();
    const host::ServiceHoldings before = service.Holdings(UserId());
    PayAgain(before.paychecks.back().id, {8, 29, 2025});
    EXPECT_FALSE(SignUpUploadCanBeRepeated()) << "a first upload would not pay the new paycheck's taxes";
    const host::SendReport report = Send();
    ASSERT_TRUE(report.sent) << report.message;
    EXPECT_EQ(AmountsAtService(), AmountsOfThisYear());
    EXPECT_EQ(service.Holdings(UserId()).transactions.size(), before.transactions.size() + 1);
    ASSERT_TRUE(KeepFormerMarks()); // as when a restored backup signs up again
    EXPECT_FALSE(SignUpUploadCanBeRepeated()) << "a first upload would carry paychecks that the service has paid";
}

TEST_F(SignUpWalk, ADifferenceInPaymentsIsOnlyShown) {
    OpenCafe();
    at[ComparePane] = [](WizardDriver&) {
        RunSql("UPDATE line SET amount = amount + 500 WHERE amount > 0 AND payItem = (SELECT rec FROM pay_item WHERE "
               "name = 'Federal Withholding')");
    };
    RunUntil(SendPane);
    EXPECT_THAT(desk.panes, Contains(FederalPaymentsPane));
}

TEST_F(SignUpWalk, GoesBackFromTheFirstQuarterToLastYear) {
    OpenCafe();
    at[FederalAmountsPane] = [](WizardDriver& wizard) {
        wizard.Back();
        EXPECT_EQ(wizard.Pane(), LastYearPane);
        wizard.Cancel();
    };
    Run();
    EXPECT_THAT(desk.panes, Contains(FederalAmountsPane));
}

TEST_F(SignUpWalk, DoesNotPassOverDueTaxesThatCannotBeRead) {
    OpenCafe();
    at[FederalDuePane] = [](WizardDriver& wizard) {
        Refuse(StoreOperation::Read, {.table = "pay_item"}, -1);
        EXPECT_FALSE(wizard.Next());
        ClearRefusals();
    };
    RunUntil(SendPane);
    EXPECT_THAT(desk.panes, testing::IsSupersetOf({TaxDuePane, PaymentsDuePane}));
}

TEST_F(SignUpWalk, WrongTaxesStopIt) {
    OpenCafe();
    RunSql("UPDATE line SET amount = amount - 200 WHERE payItem = (SELECT rec FROM pay_item WHERE name = "
           "'Medicare Employee')");
    at[WrongTaxesPane] = [this](WizardDriver&) { at[CheckPane] = &WizardDriver::Cancel; };
    Run();
    EXPECT_THAT(std::span(desk.panes).last(3), ElementsAre(WrongTaxesPane, StepsPane, CheckPane));
}

TEST_F(SignUpWalk, TaxesThatAreTooLowInThisQuarterPassOnceTheyAreShown) {
    OpenCafe();
    RunSql("UPDATE line SET amount = amount + 200 WHERE trans = (SELECT max(rec) FROM trans WHERE view = 20) AND "
           "payItem = (SELECT rec FROM pay_item WHERE name = 'Medicare Employee')");
    at[DifferencesPane] = [](WizardDriver& wizard) {
        EXPECT_FALSE(wizard.Next());
        wizard.Press(form::Checkup::Review);
    };
    RunUntil(CheckedPane);
    EXPECT_THAT(desk.Texts(),
                Contains(testing::ContainsRegex("quarter are off:\n[^\n]*, Medicare Employee: [0-9.]+ instead of")));
}

// The employee's taxes were right until she became exempt.
TEST_F(SignUpWalk, AnExemptionDuringTheYearPassesAndThisQuarterIsStillChecked) {
    OpenCafe();
    RunSql("UPDATE line SET amount = amount + 200 WHERE trans = (SELECT max(rec) FROM trans WHERE view = 20) AND "
           "payItem = (SELECT rec FROM pay_item WHERE name = 'Social Security Employee')");
    CPayrollEmployee exempt(static_cast<std::int32_t>(
        Number("SELECT max(employee) FROM line WHERE trans = (SELECT max(rec) FROM trans WHERE view = 20)")));
    exempt.SetSubjectToMCARE(0);
    ASSERT_TRUE(exempt.WriteToDisk(WriteChanged));
    const std::string name = exempt.GetName().str();
    desk.OnDialog("employee_taxes", [](Values&) { return true; });
    at[EmployeeTaxesPane] = [](WizardDriver& wizard) { wizard.Press(EditFederalTaxes); };
    at[DifferencesPane] = [](WizardDriver& wizard) { wizard.Press(form::Checkup::Review); };
    RunUntil(CheckedPane);
    EXPECT_THAT(desk.panes, Contains(DifferencesPane));
    EXPECT_THAT(desk.Texts(),
                Contains(testing::AllOf(
                    testing::ContainsRegex("this quarter are off:(\n.*)*" + name + ", Social Security Employee: "),
                    testing::ContainsRegex(
                        "earlier quarters are off:(\n.*)*" + name + ", Medicare Employee: [0-9.]+ instead of 0.00"))));
}

// Each button of the log writes it first, so it never shows an earlier comparison.
TEST_F(SignUpWalk, ADifferenceOfMoreThanADollarBarsTheSendUntilItIsCorrected) {
    OpenCafe();
    SetPrinters("PrinterPorts", {"Office"});
    incomeTaxError = 103;
    at[DifferencesFoundPane] = [this](WizardDriver& wizard) {
        const std::map<std::int64_t, std::int16_t> buttons{{103, WriteLog}, {102, PrintLog}, {101, OpenLog}};
        EXPECT_TRUE(wizard.Press(buttons.at(incomeTaxError)));
        const std::string difference = Money2Str(BalFromCents(incomeTaxError--)).str();
        EXPECT_THAT(shownLog, testing::ContainsRegex("Federal income tax .* " + difference + "\n"));
        EXPECT_THAT(shownLog, Not(HasSubstr("Medicare")));
    };
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    const auto found = std::ranges::find(desk.panes, FederalDifferencesPane);
    ASSERT_NE(found, desk.panes.end());
    EXPECT_THAT(std::span(found + 1, 3), ElementsAre(DifferencesFoundPane, StepsPane, BalancingPane));
    EXPECT_EQ(std::ranges::count(desk.panes, DifferencesFoundPane), 3);
}

// The first attempt fails when a part of the payroll is already stored.
TEST_F(SignUpWalk, AnEmptyFileGetsItsDataBackThroughTheRecoveryPane) {
    OpenCafe();
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    const std::string id = UserId();
    const Texts paychecks = PaychecksInFile();
    host::CloseCompany();
    CompanyFile::Create(Path("empty"), "Rosa");
    StoreUser({.name = "Rosa", .owner = true, .admin = true});
    Open("empty");
    CAccnt bank(CAccnt::newRecord); // the service's withdrawals need one
    bank.SetName("Checking");
    ASSERT_TRUE(bank.WriteToDisk(WriteNew));
    at[WelcomePane] = [](WizardDriver& wizard) { wizard.Key(SignUpKey::Recover); };
    at[RecoveryPane] = [&](WizardDriver& wizard) {
        wizard.Type(UserID, id);
        wizard.Press(Connect);
    };
    for (const std::int16_t choice : {form::ChooseName::Id, form::ChooseAccount::Id, form::ChooseClass::Id})
        desk.OnForm(choice, [](FormDriver& form) { form.Press(FormButton::Cancel); }); // there is nothing to choose
    at[NotRecoveredPane] = &WizardDriver::Cancel;
    Refuse(StoreOperation::Write, {.table = "trans"}, 1, lockHeldElsewhere, 2);
    Run();
    ASSERT_EQ(desk.panes.back(), NotRecoveredPane) << Story();
    EXPECT_FALSE(HasPSUserID()); // it would bar an application
    service.SetServices(id, host::LocalService::Status::No, host::LocalService::Status::No);
    Run();
    ASSERT_EQ(desk.panes.back(), NotRecoveredPane) << Story();
    service.SetServices(id, host::LocalService::Status::Active, host::LocalService::Status::Active);
    Run();
    ASSERT_EQ(desk.panes.back(), RecoveredPane) << Story();
    EXPECT_TRUE(BothServicesAreActive());
    EXPECT_EQ(PaychecksInFile(), paychecks);
}

TEST_F(SignUpWalk, ForDirectDepositOnlySkipsTheTaxPanes) {
    OpenCafe();
    at[DepositApplyPane] = at[ApplyPane];
    at[StepsPane] = [](WizardDriver& wizard) { EXPECT_EQ(wizard.Rows(StepList), 3); };
    OpenPayrollServiceWizard(ApplySignUp, true, nullptr, CWendraAppNum::SERVICE_4);
    const auto bank = std::ranges::find(desk.panes, BankPane);
    ASSERT_GT(desk.panes.end() - bank, 4) << Story();
    EXPECT_THAT(std::span(bank + 1, 3), ElementsAre(ContactPane, DepositApplyPane, AppliedPane));
    EXPECT_THAT(std::span(desk.panes).last(4),
                ElementsAre(CheckPane, form::Checkup::EmployeesPane, DepositsPane, DepositActivePane));
    EXPECT_TRUE(DirectDepositIsActive() && TaxServiceIsOff() && HasPSUserID());
}

TEST_F(SignUpWalk, ForDirectDepositOnlyRepeatsAnApplicationThatWasKilled) {
    OpenCafe();
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR); // the service has not given a user ID
    at[StepsPane] = [&](WizardDriver&) { at[CompanyPane] = &WizardDriver::Cancel; };
    at[ActivationPane] = &WizardDriver::Cancel;
    OpenPayrollServiceWizard(ApplySignUp, true, nullptr, CWendraAppNum::SERVICE_4);
    EXPECT_THAT(desk.panes, ElementsAre(StepsPane, CompanyPane)) << Story();
}

// A first upload would bring the new paycheck to the service without its taxes being withdrawn.
TEST_F(SignUpWalk, DoesNotUploadPaychecksWhoseTaxesTheServiceIsToPay) {
    OpenCafe();
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    SetFeatureStatus(FeatureDD, ESG_FS_INACTIVE); // else the wizard ends before the upload
    service.SetServices(UserId(), host::LocalService::Status::No, std::nullopt);
    const host::ServiceHoldings before = service.Holdings(UserId());
    PayAgain(before.paychecks.back().id, {8, 29, 2025});
    at[SendNowPane] = [](WizardDriver& wizard) {
        EXPECT_TRUE(wizard.Press(SendData));
        if (wizard.Pane() == SendNowPane) wizard.Cancel();
    };
    Run();
    EXPECT_EQ(service.Holdings(UserId()).paychecks.size(), before.paychecks.size()) << Story();
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(service.Holdings(UserId()).transactions.size(), before.transactions.size() + 1);
}

// The frame proposes the next pane of its form.
TEST_F(SignUpWalk, NamesTheNextPaneWhateverTheFrameProposes) {
    OpenCafe({2, 20, 2025});
    CWizApply wizard(ApplySignUp, noServiceKind);
    ASSERT_TRUE(wizard.ApplyInit());
    for (const auto& [pane, expected] :
         {std::pair(PrincipalPane, BankPane), std::pair(ConfirmationPane, NotConfirmedPane),
          std::pair(DepositsPane, DepositActivePane), std::pair(FiledAmountsPane, LastYearPane),
          std::pair(BalancingPane, FiledAmountsPane)}) {
        std::int16_t next = SentPane;
        EXPECT_TRUE(wizard.OnNext(pane, next)) << pane;
        EXPECT_EQ(next, expected) << pane;
    }
}

// --- the short forms

TEST_F(SignUpWalk, ChoosingAServiceRecordsItsKindAndNamesTheNextAction) {
    OpenCafe();
    for (const auto& [kind, expected] :
         {std::pair(CWendraAppNum::SERVICE_8, NextDiskService), std::pair(CWendraAppNum::SERVICE_7, NextGetUpdates)}) {
        desk.panes.clear();
        PSApplyNextAction action = NextContinue; // asks for the choice
        OpenPayrollServiceWizard(ApplyChooseService, false, &action, kind);
        EXPECT_THAT(desk.panes, ElementsAre(ChoicePane, ReadyPane));
        EXPECT_EQ(action, expected);
        EXPECT_EQ(TaxServiceIsPending() && DirectDepositIsPending(), kind == CWendraAppNum::SERVICE_7);
    }
}

TEST_F(SignUpWalk, TheButtonsOfTheChoicesCloseWithTheirAction) {
    namespace choices = form::PayrollChoices;
    namespace updates = form::PayrollUpdates;
    OpenCafe();
    const std::tuple<PSApplyType, std::int16_t, std::int16_t, PSApplyNextAction> cases[] = {
        {ApplyPayrollUpdates, 0, updates::SignUp, NextSignUp},
        {ApplyPayrollUpdates, 0, updates::GetUpdates, NextGetUpdates},
        {ApplyPayrollChoices, choices::UseService, choices::Continue, NextContinue},
        {ApplyPayrollChoices, choices::UseUpdates, choices::DecideLater, NextDecideLater},
        {ApplyPayrollChoices, choices::CalculateMyself, choices::Continue, NextNothing}, // only opens the help
    };
    for (const auto& [type, radio, button, expected] : cases) {
        SetConnected(type != ApplyPayrollChoices);
        desk.OnWizard(type == ApplyPayrollChoices ? choices::Id : updates::Id,
                      [choice = radio, pressed = button](WizardDriver& wizard) {
                          ExpectExplained(wizard);
                          EXPECT_TRUE((choice == 0 || wizard.Tick(choice, true)) && wizard.Press(pressed));
                          wizard.Cancel();
                      });
        PSApplyNextAction action = NextAfterUpdate;
        OpenPayrollServiceWizard(type, false, &action, noServiceKind);
        EXPECT_EQ(action, expected) << button;
        DoWendraApply(type, false, &action);
        EXPECT_EQ(action, expected == NextGetUpdates ? NextNothing : expected) << button; // the wizard got them
    }
}

// The service pays nothing for a first upload.
TEST_F(SignUpWalk, DoesNotUploadPaychecksThatTheServiceIsToPay) {
    OpenCafe();
    at[SendNowPane] = [](WizardDriver& wizard) {
        SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
        RunSql("UPDATE trans SET onlineState = 1, onService = 1 WHERE rec = (SELECT max(rec) FROM trans WHERE view = "
               "20)");
        EXPECT_TRUE(wizard.Press(SendData));
        if (wizard.Pane() == SendNowPane) wizard.Cancel();
    };
    Run();
    EXPECT_EQ(desk.panes.back(), SendNowPane) << Story();
    EXPECT_EQ(std::ranges::count(desk.boxes, text::SendPaychecksBeforeData.entry, &Box::entry), 1);
    EXPECT_EQ(AmountsAtService(), Texts{});
}

// --- employees

TEST_F(SignUpWalk, StoresTheAddressesAndPensionPlansOfEmployees) {
    OpenCafe();
    const auto number = static_cast<std::int32_t>(Number("SELECT min(rec) FROM employee"));
    RunSql("UPDATE name SET city = '' WHERE rec = ?", number);
    Open("cafe");
    at[AddressPane] = [](WizardDriver& wizard) {
        EXPECT_FALSE(wizard.Next());
        wizard.Type(City, "Albany");
    };
    at[PensionPane] = [](WizardDriver& wizard) {
        for (std::int32_t row = 0; row < wizard.Rows(PensionTable); ++row) wizard.EditCell(PensionTable, row, 0, "1");
    };
    RunUntil(form::Checkup::FutaPane);
    EXPECT_EQ(std::ranges::count(desk.panes, AddressPane), 1);
    EXPECT_EQ(Rows("SELECT city FROM name WHERE rec = " + std::to_string(number)), Texts{"Albany"});
    EXPECT_TRUE(CPayrollEmployee(number).GetHasPensionPlan());
}

TEST_F(SignUpWalk, RefusesATaxIDThatTwoEmployeesShare) {
    OpenCafe();
    at[form::Checkup::NamesPane] = [](WizardDriver& wizard) {
        wizard.EditCell(form::Checkup::NamesTable, 1, 3, wizard.Cell(form::Checkup::NamesTable, 0, 3));
    };
    desk.AnswerText("also belongs to");
    Run();
    EXPECT_EQ(desk.panes.back(), form::Checkup::NamesPane);
}

using DepositWindow = GarageTest;

TEST_F(DepositWindow, SavesTheAccountOfTheSelectedEmployee) {
    namespace deposits = form::EmployeeDeposits;
    ASSERT_TRUE(LoadTaxTable());
    CPayrollEmployee edited;
    std::string selected;
    desk.OnDialog("employee_deposit", [&](Values& values) {
        edited.StringToItem(values["employee"].c_str());
        values["account 1 routing number"] = "021000021";
        values["account 1 number"] = "4711";
        return true;
    });
    desk.OnForm(deposits::Id, [&](FormDriver& form) {
        selected = form.Cell(deposits::List, 1, 0);
        EXPECT_TRUE(form.ClickRow(deposits::List, 1) && form.Press(deposits::Edit));
        form.Press(FormButton::Ok);
    });
    DirectDepositWindow(0);
    host::RunMessages();
    EXPECT_EQ(edited.GetName(), selected);
    EXPECT_EQ(CPayrollEmployee(edited.GetRecNum()).GetNumDirDep(), 1);
}

using OtherTaxChecks = GarageTest;

TEST_F(OtherTaxChecks, NameEveryRequiredAssessmentThatIsMissing) {
    const CPayrollEmployee employee(static_cast<std::int32_t>(Number("SELECT min(rec) FROM employee")));
    TaxTableData table;
    for (const std::int16_t locality : {std::int16_t{901}, std::int16_t{902}, std::int16_t{903}}) {
        TaxLaw& law = table.laws.emplace_back();
        law.law = law.locality = locality;
        law.name = "Tax " + std::to_string(locality);
        law.category = OtherTax;
        law.jurisdiction = employee.GetStateWorked();
        law.flags = locality == 902 ? 0u : TaxLaw::Required | TaxLaw::FollowsStateWorked;
    }
    CTaxTable::Fill(table);
    char names[otherTaxNamesSize] = "";
    EXPECT_FALSE(IsEmpSuiAssSelected(employee, names));
    EXPECT_STREQ(names, "Tax 901~Tax 903");
    std::memset(names, 'x', sizeof names - 20);
    EXPECT_FALSE(IsEmpSuiAssSelected(employee, names));
    EXPECT_EQ(std::strlen(names), sizeof names - 20);
}

TEST_F(OtherTaxChecks, FailWithoutATaxTable) {
    const CPayrollEmployee employee(static_cast<std::int32_t>(Number("SELECT min(rec) FROM employee")));
    ASSERT_TRUE(LoadTaxTable());
    EXPECT_TRUE(IsEmpOtherTaxComplete(employee, nullptr) && IsEmpOtherTaxValid(employee, nullptr));
    CTaxTable::Remove();
    EXPECT_FALSE(IsEmpOtherTaxComplete(employee, nullptr));
    EXPECT_FALSE(IsEmpSuiAssSelected(employee, nullptr));
}

// --- undoing

class SignUpUndone : public SignUpWalk {
public:
    // The first upload fails, so everything is marked.
    SignUpUndone() {
        OpenCafe();
        service.Misbehave("cut", 1, Pass::Data);
        RunUntil(NotSentPane);
        EXPECT_EQ(Marks(), (std::set<std::string>{"employee ID", "employee mark", "item ID", "item mark",
                                                  "transaction ID", "transaction mark"}));
    }
    // Returns the kinds of send marks and service IDs that the file holds.
    static std::set<std::string> Marks() {
        std::set<std::string> marks;
        if (Number("SELECT count(*) FROM trans WHERE onlineState = 1")) marks.insert("transaction mark");
        if (Number("SELECT count(*) FROM trans WHERE payrollServiceID")) marks.insert("transaction ID");
        const auto add = [&marks](const std::string& kind, const auto& record) {
            if (record.GetToSend()) marks.insert(kind + " mark");
            if (record.GetPayrollServiceID() != 0) marks.insert(kind + " ID");
        };
        for (const std::string& record : Rows("SELECT rec FROM employee"))
            add("employee", CPayrollEmployee(std::stoi(record)));
        for (const std::string& record : Rows("SELECT rec FROM pay_item WHERE NOT deleted"))
            add("item", CCPayItem(std::stoi(record)));
        return marks;
    }
};

TEST_F(SignUpUndone, ByWithdrawal) {
    desk.Answer(text::WithdrawQuestion, "Yes");
    at[StepsPane] = &WizardDriver::Back;
    at[WelcomePane] = [](WizardDriver& wizard) {
        EXPECT_TRUE(wizard.Press(Withdraw));
        wizard.Cancel();
    };
    const FSService level = WhatClassicService();
    Run();
    EXPECT_TRUE(NoServiceIsInUse());
    EXPECT_THAT(Marks(), testing::IsEmpty());
    EXPECT_STREQ(CachedClassicServiceRecord()->GetEsServiceKey(), example::cafeSubscription.key);
    EXPECT_EQ(WhatClassicService(), level);
}

TEST_F(SignUpUndone, ByWithdrawalOfBothServicesOrNone) {
    desk.Answer(text::WithdrawQuestion, "Yes");
    at[StepsPane] = &WizardDriver::Back;
    at[WelcomePane] = [](WizardDriver& wizard) {
        Refuse(StoreOperation::Write, {.table = "pay_item"}, -1);
        wizard.Press(Withdraw);
        ClearRefusals();
        wizard.Cancel();
    };
    Run();
    EXPECT_TRUE(TaxServiceIsPending() && DirectDepositIsPending());
}

TEST_F(SignUpUndone, ByEmergencyCancellationOnlyWhileRestrictionsAreSuspended) {
    desk.Answer(text::EmergencyCancelQuestion, "Yes", 2);
    desk.Answer(text::NothingCancelled);
    GetPPayrollDynPrefs()->SetWendraToken("4711");
    EmergencyCancelPSApply(ClearEverSent);
    EXPECT_TRUE(TaxServiceIsPending());
    EXPECT_TRUE(log.Has("Token: <****>") && log.Has("Tax Service Status: APPLIED") && log.Has("AFTER CANCEL"));

    SuspendRestrictions();
    desk.AnswerText("service of JUNIPER CAFE LLC?", "Yes");
    desk.Answer(text::ServiceCancelled);
    EmergencyCancelPSApply(ClearEverSent);
    EXPECT_TRUE(NoServiceIsInUse());
    EXPECT_FALSE(HasPSUserID());
    EXPECT_THAT(Marks(), testing::IsEmpty());
}

TEST_F(SignUpUndone, NotWhileAnEmployeeIsInUse) {
    SuspendRestrictions();
    desk.Answer(text::EmergencyCancelQuestion, "Yes");
    desk.AnswerText("service of JUNIPER CAFE LLC?", "Yes");
    desk.Answer(text::NothingCancelled);
    const auto employee = static_cast<std::uint32_t>(Number("SELECT min(rec) FROM employee"));
    Refuse(StoreOperation::Lock, {.record = employee, .lock = LockKind::ListElement, .group = nameList}, -1);
    EmergencyCancelPSApply(ClearEverSent);
    ClearRefusals();
    EXPECT_TRUE(TaxServiceIsPending() && HasPSUserID());
}

TEST_F(SignUpUndone, BySupportKeysOnlyWhileRestrictionsAreSuspended) {
    at[StepsPane] = [](WizardDriver& wizard) {
        wizard.Key(SignUpKey::Support);
        wizard.Key(SignUpKey::ResetDigit);
    };
    RunUntil(CheckPane);
    EXPECT_TRUE(TaxServiceIsPending());
    SuspendRestrictions();
    RunUntil(CompanyPane);
    EXPECT_TRUE(NoServiceIsInUse());
    EXPECT_FALSE(HasPSUserID());
    EXPECT_THAT(Marks(), testing::IsEmpty());
}

TEST_F(SignUpUndone, BySupportKeysAlsoForgetsTheTokenOfActiveServices) {
    for (const FSFeature feature : {FeatureTFP, FeatureDD, FeatureCLOUD2}) SetFeatureStatus(feature, ESG_FS_ACTIVE);
    ASSERT_TRUE(IsFeatureActivated(FeatureCLOUD2));
    GetPPayrollDynPrefs()->SetWendraToken("77");
    SuspendRestrictions();
    at[StepsPane] = [](WizardDriver& wizard) {
        wizard.Key(SignUpKey::Support);
        wizard.Key(SignUpKey::ResetDigit);
    };
    RunUntil(CompanyPane);
    EXPECT_FALSE(HasPSUserID());
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), "");
}

// The service still has the year's payroll, and a withdrawal of its own.
class SignUpAgain : public SignUpWalk, public testing::WithParamInterface<std::string> {
public:
    void EndServices() {
        const std::string& how = GetParam();
        using enum host::LocalService::Status;
        if (how == "end of the tax service") { // no update follows
            service.SetServices(UserId(), {}, Terminated);
            PSOnStatusChange(FeatureTFP, ESG_FS_TERMINATED, 0);
            return;
        }
        if (how == "end") {
            service.SetServices(UserId(), Terminated, Terminated);
            EXPECT_TRUE(Update().updated);
            return;
        }
        SuspendRestrictions();
        desk.Answer(text::EmergencyCancelQuestion, "Yes");
        desk.AnswerText("service of JUNIPER CAFE LLC?", "Yes");
        EmergencyCancelPSApply(how == "cancellation" ? ClearEverSent : KeepEverSent);
    }
};

TEST_P(SignUpAgain, LeavesTheYearOnceOnBothSides) {
    OpenCafe();
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    const std::string account = UserId();
    const auto payAndSend = [&](DateType32 day) {
        PayAgain(service.Holdings(account).paychecks.back().id, day);
        const host::SendReport report = Send();
        EXPECT_TRUE(report.sent) << report.message;
    };
    payAndSend({8, 29, 2025});
    host::CloseCompany();
    std::filesystem::copy_file(Path("cafe"), Path("backup"));
    Open("cafe");
    payAndSend({9, 5, 2025});
    const std::int64_t transactions = Number("SELECT count(*) FROM trans");
    EndServices();
    ASSERT_TRUE(NoServiceIsInUse());
    SetServiceKey(
        example::cafeSubscription.key, example::cafeSubscription.subtype); // nobody can sign up without a plan
    service.Misbehave("cut", 1);
    Run(); // the application fails
    EXPECT_EQ(desk.panes.back(), ApplyPane) << Story();
    EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE payrollServiceID"), 0);
    at[NotSentPane] = &WizardDriver::Cancel;
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    EXPECT_EQ(UserId(), account);
    EXPECT_TRUE(BothServicesAreActive());
    EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions);
    payAndSend({9, 12, 2025});
    EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions + 2) << "the paycheck and its withdrawal";
    EXPECT_THAT(AmountsAtService(), testing::IsSupersetOf(AmountsOfThisYear()));
    Open("backup"); // it has the payroll under the IDs from before
    const host::SendReport report = Update();
    EXPECT_TRUE(report.updated) << report.message;
    EXPECT_EQ(Number("SELECT count(*) FROM trans"), transactions + 2);
    EXPECT_THAT(AmountsAtService(), testing::IsSupersetOf(AmountsOfThisYear()));
}

// The backup would give its paychecks IDs that the service has used for that payroll.
TEST_P(SignUpAgain, WorksFromABackupThatLacksAPayroll) {
    OpenCafe();
    ASSERT_NO_FATAL_FAILURE(RunToTheEnd());
    const std::string account = UserId();
    host::CloseCompany();
    std::filesystem::copy_file(Path("cafe"), Path("backup"));
    Open("cafe");
    PayAgain(service.Holdings(account).paychecks.back().id, {8, 29, 2025});
    ASSERT_TRUE(Send().sent);
    Open("backup");
    EndServices();
    SetServiceKey(example::cafeSubscription.key, example::cafeSubscription.subtype);
    at[NotSentPane] = &WizardDriver::Cancel;
    Run();
    if (desk.panes.back() != SentPane) { // it stops once for payroll that the file lacks
        EXPECT_TRUE(Update().updated);
        Run();
    }
    EXPECT_TRUE(BothServicesAreActive()) << Story();
    PayAgain(Number("SELECT max(payrollServiceID) FROM trans WHERE view = 20"), {9, 12, 2025});
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_THAT(AmountsAtService(), testing::IsSupersetOf(AmountsOfThisYear()));
}

INSTANTIATE_TEST_SUITE_P(Ways, SignUpAgain,
                         testing::Values("cancellation", "cancellation that keeps marks", "end",
                                         "end of the tax service"));

// --- the stored answers

using SignUpAnswers = GarageTest;

TEST_F(SignUpAnswers, AreReadBackAndStartAnewInAnotherVersion) {
    applyWizardData data = SignUpRecord::New();
    std::strcpy(data.streetAddress.city, "Albany");
    data.seasonal = 1;
    data.taxPaymentFrequency = 0;
    ASSERT_TRUE(SignUpRecord::Write(data));
    applyWizardData read = SignUpRecord::Resume().value();
    EXPECT_EQ(std::memcmp(&read, &data, sizeof data), 0);

    const applyWizardData fresh = SignUpRecord::New();
    ASSERT_TRUE(DBRecord(6, 65).Write(&data, sizeof data - 1));
    read = SignUpRecord::Resume().value();
    EXPECT_EQ(std::memcmp(&read, &fresh, sizeof fresh), 0);
    data.version = 17;
    ASSERT_TRUE(SignUpRecord::Write(data));
    read = SignUpRecord::Resume().value();
    EXPECT_EQ(std::memcmp(&read, &fresh, sizeof fresh), 0);
}

TEST_F(SignUpAnswers, SurviveARunWithoutATaxTable) {
    applyWizardData data = SignUpRecord::New();
    std::strcpy(data.legalZip, "12205");
    ASSERT_TRUE(SignUpRecord::Write(data));
    CTaxTable::Remove();
    DoWendraApply(ApplySignUp, false, nullptr);
    EXPECT_STREQ(SignUpRecord::Resume().value().legalZip, "12205");
}

class SignUpWithBackup : public SignUpWalk {
public:
    SignUpWithBackup() : SignUpWalk("Yes") {}
};

TEST_F(SignUpWithBackup, WarnsWhenTheBackupFails) {
    OpenCafe();
    at[SentPane] = [](WizardDriver&) { // with the clock stopped, this backup takes the name of the next one
        AuditTrailSave::BackupCompanyFile(GetVXCurDataFSSpec());
        EXPECT_TRUE(DoBackup(0));
    };
    RunToTheEnd();
    EXPECT_THAT(desk.Texts(), Contains(ResourceText(text::BackUpFailed)));
}

TEST_F(SignUpWalk, OpensOnMutatedAnswers) {
    OpenCafe();
    std::mt19937 random(65);
    at[ApplyPane] = &WizardDriver::Cancel;
    for (std::int32_t round = 0; round < 300; ++round) {
        const applyWizardData fresh = SignUpRecord::New();
        std::vector<std::uint8_t> bytes(sizeof fresh);
        std::memcpy(bytes.data(), &fresh, sizeof fresh);
        const std::size_t from = sizeof fresh.version + random() % (bytes.size() - sizeof fresh.version);
        for (std::size_t i = from; i < std::min(bytes.size(), from + round * 3); ++i)
            bytes[i] = static_cast<std::uint8_t>(1 + random() % 255);
        if (round % 7 == 0) bytes.resize(1 + random() % 1200);
        ASSERT_TRUE(DBRecord(6, 65).Write(bytes.data(), static_cast<std::uint32_t>(bytes.size())));
        const applyWizardData data = SignUpRecord::Resume().value();
        EXPECT_LT(strnlen(data.contact.eMail, sizeof data.contact.eMail), sizeof data.contact.eMail);
        EXPECT_LT(strnlen(data.streetZip, sizeof data.streetZip), sizeof data.streetZip);
        if (round % 10 == 0) Run();
    }
}

// --- a user who does anything

class SignUpRandomWalk : public SignUpWalk, public testing::WithParamInterface<std::uint32_t> {
public:
    std::int32_t Below(std::int64_t count) {
        return static_cast<std::int32_t>(m_random() % static_cast<std::uint32_t>(count));
    }

    void TrySomething(WizardDriver& wizard) {
        constexpr const char* texts[] = {"", "0", "NY", "2.5", "Smith", "12-345678", "10013"};
        const std::vector<std::int16_t> objects = wizard.Objects();
        const auto button = std::ranges::find(objects, ObjectKind::Button, [&](auto one) { return wizard.Kind(one); });
        const bool presses = button != objects.end() && Below(2) == 0;
        const std::int16_t object = presses ? *button : objects[static_cast<std::size_t>(Below(std::ssize(objects)))];
        switch (wizard.Kind(object)) {
        case ObjectKind::Button: m_presses += wizard.Press(object); break;
        case ObjectKind::Edit: wizard.Type(object, texts[Below(std::ssize(texts))]); break;
        case ObjectKind::List:
        case ObjectKind::Table: wizard.ClickRow(object, Below(wizard.Rows(object) + 1)); break;
        default: wizard.Tick(object, Below(3) != 0);
        }
    }

    void Act(WizardDriver& wizard) {
        constexpr std::int32_t maxPanes = 250;
        const std::int32_t shown = wizard.PanesShown();
        if (Below(12) == 0) Refuse(StoreOperation::Lock, {}, 1, lockHeldElsewhere, Below(3));
        if (Below(2) == 0) TrySomething(wizard);
        if (Below(5) == 0 && wizard.PanesShown() == shown) wizard.Back();
        if (shown < maxPanes && wizard.IsOpen() && wizard.PanesShown() == shown) Walk(wizard);
        ClearRefusals();
        if (wizard.PanesShown() == shown) wizard.Cancel();
    }

protected:
    std::int32_t m_presses = 0;

private:
    std::mt19937 m_random{GetParam()};
};

TEST_P(SignUpRandomWalk, LeavesNothingOpenAndSendsEachPaycheckOnce) {
    OpenCafe();
    for (const char* name : {"list editor", "employee_deposit", "employee_taxes", "ytd_setup", "update_settings"})
        desk.OnDialog(name, [](Values&) { return false; });
    desk.OnWizard(Id, [this](WizardDriver& wizard) { Act(wizard); });
    for (std::int32_t run = 0; run < 12 && !TaxServiceIsActive(); ++run) Run();
    EXPECT_GT(m_presses, 0);
    if (TaxServiceIsActive()) {
        EXPECT_EQ(AmountsAtService(), AmountsOfThisYear());
    }
}

INSTANTIATE_TEST_SUITE_P(, SignUpRandomWalk, testing::Range(1u, 5u));

} // namespace
