// Tax forms, alone or with a payment; W-2 forms; the form that resets the token.
#include "efile/filepaytokenreset.h"
#include "efile/w2warehousing.h"
#include "host/hostbase/clocktime.h"
#include "resources/forms.h"
#include "resources/texts/tokenreset.h"
#include "tests/efile/efiletest.h"

namespace {

using TaxFiling = EFileTest;
using LiabilityPayment::EFPHistoryFiling;

const std::uint8_t formData[] = {'9', 0, '1'};

TEST_F(TaxFiling, IsRecordedSentAndLaterAcknowledged) {
    EFP::EFPFiling first = Filing(), second = Filing();
    ASSERT_EQ(first.SetFormData(formData, sizeof formData), S_OK);
    ASSERT_EQ(first.Submit(), S_OK);
    EXPECT_EQ(engine.filing.formData, (ByteArray{'9', 0, '1'}));
    EXPECT_EQ(engine.filing.agencyText1, "Federal agency");
    EXPECT_EQ(engine.filing.frequency, "QUARTERLY");
    EXPECT_EQ(engine.filing.filingNumber, "7");
    EXPECT_STREQ(*first.GetConfirmationCode(), "98765");

    engine.losesReply = true;
    EXPECT_EQ(second.Submit(), EfeOutcomeUnknown);
    EXPECT_EQ(FormStatuses(), (Texts{"EFESubmit", "VXSent"}));
    engine.losesReply = false;
    IEFPTransactionAckAdapter ack;
    ack.number = "#A1";
    engine.Follow(1, "AgencyAck").acks.Add(ack);
    ASSERT_EQ(second.Submit(), S_OK);
    EXPECT_EQ(engine.taken, 2);
    EXPECT_STREQ(*second.GetConfirmationCode(), "98766"); // although the last response was for the first form
    ASSERT_EQ(FormStatuses(), (Texts{"AgencyAck", "EFESubmit"}));
    EXPECT_EQ(Forms()[0].GetAgencyAckNum(), "#A1");
    EXPECT_EQ(Forms()[0].GetConfirmationCode(), "98765");
    EXPECT_EQ(Trail(1, EFPHistoryFiling), (Texts{"EFESubmit", "AgencyAck#A1"}));

    std::vector<EFP::AuditTimestampRec> times = {{2, 5}, {9, 5}, {1, 5}};
    EXPECT_EQ(EFP::EFPAuditTrail::GetAuditTrailTimestamps(times, EFPHistoryFiling), 2);
    EXPECT_EQ(times[0].timestamp, engine.responses[1].serverTime);
    EXPECT_EQ(times[1].timestamp, 0u);
    EXPECT_EQ(times[2].timestamp, engine.responses[0].serverTime);
}

TEST_F(TaxFiling, AFormThatTheHostStoredFirstIsFiledUnderAnId) {
    EFP::EFPFiling filing = Filing();
    filing.GetRulesFormTemplate() = Rules().forms->templates["941"];
    ASSERT_EQ(filing.SetTaxFormData(), S_OK);
    EXPECT_EQ(filing.Submit(), S_OK);
    EXPECT_EQ(FormStatuses(), Texts{"EFESubmit"});
    HandleUnanswered(); // shows no window
}

TEST_F(TaxFiling, AFormIsFiledAnewAfterEachRejection) {
    EFP::EFPFiling filing = Filing();
    Texts statuses;
    for (const bool deletesRejected : {false, false, true, false}) {
        EXPECT_EQ(filing.Submit(), S_OK);
        EXPECT_EQ(filing.Submit(), S_OK); // repeats the same one
        statuses.push_back("EFESubmit");
        EXPECT_EQ(FormStatuses(), statuses);
        engine.Follow(engine.responses.size(), "EFEReject");
        EXPECT_EQ(Sync(), S_OK);
        statuses.back() = "EFEReject";

        if (deletesRejected) {
            EXPECT_EQ(filing.DeleteTaxForm(), S_OK);
            statuses.pop_back();
            continue;
        }
        engine.unreachable = true;
        EXPECT_EQ(filing.Submit(), E_FAIL); // the engine has nothing of the new one
        EXPECT_EQ(filing.DeleteTaxForm(), S_OK);
        EXPECT_EQ(FormStatuses(), statuses);
        engine.unreachable = false;
    }
    EXPECT_EQ(engine.taken, 4);
}

TEST_F(TaxFiling, AFailedSearchForTheFormHoldsTheToken) {
    engine.losesReply = true;
    EXPECT_EQ(Filing().Submit(), EfeOutcomeUnknown);
    engine.losesReply = false;
    Refuse(StoreOperation::Read, {.table = "tax_form"}, -1);
    EXPECT_EQ(Sync(), E_FAIL);
    ClearRefusals();
    EXPECT_EQ(Token(), 0u);
    EXPECT_EQ(Sync(), S_OK);
    EXPECT_EQ(FormStatuses(), Texts{"EFESubmit"});
}

TEST_F(TaxFiling, IdsPassThoseOfOtherUsers) {
    const std::uint32_t now = GetVXRealSystemTime();
    NewCheck([&](auto& check) { check.SetEfpServerId(now + 2); }); // this also uses up `now`
    VXPayrollTaxForm form;
    form.SetEfpServerId(static_cast<std::int32_t>(now + 1));
    ASSERT_EQ(VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject().Save(form), S_OK);
    Refuse(StoreOperation::Read, {.table = "tax_form"});
    EXPECT_EQ(EFP::NewFilingId(), std::nullopt);
    EXPECT_EQ(EFP::NewFilingId(), now + 3);
    EXPECT_EQ(EFP::NewFilingId(), now + 4);
}

TEST_F(TaxFiling, IsNotSentWithoutItsRulesOrRecord) {
    EXPECT_EQ(Filing("unknown").Submit(), E_FAIL);
    Refuse(StoreOperation::Write, {.table = "tax_form"});
    EXPECT_EQ(Filing().Submit(), E_FAIL);
    SetFilingRulesSource(nullptr);
    EXPECT_EQ(Filing().Submit(), E_POINTER);
    EXPECT_EQ(Filing().SetFormData(formData, sizeof formData), E_POINTER);
    EXPECT_EQ(FormStatuses(), Texts{});

    FilingRules rules = Rules();
    rules.forms->templates["941"].submitMethods.clear();
    SetFilingRulesSource([rules] { return rules; });
    engine.onSignIn = [](EfeSignIn&) {};
    EFP::EFPFiling filing = Filing();
    EXPECT_EQ(filing.Submit(), E_FAIL);
    EXPECT_EQ(FormStatuses(), Texts{"VXSent"});
    EXPECT_EQ(filing.DeleteTaxForm(), S_OK);
    EXPECT_EQ(FormStatuses(), Texts{});
    EXPECT_EQ(engine.calls, 0);
}

TEST_F(TaxFiling, TheDebugSettingsWork) {
    TestFiling();
    EXPECT_EQ(engine.calls, 0);
    FilingRules rules = Rules();
    rules.forms->templates["941"].rulesId = "US-941-NEW";
    SetFilingRulesSource([rules] { return rules; });
    GetPPayrollDynPrefs()->SetFPLastToken(40);
    for (const char* key : {"CreateTaxFormTemplate", "ResetEFEToken", "HackVersion"}) SetDebug(key, "yes");
    SetDebug("TestFilingForm", "941");
    TestFiling();
    EXPECT_EQ(FormStatuses(), Texts{"EFESubmit"});
    EXPECT_EQ(engine.token, 0);
    EXPECT_EQ(engine.service.applicationVersion, "17.1");
    EXPECT_EQ(Token(), 1u);
}

TEST_F(TaxFiling, ACombinedResponseCountsOnlyWhenBothHalvesAreApplied) {
    const std::uint32_t check = NewCheck();
    EFP::EFPPaymentAndFiling both = Combined(check);
    ASSERT_EQ(both.SetFilingData(formData, sizeof formData), S_OK);
    Refuse(StoreOperation::Write, {.table = "tax_form"}, 1, lockHeldElsewhere, /*skip=*/1);
    EXPECT_EQ(both.Submit(), EFP::Unresolved);
    EXPECT_EQ(engine.filing.clientFilingId, engine.payment.transactionNumber);
    EXPECT_EQ(engine.filing.formData.size(), sizeof formData);
    IEFPSubcategoryAdapter line;
    ASSERT_EQ(engine.payment.subcategories.Item(0, line), S_OK);
    EXPECT_EQ(line.wageBase, BalFromCents(0));
    EXPECT_EQ(StatusOf(check), "EFESubmit");
    EXPECT_EQ(FormStatuses(), Texts{"VXSent"});
    EXPECT_EQ(Token(), 0u);

    ASSERT_EQ(Check(check)->Delete(), 0); // the missing payment must not hide that the form fails again
    Refuse(StoreOperation::Write, {.table = "tax_form"});
    EXPECT_EQ(Sync(), EFP::Unresolved);
    HandleUnanswered();
    EXPECT_EQ(Token(), 0u);
    EXPECT_EQ(Sync(), EFP::Unresolved);
    EXPECT_EQ(FormStatuses(), Texts{"EFESubmit"});
    EXPECT_EQ(Token(), 1u);
}

TEST_F(TaxFiling, ACombinedSubmissionIsRolledBack) {
    engine.refuses = true;
    const std::uint32_t check = NewCheck();
    EFP::EFPPaymentAndFiling both = Combined(check);
    EXPECT_EQ(both.Submit(), EFP::NotTaken);
    Refuse(StoreOperation::Write, {.table = "tax_form"});
    EXPECT_EQ(both.DeletePaymentAndFilingTransactions(), E_FAIL);
    EXPECT_EQ(StatusOf(check), "VXSent");
    Refuse(StoreOperation::Write, {.table = "trans"});
    EXPECT_EQ(both.DeletePaymentAndFilingTransactions(), E_FAIL);
    EXPECT_EQ(FormStatuses(), Texts{"VXSent"});
    EXPECT_EQ(both.DeletePaymentAndFilingTransactions(), S_OK);
    EXPECT_EQ(StatusOf(check), "deleted");
    EXPECT_EQ(FormStatuses(), Texts{});

    const std::uint32_t other = NewCheck();
    both = Combined(other, "unknown"); // stores no form
    EXPECT_EQ(both.Submit(), E_FAIL);
    EXPECT_EQ(both.DeletePaymentAndFilingTransactions(), S_OK);
    EXPECT_EQ(StatusOf(other), "deleted");
    EXPECT_EQ(EFP::EFPPaymentAndFiling().Submit(), E_FAIL);
}

TEST_F(TaxFiling, W2FormsAreOnlyHandedOver) {
    EFP::W2Warehousing forms("first", "W2", start, end, "second", 1);
    forms.SetIsSilentMode(true);
    ASSERT_EQ(forms.SetFormData(formData, sizeof formData), S_OK);
    EXPECT_EQ(forms.Submit(), S_OK);
    EXPECT_TRUE(engine.silent);
    EXPECT_EQ(engine.filing.formData.size(), sizeof formData);
    EXPECT_EQ(FormStatuses(), Texts{});
    EXPECT_EQ(Token(), 0u);
    engine.refuses = true;
    EXPECT_EQ(forms.Submit(), EFP::NotTaken);
}

TEST_F(TaxFiling, TheTokenIsResetOnlyAfterTwoConfirmations) {
    GetPPayrollDynPrefs()->SetFPLastToken(40);
    desk.Answer(text::ResetTokenQuestion, "No");
    desk.Answer(text::ResetTokenQuestion, "Yes", 3);
    desk.Answer(text::ResetTokenSureQuestion, "No");
    desk.Answer(text::ResetTokenSureQuestion, "Yes", 2);
    desk.Answer(text::ResetTokenHelp);
    desk.Answer(text::TokenNotChanged);
    desk.Answer(text::TokenChanged);
    Refuse(StoreOperation::Write, {.table = "FPLastToken"});
    desk.OnForm(form::TokenReset::Id, [](FormDriver& window) {
        EXPECT_EQ(window.Text(form::TokenReset::LastToken), "The last token is 40.");
        window.Type(form::TokenReset::NewToken, "12");
        window.Press(form::TokenReset::Help);
        for (std::int32_t attempt = 0; attempt < 3; ++attempt) { // declined twice, then not stored
            window.Press(FormButton::Ok);
            EXPECT_TRUE(window.IsOpen());
            EXPECT_EQ(Token(), 40u);
        }
        window.Press(FormButton::Ok);
    });
    FilePayTokenReset::Create();
    EXPECT_EQ(Sync(), S_OK);
    EXPECT_EQ(engine.token, 12);

    RefuseForm(form::TokenReset::Id);
    FilePayTokenReset::Create(); // the leak checker sees whether the object is deleted
}

} // namespace
