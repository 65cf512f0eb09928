// Updates and sends against the local service: which company takes what, copies of one company file, and paychecks
// whose response was lost.
#include "exchange/psqueue.h"
#include "exchange/psstat.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/query.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/liability.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/testing.h"
#include "resources/texts/confirmations.h"
#include "resources/texts/service.h"
#include "service/featurestatuschange.h"
#include "service/hcmhelper.h"
#include "service/psmark.h"
#include "service/servicestates.h"
#include "service/validate.h"
#include "tests/sync/withlocalservice.h"

#include <gmock/gmock.h>

#include <optional>

namespace {

using namespace withservice;
using std::to_string;
using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::SizeIs;

std::string Report(const host::SendReport& report) {
    std::string all;
    for (const auto& text : report.responses) all += text.summary + "\n" + text.detail + "\n";
    return all;
}

// --- which company takes what

template <Plan which>
class StaffHasWorked : public WithLocalService {
public:
    StaffHasWorked() : WithLocalService(which) {}

    void SetUp() override {
        if (which == Plan::UploadsOnly) {
            const auto paycheck =
                host::CopyPaycheck(static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 20")));
            ASSERT_TRUE(host::SaveTransaction(*paycheck));
        }
        ASSERT_TRUE(Send().sent);
        before = AllInFile();
        const host::ServiceHoldings held = service.Holdings(userId);
        const host::ServiceHoldings::Entry& model = held.paychecks.at(0);
        staff.SetLegalName("Renamed Ltd");
        staff.AddEmployee("Ann", "Lee");
        for (const auto& item : held.items) staff.RenameItem(item.id, "Item " + to_string(item.id));
        staff.AddPaycheck("2025-03-12", model.id);
        if (which == Plan::UploadsOnly) staff.AddAdjustment("2025-03-12", model.lines.back().item, 100);
        else returned = staff.ReturnDeposit(Deposit(), "2025-03-12", "Account closed");
        report = Update();
        ASSERT_TRUE(report.updated) << report.message;
        EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken().str(), to_string(service.Holdings(userId).token));
    }
    static bool IsRenamed() { return GetPreferences()->GetLegalName() == "Renamed Ltd"; }

    Texts before;
    std::int64_t returned = 0;
    host::SendReport report;
};
using WithTheTaxService = StaffHasWorked<Plan::TaxService>;
using WithDirectDepositAlone = StaffHasWorked<Plan::DirectDeposit>;
using WithUploadsOnly = StaffHasWorked<Plan::UploadsOnly>;

TEST_F(WithTheTaxService, TheCompanyTakesEverything) {
    EXPECT_EQ(AllInFile(), AllAtService());
    EXPECT_THAT(AllInFile(), SizeIs(before.size() + 3));
    EXPECT_TRUE(IsRenamed());
    EXPECT_TRUE(WasWarnedOfAddedTransactions());
    EXPECT_FALSE(host::PayrollWaits());
}

TEST_F(WithDirectDepositAlone, TheCompanyTakesPayrollTransactionsAndIsToldOfPaychecks) {
    before.insert("transaction " + to_string(returned));
    EXPECT_EQ(AllInFile(), before);
    EXPECT_FALSE(IsRenamed());
    EXPECT_THAT(Report(report),
                AllOf(HasSubstr("Unrecorded paychecks"), HasSubstr("DO NOT mark them"), Not(HasSubstr("Recovered")),
                      Not(HasSubstr("Company information")), Not(HasSubstr("deleted there"))));
    EXPECT_EQ(report.status, PSStatSuccess); // a returned deposit is not a transaction that the file has lost
}

TEST_F(WithDirectDepositAlone, TheCompanyIsToldOfAVoidThatItDoesNotTake) {
    staff.VoidPaycheck(Deposit());
    EXPECT_THAT(Report(Update()), AllOf(HasSubstr("Unrecorded voids"), Not(HasSubstr("Recovered paychecks"))));
}

// The payroll that a restored backup lacks has been written there again.
TEST_F(WithDirectDepositAlone, ASendStopsOnceWhenTheServiceHasPaidWhatTheFileLacks) {
    MakeSecondCopy();
    PayAgain(Deposit(), {3, 25, 2025});
    ASSERT_TRUE(Send().sent);
    const std::int64_t withdrawn = Withdrawn();
    Open("second");
    PayAgain(Deposit(), {3, 25, 2025});
    const host::SendReport stopped = Send();
    EXPECT_FALSE(stopped.sent);
    EXPECT_EQ(Withdrawn(), withdrawn);
    EXPECT_THAT(Report(stopped), HasSubstr("Unrecorded paychecks"));
    EXPECT_THAT(stopped.message, HasSubstr(ResourceText(text::PaidPayrollIsMissing).str()));
    EXPECT_TRUE(Send().sent); // the user has compared them
    EXPECT_GT(Withdrawn(), withdrawn);
}

// The service reports such payroll only until the token is stored.
TEST_F(WithDirectDepositAlone, AFailedQueryKeepsTheTokenUntilTheUserHasBeenToldOfPaidPayroll) {
    MakeSecondCopy();
    PayAgain(Deposit(), {3, 25, 2025});
    ASSERT_TRUE(Send().sent);
    Open("second");
    PayAgain(Deposit(), {3, 25, 2025});
    const std::string warning = ResourceText(text::PaidPayrollIsMissing).str();
    const Util::TString token = GetPPayrollDynPrefs()->GetWendraToken();
    std::string message;
    for (std::uint32_t query = 0; message.find(warning) == message.npos; ++query) {
        ASSERT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), token) << "query " << query << ": " << message;
        const std::uint32_t before = QueriesRun();
        FailQuery(QueryFailure::Fails, query);
        message = Send().message;
        FailQuery(QueryFailure::None);
        ASSERT_GT(QueriesRun(), before + query) << "No query has failed: " << message;
    }
}

// With the retirement plan an update also brings paychecks. Those of such a company consist of their deposits.
TEST_F(WithDirectDepositAlone, ARestoredBackupDoesNotBlockACompanyWithTheRetirementPlan) {
    FileSystem::SetRemoteValue({"Hcm", "EnabledV2"}, "1");
    FileSystem::SetRemoteValue({"Hcm", "Diy"}, "1");
    FileSystem::SetRemoteValue({"Duduruzur", "EnabledV2"}, "1");
    WageTests::SetPayrollMenuState(3);
    ASSERT_TRUE(HcmHelper::SetGuidelineStatus(ESG_FS_ACTIVE));
    ASSERT_TRUE(HcmHelper::IsGuidelineEnabledForDR());
    MakeSecondCopy();
    PayAgain(Deposit(), {3, 25, 2025});
    ASSERT_TRUE(Send().sent);
    Open("second");
    before = PaychecksInFile();
    report = Update();
    EXPECT_TRUE(report.updated) << report.message;
    EXPECT_THAT(Report(report), HasSubstr("Unrecorded paychecks"));
    EXPECT_EQ(PaychecksInFile(), before);
    PayAgain(Deposit(), {4, 8, 2025});
    EXPECT_TRUE(Send().sent);
    EXPECT_FALSE(host::PayrollWaits());
}

TEST_F(WithTheTaxService, AVoidThatTheCompanyTakesIsReportedAsRecovered) {
    staff.VoidPaycheck(Deposit());
    EXPECT_THAT(Report(Update()), AllOf(HasSubstr("Recovered paychecks"), Not(HasSubstr("Unrecorded voids"))));
}

TEST_F(WithUploadsOnly, TheCompanyTakesNothingAndIsToldOfPaychecks) {
    ASSERT_EQ(before.erase("person 4 Emil Dorn"), 1u); // the service never had him, and has given his ID to Ann Lee
    before.insert("person 6 Emil Dorn");
    EXPECT_EQ(AllInFile(), before);
    EXPECT_FALSE(IsRenamed());
    EXPECT_THAT(
        Report(report), AllOf(HasSubstr("Unrecorded paychecks"), HasSubstr("deleted there"), Not(HasSubstr("ecovered")),
                              Not(HasSubstr("DO NOT mark them")), Not(HasSubstr("ompany information"))));
}

// The garage with direct deposit. It has sent a check.
class WithUploadsAndDirectDeposit : public WithLocalService {
public:
    WithUploadsAndDirectDeposit() : WithLocalService(Plan::UploadsOnly) {}

    void SetUp() override {
        using enum host::LocalService::Status;
        service.SetServices(userId, Active, No);
        PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
        const auto paycheck =
            host::CopyPaycheck(static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 20")));
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
        ASSERT_TRUE(Send().sent);
        check = paycheck->GetPayrollServiceID();
    }

    std::int64_t check = 0;
};

TEST_F(WithUploadsAndDirectDeposit, RecordsThatWaitKeepTheirIDsWhenDirectDepositEnds) {
    {
        CPayrollEmployee employee(
            static_cast<std::int32_t>(Number("SELECT rec FROM employee WHERE PayrollServiceID = 1")));
        employee.SetTel1("555-0100");
        ASSERT_TRUE(host::SaveEmployee(employee));
    }
    const Texts held = AllAtService();
    staff.SetLegalName("Renamed Ltd"); // so that the update has data
    service.SetServices(userId, host::LocalService::Status::Terminated, std::nullopt);
    EXPECT_TRUE(Update().updated);
    EXPECT_FALSE(AnyServiceIsInUse());
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(AllAtService(), held);
}

TEST_F(WithUploadsAndDirectDeposit, APaycheckThatWasDeletedHereIsNotReportedAsUnrecorded) {
    const auto record = Paycheck(check);
    {
        const auto paycheck = Read(record);
        paycheck->SetDate({3, 12, 2025});
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
    }
    SendInVain("cut"); // the next update brings the change back
    ASSERT_TRUE(host::DeleteTransaction(*Read(record)));
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_THAT(Report(report), AllOf(Not(HasSubstr("Unrecorded")), Not(HasSubstr("Recovered"))));
    EXPECT_THAT(PaychecksAtService(), IsEmpty());
}

// --- an update without the Send Center

class UpdateAlone : public WithLocalService, public testing::WithParamInterface<Plan> {
public:
    UpdateAlone() : WithLocalService(GetParam()) {}
};

// Only the Send Center lists payroll that a company without the tax service lacks, and the service sends it once.
TEST_P(UpdateAlone, LeavesThePayrollThatABackupLacksToTheSendCenter) {
    const bool isListed = plan != Plan::TaxService;
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    std::filesystem::copy_file(Path("second"), Path("recovered"));
    const auto paycheck = host::CopyPaycheck(static_cast<std::uint32_t>(
        Number("SELECT max(trans) FROM line JOIN trans ON trans.rec = trans WHERE view = 20 AND ddAccountNumber " +
               std::string(plan == Plan::UploadsOnly ? "= ''" : "<> ''"))));
    paycheck->SetDate({3, 25, 2025});
    ASSERT_TRUE(host::SaveTransaction(*paycheck));
    ASSERT_TRUE(Send().sent);
    Open("second");
    const Texts before = AllInFile();
    const Util::TString token = GetPPayrollDynPrefs()->GetWendraToken();
    EXPECT_TRUE(PSSendUpdateRequestOnly(false, false, false));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken() == token, isListed);
    EXPECT_EQ(AllInFile() == before, isListed);
    EXPECT_EQ(Report(Update()).find("Unrecorded paychecks") != std::string::npos, isListed);
    const std::string newest = to_string(service.Holdings(userId).token);
    EXPECT_TRUE(PSSendUpdateRequestOnly(false, false, false));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken().str(), newest);
    Open("recovered"); // such a file lacks all payroll, and must not be left without the rest
    EXPECT_TRUE(PSSendUpdateRequestOnly(false, true, /*disasterRecovery=*/true));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken().str(), newest);
}

INSTANTIATE_TEST_SUITE_P(Plans, UpdateAlone, testing::Values(Plan::TaxService, Plan::DirectDeposit, Plan::UploadsOnly));

// --- records that change on both sides

using BothSides = WithLocalService;

TEST_F(BothSides, EditsSurviveASendAfterASendAndAChangeOfTheirPaycheck) {
    ASSERT_TRUE(Send().sent);
    for (const std::string name : {"Wages", "Pay"}) {
        CPayrollEmployee employee(static_cast<std::int32_t>(Number("SELECT min(rec) FROM employee")));
        employee.SetName("Rosa " + name);
        ASSERT_TRUE(host::SaveEmployee(employee));
        CCPayItem item(static_cast<std::int32_t>(Number("SELECT rec FROM pay_item WHERE service_id = 1")));
        item.SetName(name);
        ASSERT_TRUE(host::SavePayItem(item));
        ASSERT_TRUE(Send().sent);
        EXPECT_THAT(AllAtService(), IsSupersetOf({"person 1 Rosa " + name, "item 1 " + name}));
        staff.SetPaycheckMemo(1, "Checked"); // it has that employee and that item
    }
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(BothSides, TheVoidOfAPaymentWhoseResponseWasLostSurvivesTheUpdate) {
    const auto record = static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 21"));
    ASSERT_TRUE(MarkPayrollServiceTx(
        static_cast<std::uint32_t>(Number("SELECT rec FROM line WHERE position = 0 AND trans = " + to_string(record))),
        TVIEW_LIABCHECK, false));
    SendInVain("cut");
    std::unique_ptr<CLiabilityCheck> payment;
    ASSERT_GE(CLiabilityCheck::Create(record, std::make_unique<TXNConfirmUI>(), payment), 0);
    ASSERT_TRUE(host::VoidTransaction(*payment));
    EXPECT_TRUE(Send().sent);
    EXPECT_THAT(Rows("SELECT amount FROM line WHERE trans = " + to_string(record)), Each("0"));
    EXPECT_TRUE(service.Holdings(userId).transactions.at(0).voided);
}

// The service refuses a run whose advice lacks the taxes of a paycheck that the run voids.
TEST_F(BothSides, TheTaxesOfAVoidStayWithThePaychecksDate) {
    ASSERT_TRUE(Send().sent);
    const auto moved = [](std::int64_t id) {
        auto paycheck = Read(Paycheck(id));
        paycheck->SetDate({3, 12, 2025});
        return paycheck;
    };
    ASSERT_TRUE(host::VoidTransaction(*moved(1)));
    EXPECT_TRUE(Send().sent);

    ASSERT_TRUE(host::VoidTransaction(*Read(Paycheck(2))));
    EXPECT_EQ(host::SaveTransaction(*moved(2)).outcome, host::EditOutcome::Refused);
    EXPECT_TRUE(Send().sent);
    EXPECT_TRUE(host::SaveTransaction(*moved(2)));
    EXPECT_TRUE(Send().sent);
}

TEST_F(BothSides, APaycheckOfTheStaffIsNotTakenForOneThatNeverArrived) {
    ASSERT_TRUE(Send().sent);
    const std::int64_t withdrawn = Withdrawn();
    PayAgain(Deposit(), {3, 25, 2025});
    SendInVain("gateway-down");
    staff.AddPaycheck("2025-03-25", Deposit()); // with the same ID, employee and date
    EXPECT_TRUE(Update().updated);
    EXPECT_THAT(WaitingMarks(), ElementsAre("0"));
    EXPECT_TRUE(Send().sent);
    EXPECT_GT(Withdrawn(), withdrawn);
    EXPECT_EQ(AllInFile(), AllAtService());
}

// The copy, such as a backup, has the paychecks as they were before their last edit.
TEST_F(BothSides, PaychecksThatWereChangedAfterACopyAndThenSentAreReplacedThere) {
    const auto pay = [] {
        return Rows("SELECT payrollServiceID || ', ' || date || ', ' || service_id || ': ' || amount FROM line "
                    "JOIN trans ON trans.rec = trans JOIN pay_item ON pay_item.rec = payItem "
                    "WHERE payrollServiceID > 0 AND NOT minor AND amount <> 0");
    };
    MakeSecondCopy();
    const std::int64_t raised = Deposit();
    {
        const auto paycheck = Read(Paycheck(raised));
        paycheck->GetPayLine(CPaycheck::salaryLines, 0)->amount.value += 50'00;
        const std::int32_t last = paycheck->GetNumPayLines(CPaycheck::depositLines) - 1;
        paycheck->GetPayLine(CPaycheck::depositLines, last)->amount.value -= 50'00;
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
        const auto later = Read(Paycheck(raised + 1));
        later->SetDate({3, 12, 2025});
        ASSERT_TRUE(host::SaveTransaction(*later));
    }
    ASSERT_TRUE(Send().sent);
    const Texts sent = pay();
    const std::int64_t withdrawn = Withdrawn();
    Open("second");
    EXPECT_TRUE(Update().updated);
    EXPECT_TRUE(WasWarnedOfAddedTransactions());
    EXPECT_EQ(pay(), sent);
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(Withdrawn(), withdrawn);
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(BothSides, TransactionsThatWereFirstMarkedAfterACopyAndThenSentAreNotAddedThereAgain) {
    const auto unmarked = [](TViewType view) { // without deposits, which have been paid
        return static_cast<std::uint32_t>(
            Number("SELECT max(rec) FROM trans WHERE payrollServiceID IS NULL AND rec NOT IN (SELECT trans FROM line "
                   "WHERE ddAccountNumber <> '') AND view = " +
                   to_string(view)));
    };
    const auto count = [] { return Number("SELECT count(*) FROM trans WHERE view IN (20, 21)"); };
    MakeSecondCopy();
    {
        const auto paycheck = Read(unmarked(TVIEW_PAYCHECK));
        paycheck->SetMemo("Corrected");
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
        ASSERT_NE(paycheck->GetPayrollServiceID(), 0u);
        std::unique_ptr<CLiabilityCheck> payment;
        ASSERT_GE(CLiabilityCheck::Create(unmarked(TVIEW_LIABCHECK), std::make_unique<TXNConfirmUI>(), payment), 0);
        payment->SetMemo("Corrected");
        ASSERT_TRUE(host::SaveTransaction(*payment));
        ASSERT_NE(payment->GetPayrollServiceID(), 0u);
    }
    ASSERT_TRUE(Send().sent);
    const std::int64_t sent = count();
    Open("second");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(count(), sent);
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(BothSides, APaymentThatOnlyACopyHasSentIsDeletedAtTheServiceTooOnceVoided) {
    const auto record = static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 21"));
    const auto payment = [record] {
        std::unique_ptr<CLiabilityCheck> read;
        EXPECT_GE(CLiabilityCheck::Create(record, std::make_unique<TXNConfirmUI>(), read), 0);
        return read;
    };
    {
        const auto waiting = payment();
        waiting->SetMemo("Corrected");
        ASSERT_TRUE(host::SaveTransaction(*waiting));
    }
    MakeSecondCopy();
    ASSERT_TRUE(Send().sent);
    Open("second");
    ASSERT_TRUE(host::VoidTransaction(*payment()));
    EXPECT_TRUE(Update().updated);
    EXPECT_TRUE(host::DeleteTransaction(*payment()));
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(BothSides, AnEmployeeAndAnItemThatWereDeletedHereComeBackWithTheRecordsThatUseThem) {
    Hire("Gone");
    AddItem("Night shift");
    ASSERT_TRUE(Send().sent);
    CPayrollEmployee employee(static_cast<std::int32_t>(Number("SELECT max(rec) FROM employee")));
    CCPayItem item(static_cast<std::int32_t>(Number("SELECT max(rec) FROM pay_item")));
    OEPayCheckMod paycheck;
    paycheck.SetEmployeeID(to_string(employee.GetPayrollServiceID()));
    staff.Add(paycheck, 1);
    staff.AddAdjustment("2025-03-12", item.GetPayrollServiceID(), 100);
    ASSERT_TRUE(host::DeleteEmployee(employee));
    ASSERT_TRUE(host::DeletePayItem(item));

    const host::SendReport report = Update();
    EXPECT_TRUE(report.updated) << report.message;
    EXPECT_FALSE(host::PayrollWaits());
    EXPECT_THAT(AllInFile(), IsSupersetOf({HasSubstr("Ida Gone"), HasSubstr("Night shift")}));
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(BothSides, TheUpdateThatEndsTheTaxServiceStillBringsItsChanges) {
    ASSERT_TRUE(Send().sent);
    const auto paychecks = [] { return Number("SELECT count(*) FROM trans WHERE view = 20"); };
    const std::int64_t before = paychecks();
    staff.AddPaycheck("2025-03-25", Deposit());
    service.SetServices(userId, std::nullopt, host::LocalService::Status::Terminated);
    const host::SendReport report = Update();
    EXPECT_TRUE(report.updated) << report.message;
    EXPECT_EQ(paychecks(), before + 1);
    EXPECT_FALSE(AnyServiceIsInUse());
}

// --- two copies of the bakery

class TwoCopies : public WithLocalService {
public:
    // Each copy adds an employee, an item and a paycheck, with the same three IDs. The first copy sends them.
    void SetUp() override {
        ASSERT_TRUE(Send().sent);
        MakeSecondCopy();
        Hire("First");
        AddItem("Night shift");
        PayAgain(1, {3, 25, 2025});
        ASSERT_TRUE(Send().sent);
        ofFirst = AllAtService();
        Open("second");
        Hire("Second");
        AddItem("Early shift");
        PayAgain(2, {3, 26, 2025});
        ASSERT_THAT(AllInFile(), IsSupersetOf({HasSubstr("person 9 Ida Second"), HasSubstr("paycheck 7 of")}));
    }

    void ExpectAgreement() {
        const Texts all = AllAtService();
        EXPECT_THAT(all, IsSupersetOf(ofFirst)) << "nothing is overwritten";
        EXPECT_THAT(all, IsSupersetOf({HasSubstr("Ida Second"), HasSubstr("Early shift"), HasSubstr("2025-03-26")}));
        EXPECT_THAT(PaychecksAtService(), SizeIs(8));
        EXPECT_EQ(AllInFile(), all);
        EXPECT_FALSE(host::PayrollWaits());
        Open("first");
        EXPECT_TRUE(Update().updated);
        EXPECT_EQ(AllInFile(), all);
        EXPECT_FALSE(host::PayrollWaits());
    }

    // The download adds the employee, the item and the paycheck, and fails at the withdrawal.
    bool UpdateFailsHalfway() {
        RunSql("CREATE TRIGGER full BEFORE INSERT ON trans WHEN new.view <> 20 BEGIN SELECT raise(ABORT, 'full'); END");
        const bool failed = !Update().updated;
        RunSql("DROP TRIGGER full");
        return failed;
    }

    Texts ofFirst;
};

TEST_F(TwoCopies, ASendThatHadToAddPaychecksWarnsAndStopsAndTheNextOneSends) {
    const host::SendReport stopped = Send();
    EXPECT_FALSE(stopped.sent);
    EXPECT_EQ(stopped.status, PSStatSuccessWithText);
    EXPECT_THAT(stopped.message, HasSubstr(ResourceText(text::PayrollNotSentYet).str()));
    EXPECT_TRUE(WasWarnedOfAddedTransactions());
    EXPECT_EQ(AllAtService(), ofFirst);
    EXPECT_TRUE(Send().sent);
    EXPECT_FALSE(WasWarnedOfAddedTransactions());
    ExpectAgreement();
}

TEST_F(TwoCopies, AnUpdateAloneRenumbersToo) {
    EXPECT_TRUE(Update().updated);
    EXPECT_THAT(WaitingMarks(), ElementsAre("0"));
    EXPECT_TRUE(Send().sent);
    ExpectAgreement();
}

TEST_F(TwoCopies, ADownloadThatFailsAfterAddingAPaycheckStillWarns) {
    Statement("CREATE TRIGGER full BEFORE INSERT ON trans WHEN new.view <> 20 BEGIN SELECT raise(ABORT, 'full'); END")
        .Step(); // the withdrawal comes after the paycheck
    EXPECT_FALSE(Send().sent);
    EXPECT_TRUE(WasWarnedOfAddedTransactions());
    Statement("DROP TRIGGER full").Step();
    EXPECT_TRUE(Send().sent);
    ExpectAgreement();
}

// Until the download is complete, what it has added has IDs that the service does not seem to know.
TEST_F(TwoCopies, WhatAFailedDownloadAddedCanBeEditedAndVoidedBeforeTheNextOne) {
    ASSERT_TRUE(UpdateFailsHalfway());
    ASSERT_TRUE(host::VoidTransaction(*Read(Paycheck(7))));
    {
        CPayrollEmployee added(static_cast<std::int32_t>(Number("SELECT rec FROM name WHERE name = 'Ida First'")));
        added.SetTel1("555-0100");
        ASSERT_TRUE(host::SaveEmployee(added));
    }
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_TRUE(service.Holdings(userId).Paycheck(7)->voided);
    EXPECT_THAT(service.Holdings(userId).people, SizeIs(10));
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(TwoCopies, AnItemThatAFailedDownloadAddedIsNotAddedAgainAfterAnEdit) {
    const std::size_t items = service.Holdings(userId).items.size();
    ASSERT_TRUE(UpdateFailsHalfway());
    {
        CCPayItem added(static_cast<std::int32_t>(Number("SELECT max(rec) FROM pay_item")));
        added.SetName("Renamed");
        ASSERT_TRUE(host::SavePayItem(added));
    }
    EXPECT_TRUE(Send().sent);
    EXPECT_THAT(service.Holdings(userId).items, SizeIs(items + 1)); // this copy's own new item
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(TwoCopies, AnEmployeeWhomAFailedDownloadAddedIsNotAddedAgainAfterARename) {
    const std::size_t people = service.Holdings(userId).people.size();
    ASSERT_TRUE(UpdateFailsHalfway());
    {
        CPayrollEmployee added(static_cast<std::int32_t>(Number("SELECT rec FROM name WHERE name = 'Ida First'")));
        added.SetName("Ida Renamed");
        added.SetLast("Renamed");
        ASSERT_TRUE(host::SaveEmployee(added));
    }
    EXPECT_TRUE(Send().sent);
    EXPECT_THAT(service.Holdings(userId).people, SizeIs(people + 1)); // this copy's own new employee
    ExpectAgreement();
}

TEST_F(TwoCopies, ADeletionAlsoAppliesToAnEmployeeWhomAFailedDownloadAdded) {
    ASSERT_TRUE(UpdateFailsHalfway());
    staff.DeleteEmployee(9);
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(Number("SELECT count(*) FROM name WHERE name = 'Ida First' AND deleted = 0"), 0);
}

TEST_F(TwoCopies, ANamesakeWithTheSameIDIsNotOverwritten) {
    RunSql("UPDATE name SET name = 'Ida First' WHERE name = 'Ida Second'");
    const Texts numbers = Rows("SELECT tax_id FROM name WHERE name = 'Ida First'");
    EXPECT_EQ(Update().status, PSStatNamesNotResolved);
    EXPECT_EQ(Rows("SELECT tax_id FROM name WHERE name = 'Ida First'"), numbers);
}

TEST_F(TwoCopies, ItemsOfOneNameGetTheSameNamesInBoth) {
    {
        CCPayItem own(static_cast<std::int32_t>(Number("SELECT rec FROM pay_item WHERE name = 'Early shift'")));
        own.SetName("Night shift");
        ASSERT_TRUE(host::SavePayItem(own));
    }
    EXPECT_TRUE(Update().updated);
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(AllInFile(), AllAtService());
    Open("first");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(AllInFile(), AllAtService());
    EXPECT_FALSE(host::PayrollWaits());
}

// The data verification leaves such paychecks.
TEST_F(TwoCopies, APaycheckThatWasTakenOutOfTheSendGivesUpItsID) {
    const std::uint32_t unsent = Paycheck(7);
    RunSql("UPDATE trans SET onlineState = 0 WHERE rec = ?", std::int64_t{unsent});
    EXPECT_TRUE(Update().updated);
    EXPECT_THAT(AllInFile(), IsSupersetOf(ofFirst));
    EXPECT_EQ(Read(unsent)->GetOnlineState(), ONLINE_NOT_TO_SEND);
    EXPECT_EQ(Read(unsent)->GetPayrollEverSent(), NeverSent);
}

TEST_F(TwoCopies, ACopyCanVoidAPaycheckThatItGotByDownload) {
    EXPECT_TRUE(Update().updated);
    ASSERT_TRUE(host::VoidTransaction(*Read(Paycheck(7))));
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_TRUE(service.Holdings(userId).Paycheck(7)->voided);
    Open("first");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(AllInFile(), AllAtService());
    desk.Answer(text::FirstPaycheckOfQuarter, "Yes");
    PayAgain(2, {4, 8, 2025});
    EXPECT_TRUE(Send().sent);
}

TEST_F(WithLocalService, ADraftInABackupIsReplacedByThePaycheckThatItHasBecome) {
    ASSERT_TRUE(Send().sent);
    const std::unique_ptr<CPaycheck> draft = host::CopyPaycheck(Paycheck(Deposit()));
    draft->SetDate({3, 25, 2025});
    draft->SetDraft(true);
    ASSERT_TRUE(host::SaveTransaction(*draft));
    const std::uint32_t record = draft->GetRecNum();
    MakeSecondCopy();
    const std::unique_ptr<CPaycheck> finished = Read(record);
    finished->SetDraft(false);
    ASSERT_TRUE(host::SaveTransaction(*finished));
    ASSERT_TRUE(Send().sent);
    Open("second");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(Number("SELECT sum(isDraft) FROM trans"), 0);
    EXPECT_EQ(PaychecksInFile(), PaychecksAtService());
}

// --- a company with direct deposit alone gets the tax service

class TaxServiceBegins : public WithLocalService {
public:
    TaxServiceBegins() : WithLocalService(Plan::DirectDeposit) {}
    void Begin() { service.SetServices(userId, std::nullopt, host::LocalService::Status::Active); }
};

TEST_F(TaxServiceBegins, ACopyFromBeforeRecognizesItsPayrollItems) {
    RunSql("UPDATE pay_item SET service_id = NULL, to_send = 0"); // as with direct deposit alone
    MakeSecondCopy();
    Begin();
    ASSERT_TRUE(Update().updated);
    ASSERT_TRUE(Send().sent);
    Open("second");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(AllInFile(), AllAtService());
}

// Such a company numbers all its employees, but sends only those whom the service pays.
TEST_F(TaxServiceBegins, AnEmployeeWhomTheServiceNeverHadAndSomebodyWhoIsNewThereStayTwoPeople) {
    RunSql("UPDATE employee SET PayrollServiceID = 9, toSend = 0 WHERE rec = "
           "(SELECT rec FROM name WHERE name = 'Nadia Clemens')");
    GetPPayrollDynPrefs()->SetLocalNextEmployeeID(10);
    ASSERT_TRUE(Send().sent);
    ASSERT_EQ(staff.AddEmployee("Yara", "Newcomer"), 9);
    EXPECT_TRUE(Update().updated);
    EXPECT_FALSE(host::PayrollWaits());
    {
        CPayrollEmployee employee(
            static_cast<std::int32_t>(Number("SELECT rec FROM name WHERE name = 'Nadia Clemens'")));
        employee.SetTel1("555-0100");
        ASSERT_TRUE(host::SaveEmployee(employee));
    }
    EXPECT_TRUE(Send().sent);
    EXPECT_THAT(service.Holdings(userId).people, SizeIs(9)); // of the company's eight, and Yara
    Begin();
    staff.RenameEmployee(9, "Yara", "Newcomer"); // so that the update brings her again
    EXPECT_TRUE(Update().updated);
    EXPECT_THAT(AllInFile(), IsSupersetOf({"person 9 Yara Newcomer", "person 10 Nadia Clemens"}));
}

TEST_F(TaxServiceBegins, TheDeletionOfSomebodyElseSparesAnEmployeeWhomTheServiceNeverHad) {
    Hire("Local");
    const std::int64_t id = Number("SELECT max(PayrollServiceID) FROM employee");
    RunSql("UPDATE employee SET toSend = 0 WHERE PayrollServiceID = ?", id);
    ASSERT_TRUE(Send().sent);
    ASSERT_EQ(staff.AddEmployee("Yara", "Newcomer"), id);
    staff.DeleteEmployee(id);
    Begin();
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(Number("SELECT count(*) FROM name WHERE name = 'Ida Local' AND deleted = 0"), 1);
}

TEST_F(TaxServiceBegins, AnAdjustmentBringsAnEmployeeWhomTheServiceNeverHad) {
    const std::int64_t adjustment = Number("SELECT max(rec) FROM trans WHERE view = 23");
    const std::int64_t nadia = Number("SELECT rec FROM name WHERE name = 'Nadia Clemens'"); // has no direct deposit
    RunSql("UPDATE employee SET toSend = 0 WHERE rec = ?", nadia);
    RunSql("UPDATE line SET name = ?, employee = ? WHERE trans = ?", nadia, nadia, adjustment);
    ASSERT_TRUE(Send().sent);
    Begin();
    ASSERT_TRUE(Update().updated);
    std::unique_ptr<CLiabilityAdjust> own;
    CLiabilityAdjust::Create(static_cast<std::uint32_t>(adjustment), std::make_unique<TXNConfirmUI>(), own);
    ASSERT_TRUE(own && host::VoidTransaction(*own));
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
}

TEST_F(TaxServiceBegins, ACopyThatLacksDepositsFromBeforeIsToldOfThemAndCanPay) {
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    PayAgain(Deposit(), {3, 25, 2025});
    PayAgain(Deposit(), {3, 26, 2025});
    ASSERT_TRUE(Send().sent);
    const std::int64_t newest = Number("SELECT max(payrollServiceID) FROM trans WHERE view = 20");
    ASSERT_TRUE(host::VoidTransaction(*Read(Paycheck(newest)))); // needs no record in the copy
    ASSERT_TRUE(Send().sent);
    Begin();
    Open("second");
    const Texts before = PaychecksInFile();
    const host::SendReport report = Update();
    EXPECT_TRUE(report.updated) << report.message;
    EXPECT_TRUE(report.lacksPayroll);
    EXPECT_THAT(Report(report), AllOf(HasSubstr("1 unrecoverable transaction"), HasSubstr("Unrecorded paychecks")));
    EXPECT_EQ(PaychecksInFile(), before);
    PayAgain(Deposit(), {3, 28, 2025});
    EXPECT_TRUE(Send().sent);
    EXPECT_FALSE(host::PayrollWaits());
}

// --- paychecks whose response was lost

struct Situation {
    Plan plan;
    bool tenDaysLate; // the next exchange comes ten days after the pay date
};

class LostResponse : public WithLocalService, public testing::WithParamInterface<Situation> {
public:
    LostResponse() : WithLocalService(GetParam().plan) {}

    void TimePasses() { SetDay(late ? DateType32(3, 21, 2025) : DateType32(3, 5, 2025)); }
    void ExpectSettled() {
        EXPECT_THAT(WaitingMarks(), IsEmpty());
        EXPECT_THAT(PaychecksAtService(), IsSupersetOf(PaychecksInFile()));
        EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE view = 21 AND payrollServiceID > 0"),
                  std::ssize(service.Holdings(userId).transactions));
    }
    // A payroll that never arrived is sent as it is or, if that is too late, for a new date.
    void ExpectToBeSentOnceFreed(const host::SendReport& freeing) {
        if (late) {
            EXPECT_EQ(freeing.status, PSStatSuccessWithText);
            ASSERT_THAT(WaitingMarks(), Each("0"));
            EXPECT_EQ(Send().heldBack, host::HeldBack::TooLate);
            for (const std::string& record : Rows("SELECT rec FROM trans WHERE view = 20 AND onlineState = 1")) {
                const auto paycheck = Read(static_cast<std::uint32_t>(std::stoul(record)));
                paycheck->SetDate({3, 28, 2025});
                ASSERT_TRUE(host::SaveTransaction(*paycheck));
            }
        }
        if (!freeing.sent) {
            EXPECT_TRUE(Send().sent);
        }
        ExpectSettled();
    }

    const bool late = GetParam().tenDaysLate;
    const std::size_t paychecks = WaitingMarks().size();
};

TEST_P(LostResponse, PaychecksThatArrivedAreConfirmedByTheNextSendAndPaidOnce) {
    SendInVain("cut");
    ASSERT_THAT(WaitingMarks(), Each("2"));
    const std::int64_t withdrawn = Withdrawn();
    ASSERT_GT(withdrawn, 0);
    TimePasses();
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_EQ(Withdrawn(), withdrawn);
    ExpectSettled();
}

TEST_P(LostResponse, AnUpdateShowsThatTheyArrivedAndAVoidMadeSinceIsStillSent) {
    const std::int64_t deposit = Deposit();
    SendInVain("cut");
    const std::int64_t withdrawn = Withdrawn();
    const std::int64_t taxes = Number(
        "SELECT -sum(l.amount) FROM line l JOIN pay_item i ON i.rec = l.payItem WHERE NOT l.major AND i.type BETWEEN " +
        to_string(FederalTaxItem) + " AND " + to_string(OtherTaxItem) +
        " AND l.trans = " + to_string(Paycheck(deposit)));
    const std::int64_t deposited =
        Number("SELECT -sum(l.amount) FROM line l JOIN pay_item i ON i.rec = l.payItem WHERE i.type = " +
               to_string(DirectDepositItem) + " AND l.trans = " + to_string(Paycheck(deposit)));
    ASSERT_TRUE(host::VoidTransaction(*Read(Paycheck(deposit))));
    TimePasses();
    EXPECT_EQ(Update().status, PSStatSuccess);
    EXPECT_THAT(WaitingMarks(), testing::AllOf(SizeIs(paychecks), Each("1")));
    desk.forms.clear();
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_THAT(desk.forms, Not(Contains(form::LatePayroll::Id)));
    EXPECT_TRUE(service.Holdings(userId).Paycheck(deposit)->voided);
    const std::int64_t credit = (plan == Plan::TaxService ? taxes : 0) + (late ? 0 : deposited);
    EXPECT_EQ(Withdrawn(), withdrawn - credit);
    ExpectSettled();
}

// The token is past the paychecks, so the update does not carry them.
TEST_P(LostResponse, PaychecksOfWhichTheUpdateProvesNothingAreSentAgain) {
    SendInVain("cut");
    const std::int64_t withdrawn = Withdrawn();
    GetPPayrollDynPrefs()->SetWendraToken(to_string(service.Holdings(userId).token));
    TimePasses();
    EXPECT_TRUE(Update().updated);
    EXPECT_THAT(WaitingMarks(), Each("2"));
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_EQ(Withdrawn(), withdrawn);
    EXPECT_THAT(WaitingMarks(), IsEmpty());
    EXPECT_EQ(PaychecksAtService(), PaychecksInFile());
}

TEST_P(LostResponse, ARefusalFreesThePaychecksOfItsOwnPost) {
    const std::int64_t farTooHigh = 2'000'000'000;
    RunSql("UPDATE trans SET payrollServiceID = ? WHERE rec = ?", farTooHigh, std::int64_t{Paycheck(Deposit())});
    EXPECT_EQ(Send().status, PSStatRequestRefused);
    EXPECT_THAT(WaitingMarks(), Each("0"));
    TimePasses();
    EXPECT_TRUE(host::DeleteTransaction(*Read(Paycheck(farTooHigh))));
}

TEST_P(LostResponse, PaychecksThatNeverArrivedAreFreedByTheNextID) {
    SendInVain("gateway-down");
    ASSERT_THAT(WaitingMarks(), Each("2"));
    TimePasses();
    ExpectToBeSentOnceFreed(Send());
    EXPECT_THAT(PaychecksAtService(), SizeIs(paychecks));
}

TEST_P(LostResponse, APaycheckWhoseIDAnotherCopyHasUsedGetsANewOne) {
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    PayAgain(Deposit(), {3, 12, 2025});
    SendInVain("gateway-down");
    ASSERT_THAT(WaitingMarks(), ElementsAre("2"));
    Open("second");
    PayAgain(Deposit(), {3, 13, 2025});
    ASSERT_TRUE(Send().sent);
    const Texts ofSecond = PaychecksAtService();

    Open("first");
    TimePasses();
    ExpectToBeSentOnceFreed(Send());
    EXPECT_THAT(PaychecksAtService(), IsSupersetOf(ofSecond));
    EXPECT_THAT(PaychecksAtService(), SizeIs(paychecks + 2));
}

// A backup has the payroll as never sent.
TEST_P(LostResponse, PaychecksThatAnotherCopyHasSentAreNotPaidAgain) {
    MakeSecondCopy();
    ASSERT_TRUE(Send().sent);
    const std::int64_t withdrawn = Withdrawn();
    Open("second");
    TimePasses();
    EXPECT_EQ(Update().status, PSStatSuccess);
    EXPECT_THAT(WaitingMarks(), Each("1"));
    EXPECT_TRUE(Send().sent);
    EXPECT_EQ(Withdrawn(), withdrawn);
    EXPECT_EQ(PaychecksAtService(), PaychecksInFile());
    ExpectSettled();
}

TEST_P(LostResponse, PaychecksThatLoseTheirIDsWithTheServiceCountAsSent) {
    SendInVain("cut");
    TimePasses();
    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), true, false, KeepEverSent));
    EXPECT_THAT(WaitingMarks(), IsEmpty());
    EXPECT_THAT(Rows("SELECT rec FROM trans WHERE payrollEverSent = 1"), SizeIs(paychecks));
}

INSTANTIATE_TEST_SUITE_P(
    All, LostResponse,
    testing::Values(Situation{Plan::TaxService, false}, Situation{Plan::TaxService, true},
                    Situation{Plan::DirectDeposit, false}, Situation{Plan::DirectDeposit, true}),
    [](const testing::TestParamInfo<Situation>& situation) {
        return std::string(situation.param.plan == Plan::TaxService ? "TaxService" : "DirectDeposit") +
               (situation.param.tenDaysLate ? "TenDaysLate" : "");
    });

TEST_F(WithLocalService, AVoidOfAnUnansweredPaycheckLogsTheSameTaxesAsAnyOtherVoid) {
    const auto logOfVoid = [&] {
        EXPECT_TRUE(host::VoidTransaction(*Read(Paycheck(1))));
        EXPECT_TRUE(Update().updated);
        Texts lines;
        CWendraVoidPaycheckLog voided;
        for (const auto* line = voided.First(); line; line = voided.Next()) {
            lines.insert(testing::PrintToString(std::tuple(
                line->payItem, line->amount.value, line->wageBase.value, line->tipsWageBase.value, line->date.Raw())));
        }
        return lines;
    };
    SendInVain("cut");
    MakeSecondCopy();
    const Texts whileUnanswered = logOfVoid();
    Open("second");
    ASSERT_TRUE(Update().updated);
    EXPECT_EQ(whileUnanswered, logOfVoid());
    EXPECT_THAT(whileUnanswered, Not(IsEmpty()));
}

// --- the PIN check before a bank account changes

class PinCheck : public WithLocalService {
public:
    void SetUp() override { ASSERT_TRUE(Send().sent); }

    // An empty PIN cancels the prompt.
    bool Passes(const std::string& pin) {
        desk.OnDialog("pin", [pin](Values& values) { return !(values["pin"] = pin).empty(); });
        desk.dialogs.clear();
        desk.boxes.clear();
        TrackingLines::Clear();
        return VexleyValidator().AuthenticateIfValidPayrollUser(DDBankChange);
    }
    static std::string Tracked() { return TrackingLines::All().empty() ? "" : TrackingLines::All().back().text; }
};

TEST_F(PinCheck, PassesWithTheRightPinOnly) {
    for (const char* wrong : {"4712", "47111", ""}) {
        EXPECT_FALSE(Passes(wrong)) << wrong;
        EXPECT_THAT(Tracked(), HasSubstr("EventType=DD_SE_DDPIN_Authentication, Status=DD_SE_Fail"));
    }
    EXPECT_TRUE(Passes("4711"));
    EXPECT_EQ(Tracked(), "Event=Payroll_DD_BankChange, Type=Change, Status=DD_SE_Success");
    EXPECT_FALSE(Passes("4712")); // an accepted PIN is not remembered

    service.Misbehave("gateway-down", 1, host::LocalService::Pass::Update);
    EXPECT_FALSE(Passes("4711"));
}

TEST_F(PinCheck, SendsNoPayrollAndLosesNoChangeThatWaitsAtTheService) {
    const Texts sent = PaychecksAtService();
    const std::int64_t returned = staff.ReturnDeposit(Deposit(), "2025-03-12", "Account closed");
    staff.AddEmployee("Ann", "Lee");
    PayAgain(Deposit(), {3, 18, 2025});
    Hire("Stone"); // gets the ID that the service has just given to Ann Lee

    ASSERT_TRUE(Passes("4711"));
    EXPECT_EQ(PaychecksAtService(), sent);
    EXPECT_TRUE(host::PayrollWaits());

    ASSERT_TRUE(Update().updated);
    EXPECT_THAT(AllInFile(), Contains("transaction " + to_string(returned)));
    ASSERT_TRUE(Send().sent);
    EXPECT_EQ(AllInFile(), AllAtService());
}

TEST_F(PinCheck, AsksForNoPinIfItCannotGoOnlineOrIsSwitchedOff) {
    Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::Payroll});
    EXPECT_FALSE(Passes("4711"));
    EXPECT_THAT(Tracked(), HasSubstr("DD_SE_Feature_Locked"));
    EXPECT_THAT(desk.dialogs, IsEmpty());

    SetConnected(false);
    EXPECT_FALSE(Passes("4711"));
    EXPECT_THAT(desk.Texts(), ElementsAre(HasSubstr("not connected to the internet")));
    EXPECT_THAT(desk.dialogs, IsEmpty());

    WriteFile("Components/Payroll/PAYSTAT.DAT", "[PayrollAuth]\nEnable=0\n");
    EXPECT_TRUE(Passes(""));
    EXPECT_THAT(Tracked(), HasSubstr("DDPIN_Auth_Not_Enabled"));
}

} // namespace
