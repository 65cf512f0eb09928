// The hooks around the user's edits of payroll transactions. Complete edits through the program are tested in
// tests/company/edits.cpp.
#include "sync/payrollservicehelper.h"

#include "app/host/edits.h"
#include "foundation/deletedlogs.h"
#include "foundation/supportreset.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/clocktime.h"
#include "host/hostshell/messages.h"
#include "host/postings/liability.h"
#include "host/postings/paycheck.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "rules/paycheckrules.h"
#include "rules/restrictiongate.h"
#include "service/derozurirav.h"
#include "service/psidqueries.h"
#include "sync/markingrules.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace {

template <class Kind>
std::unique_ptr<Kind> Open(std::uint32_t record) {
    std::unique_ptr<Kind> transaction;
    EXPECT_EQ(Kind::Create(record, nullptr, transaction), 0);
    return transaction;
}

std::uint32_t First(TViewType view, const std::string& where = "1") {
    Statement find("SELECT min(rec) FROM trans WHERE view = ? AND " + where);
    find.Bind(1, view).Step();
    return static_cast<std::uint32_t>(find.Int(0));
}

constexpr char byDeposit[] = "rec IN (SELECT trans FROM line WHERE ddAccountNumber <> '')";
constexpr char byCheck[] = "rec NOT IN (SELECT trans FROM line WHERE ddAccountNumber <> '')";

class Hooks : public BakeryTest {
public:
    void TaxServiceSince(DateType32 date) {
        SetFeatureStatus(FeatureTFP);
        counters.SetWendraDtActive(DateToDateAndTime(date, 12, 0, 0));
        counters.SetLocalNextPayCheckID(700);
        counters.SetLocalNextPayrollTxID(30);
    }
    void DepositOnly() {
        SetFeatureStatus(FeatureDD);
        counters.SetLocalNextPayCheckID(700);
    }
    static std::int32_t Hook(CPaycheck& paycheck) {
        return CPaycheckPayrollServiceHelper(&paycheck).SetDataBeforeRecord();
    }

    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
};

} // namespace

TEST_F(Hooks, IDsAndMarksFollowTheTaxService) {
    TaxServiceSince({8, 15, 2025});
    const struct {
        const char* what;
        DateType32 date;
        bool deposit, draft, download;
        std::uint32_t id;
        OnlineStateType state;
        bool onService;
    } cases[] = {
        {"the year before", {12, 31, 2024}, false, false, false, 0, ONLINE_NOT_TO_SEND, false},
        {"an earlier quarter", {6, 30, 2025}, false, false, false, 700, ONLINE_TO_SEND, false},
        {"the same, by deposit", {6, 30, 2025}, true, false, false, 701, ONLINE_TO_SEND, true},
        {"the first quarter", {7, 1, 2025}, false, false, false, 702, ONLINE_TO_SEND, true},
        {"a draft", {9, 1, 2025}, false, true, false, 0, ONLINE_TO_SEND, true},
        {"from the service", {9, 1, 2025}, false, false, true, 703, ONLINE_NOT_TO_SEND, true},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        const auto paycheck = Open<CPaycheck>(First(TVIEW_PAYCHECK, one.deposit ? byDeposit : byCheck));
        paycheck->SetDate(one.date);
        paycheck->SetDraft(one.draft);
        const auto download = one.download ? std::make_unique<Download>() : nullptr;
        EXPECT_EQ(Hook(*paycheck), 0);
        EXPECT_EQ(paycheck->GetPayrollServiceID(), one.id);
        EXPECT_EQ(paycheck->GetOnlineState(), one.state);
        EXPECT_EQ(paycheck->GetOnService(), one.onService);
    }

    // Other payroll transactions get their IDs from a separate counter.
    const auto adjustment = Open<CLiabilityAdjust>(First(TVIEW_LIABADJUST));
    adjustment->SetDate({9, 1, 2025});
    adjustment->SetThruDate({9, 1, 2025});
    EXPECT_EQ(CLiabilityAdjustPayrollServiceHelper(adjustment.get()).SetDataBeforeRecord(), 0);
    EXPECT_EQ(adjustment->GetPayrollServiceID(), 30u);
    EXPECT_EQ(adjustment->GetOnlineState(), ONLINE_TO_SEND);
    EXPECT_FALSE(adjustment->GetOnService());
    EXPECT_EQ(counters.GetLocalNextPayCheckID(), 704u);

    // If no ID can be assigned, the hook fails and the paycheck is not marked.
    Refuse(StoreOperation::Write, {}, -1);
    const auto paycheck = Open<CPaycheck>(First(TVIEW_PAYCHECK));
    paycheck->SetDate({9, 1, 2025});
    EXPECT_EQ(Hook(*paycheck), RESULT_NOT_PREPARED);
    EXPECT_EQ(paycheck->GetOnlineState(), ONLINE_NOT_TO_SEND);
}

TEST_F(Hooks, AStoredDepositThatWasNeverMarkedIsNotPaidAgain) {
    const std::uint32_t record = First(TVIEW_PAYCHECK, byDeposit);
    const auto isMarked = [&](DateType32 date) {
        const auto paycheck = Open<CPaycheck>(record);
        paycheck->SetMemo("new");
        paycheck->SetDate(date);
        EXPECT_EQ(Hook(*paycheck), 0);
        return paycheck->GetPayrollServiceID() != 0 && paycheck->GetOnlineState() == ONLINE_TO_SEND;
    };
    DepositOnly();
    EXPECT_FALSE(isMarked(DateAdd(GetSystemDate(), -1)));
    EXPECT_TRUE(isMarked(GetSystemDate()));
    TaxServiceSince({1, 2, 2025});
    EXPECT_FALSE(isMarked(DateAdd(GetSystemDate(), -1)));
    EXPECT_TRUE(isMarked(GetSystemDate()));

    RunSql("UPDATE trans SET isDraft = 1 WHERE rec = ?", std::int64_t{record});
    const auto draft = Open<CPaycheck>(record);
    draft->SetDraft(false);
    draft->SetDate(DateAdd(GetSystemDate(), -1));
    EXPECT_EQ(Hook(*draft), 0);
    EXPECT_NE(draft->GetPayrollServiceID(), 0u); // nobody has paid it yet
}

TEST_F(Hooks, DirectDepositGoesOnUntilTheTaxServiceStarts) {
    const DateType32 payDate{12, 31, 2024}, ahead{1, 1, 2026}, past{1, 1, 2025};
    enum class Edit : std::uint8_t { New, Change, Void };
    const struct {
        const char* what;
        const char* paid;
        Edit edit;
        std::uint8_t sent;
        DateType32 start;
        bool isMarked;
    } cases[] = {{"a new deposit", byDeposit, Edit::New, NeverSent, ahead, true},
                 {"a new check", byCheck, Edit::New, NeverSent, ahead, false},
                 {"a change of a sent deposit", byDeposit, Edit::Change, EverSent, ahead, true},
                 {"the void of a sent deposit", byDeposit, Edit::Void, EverSent, ahead, true},
                 {"the void of an unanswered deposit", byDeposit, Edit::Void, SentUnanswered, ahead, true},
                 {"after the start no send takes them", byDeposit, Edit::New, NeverSent, past, false},
                 {"nor their voids", byDeposit, Edit::Void, EverSent, past, false}};
    counters.SetServerNextPayCheckID(10); // the service has the paycheck with the ID 9
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        TaxServiceSince(one.start);
        const std::uint32_t record = First(TVIEW_PAYCHECK, one.paid);
        const std::int64_t id = one.edit == Edit::New ? 0 : 9;
        RunSql("UPDATE trans SET payrollServiceID = ?, payrollEverSent = ? WHERE rec = ?", id, one.sent, record);
        const auto paycheck = one.edit == Edit::New ? host::CopyPaycheck(record) : Open<CPaycheck>(record);
        paycheck->SetDate(payDate);
        if (one.edit == Edit::Void) {
            EXPECT_EQ(paycheck->Void(), 0);
        }
        EXPECT_EQ(Hook(*paycheck), 0);
        EXPECT_EQ(paycheck->GetOnlineState(), one.isMarked ? ONLINE_TO_SEND : ONLINE_NOT_TO_SEND);
        EXPECT_EQ(paycheck->GetPayrollServiceID() != 0, one.isMarked || id != 0);
    }
    EXPECT_EQ(CWendraVoidPaycheckLog().First(), nullptr); // the service withdrew no taxes
}

// A late payroll may be sent in the next quarter, in which the service pays the taxes.
TEST_F(Hooks, AnUnsentPaycheckThatMovesAcrossTheStartOfTheTaxServiceFollowsIt) {
    TaxServiceSince({8, 15, 2025});
    const std::uint32_t record = First(TVIEW_PAYCHECK, byCheck);
    const auto isOnServiceAfterMoveTo = [&](DateType32 date) {
        const auto paycheck = Open<CPaycheck>(record);
        paycheck->SetDate(date);
        EXPECT_EQ(Hook(*paycheck), 0);
        EXPECT_EQ(paycheck->Save(), 0);
        return paycheck->GetOnService();
    };
    EXPECT_FALSE(isOnServiceAfterMoveTo({6, 30, 2025}));
    EXPECT_TRUE(isOnServiceAfterMoveTo({7, 2, 2025}));
    EXPECT_FALSE(isOnServiceAfterMoveTo({6, 27, 2025}));
    RunSql("UPDATE trans SET payrollEverSent = 1 WHERE rec = ?", std::int64_t{record});
    EXPECT_FALSE(isOnServiceAfterMoveTo({7, 2, 2025})); // the service has it as it was
}

TEST_F(Hooks, OnlyDepositsHaveTheDepositMemo) {
    DepositOnly();
    const auto deposit = Open<CPaycheck>(First(TVIEW_PAYCHECK, byDeposit));
    deposit->SetDate(GetSystemDate()); // earlier ones have been paid
    deposit->SetMemo("");
    EXPECT_EQ(Hook(*deposit), 0);
    EXPECT_STREQ(deposit->GetMemo(), "Direct Deposit");
    EXPECT_EQ(deposit->GetAccountLine().GetCleared(), 2);
    deposit->SetMemo("Thank you");
    Hook(*deposit);
    EXPECT_STREQ(deposit->GetMemo(), "Thank you");

    // A paycheck from a cancelled payroll run no longer counts as a direct deposit.
    deposit->SetMemo("Direct Deposit");
    deposit->SetFromCancelledRun(true);
    ASSERT_EQ(deposit->Save(), 0);
    const auto cancelled = Open<CPaycheck>(deposit->GetRecNum());
    Hook(*cancelled);
    EXPECT_EQ(cancelled->GetMemo(), nullptr);
    EXPECT_EQ(cancelled->GetAccountLine().GetCleared(), 0);
    EXPECT_EQ(cancelled->GetPayrollServiceID(), 0u);
}

// A paycheck paid by check has a service ID, but the company uses only direct deposit.
TEST_F(Hooks, APaycheckWithoutDepositLosesItsServiceID) {
    DepositOnly();
    SetServiceKey("4MILL-7781-20", 2); // has the cloud too
    const struct {
        const char* what;
        OnlineStateType stored;
        bool sent, cloud, fix, losesId, tracked;
    } cases[] = {
        {"never sent", ONLINE_NOT_TO_SEND, false, false, true, true, false},
        {"never sent, kept for the cloud", ONLINE_NOT_TO_SEND, false, true, true, false, false},
        {"marked, though kept for the cloud", ONLINE_TO_SEND, false, true, true, true, false},
        {"sent", ONLINE_SENT, true, false, true, true, true},
        {"sent, in a company with the cloud", ONLINE_SENT, true, true, true, false, false},
        {"sent and changed, in a company with the cloud", ONLINE_TO_SEND, true, true, true, false, false},
        {"sent, with the fix disabled", ONLINE_SENT, true, false, false, false, false},
        {"sent long ago", ONLINE_NOT_TO_SEND, true, false, true, false, false},
    };
    const std::uint32_t record = First(TVIEW_PAYCHECK, byCheck);
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        SetFeatureStatus(FeatureCLOUD2, one.cloud ? ESG_FS_ACTIVE : ESG_FS_INACTIVE);
        FileSystem::SetRemoteValue({"enableOTSFix"}, one.fix ? "1" : "0");
        RunSql(
            "UPDATE trans SET payrollServiceID = 9, onService = 1, onlineState = ?, payrollEverSent = ? WHERE rec = ?",
            one.stored, one.sent, record);
        TrackingLines::Clear();
        const auto paycheck = Open<CPaycheck>(record);
        ASSERT_TRUE(paycheck->AcquireWriteLock());
        EXPECT_EQ(CPayrollServiceHelper(paycheck.get()).SetDataBeforeRecord(), 0);
        EXPECT_EQ(paycheck->GetPayrollServiceID(), one.losesId ? 0u : 9u);
        EXPECT_EQ(paycheck->GetOnlineState(), one.losesId ? ONLINE_NOT_TO_SEND : one.stored);
        EXPECT_EQ(TrackingLines::All().size(), one.tracked ? 1u : 0u);
    }
}

// A check that the bank reconciliation has cleared stays so, whatever else a save takes off it.
TEST_F(Hooks, ACheckKeepsItsClearedMark) {
    DepositOnly();
    FileSystem::SetRemoteValue({"enableOTSFix"}, "1");
    const std::uint32_t record = First(TVIEW_PAYCHECK, byCheck);
    RunSql("UPDATE trans SET payrollServiceID = 9, onlineState = 2, payrollEverSent = 1 WHERE rec = ?", record);
    const auto paycheck = Open<CPaycheck>(record);
    ASSERT_TRUE(paycheck->AcquireWriteLock());
    paycheck->GetAccountLine().SetCleared(LINE_CLEARED);
    EXPECT_EQ(Hook(*paycheck), 0);
    EXPECT_EQ(paycheck->GetPayrollServiceID(), 0u);
    EXPECT_EQ(paycheck->GetAccountLine().GetCleared(), LINE_CLEARED);
}

// The paycheck is paid by check, which no other rule protects in a company without the tax service.
TEST_F(Hooks, AnUnansweredPaycheckKeepsItsIDAndCannotBeDeleted) {
    const std::uint32_t record = First(TVIEW_PAYCHECK, byCheck);
    RunSql("UPDATE trans SET payrollServiceID = 9, onlineState = 1, payrollEverSent = 2 WHERE rec = ?", record);
    const auto paycheck = Open<CPaycheck>(record);
    ASSERT_TRUE(paycheck->AcquireWriteLock());
    CPaycheckPayrollServiceHelper helper(paycheck.get());
    EXPECT_EQ(helper.PreLockValidateForDelete(), 0); // without a service no reply can ever arrive

    SetServiceKey("4MILL-7781-20", 2); // has the cloud
    SetFeatureStatus(FeatureCLOUD2);
    EXPECT_EQ(helper.PreLockValidateForDelete(), RESULT_WAS_SENT);
    DepositOnly();
    EXPECT_EQ(helper.PreLockValidateForDelete(), RESULT_WAS_SENT);

    const auto expectUnchanged = [&](const char* edit) {
        SCOPED_TRACE(edit);
        EXPECT_EQ(helper.SetDataBeforeRecord(), 0);
        EXPECT_EQ(paycheck->GetPayrollServiceID(), 9u);
        EXPECT_EQ(paycheck->GetOnlineState(), ONLINE_TO_SEND);
        EXPECT_EQ(paycheck->GetPayrollEverSent(), SentUnanswered);
    };
    FileSystem::SetRemoteValue({"enableOTSFix"}, "1");
    expectUnchanged("saved");
    SetOnlinePayrollServiceInfoReset(true);
    expectUnchanged("saved after a support reset");
    SetOnlinePayrollServiceInfoReset(false);
    ASSERT_EQ(paycheck->Void(), 0);
    expectUnchanged("voided");

    // If support deletes it anyway, the deletion is not logged: the service may have another paycheck with that ID.
    EXPECT_EQ(helper.FinishDeleteTransData(), 0);
    EXPECT_EQ(CWendraDeletedItemsLog().FirstPaycheck(), 0u);
}

TEST_F(Hooks, ADepositIsRefusedWhileItWouldNeverBePaid) {
    const std::uint32_t deposit = First(TVIEW_PAYCHECK, byDeposit), check = First(TVIEW_PAYCHECK, byCheck);
    const DateType32 today = GetSystemDate(), yesterday = DateAdd(today, -1);
    RunSql("UPDATE trans SET date = ? WHERE rec = ?", today.Raw(), deposit);
    const auto copy = [](std::uint32_t record, DateType32 date) {
        auto paycheck = host::CopyPaycheck(record);
        paycheck->SetDate(date);
        return paycheck;
    };
    const auto move = [&](DateType32 date) {
        auto paycheck = Open<CPaycheck>(deposit);
        paycheck->SetDate(date);
        return paycheck;
    };
    const auto draft = [&] {
        auto paycheck = copy(deposit, today);
        paycheck->SetDraft(true);
        return paycheck;
    };
    const struct {
        const char* what;
        std::int32_t deposits, taxes; // the services' states
        std::unique_ptr<CPaycheck> paycheck;
        bool refused;
    } cases[] = {
        {"a new one", ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE, copy(deposit, today), true},
        {"a new date", ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE, move(DateAdd(today, 1)), true},
        {"a stored one, edited or voided", ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE, move(today), false},
        {"one that was paid elsewhere", ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE, copy(deposit, yesterday), false},
        {"a draft", ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE, draft(), false},
        {"a check", ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE, copy(check, today), false},
        {"with a verified bank account", ESG_FS_VERIFIED, ESG_FS_INACTIVE, copy(deposit, today), false},
        {"with the tax service", ESG_FS_APPLIED_FOR, ESG_FS_ACTIVE, copy(deposit, today), false},
        {"without an application", ESG_FS_INACTIVE, ESG_FS_INACTIVE, copy(deposit, today), false},
    };
    char text[256] = "";
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        SetFeatureStatus(FeatureDD, one.deposits);
        SetFeatureStatus(FeatureTFP, one.taxes);
        CPaycheckPayrollServiceHelper helper(one.paycheck.get());
        const std::int32_t result = helper.PreLockValidate();
        EXPECT_EQ(result == RESULT_DEPOSIT_NOT_ACTIVE, one.refused);
        EXPECT_EQ(helper.GetErrorStringForResult(result, text), one.refused);
    }
    EXPECT_THAT(text, testing::HasSubstr("not active"));
}

TEST_F(Hooks, ACheckMadeFromACopiedDepositDoesNotWaitToBeSent) {
    DepositOnly();
    const std::uint32_t record = First(TVIEW_PAYCHECK, byDeposit);
    RunSql("UPDATE trans SET payrollServiceID = 9, onlineState = 1 WHERE rec = ?", record);
    const auto copy = host::CopyPaycheck(record);
    copy->RemovePayLines(CPaycheck::depositLines);
    EXPECT_EQ(Hook(*copy), 0);
    EXPECT_EQ(copy->GetOnlineState(), ONLINE_NOT_TO_SEND);
}

// The host need not lock the paycheck itself: its deletion does.
TEST_F(Hooks, APaycheckThatWasSentWhileItWasOpenIsNotDeleted) {
    DepositOnly();
    for (const std::int64_t sent : {EverSent, SentUnanswered}) {
        for (const bool locks : {true, false}) {
            const std::uint32_t record = First(TVIEW_PAYCHECK, byDeposit);
            RunSql("UPDATE trans SET payrollServiceID = 9, onlineState = 1, payrollEverSent = 0 WHERE rec = ?", record);
            const auto paycheck = Open<CPaycheck>(record);
            CPaycheckPayrollServiceHelper helper(paycheck.get());
            EXPECT_EQ(helper.PreLockValidateForDelete(), 0);
            RunSql("UPDATE trans SET payrollEverSent = ?, modTime = modTime + 1 WHERE rec = ?", sent, record);
            const RollbackOnExit edit;
            EXPECT_TRUE(!locks || paycheck->AcquireWriteLock());
            EXPECT_EQ(paycheck->Delete(), 0);
            EXPECT_EQ(helper.FinishDeleteTransData(), sent == EverSent ? RESULT_ITEM_ON_SERVICE : RESULT_WAS_SENT);
        }
    }
}

TEST_F(Hooks, DeletingASentTransactionIsRestrictedAndLogged) {
    TaxServiceSince({1, 2, 2025});
    const std::uint32_t refund = First(TVIEW_REFUNDCHECK), payment = First(TVIEW_LIABCHECK),
                        adjustment = First(TVIEW_LIABADJUST);
    const auto refundHook = [&] {
        const auto transaction = Open<CLiabilityRefund>(refund);
        return CLiabilityRefundPayrollServiceHelper(transaction.get()).PreLockValidateForDelete();
    };
    EXPECT_EQ(refundHook(), 0); // never sent
    RunSql("UPDATE trans SET payrollServiceID = 5, payrollEverSent = 1");
    counters.SetServerNextPayrollTxID(5);
    EXPECT_EQ(refundHook(), RESULT_WAS_SENT); // posted, and not known to have arrived
    counters.SetServerNextPayrollTxID(6);
    EXPECT_EQ(refundHook(), RESULT_ITEMS_UNCHECKED);
    RunSql("UPDATE trans SET onService = 1");
    EXPECT_EQ(refundHook(), RESULT_TRANSACTION_ON_SERVICE);
    const auto adjusted = Open<CLiabilityAdjust>(adjustment);
    EXPECT_EQ(
        CLiabilityAdjustPayrollServiceHelper(adjusted.get()).PreLockValidateForDelete(), RESULT_TRANSACTION_ON_SERVICE);
    const auto paid = Open<CLiabilityCheck>(payment);
    CLiabilityCheckPayrollServiceHelper helper(paid.get());
    EXPECT_EQ(helper.PreLockValidateForDelete(), RESULT_ITEM_ON_SERVICE);
    EXPECT_EQ(helper.TransactionWasSent(RestrictIfActive), RESULT_WAS_SENT);

    // The deletion is logged for the service. If the log cannot be written, the deletion fails.
    Refuse(StoreOperation::Write, {}, -1);
    EXPECT_LT(helper.FinishDeleteTransData(), 0);
    ClearRefusals();
    EXPECT_EQ(helper.FinishDeleteTransData(), 0);
    EXPECT_EQ(CWendraDeletedItemsLog().FirstPayrollTx(), 5u);
}

TEST_F(Hooks, ASaveThatIsRepeatedAfterARollbackTakesAnIDOfItsOwn) {
    DepositOnly();
    const std::string deposits = byDeposit;
    const std::uint32_t record = First(TVIEW_PAYCHECK, deposits);
    const auto repeated = Open<CPaycheck>(record);
    const auto other = Open<CPaycheck>(First(TVIEW_PAYCHECK, deposits + " AND rec > " + std::to_string(record)));
    const auto save = [](CPaycheck& paycheck, bool commits) {
        RollbackOnExit edit;
        paycheck.SetDate(DateAdd(GetSystemDate(), 7));
        EXPECT_EQ(Hook(paycheck), 0);
        EXPECT_TRUE(!commits || (paycheck.Save() >= 0 && edit.Commit()));
    };
    save(*repeated, false);
    save(*other, true);
    save(*repeated, true);
    EXPECT_EQ(other->GetPayrollServiceID(), 700u);
    EXPECT_EQ(repeated->GetPayrollServiceID(), 701u);
}

// The host decides through the confirmation that it has given the paycheck.
TEST_F(Hooks, AnEditInACondensedYearNeedsAConfirmation) {
    struct Approval : TXNConfirm {
        std::int32_t ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType kind) override {
            return kind == TXNCONFIRM_DATE_CONDENSED;
        }
    };
    for (const bool approved : {false, true}) {
        std::unique_ptr<CPaycheck> paycheck;
        CPaycheck::Create(First(TVIEW_PAYCHECK), approved ? std::make_unique<Approval>() : nullptr, paycheck);
        PrefGetPrefHandle()->SetLatestPayCondenseDate(paycheck->GetDate());
        EXPECT_EQ(CPaycheckPayrollServiceHelper(paycheck.get()).PreLockValidate(),
                  approved ? 0 : DATE_CONDENSED_WITHOUT_SERVICE);
    }
}

TEST_F(Hooks, OpeningBalancesStayBeforeTheTaxService) {
    TaxServiceSince({4, 1, 2025});
    const auto balance = Open<CBeginBal>(First(TVIEW_BEGINBALCHECK));
    const std::int32_t year = balance->GetDate().GetYear();
    CBeginBalPayrollServiceHelper helper(balance.get());
    const auto since = [&](std::int32_t first) {
        counters.SetWendraDtActive(DateToDateAndTime({4, 1, first}, 12, 0, 0));
    };
    since(year + 1);
    EXPECT_EQ(helper.IsAfterActiveDate(), 0);
    EXPECT_EQ(helper.ValidateDate({12, 31, year}), 0);
    EXPECT_EQ(helper.ValidateDate({1, 1, year + 1}), RESULT_MOVED_AFTER_ACTIVE_DATE);
    EXPECT_EQ(helper.ValidateDate(NullDate), 0);
    since(year);
    EXPECT_EQ(helper.IsAfterActiveDate(), RESULT_AFTER_ACTIVE_DATE);
    EXPECT_EQ(helper.ValidateDate({1, 1, year + 1}), 0); // the balance is already after the active date

    char text[256] = "as it was";
    CPayrollServiceHelper plain(balance.get());
    EXPECT_FALSE(plain.GetErrorStringForResult(RESULT_AFTER_ACTIVE_DATE, text));
    EXPECT_STREQ(text, "as it was");
    EXPECT_TRUE(helper.GetErrorStringForResult(RESULT_AFTER_ACTIVE_DATE, text));
    EXPECT_STREQ(text, "You cannot enter opening balances for a year in which the tax service is active.");

    since(year + 1);
    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1); // the service record
    EXPECT_EQ(helper.ValidateDate({1, 1, year + 1}), E_FAIL);
    EXPECT_EQ(helper.IsAfterActiveDate(), E_FAIL);
}

TEST_F(Hooks, UnreadablePreferencesGiveAResultAndNoException) {
    TaxServiceSince({1, 1, 2020});
    RunSql("UPDATE trans SET payrollServiceID = rec, payrollEverSent = 1");
    const auto paycheck = Open<CPaycheck>(First(TVIEW_PAYCHECK));
    CPaycheckPayrollServiceHelper helper(paycheck.get());
    for (const char* table : {"preferences", "payroll_preferences"}) Refuse(StoreOperation::Read, {.table = table}, -1);
    EXPECT_EQ(helper.SetDataBeforeRecord(), RESULT_NOT_PREPARED);
    EXPECT_LT(helper.PreLockValidate(), 0);
    EXPECT_LT(helper.Void(), 0);
    EXPECT_LT(helper.PreLockValidateForDelete(), 0);
    EXPECT_LT(helper.TransactionWasSent(RestrictIfEitherActive), 0);
}
