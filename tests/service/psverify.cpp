/*
 * Runs the verification of payroll service data and the forms that choose the service's accounts,
 * and checks what they report, return and store. The verification tests first change transactions
 * or preferences, or arrange for a store call to be refused, and then read the outcome through
 * Verify(). The form tests register a handler with desk.OnForm before calling the code under test,
 * because the handler has to act while that call still waits for the form. Afterwards they compare
 * the returned account or the stored preferences.
 */
#include "service/psverify.h"

#include "app/example/services.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/form.h"
#include "host/journalengine/checkpoint.h"
#include "host/journalengine/faults.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/warnings.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

#include <cstring>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// found is the return value and onlyReported the second result of one run. They are kept apart
// because a run can return false and still set onlyReported, as the paycheck counter shows in
// OnlyTheBankAccountCounts.
struct Verification {
    bool found = false;
    bool onlyReported = false;
    std::vector<std::string> problems; // their texts, or the value of a numbered one
};

// The findings are collected in ProblemCheckpoint, outside this function, so they are cleared
// first. Without that, a second call in the same test would list the problems of the first one
// again.
Verification Verify() {
    ProblemCheckpoint::ClearFindings();
    Verification result;
    result.found = VerifyPayrollServiceData(true, result.onlyReported);
    for (const auto& finding : ProblemCheckpoint::Findings()) {
        // Findings of other kinds are skipped. A numbered problem contributes its first value
        // instead of its text, which is how a bare "0123" can appear in the list.
        if (finding.kind == ProblemCheckpoint::Kind::Problem)
            result.problems.push_back(finding.number ? finding.values.at(0) : finding.text);
    }
    return result;
}

// The number and its terminating zero must fit into accountNumber, as strcpy knows no limit; the
// longest one used here has 23 digits.
void SetBankAccount(const char* number) {
    CoPayAcct bank;
    std::strcpy(bank.accountNumber, number);
    GetPPayrollDynPrefs()->SetServiceBankAccount(bank);
}

class ServiceData : public BakeryTest {
public:
    ServiceData() { example::GiveServices(); }
};

// The two paychecks sharing ID 57 are left as they are: the second run, after one more transaction
// has been altered, still lists them.
TEST_F(ServiceData, TransactionsWithOneIDAreReportedAndNotChanged) {
    EXPECT_FALSE(Verify().found); // the old paychecks all have the ID 0
    RunSql("UPDATE trans SET payrollServiceID = 57 WHERE rec IN (SELECT t.rec FROM trans t JOIN line ON trans = t.rec "
           "WHERE view = 20 AND position = 0 AND amount < 0 LIMIT 2)");
    // A single transaction of view 21 with the same ID adds no problem of its own, so sharing an
    // ID with paychecks does not make it a duplicate.
    RunSql("UPDATE trans SET payrollServiceID = 57 WHERE rec = (SELECT min(rec) FROM trans WHERE view = 21)");
    const Verification paychecks = Verify();
    EXPECT_TRUE(paychecks.found);
    EXPECT_FALSE(paychecks.onlyReported);
    // The lines picked above hold negative amounts, yet the pattern wants a digit from 1 to 9
    // right after "Amount: ", so the text has to show a positive amount other than zero.
    EXPECT_THAT(paychecks.problems,
                ElementsAre(testing::ContainsRegex("Duplicate paycheck wendra IDs.*Amount: [1-9][0-9,.]+]")));

    // Now views 21 and 23 both have a transaction with ID 57. They count as one group, which
    // produces the second problem.
    RunSql("UPDATE trans SET payrollServiceID = 57, view = 23 WHERE rec = (SELECT max(rec) FROM trans)");
    EXPECT_THAT(Verify().problems, ElementsAre(HasSubstr("Duplicate paycheck"), HasSubstr("Duplicate payroll tx")));
}

TEST_F(ServiceData, WhatCannotBeReadIsAProblem) {
    for (const char* call : {"GetTCrit", "CreateTxList"}) {
        RefuseNext(call);
        EXPECT_TRUE(Verify().found) << call;
    }
    // ElementsAre also fails on extra entries, so unreadable lines must lead to this one problem
    // and not to further ones drawn from incomplete data.
    Refuse(StoreOperation::Read, {.table = "line"});
    EXPECT_THAT(Verify().problems, ElementsAre(HasSubstr("could be read")));
}

TEST_F(ServiceData, TheSelfTestLoadsTheWaitingPaychecks) {
    EXPECT_EQ(TestRetrievalOfPaychecks().GetCode(), Util::Status::Done);
    EXPECT_TRUE(log.Has("Retrieved 4 paychecks for query DirectDeposit"));
    EXPECT_TRUE(log.Has("(Employee: Rosa Albers)"));
    // The refused call comes back as the code -7, whereas the failing query below is merely
    // required not to succeed.
    RefuseNext("NewTrans");
    EXPECT_EQ(TestRetrievalOfPaychecks().GetCode(), -7);
    DQE::SetCannedFault("AllPaychecks", DQE::CannedFault::RunFails);
    EXPECT_FALSE(TestRetrievalOfPaychecks().Succeeded());
}

using ServiceDataWithoutTaxService = GarageTest;

TEST_F(ServiceDataWithoutTaxService, OnlyTheBankAccountCounts) {
    // A counter of 5000 is no problem while the company has no service. It is set again after
    // GiveServices, so the later checks do not depend on what that call does to it.
    GetPPayrollDynPrefs()->SetServerNextPayCheckID(5000);
    EXPECT_THAT(Verify().problems, ElementsAre()); // no service yet
    example::GiveServices();
    GetPPayrollDynPrefs()->SetServerNextPayCheckID(5000);
    SetBankAccount("1234567890123456789012");
    const Verification counter = Verify();
    EXPECT_FALSE(counter.found);
    EXPECT_TRUE(counter.onlyReported);

    // The limit lies between 22 and 23 digits: the number above passes, this one is a problem. Its
    // entry is the last four digits, 0123, and the counter is now listed beside it.
    SetBankAccount("12345678901234567890123");
    const Verification account = Verify();
    EXPECT_TRUE(account.found);
    EXPECT_THAT(account.problems, ElementsAre(HasSubstr("Paycheck ID"), "0123"));
}

// --- the account forms

class AccountForms : public ServiceData {
public:
    AccountForms() {
        AddAccount("Dollars", false);
        AddAccount("Euros", true);
        PrefGetPrefHandle()->SetUseMultiCurrency(1);
    }

    // No type is set, and the forms still list Dollars among the bank accounts, so a new account
    // counts as one. The function returns void because ASSERT_TRUE needs that.
    static void AddAccount(const char* name, bool foreign) {
        CAccnt account(CAccnt::newRecord);
        account.SetName(name);
        account.EditFields().foreignCurrency = foreign;
        ASSERT_TRUE(account.WriteToDisk(WriteNew));
    }
    // Only bank accounts are offered and accepted, also when another one is preselected.
    void OfferOnlyBankAccounts(std::int16_t form, std::int16_t choice) {
        // choice is captured by value because the handler runs after this method has returned.
        desk.OnForm(form, [choice](FormDriver& driver) {
            EXPECT_THAT(driver.Choices(choice), testing::Contains("Dollars"));
            EXPECT_FALSE(driver.PickRecord(choice, CAccnt::FindSpecial(PayrollLiabilities).GetName().str()));
            // The caller has preselected the liabilities account, so Ok is refused and the form
            // stays open. Cancel is then needed to end the call.
            driver.Press(FormButton::Ok);
            EXPECT_TRUE(driver.IsOpen());
            driver.Press(FormButton::Cancel);
        });
    }
    static std::string StoredAccounts() {
        CAccnt liability;
        GetPPayrollDynPrefs()->GetServiceLiabAccnt(liability);
        return liability.GetName().str() + "/" + GetPPayrollDynPrefs()->GetServiceFeesAccnt().GetName().str();
    }
};

TEST_F(AccountForms, ThePromptNeedsAnAccountAndOk) {
    std::int16_t button = FormButton::Ok;
    // button is captured by reference, so the same handler presses Ok in the first call and Cancel
    // in the second.
    desk.OnForm(form::LiabilityAccount::Id, [&](FormDriver& form) {
        // The answer has to be ready before Ok is pressed without a choice, since the message
        // appears during that press.
        desk.Answer(text::AccountNotValid);
        form.Press(FormButton::Ok);
        EXPECT_TRUE(form.PickRecord(form::LiabilityAccount::Choice, "Dollars"));
        form.Press(button);
    });
    CAccnt chosen, declined;
    EXPECT_TRUE(PSPromptForLiability(&chosen));
    EXPECT_EQ(chosen.GetName(), "Dollars");
    button = FormButton::Cancel;
    EXPECT_FALSE(PSPromptForLiability(&declined));
}

TEST_F(AccountForms, TheServiceDrawsOnlyFromBankAccounts) {
    CAccnt account = CAccnt::FindSpecial(PayrollLiabilities);
    // The preferences form takes its preselected account from here; the two prompts get theirs
    // through the argument.
    GetPPayrollDynPrefs()->SetServiceLiabAccnt(account, nullptr);
    desk.AllowBoxes();
    OfferOnlyBankAccounts(form::LiabilityAccount::Id, form::LiabilityAccount::Choice);
    EXPECT_FALSE(PSPromptForLiability(&account));
    OfferOnlyBankAccounts(form::ChooseAccount::Id, form::ChooseAccount::Choice);
    EXPECT_FALSE(PSPromptForLiabilityWithMissing(&account, nullptr));
    OfferOnlyBankAccounts(form::ServiceAccounts::Id, form::ServiceAccounts::LiabilityAccount);
    EXPECT_TRUE(DoPayrollServicesPreferences());
}

TEST_F(AccountForms, AMissingAccountIsReplacedByOneInDollars) {
    desk.AnswerMessage(message::AccountNotInDollars);
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) {
        EXPECT_EQ(form.Text(form::ChooseAccount::Label), "Old Bank is missing");
        EXPECT_THAT(form.Choices(form::ChooseAccount::Choice), testing::Not(testing::Contains("Euros")));
        EXPECT_FALSE(form.PickRecord(form::ChooseAccount::Choice, "Euros"));
        EXPECT_TRUE(form.PickRecord(form::ChooseAccount::Choice, "Dollars"));
        form.Press(FormButton::Ok);
    });
    CAccnt account;
    EXPECT_TRUE(PSPromptForLiabilityWithMissing(&account, "Old Bank is missing"));

    // Using the close box raises a question about saving. With "No" the form closes and the prompt
    // returns false.
    desk.AnswerText("save", "No");
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) { EXPECT_TRUE(form.CloseBox()); });
    CAccnt none;
    EXPECT_FALSE(PSPromptForLiabilityWithMissing(&none, nullptr));
}

TEST_F(AccountForms, ThePreferencesAreStoredTogetherOrNotAtAll) {
    std::int16_t button = FormButton::Cancel;
    desk.OnForm(form::ServiceAccounts::Id, [&](FormDriver& form) {
        // The liability account must be in the home currency, while the fees account may be a
        // foreign one: Euros is turned down here and stored as the fees account at the end.
        EXPECT_FALSE(form.PickRecord(form::ServiceAccounts::LiabilityAccount, "Euros"));
        form.PickRecord(form::ServiceAccounts::LiabilityAccount, "Dollars");
        form.PickRecord(form::ServiceAccounts::FeesAccount, "Euros");
        form.Press(button);
    });
    const std::string before = StoredAccounts();
    // Cancelling returns true; false is kept for a failed write, as the next call shows.
    EXPECT_TRUE(DoPayrollServicesPreferences());
    button = FormButton::Ok;
    // Only the fees account is refused, yet the liability account must keep its old value as well.
    // The refusal covers one write, so the third call succeeds without any clearing.
    Refuse(StoreOperation::Write, {.table = "ServiceFeesAccnt"});
    EXPECT_FALSE(DoPayrollServicesPreferences());
    EXPECT_EQ(StoredAccounts(), before);
    EXPECT_FALSE(GetPPayrollDynPrefs()->GetWendraSendCompanyInfo());
    EXPECT_TRUE(DoPayrollServicesPreferences());
    EXPECT_EQ(StoredAccounts(), "Dollars/Euros");
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetWendraSendCompanyInfo());
}

} // namespace
