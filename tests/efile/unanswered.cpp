// Payments and filings that the engine never got are listed and deleted, and nothing else is.
#include "foundation/deletedlogs.h"
#include "host/dialogkit/form.h"
#include "host/hostbase/notify.h"
#include "host/hostshell/application.h"
#include "resources/forms.h"
#include "tests/efile/efiletest.h"

namespace {

// Starts with a check and a form that never reached the engine. A window that a test does not expect fails it.
class Unanswered : public EFileTest {
public:
    Unanswered() {
        engine.unreachable = true;
        EXPECT_EQ(Filing().Submit(), E_FAIL);
        engine.unreachable = false;
        GetPPayrollDynPrefs()->SetEFPPendingTxns(1);
    }
    void ExpectWindow(std::function<void()> meanwhile = [] {}) {
        desk.OnForm(form::Unanswered::Id, [this, meanwhile](FormDriver& window) {
            for (const std::int16_t table : {form::Unanswered::Payments, form::Unanswered::Filings}) {
                for (std::int32_t row = 0; row < window.Rows(table); ++row) {
                    for (std::int32_t column = 0; column < window.Columns(table); ++column)
                        cells.push_back(window.Cell(table, row, column));
                }
            }
            meanwhile();
            window.Press(FormButton::Ok);
        });
    }
    void ExpectNothingDeleted() {
        HandleUnanswered();
        EXPECT_EQ(StatusOf(lost), "VXSent");
        EXPECT_EQ(FormStatuses(), Texts{"VXSent"});
    }

    const std::uint32_t lost = NewCheck();
    Texts cells;
};

TEST_F(Unanswered, AreListedAndDeletedAfterTheNextGoodExchange) {
    engine.losesReply = true;
    const std::uint32_t taken = NewCheck();
    EXPECT_EQ(Combined(taken).Submit(), EfeOutcomeUnknown);
    HandleUnanswered();
    engine.losesReply = false;

    const std::uint32_t paid = NewCheck();
    EXPECT_EQ(Pay(paid), S_OK);
    ExpectWindow();
    HandleUnanswered();
    EXPECT_EQ(cells, (Texts{"07/15/2024", "Federal 941", "1,250.00", "04/01/2024 - 06/30/2024", "Quarterly return"}));
    EXPECT_EQ(StatusOf(lost), "deleted");
    EXPECT_EQ(StatusOf(taken), "EFESubmit");
    EXPECT_EQ(StatusOf(paid), "EFESubmit");
    EXPECT_EQ(FormStatuses(), Texts{"EFESubmit"});
    EXPECT_EQ(GetPPayrollDynPrefs()->GetEFPPendingTxns(), 0);
}

TEST_F(Unanswered, AreKeptAfterAnIncompleteExchange) {
    for (const auto fault : {&ScriptedEngine::unreachable, &ScriptedEngine::refuses, &ScriptedEngine::losesReply}) {
        engine.*fault = true;
        EXPECT_LT(Sync(), 0);
        ExpectNothingDeleted();
        EXPECT_LT(Pay(NewCheck()), 0);
        ExpectNothingDeleted();
        engine.*fault = false;
    }
    engine.garbledToken = 1;
    EXPECT_EQ(Sync(), E_FAIL);
    ExpectNothingDeleted();
    EXPECT_EQ(Pay(NewCheck()), EFP::Unresolved);
    ExpectNothingDeleted();
    EXPECT_EQ(Token(), 0u);
    EXPECT_EQ(GetPPayrollDynPrefs()->GetEFPPendingTxns(), 1);
}

TEST_F(Unanswered, DoNotIncludeOnesWhoseResponseCouldNotBeStored) {
    engine.losesReply = true;
    const std::uint32_t taken = NewCheck();
    EXPECT_EQ(Combined(taken).Submit(), EfeOutcomeUnknown);
    engine.losesReply = false;
    Refuse(StoreOperation::Write, {}, -1);
    EXPECT_EQ(Sync(), E_FAIL);
    ClearRefusals();
    ExpectWindow();
    HandleUnanswered();
    EXPECT_EQ(StatusOf(lost), "deleted");
    EXPECT_EQ(StatusOf(taken), "VXSent");
    ASSERT_EQ(FormStatuses(), Texts{"VXSent"});
    EXPECT_EQ(Forms()[0].GetRecordId(), 2);
}

TEST_F(Unanswered, AreKeptWhenAnotherUserGetsTheResponseWhileTheWindowIsOpen) {
    EXPECT_EQ(Sync(), S_OK);
    ExpectWindow([this] {
        const auto check = Check(lost);
        check->SetEPayStatus("EFESubmit");
        EXPECT_EQ(check->Save(), 0);
        VXPayrollTaxForm form = Forms().at(0);
        form.SetEfpFilingStatus("EFESubmit");
        EXPECT_EQ(VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject().Save(form), S_OK);
    });
    HandleUnanswered();
    EXPECT_EQ(StatusOf(lost), "EFESubmit");
    EXPECT_EQ(FormStatuses(), Texts{"EFESubmit"});
}

TEST_F(Unanswered, DoNotIncludeOneThatWasSentAgainWhileTheWindowWaited) {
    EXPECT_EQ(Sync(), S_OK);
    engine.losesReply = true;
    EXPECT_EQ(Pay(lost), EfeOutcomeUnknown);
    ExpectWindow();
    HandleUnanswered();
    EXPECT_EQ(StatusOf(lost), "VXSent");
    EXPECT_EQ(FormStatuses(), Texts{});
}

TEST_F(Unanswered, AreDeletedAtTheTaxServiceTooOnceItHasConfirmedThem) {
    SetFeatureStatus(FeatureTFP);
    GetPPayrollDynPrefs()->SetServerNextPayrollTxID(8);
    const auto send = [](std::uint32_t payment, std::uint32_t id, OnlineStateType state) {
        const auto check = Check(payment);
        check->SetPayrollServiceID(id);
        check->SetPayrollEverSent(EverSent);
        check->SetOnlineState(state);
        EXPECT_EQ(check->Save(), 0);
    };
    const std::uint32_t unconfirmed = NewCheck();
    send(lost, 7, ONLINE_SENT);
    send(unconfirmed, 8, ONLINE_TO_SEND); // the response to its upload was lost
    for (const bool isLogged : {false, true}) {
        EXPECT_EQ(Sync(), S_OK);
        ExpectWindow([isLogged] {
            if (!isLogged) Refuse(StoreOperation::Write, {.table = "raw"});
        });
        HandleUnanswered();
        EXPECT_EQ(StatusOf(lost), isLogged ? "deleted" : "VXSent");
        EXPECT_EQ(CWendraDeletedItemsLog().FirstPayrollTx(), isLogged ? 7u : 0u);
    }
    EXPECT_EQ(StatusOf(unconfirmed), "VXSent");
}

TEST_F(Unanswered, AreKeptWhenTheWindowCannotOpenOrTheCompanyCloses) {
    EXPECT_EQ(Sync(), S_OK);
    RefuseForm(form::Unanswered::Id);
    ExpectNothingDeleted();

    EXPECT_EQ(Sync(), S_OK);
    const CNotifyDataCloseSystem closing;
    CNotify<CNotifyDataCloseSystem>::NotifyAll(&closing);
    ExpectNothingDeleted();
}

} // namespace
