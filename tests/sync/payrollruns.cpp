#include "sync/payrollruns.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/payrolllevelhandler.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/ofxmodel/testhooks.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "sync/uploaddatainfo.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/mapping/sent.h"
#include "tests/ofxmodel/sample.h"
#include "tests/ofxmodel/sgml.h"

#include <gmock/gmock.h>

#include <map>

namespace {

using Levels = CPayrollLevelHandler;

std::string Text(const OEPayrollAmount& amount) { return amount.GetText().GetText(); }

struct Expected {
    std::int64_t paychecks = 0;
    std::int64_t deposits = 0;
    BalType deposited = BalFromCents(0);
};

// Returns the expected totals for each pay date, read from the rows of the company file.
std::map<std::string, Expected> StoredRuns() {
    Statement rows(
        "SELECT t.date, COUNT(DISTINCT t.rec), COUNT(i.rec), SUM(CASE WHEN i.rec THEN l.amount ELSE 0 END) "
        "FROM trans t JOIN line l ON l.trans = t.rec LEFT JOIN pay_item i ON i.rec = l.payItem AND i.type = 11 "
        "WHERE t.view = 20 GROUP BY t.date");
    std::map<std::string, Expected> runs;
    while (rows.Step()) {
        runs[sent::Day(DateType32::FromRaw(static_cast<std::uint32_t>(rows.Int(0))))] = {
            rows.Int(1), rows.Int(2), BalFromCents(rows.Int(3))};
    }
    return runs;
}

class PayrollRunsTest : public BakeryTest {
public:
    PayrollRunsTest() {
        example::GiveServices();
        Statement all("SELECT l.rec, t.view, t.rec FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 "
                      "WHERE t.view = 20 ORDER BY t.rec");
        while (all.Step()) {
            upload.m_pToSendPaychecks.push_back(
                {static_cast<std::uint32_t>(all.Int(0)), TVIEW_PAYCHECK, static_cast<std::uint32_t>(all.Int(2)), {}});
        }
    }
    bool Build(OEPayrollRq& into, Levels::PayrollLevel which = Levels::DirectDepositLevel) {
        const UploadLevel level{Levels(which)};
        return CPayrollRunDataManager(into, upload, status).AddOfxPayrollRun();
    }
    // Marks all paychecks as accepted by the service.
    static void Acknowledge() {
        Statement("UPDATE trans SET payrollServiceID = rec, payrollEverSent = 1 WHERE view = 20").Step();
        GetPPayrollDynPrefs()->SetServerNextPayCheckID(1'000'000);
    }

    CUploadDataInfo upload;
    std::int32_t status = 0;
    OEPayrollRq request;
};

TEST_F(PayrollRunsTest, EachPayDateHasOneRunWithItsPaychecksAndDeposits) {
    ASSERT_TRUE(Build(request));
    EXPECT_EQ(status, 0);
    std::map<std::string, Expected> stored = StoredRuns();
    EXPECT_EQ(request.GetNumPayrollRun(), stored.size());
    for (std::uint32_t i = 0; i < request.GetNumPayrollRun(); ++i) {
        const OEPayrollRun& run = *request.GetPayrollRun(i);
        const std::string date = sent::Of(&run).find("DTPAYCHKS")->second;
        const Expected& expected = stored[date];
        EXPECT_EQ(run.GetNumPayCheck(), expected.paychecks) << date;
        EXPECT_EQ(run.GetNumPayCheckMod(), 0u);
        ASSERT_TRUE(run.GetDirectDepositAdvice());
        EXPECT_EQ(run.GetDirectDepositAdvice()->GetNumDirectDeposit(), expected.deposits) << date;
        EXPECT_EQ(Text(run.GetDirectDepositAdvice()->GetDirectDepositAmount()), sent::Amount(expected.deposited))
            << date;
    }
    OEBuffer text;
    auto* const whole = new OEPayrollRq;
    ASSERT_TRUE(Build(*whole));
    ASSERT_EQ(OEPayrollBuilder().Build(sample::File(whole).get(), &text), OEBuildGood);
    EXPECT_EQ(sgml::Errors(text.View()), "");
}

TEST_F(PayrollRunsTest, ADepositHasItsEmployeeAmountAndBankAccount) {
    upload.m_pToSendPaychecks.resize(1);
    ASSERT_TRUE(Build(request));
    Statement stored(
        "SELECT e.PayrollServiceID, n.tax_id, l.amount, l.ddRoutingNumber, l.ddAccountNumber, l.ddAccountKind "
        "FROM line l JOIN pay_item i ON i.rec = l.payItem AND i.type = 11 JOIN name n ON n.rec = l.name "
        "JOIN employee e ON e.rec = l.name "
        "WHERE l.trans = ? ORDER BY l.position");
    stored.Bind(1, upload.m_pToSendPaychecks.front().transRecNum);
    ASSERT_TRUE(stored.Step());
    const OEDirectDeposit& deposit = *request.GetPayrollRun(0)->GetDirectDepositAdvice()->GetDirectDeposit(0);
    EXPECT_EQ(deposit.GetEmployeeID(), std::to_string(stored.Int(0)).c_str());
    EXPECT_TRUE(deposit.GetSsn() == OEString(stored.Text(1)));
    EXPECT_EQ(Text(deposit.GetAmount()), sent::Amount(BalFromCents(stored.Int(2))));
    EXPECT_TRUE(deposit.GetBankAccountTo()->GetBankID() == OEString(stored.Text(3)));
    EXPECT_TRUE(deposit.GetBankAccountTo()->GetAccountID() == OEString(stored.Text(4)));
    EXPECT_EQ(deposit.GetBankAccountTo()->GetAccountType(), stored.Int(5));
}

TEST_F(PayrollRunsTest, KnownPaychecksAreSentAsModifications) {
    Acknowledge();
    ASSERT_TRUE(Build(request));
    std::uint32_t modifications = 0;
    for (std::uint32_t i = 0; i < request.GetNumPayrollRun(); ++i) {
        const OEPayrollRun& run = *request.GetPayrollRun(i);
        EXPECT_EQ(run.GetNumPayCheck(), 0u);
        EXPECT_EQ(run.GetDirectDepositAdvice(), nullptr); // nobody is paid twice
        modifications += run.GetNumPayCheckMod();
    }
    EXPECT_EQ(modifications, upload.m_pToSendPaychecks.size());

    OEPayrollRq asNew;
    ASSERT_TRUE(Build(asNew, Levels::BalanceFileLevel));
    EXPECT_EQ(asNew.GetPayrollRun(0)->GetNumPayCheckMod(), 0u);
    EXPECT_GT(asNew.GetPayrollRun(0)->GetNumPayCheck(), 0u);
}

TEST_F(PayrollRunsTest, CloudCompaniesSendWholeModificationsWithoutDeposits) {
    Acknowledge();
    SetFeatureStatus(FeatureCLOUD2);
    GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(0);
    ASSERT_TRUE(Build(request));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraSendFullPaycheckMods(), 1);
    const OEPayCheckMod& check = *request.GetPayrollRun(0)->GetPayCheckMod(0);
    EXPECT_GT(check.GetNumTaxLine(), 0u);
    EXPECT_EQ(check.GetNumDirectDepositLine(), 0u);
}

TEST_F(PayrollRunsTest, NothingIsSentBeforeAnEarlySignUpBecomesActive) {
    SetFeatureStatus(FeatureTFP, ESG_FS_VERIFIED);
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    PrefGetPrefHandle()->SetBIsEarlySignUp(1);
    PrefGetPrefHandle()->SetDtSuggstActDate(IncDate(GetSystemDate()));
    ASSERT_TRUE(Build(request));
    EXPECT_EQ(request.GetNumPayrollRun(), 0u);
    PrefGetPrefHandle()->SetDtSuggstActDate(GetSystemDate());
    ASSERT_TRUE(Build(request));
    EXPECT_GT(request.GetNumPayrollRun(), 0u);
}

// An incomplete upload must never be sent, so building one must report failure.
TEST_F(PayrollRunsTest, AnyBuildFailureFailsTheUpload) {
    const std::int32_t objects = OETestHooks::LiveObjects();
    for (const char* const creator :
         {"NewPayrollRun", "NewPayCheck", "NewDirectDepositAdvice", "NewDirectDeposit", "NewBankAccount",
          "NewSalaryLine", "NewDisburseAdvice", "NewTaxLiability", "NewStateTaxDesc"}) {
        OETestHooks::Get().refused = {{creator, 3}};
        OETestHooks::Get().calls.clear();
        OEPayrollRq incomplete;
        EXPECT_FALSE(Build(incomplete, Levels::OstrelLevel)) << creator;
    }
    EXPECT_EQ(OETestHooks::LiveObjects(), objects);
    OETestHooks::Get().refused.clear();

    OETestHooks::Get().required = {{{OE_ID_HALVPS_PAYROLLRUN, OE_ID_HALVPS_DISBURSEADVICE}, true}};
    OEPayrollRq without;
    EXPECT_FALSE(Build(without));
    EXPECT_EQ(without.GetNumPayrollRun(), 0u);
    OETestHooks::Get().required.clear();

    upload.m_pToSendPaychecks.assign(1, {987'654'321, TVIEW_PAYCHECK, 987'654'321, {}});
    OEPayrollRq gone;
    EXPECT_FALSE(Build(gone));
    EXPECT_EQ(gone.GetNumPayrollRun(), 0u);
    EXPECT_THAT(log.checks, testing::Contains("AddOfxPaycheck (targ)"));
}

} // namespace
