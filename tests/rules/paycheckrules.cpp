// Which dates a paycheck may have, which transactions may be changed, and what the user is asked before a void.
#include "rules/paycheckrules.h"

#include "app/example/example.h"
#include "app/host/host.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/hostshell/messages.h"
#include "host/journalengine/transtag.h"
#include "host/postings/paycheck.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/windows/clock.h"
#include "host/windows/results.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/confirmations.h"
#include "resources/texts/restrictions.h"
#include "service/derozurirav.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

// Thursday, 12 March 2026, 10 am Pacific time. Nothing has been marked or sent.
class PaycheckRules : public PayrollTest {
public:
    PaycheckRules() {
        StopClockAt({3, 12, 2026});
        example::MakeBakery(":memory:");
        host::CompanyIsOpen();
    }
    void Services(bool tax, bool deposit, DateType32 since = {1, 5, 2026}) {
        SetFeatureStatus(FeatureTFP, tax ? ESG_FS_ACTIVE : ESG_FS_INACTIVE);
        SetFeatureStatus(FeatureDD, deposit ? ESG_FS_ACTIVE : ESG_FS_INACTIVE);
        GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime(since, 12, 0, 0));
    }
    // Makes all paychecks acknowledged, so that the quarter rules do not object.
    void AcknowledgeAllPaychecks() {
        RunSql("UPDATE trans SET onlineState = ?, payrollEverSent = ?, payrollServiceID = 5 WHERE view = ?",
               std::int32_t{ONLINE_SENT}, std::int32_t{EverSent}, TViewType{TVIEW_PAYCHECK});
        GetPPayrollDynPrefs()->SetServerNextPayCheckID(6);
    }
    static HRESULT New(DateType32 date, bool show = false) {
        return PSRestrictPaycheckDate({}, date, nullptr, show, 1, 0, 1);
    }
    static HRESULT Moved(DateType32 from, DateType32 to) {
        return PSRestrictPaycheckDate(from, to, nullptr, 0, 0, 0, 0);
    }
    static std::uint32_t Newest(TViewType view) {
        Statement find("SELECT max(rec) FROM trans WHERE view = ?");
        find.Bind(1, view).Step();
        return static_cast<std::uint32_t>(find.Int(0));
    }
    static bool VoidIsRefused(std::uint32_t record) {
        std::unique_ptr<CTransaction> transaction;
        EXPECT_EQ(CTransaction::Create(record, nullptr, transaction), 0);
        return transaction && PSRestrictVoidTx(transaction->GetTEditHandle());
    }
};

} // namespace

// The host distinguishes these results by their values.
static_assert(DATE_MOVES_INTO_SERVICE == static_cast<HRESULT>(0x80041066u));
static_assert(DATE_MOVES_QUARTER == static_cast<HRESULT>(0x80041067u));
static_assert(DATE_LATER_QUARTER_SENT == static_cast<HRESULT>(0x80041068u));
static_assert(DATE_LATER_QUARTER_UNSENT == static_cast<HRESULT>(0x80041069u));
static_assert(DATE_QUARTER_UNACKNOWLEDGED == static_cast<HRESULT>(0x8004106Au));
static_assert(DATE_FIRST_OF_QUARTER == static_cast<HRESULT>(0x8004106Bu));
static_assert(DATE_LATE == static_cast<HRESULT>(0x8004106Cu));
static_assert(DATE_LATE_BEFORE_SERVICE == static_cast<HRESULT>(0x8004106Du));
static_assert(DATE_CONDENSED == static_cast<HRESULT>(0x800410BAu));
static_assert(DATE_CONDENSED_WITHOUT_SERVICE == static_cast<HRESULT>(0x800410BBu));

TEST_F(PaycheckRules, ADateInsideTheFundingPeriodIsLate) {
    Services(true, true);
    AcknowledgeAllPaychecks();
    EXPECT_EQ(New({3, 16, 2026}), S_OK); // two business days ahead
    EXPECT_EQ(New({3, 13, 2026}), DATE_LATE);
    EXPECT_EQ(New({12, 31, 2025}), DATE_LATE_BEFORE_SERVICE);
    EXPECT_EQ(New({3, 13, 2026}, true), S_OK);         // approved without a question
    Clock::Stop(SystemTime{2026, 3, 13, 0, 30, 0, 0}); // half past five in the afternoon
    EXPECT_EQ(New({3, 16, 2026}), DATE_LATE);
    EXPECT_EQ(New({3, 17, 2026}), S_OK);

    // With only the tax service, a late date cannot be overridden.
    Services(true, false);
    std::uint8_t overridable = 0;
    EXPECT_EQ(PSRestrictPaycheckDate({}, {3, 13, 2026}, &overridable, 1, 1, 0, 0), DATE_LATE);
    EXPECT_TRUE(overridable);
    EXPECT_EQ(PayrollServiceCheckForUserOverrideConfirm(TXNCONFIRM_DATE_LATE), DATE_LATE);
    EXPECT_EQ(PayrollServiceCheckForUserOverrideConfirm(_BOTXNConfirmPayChkDateChangeType(4)), S_FALSE);
}

TEST_F(PaycheckRules, ALateDepositIsAllowedOnlyWhileTheTaxServiceIsOff) {
    Services(false, true);
    EXPECT_EQ(New({3, 13, 2026}, true), S_OK);
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    EXPECT_EQ(New({3, 13, 2026}, true), DATE_LATE);
}

TEST_F(PaycheckRules, TheConfirmationFlagStaysSetWhenTheDateIsAllowed) {
    AcknowledgeAllPaychecks();
    const struct {
        const char* what;
        bool tax, deposit;
        DateType32 date;
        std::int32_t result;
        bool flag;
    } cases[] = {
        {"no service", false, false, {3, 16, 2026}, 0, true},
        {"deposits only, in time", false, true, {3, 16, 2026}, 0, true},
        {"both, in time", true, true, {3, 16, 2026}, 0, false},
        {"both, late and approved", true, true, {3, 13, 2026}, 0, true},
        {"both, before the service", true, true, {12, 31, 2025}, DATE_LATE_BEFORE_SERVICE, false},
    };
    desk.Answer(text::DateLateAndBeforeService);
    for (const auto& one : cases) {
        Services(one.tax, one.deposit);
        std::uint8_t flag = !one.flag;
        EXPECT_EQ(PSRestrictPaycheckDate({}, one.date, &flag, 1, 1, 0, 1), one.result) << one.what;
        EXPECT_EQ(flag, one.flag) << one.what;
    }
}

TEST_F(PaycheckRules, QuartersThatTheServiceHasAreClosed) {
    Services(true, true);
    EXPECT_EQ(New({4, 2, 2026}), DATE_FIRST_OF_QUARTER); // nothing was sent yet
    desk.Answer(text::FirstPaycheckOfQuarter, "Yes");
    EXPECT_EQ(New({4, 2, 2026}, true), S_OK);
    desk.Answer(text::FirstPaycheckOfQuarter, "No");
    EXPECT_EQ(New({4, 2, 2026}, true), DATE_FIRST_OF_QUARTER);

    AcknowledgeAllPaychecks();
    RunSql("UPDATE trans SET payrollServiceID = 9 WHERE rec = ?", Newest(TVIEW_PAYCHECK));
    desk.AnswerMessage(message::LastQuarterNotConfirmed);
    EXPECT_EQ(New({4, 2, 2026}, true), DATE_QUARTER_UNACKNOWLEDGED);

    EXPECT_EQ(Moved({3, 19, 2026}, {3, 31, 2026}), S_OK);
    EXPECT_EQ(Moved({3, 19, 2026}, {4, 1, 2026}), DATE_MOVES_QUARTER);
    EXPECT_EQ(Moved({12, 31, 2025}, {1, 2, 2026}), DATE_MOVES_INTO_SERVICE);

    constexpr std::uint32_t nextQuarter = DateType32(4, 2, 2026).Raw();
    const std::uint32_t later = Newest(TVIEW_PAYCHECK);
    RunSql("UPDATE trans SET date = ?, payrollDate = ? WHERE rec = ?", nextQuarter, nextQuarter, later);
    desk.Answer(text::LaterQuarterAlreadySent);
    EXPECT_EQ(New({3, 30, 2026}, true), DATE_LATER_QUARTER_SENT);
    RunSql("UPDATE trans SET onlineState = ?, payrollEverSent = ? WHERE rec = ?", std::int32_t{ONLINE_TO_SEND},
           std::int32_t{NeverSent}, later);
    desk.Answer(text::LaterQuarterHasPaychecks);
    EXPECT_EQ(New({3, 30, 2026}, true), DATE_LATER_QUARTER_UNSENT);
}

TEST_F(PaycheckRules, CondensedYearsAreRestricted) {
    Services(false, false);
    PrefGetPrefHandle()->SetLatestPayCondenseDate({6, 30, 2025});
    EXPECT_EQ(Moved({1, 2, 2026}, {2, 1, 2025}), DATE_CONDENSED_WITHOUT_SERVICE);
    EXPECT_EQ(Moved({1, 2, 2026}, {2, 1, 2026}), S_OK);
    EXPECT_EQ(PayrollServiceCheckForUserOverride(DATE_CONDENSED_WITHOUT_SERVICE), 0);

    EXPECT_EQ(PSRestrictCondenseDate({2, 1, 2026}), DateType32(2, 1, 2026));
    Services(true, false, {1, 5, 2025});
    AcknowledgeAllPaychecks();
    EXPECT_EQ(PSRestrictCondenseDate({2, 1, 2026}), DateType32(12, 31, 2025));
    EXPECT_EQ(PSRestrictCondenseDate({2, 1, 2024}), DateType32(2, 1, 2024));
    PrefGetPrefHandle()->SetLatestPayCondenseDate({1, 31, 2026});
    desk.Answer(text::YearCondensed);
    EXPECT_EQ(New({3, 16, 2026}, true), DATE_CONDENSED);
}

TEST_F(PaycheckRules, TheVoidWarningDependsOnDateAndServices) {
    Statement find(
        "SELECT max(rec) FROM trans WHERE view = ? AND rec IN (SELECT trans FROM line WHERE ddAccountNumber <> '')");
    find.Bind(1, TViewType{TVIEW_PAYCHECK}).Step();
    const auto record = static_cast<std::uint32_t>(find.Int(0));
    const auto warningFor = [&](DateType32 date, bool tax, bool deposit, DateType32& shown) {
        Services(tax, deposit);
        std::unique_ptr<CPaycheck> paycheck;
        CPaycheck::Create(record, nullptr, paycheck);
        paycheck->SetDate(date);
        paycheck->Save();
        return GetVoidRestrictionWarningString(paycheck->GetTEditHandle(), &shown);
    };
    DateType32 shown;
    EXPECT_EQ(warningFor({3, 19, 2026}, false, false, shown), 0);
    EXPECT_EQ(warningFor({12, 18, 2025}, false, false, shown), text::VoidInEndedQuarter.entry);
    AcknowledgeAllPaychecks();
    const struct {
        DateType32 date;
        bool tax;
        TextId warning;
        DateType32 shown;
    } cases[] = {
        {{3, 19, 2026}, false, text::VoidInTimeForDeposit, {3, 17, 2026}},
        {{3, 19, 2026}, true, text::VoidInTimeForBoth, {3, 17, 2026}},
        {{3, 16, 2026}, false, text::VoidInTimeForDeposit, {3, 12, 2026}}, // until five today
        {{3, 12, 2026}, false, text::VoidTooLateForDeposit, {3, 10, 2026}},
        {{3, 12, 2026}, true, text::VoidTooLateForBoth, {3, 10, 2026}},
        {{12, 18, 2025}, false, text::VoidDepositOfEndedQuarter, {12, 16, 2025}},
        {{12, 18, 2025}, true, text::VoidTaxesOfEndedQuarter, {12, 16, 2025}},
        {{3, 43, 2026}, false, text::VoidInTimeForDeposit, {3, 43, 2026}}, // of a damaged file
    };
    for (const auto& one : cases) {
        EXPECT_EQ(warningFor(one.date, one.tax, true, shown), one.warning.entry)
            << one.date.GetMonth() << "/" << one.date.GetDay();
        EXPECT_EQ(shown, one.shown);
    }
    Clock::Stop(SystemTime{2026, 3, 13, 0, 30, 0, 0}); // half past five in the afternoon, Pacific time
    EXPECT_EQ(warningFor({3, 16, 2026}, false, true, shown), text::VoidTooLateForDeposit.entry);
}

TEST_F(PaycheckRules, VoidingASentPaycheckNeedsAConfirmation) {
    Services(true, true);
    std::int32_t asked = 0;
    bool confirms = false;
    desk.OnForm(form::ConfirmVoid::Id, [&](FormDriver& form) {
        ++asked;
        form.Tick(form::ConfirmVoid::Understood, confirms);
        form.Press(confirms ? FormButton::Ok : FormButton::Cancel);
    });
    EXPECT_FALSE(VoidIsRefused(Newest(TVIEW_PAYCHECK)));
    EXPECT_EQ(asked, 0); // never sent
    for (const std::int32_t mark : {EverSent, SentUnanswered}) {
        RunSql("UPDATE trans SET payrollEverSent = ?", mark);
        confirms = false;
        EXPECT_TRUE(VoidIsRefused(Newest(TVIEW_PAYCHECK))) << mark;
        confirms = true;
        EXPECT_FALSE(VoidIsRefused(Newest(TVIEW_PAYCHECK))) << mark;
    }
    EXPECT_EQ(asked, 4);
}

TEST_F(PaycheckRules, OtherTransactionsOfTheServiceCannotBeVoided) {
    Services(true, false);
    desk.AllowBoxes();
    constexpr TextId allowed;
    const struct {
        TViewType view;
        bool sent, onService, itemOnService;
        TextId warning;
    } cases[] = {
        {TVIEW_LIABCHECK, false, true, false, text::CannotVoidLiabilityCheck},
        {TVIEW_LIABCHECK, true, false, true, allowed},
        {TVIEW_LIABADJUST, true, true, false, text::CannotChangeOnService},
        {TVIEW_LIABADJUST, true, false, true, text::CannotVoidOnService},
        {TVIEW_LIABADJUST, false, true, true, allowed},
        {TVIEW_LIABADJUST, true, false, false, allowed},
        {TVIEW_BEGINBALCHECK, true, false, true, text::CannotVoidOnService},
        {TVIEW_CARRYOVER, true, false, true, text::CannotVoidOnService},
        {TVIEW_PRIORPMT, true, false, true, text::CannotVoidOnService},
        {TVIEW_REFUNDCHECK, true, false, true, text::CannotVoidOnService},
    };
    const std::uint32_t record = Newest(TVIEW_LIABADJUST);
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        RunSql("UPDATE trans SET view = ?, payrollEverSent = ?, onService = ? WHERE rec = ?", one.view, one.sent,
               one.onService, record);
        RunSql("UPDATE pay_item SET on_service = ?", one.itemOnService);
        desk.boxes.clear();
        EXPECT_EQ(VoidIsRefused(record), one.warning != allowed);
        host::RunMessages();
        EXPECT_EQ(desk.boxes.empty() ? allowed.entry : desk.boxes.front().entry, one.warning.entry);
    }
}

TEST_F(PaycheckRules, OnServiceTransactionsAreRestrictedByView) {
    Services(true, false);
    TransTag transaction;
    transaction.SetTotTargets(0);
    TransRecord& head = transaction.GetMaster()->Fields();
    const struct {
        TViewType view;
        bool restricted;
    } cases[] = {
        {TVIEW_PAYCHECK, false}, {TVIEW_LIABCHECK, false},  {TVIEW_LIABADJUST, true},    {TVIEW_CARRYOVER, true},
        {TVIEW_PRIORPMT, true},  {TVIEW_REFUNDCHECK, true}, {TVIEW_BEGINBALCHECK, false}};
    for (const auto& one : cases) {
        head.view = one.view;
        head.onService = true;
        EXPECT_EQ(PSRestrictOnServicePayrollTx(&transaction, 0), one.restricted) << one.view;
        head.onService = false;
        EXPECT_FALSE(PSRestrictOnServicePayrollTx(&transaction, 1)) << one.view;
    }
    host::RunMessages(); // those that opening the company has posted
    head.onService = true;
    head.view = TVIEW_LIABCHECK;
    desk.Answer(text::LiabilityCheckOnService);
    EXPECT_FALSE(PSRestrictOnServicePayrollTx(&transaction, 1));
    head.view = TVIEW_REFUNDCHECK;
    EXPECT_TRUE(PSRestrictOnServicePayrollTx(&transaction, 1));
    ASSERT_EQ(WaitingMessages().size(), 1u); // shown after the edit has ended
    desk.Answer(text::CannotChangeOnService);
    host::RunMessages();
}

TEST_F(PaycheckRules, RestrictionsApplyAfterAFailedRead) {
    Services(true, true);
    AcknowledgeAllPaychecks();
    const DateType32 payday(3, 20, 2026);
    FailQuery(QueryFailure::Fails);
    EXPECT_EQ(New(payday, true), static_cast<std::uint32_t>(E_FAIL));
    FailQuery(QueryFailure::Fails);
    EXPECT_EQ(PSRestrictCondenseDate(payday), NullDate);

    TransTag adjustment;
    adjustment.AddTarget().SetOnService(true);
    adjustment.GetMaster()->Fields().view = TVIEW_LIABADJUST;
    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1); // the service record
    EXPECT_EQ(Moved(payday, {4, 1, 2026}), static_cast<std::uint32_t>(E_FAIL));
    EXPECT_EQ(PSRestrictCondenseDate(payday), NullDate);
    EXPECT_TRUE(PSRestrictOnServicePayrollTx(&adjustment, 0));
}

TEST_F(PaycheckRules, AFailedReadSkipsNoCheckOfAVoid) {
    Services(true, false);
    desk.AllowBoxes();
    AcknowledgeAllPaychecks();
    const std::uint32_t record = Newest(TVIEW_LIABADJUST);
    RunSql("UPDATE trans SET view = ?, payrollEverSent = 1 WHERE rec = ?", TViewType{TVIEW_BEGINBALCHECK}, record);
    RunSql("UPDATE pay_item SET on_service = 1");
    std::unique_ptr<CTransaction> balance, paycheck;
    ASSERT_EQ(CTransaction::Create(record, nullptr, balance), 0);
    Refuse(StoreOperation::Read, {.table = "pay_item"}, -1);
    EXPECT_TRUE(PSRestrictVoidTx(balance->GetTEditHandle()));
    ClearRefusals();

    ASSERT_EQ(CTransaction::Create(Newest(TVIEW_PAYCHECK), nullptr, paycheck), 0);
    const auto warning = [&] {
        DateType32 shown;
        return GetVoidRestrictionWarningString(paycheck->GetTEditHandle(), &shown);
    };
    const std::int32_t withTaxService = warning();
    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1); // the service record
    EXPECT_EQ(warning(), withTaxService);
    ClearRefusals();

    Services(false, true);
    Refuse(StoreOperation::Read, {.table = "pay_item"}, -1); // any line may be a deposit
    EXPECT_NE(warning(), 0);
}
