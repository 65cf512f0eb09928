// Tax payments: the request, the responses, the token and the agency sign-ins.
#include "host/companysettings/prefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/faults.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/warnings.h"
#include "sync/payrollservicehelper.h"
#include "tests/efile/efiletest.h"

namespace {

using TaxPayment = EFileTest;

TEST_F(TaxPayment, IsSentCompletelyAndItsResponseIsRecorded) {
    GetPDynPrefs()->SetPsTaxFormContact("Rosa Lund");
    GetPDynPrefs()->SetPsTaxFormPhone("315-555-0199");
    const std::uint32_t check = NewCheck();
    ASSERT_EQ(Pay(check), S_OK);

    const IEFPPaymentAdapter& sent = engine.payment;
    EXPECT_EQ(sent.transactionNumber, std::to_string(Check(check)->GetEfpServerId()));
    EXPECT_EQ(sent.rulesId, "US-941-PAYMENT");
    EXPECT_EQ(sent.checkDate, DateType32(7, 15, 2024));
    EXPECT_EQ(sent.period.end, end);
    EXPECT_EQ(sent.reasonKey, "Deposit");
    EXPECT_EQ(sent.amount, BalFromCents(1250'00));
    EXPECT_EQ(sent.paymentInformation.amount, BalFromCents(1250'00));
    EXPECT_EQ(sent.paymentInformation.total, BalFromCents(1255'00));
    EXPECT_TRUE(sent.bankAccount.checking);
    EXPECT_EQ(sent.bankAccount.routingNumber, "021000021");
    EXPECT_EQ(sent.bankAccount.accountNumber, "200300400");
    EXPECT_EQ(sent.companyContact.email, "office@example.com");
    EXPECT_EQ(sent.taxFormContact.name, "Rosa Lund");
    EXPECT_EQ(sent.taxFormContact.phone, "315-555-0199");
    ASSERT_EQ(sent.subcategories.GetCount(), 2);
    IEFPSubcategoryAdapter line;
    sent.subcategories.Item(0, line);
    EXPECT_EQ(line.taxLaw, std::to_string(Item(FederalWithholding).GetTaxLaw()));
    EXPECT_EQ(line.amount, BalFromCents(1000'00));
    EXPECT_EQ(line.wageBase, BalFromCents(9000'00));
    sent.subcategories.Item(1, line);
    EXPECT_EQ(line.itemName, Item(MedicareEmployee).GetName());
    EXPECT_EQ(line.taxLaw, std::to_string(MedicareEmployeeLaw));
    EXPECT_EQ(line.wageBase, BalFromCents(0));
    EXPECT_EQ(engine.service.employerId, GetPreferences()->GetEmpID());
    EXPECT_EQ(engine.service.applicationVersion, "34.0");
    EXPECT_EQ(engine.service.serviceKey, "4000123412341234");

    EXPECT_EQ(StatusOf(check), "EFESubmit");
    EXPECT_STREQ(Check(check)->GetMemo(), "Q2 deposit VX Tracking # 98765");
    EXPECT_EQ(Check(check)->GetDocument(), "98765");
    EXPECT_EQ(Trail(check), Texts{"EFESubmit"});
    EXPECT_EQ(Token(), 1u);
    EXPECT_EQ(GetPPayrollDynPrefs()->GetEverSentToEFilePay(), 1);
    for (const Util::TString& secret :
         {sent.bankAccount.accountNumber, sent.bankAccount.routingNumber, sent.companyTaxId, engine.service.serviceKey})
        EXPECT_FALSE(log.Has(secret));
}

TEST_F(TaxPayment, HasTheConfirmationCodeOfItsOwnResponse) {
    EFP::EFPPayment first(NewCheck(), &upcoming, false), second(NewCheck(), &upcoming, false);
    ASSERT_EQ(first.Submit(), S_OK);
    EXPECT_STREQ(*first.GetConfirmationCode(), "98765");
    engine.Follow(1, "AgencyAck");
    ASSERT_EQ(second.Submit(), S_OK);
    EXPECT_STREQ(*second.GetConfirmationCode(), "98766"); // although the last response was to the first payment
}

TEST_F(TaxPayment, IsNotSentWhenSomethingIsMissing) {
    const auto georgia = [](const char* rules) {
        return [rules](CLiabilityCheck& check) { check.SetEPayRules(EPayRules::Add("Georgia", {rules, "", ""})); };
    };
    desk.Answer(text::GeorgiaPaymentCodeMissing);
    EXPECT_EQ(Pay(NewCheck(georgia("GA-GAV-PAYMENT"))), E_FAIL);
    desk.Answer(text::EPayBankAccountIncomplete);
    EXPECT_EQ(Pay(NewCheck([](auto& check) { check.SetAccount(CAccnt::FindSpecial(PayrollExpenses)); })), E_FAIL);
    EXPECT_EQ(Pay(NewCheck([](auto& check) { check.SetEfpServerId(0); })), E_FAIL);
    const std::uint32_t voided = NewCheck([](auto& check) { check.Void(); });
    EXPECT_EQ(Pay(voided), E_FAIL);
    EXPECT_EQ(Combined(voided).Submit(), E_FAIL);
    EXPECT_EQ(Pay(0), E_FAIL);

    const std::uint32_t check = NewCheck(georgia("ga-gav-payment"));
    RefuseNext("CreateSubcategory", E_OUTOFMEMORY);
    EXPECT_EQ(Pay(check), E_OUTOFMEMORY);
    for (const char* table : {"epayrules", "preferences", "payroll_preferences"}) {
        Refuse(StoreOperation::Read, {.table = table}, -1);
        EXPECT_EQ(Pay(check), E_FAIL) << table;
        ClearRefusals();
    }
    {
        const RollbackOnExit transaction; // the tax would be paid, and the file would not know it
        EXPECT_EQ(Pay(check), E_FAIL);
    }
    EXPECT_EQ(engine.calls, 0);
    EXPECT_EQ(Pay(check), S_OK);
}

TEST_F(TaxPayment, TheResultSaysWhetherTheEngineCanHaveIt) {
    const std::pair<bool ScriptedEngine::*, HRESULT> cases[] = {
        {&ScriptedEngine::unreachable, E_FAIL},
        {&ScriptedEngine::refuses, EFP::NotTaken},
        {&ScriptedEngine::ignoresRequest, EFP::NotTaken},
        {&ScriptedEngine::losesReply, EfeOutcomeUnknown},
    };
    for (const auto& [fault, result] : cases) {
        EFP::EFPPayment payment(NewCheck(), &upcoming, false);
        const auto expectFailure = [&](HRESULT expected) {
            engine.*fault = true;
            EXPECT_EQ(payment.Submit(), expected);
            EXPECT_FALSE(payment.IsSubmittedTransactionHandled());
            EXPECT_EQ(payment.GetTransactionResponseList().GetCount(), 0);
            engine.*fault = false;
        };
        expectFailure(result);
        expectFailure(result);
        EXPECT_EQ(payment.Submit(), S_OK);
        expectFailure(EfeOutcomeUnknown);
    }
    SetEfeEngine(nullptr);
    EXPECT_EQ(Pay(NewCheck()), E_FAIL);
}

// The host deletes what the engine does not have.
TEST_F(TaxPayment, NoFailureAfterALostReplySaysThatTheEngineHasNothing) {
    const std::uint32_t check = NewCheck(), checkOfForm = NewCheck();
    EFP::EFPPayment payment(check, &upcoming, false);
    EFP::EFPFiling filing = Filing();
    EFP::EFPPaymentAndFiling both = Combined(checkOfForm);
    EFP::EFPTransaction* const all[] = {&payment, &filing, &both};
    const auto expectUnknown = [&] {
        for (EFP::EFPTransaction* const one : all) EXPECT_EQ(one->Submit(), EfeOutcomeUnknown);
        HandleUnanswered(); // shows no window
    };
    for (const auto fault : {&ScriptedEngine::losesReply, &ScriptedEngine::unreachable, &ScriptedEngine::refuses}) {
        engine.*fault = true;
        expectUnknown();
        EXPECT_EQ(Pay(check), EfeOutcomeUnknown);
        engine.*fault = false;
    }
    Refuse(StoreOperation::Read, {.table = "payroll_preferences"}, -1);
    expectUnknown();
    ClearRefusals();
    for (EFP::EFPTransaction* const one : all) EXPECT_EQ(one->Submit(), S_OK);
    EXPECT_EQ(engine.taken, 3);

    SetFilingRulesSource(nullptr);
    EXPECT_EQ(Combined(checkOfForm).Submit(), EfeOutcomeUnknown) << "the missing rules say nothing about the payment";
    SetFilingRulesSource(Rules);

    for (const std::uint32_t record : {check, checkOfForm}) {
        const auto paid = Check(record);
        paid->Void();
        EXPECT_EQ(paid->Save(), 0);
    }
    EXPECT_EQ(Pay(check), EfeOutcomeUnknown);
    EXPECT_EQ(Combined(checkOfForm).Submit(), EfeOutcomeUnknown);
}

TEST_F(TaxPayment, ACheckThatTheEngineHasIsNotDeleted) {
    const std::uint32_t record = NewCheck();
    const auto mayBeDeleted = [record] {
        const auto check = Check(record);
        return CLiabilityCheckPayrollServiceHelper(check.get()).PreLockValidateForDelete() >= 0;
    };
    EXPECT_TRUE(mayBeDeleted());
    EXPECT_EQ(Pay(record), S_OK);
    EXPECT_FALSE(mayBeDeleted());
    engine.Follow(engine.responses.size(), "EFEReject");
    EXPECT_EQ(Sync(), S_OK);
    EXPECT_TRUE(mayBeDeleted());
}

// A void makes the taxes due again.
TEST_F(TaxPayment, TheUserIsAskedBeforeTheVoidOfAPaymentThatTheAgencyMayHave) {
    std::int32_t asked = 0;
    bool confirms = false;
    desk.OnForm(form::ConfirmVoid::Id, [&](FormDriver& form) {
        ++asked;
        form.Tick(form::ConfirmVoid::Understood, confirms);
        form.Press(confirms ? FormButton::Ok : FormButton::Cancel);
    });
    const std::uint32_t record = NewCheck();
    const auto mayBeVoided = [record] {
        const auto check = Check(record);
        return CLiabilityCheckPayrollServiceHelper(check.get()).Void() >= 0;
    };
    const auto respond = [&](const char* status) {
        engine.Follow(engine.responses.size(), status);
        EXPECT_EQ(Sync(), S_OK);
    };
    EXPECT_FALSE(mayBeVoided());
    EXPECT_EQ(Pay(record), S_OK);
    EXPECT_FALSE(mayBeVoided());
    respond("AgencyAck");
    EXPECT_FALSE(mayBeVoided());
    confirms = true;
    EXPECT_TRUE(mayBeVoided());
    EXPECT_EQ(asked, 4);
    respond("EFEReject");
    EXPECT_TRUE(mayBeVoided());
    EXPECT_EQ(asked, 4);
}

TEST_F(TaxPayment, AResponseThatCannotBeAppliedComesAgain) {
    const std::function<void()> faults[] = {
        [] { Refuse(StoreOperation::Write, {.table = "trans"}); },
        [] { Refuse(StoreOperation::Lock); },
        [] { Refuse(StoreOperation::Write, {.table = "pay_history"}); },
        [] { FailQuery(QueryFailure::Fails, /*skip=*/1); }, // the one for the entries that are stored already
        [this] { engine.garbledToken = engine.taken + 1; },
    };
    for (const auto& fault : faults) {
        const std::uint32_t check = NewCheck(), before = Token();
        SCOPED_TRACE(before);
        fault();
        EXPECT_EQ(Pay(check), EFP::Unresolved); // never NotTaken, on which the host would delete the check
        HandleUnanswered();
        EXPECT_EQ(Token(), before);

        engine.garbledToken = 0;
        EXPECT_EQ(Pay(check), S_OK);
        EXPECT_EQ(Trail(check), Texts{"EFESubmit"});
        EXPECT_EQ(Check(check)->GetMemo(), "Q2 deposit VX Tracking # " + Check(check)->GetDocument().str());
        EXPECT_EQ(Token(), before + 1);
    }
    EXPECT_EQ(engine.taken, std::ssize(faults));
}

TEST_F(TaxPayment, TheTokenNeverPassesAFailedResponse) {
    const std::uint32_t first = NewCheck();
    ASSERT_EQ(Pay(first), S_OK);
    engine.Follow(1, "AgencyAck");
    const std::uint32_t second = NewCheck();
    Refuse(StoreOperation::Write, {.table = "trans", .record = first});
    EFP::EFPPayment payment(second, &upcoming, false);
    EXPECT_EQ(payment.Submit(), EFP::Unresolved);
    EXPECT_TRUE(payment.IsSubmittedTransactionHandled());
    EXPECT_EQ(StatusOf(second), "EFESubmit");
    EXPECT_EQ(Token(), 1u);
    EXPECT_EQ(Sync(), S_OK);
    EXPECT_EQ(StatusOf(first), "AgencyAck");
    EXPECT_EQ(Token(), 3u);

    Refuse(StoreOperation::Lock); // for a repeated response, which the token has already reached
    EXPECT_EQ(payment.Submit(), EFP::Unresolved);
    EXPECT_EQ(Token(), 2u);
}

TEST_F(TaxPayment, ASynchronizationReportsTheFailureThatMatters) {
    const std::uint32_t check = NewCheck();
    ASSERT_EQ(Pay(check), S_OK);
    engine.Follow(1, "EFEReject");
    engine.Add(3, "1", "unsupported type");
    engine.Add(EfeW2, "2", "EFESubmit");
    RunSql("ALTER TABLE trans RENAME COLUMN efpServerId TO damaged"); // a failed search is not "no such payment"
    EXPECT_EQ(Sync(), E_FAIL);
    EXPECT_EQ(Token(), 1u);
    RunSql("ALTER TABLE trans RENAME COLUMN damaged TO efpServerId");

    engine.Add(EfePayment, "77", "EFESubmit");
    engine.Add(EfeFiling, "78", "EFESubmit");
    EXPECT_EQ(Sync(), EFP::Unresolved);
    EXPECT_EQ(StatusOf(check), "EFEReject");
    EXPECT_EQ(Token(), 6u);
}

TEST_F(TaxPayment, ResponsesThatComeTwiceDoubleNothing) {
    const std::uint32_t paid = NewCheck([](auto& check) { check.SetEfpServerId(0x9000'0000); }), rejected = NewCheck();
    ASSERT_EQ(Pay(paid), S_OK);
    ASSERT_EQ(Pay(rejected), S_OK);
    IEFPTransactionAckAdapter ack;
    ack.number = "#A1";
    engine.Follow(1, "AgencyAck").acks.Add(ack);
    IEFPTransactionErrorAdapter error;
    error.code = "#E7";
    ScriptedEngine::Response& rejection = engine.Follow(2, "EFEReject");
    rejection.acks.Add(ack);
    rejection.errors.Add(error);
    rejection.errors.AddUnreadable();
    rejection.errors.Add(error);

    for (std::int32_t round = 0; round < 2; ++round) {
        EXPECT_EQ(Sync(), S_OK);
        EXPECT_EQ(Trail(paid), (Texts{"EFESubmit", "AgencyAck#A1"}));
        EXPECT_EQ(Trail(rejected), (Texts{"EFESubmit", "EFEReject#E7", "EFEReject", "EFEReject#E7"}));
        EXPECT_EQ(EFP::EFPAuditTrail().GetAuditTrailErrors(LiabilityPayment::EFPHistoryPayment, rejected).size(), 2u);
        EXPECT_EQ(StatusOf(paid), "AgencyAck");
        EXPECT_EQ(StatusOf(rejected), "EFEReject");
        EXPECT_STREQ(Check(paid)->GetMemo(), "Q2 deposit VX Tracking # 98765");
        EXPECT_EQ(Token(), 4u);
        GetPPayrollDynPrefs()->SetFPLastToken(0);
    }
    EXPECT_EQ(Trail(paid, LiabilityPayment::EFPHistoryFiling), Texts{});
}

TEST_F(TaxPayment, TheSignInIsAskedOnceAndRememberedOnlyOnRequest) {
    Texts handed;
    bool remember = true;
    const char* password = "opensesame";
    engine.onSignIn = [&](EfeSignIn& signIn) {
        auto& texts = signIn.credentials.text;
        handed.push_back(texts.front().str() + ":" + texts.back().str());
        texts.front() = handed.size() == 1 ? "rosa" : "ROSA";
        texts.back() = password;
        signIn.remember = remember;
    };
    EXPECT_EQ(Pay(NewCheck()), S_OK);
    password = "guess";
    engine.refuses = true;
    EXPECT_EQ(Pay(NewCheck()), EFP::NotTaken);
    engine.refuses = false;
    password = "OpenSesame";
    EXPECT_EQ(Pay(NewCheck()), S_OK);
    remember = false;
    EXPECT_EQ(Pay(NewCheck()), S_OK);
    remember = true;
    Refuse(StoreOperation::Write, {.table = "agency_sign_in"});
    desk.AnswerMessage(message::AgencySignInNotSaved);
    EXPECT_EQ(Pay(NewCheck()), S_OK);
    EXPECT_EQ(Pay(NewCheck()), S_OK);
    EXPECT_EQ(Filing().Submit(), S_OK); // has a sign-in of its own
    EXPECT_EQ(Filing().Submit(), S_OK);
    EXPECT_EQ(handed,
              (Texts{":", "rosa:opensesame", "rosa:opensesame", "rosa:OpenSesame", ":", ":", ":", "ROSA:OpenSesame"}));
    EXPECT_FALSE(log.Has("opensesame") || log.Has("OpenSesame"));
}

} // namespace
