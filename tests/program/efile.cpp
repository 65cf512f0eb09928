// The steps that pay taxes and file forms, with the local service as the e-file engine.
#include "app/example/services.h"
#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "host/hostbase/clocktime.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

const std::string signIn = "dialog agency_sign_in\nlantern-clerk\nheron-4711\nyes\n";

std::string SetToken(const std::string& token) {
    return "form 8365\ntype 102 " + token + "\npress OK\nbox 10072/3\nyes\nbox 10072/5\nyes\nbox 10072/6\n";
}

class EFile : public TerminalTest {
public:
    std::string Step(const Arguments& step, std::int32_t code = 0, const std::string& lines = "") {
        const Outcome outcome = Pipe(step, lines, address);
        EXPECT_EQ(outcome.code, code) << outcome.text;
        shown += outcome.text;
        return outcome.text;
    }
    Arguments Checks() const {
        return Sql(
            "SELECT ePayStatus || iif(isVoid, ' void', '') FROM trans WHERE efpServerId ORDER BY rec", "bookshop");
    }

    void Subscribe(host::LocalService& service) const {
        const std::string header = "Authorization: Bearer 4711";
        std::ofstream(state + "/authorization") << header << "\n";
        service.SignIn(header);
        service.SubscribeToEFile(example::bookshopSubscription.userId, example::bookshopSubscription.key);
    }

    std::string address; // "" for a service that each step starts itself
    std::string shown;
};

TEST_F(EFile, PaysAndFilesWithOneSignInAndARejectedPaymentIsDueAgain) {
    const std::string paid = Step({"pay-taxes", "federal"}, 0, signIn);
    EXPECT_THAT(paid, ContainsRegex("check Federal 941 taxes +02/28/2025 +[0-9,.]+  Received\n"));
    EXPECT_THAT(paid, Not(HasSubstr("  federal  ")));
    EXPECT_THAT(Step({"file-form", "941"}), ContainsRegex("form  Federal quarterly return +12/31/2024 +Received"));

    const std::string rejected = Step({"efile-sync", "reject"});
    EXPECT_THAT(rejected, HasSubstr("Rejected; void"));
    EXPECT_THAT(rejected, HasSubstr("trail: 03/04/2025  Rejected: R-100"));
    EXPECT_THAT(rejected, ContainsRegex("  federal +Federal 941 taxes +02/28/2025"));

    Step({"pay-taxes", "federal"});
    Step({"file-form", "NY-1", "pay"});
    Step({"file-form", "W-2"});
    today = "2025-03-05";
    const std::string acknowledged = Step({"efile-sync"});
    EXPECT_THAT(acknowledged, ContainsRegex("form  New York monthly return +02/28/2025 +Acknowledged"));
    EXPECT_THAT(acknowledged, HasSubstr("Acknowledged by the agency, number US-700003"));
    EXPECT_THAT(acknowledged, Not(HasSubstr("W-2")));
    EXPECT_THAT(Step({"file-form", "NY-1"}, 1), HasSubstr("has been filed"));

    const Arguments memos = Sql("SELECT memo FROM line WHERE memo LIKE '%Tracking%'", "bookshop");
    EXPECT_EQ(memos.size(), 3u);
    Step({"efile-token"}, 0, SetToken("0"));
    EXPECT_EQ(Step({"efile-sync"}), acknowledged);
    EXPECT_EQ(Sql("SELECT memo FROM line WHERE memo LIKE '%Tracking%'", "bookshop"), memos);
    EXPECT_THAT(Checks(), ElementsAre("EFEReject void", "AgencyAck", "AgencyAck"));

    for (const char* const log : {"/payroll.log", "/tracking.log", "/service/service.log"}) {
        std::string text;
        std::getline(std::ifstream(state + log), text, '\0');
        for (const char* const secret : {"lantern-clerk", "heron-4711", "021000021", "200300400", "13-2345671",
                                         "of employer", "466f726d20", example::bookshopSubscription.key})
            EXPECT_EQ(text.find(secret), text.npos) << log << " " << secret;
        EXPECT_EQ(text.find(Pin()), text.npos) << log;
    }
    EXPECT_THAT(shown, Not(HasSubstr("heron-4711")));
    for (const auto& file : std::filesystem::recursive_directory_iterator(state)) {
        const std::string bytes = file.is_regular_file() ? host::ReadFile(file.path()) : "";
        for (const char* const secret : {"lantern-clerk", "heron-4711"})
            EXPECT_EQ(bytes.find(secret), bytes.npos) << file.path();
    }
}

TEST_F(EFile, NothingIsPaidWhenTheWindowOfWhatNeverArrivedIsCancelled) {
    host::LocalService service(state + "/service");
    Subscribe(service);
    address = service.Address();
    Step({"file-form", "941"}, 0, signIn); // later steps don't ask for the sign-in
    const auto losePayment = [&] {
        service.Misbehave("gateway", 1, host::LocalService::Pass::EFile);
        Step({"pay-taxes"}, 1);
    };
    for (const bool closesTerminal : {false, true}) {
        losePayment();
        Start({"pay-taxes"}, address);
        ASSERT_TRUE(Shows("form 30832> ")) << TerminalTest::shown;
        if (!closesTerminal) Type("\x03");
        EXPECT_EQ(closesTerminal ? CloseTerminal() : End(), 1);
    }
    losePayment();
    Step({"pay-taxes"}, 1, signIn); // the script does not expect that window
    EXPECT_EQ(service.EFileSubmissions(example::bookshopSubscription.userId).size(), 1u) << shown; // the form
}

TEST_F(EFile, OnlyWhatTheEngineNeverGotIsDeleted) {
    constexpr auto pass = host::LocalService::Pass::EFile;
    const std::string userId = example::bookshopSubscription.userId;
    host::LocalService service(state + "/service");
    Subscribe(service);

    address = "https://localhost:1/";
    EXPECT_THAT(Step({"pay-taxes"}, 1, signIn), HasSubstr("Nothing was sent. The server does not answer."));
    EXPECT_THAT(Checks(), IsEmpty());

    address = service.Address();
    service.Misbehave("wrong-pin", 1, pass);
    service.Misbehave("cut", 1, pass); // the engine takes the payment
    EXPECT_THAT(Step({"status", "bookshop"}), Not(HasSubstr("have no answer yet")));
    EXPECT_THAT(Step({"pay-taxes"}, 1, signIn + signIn), HasSubstr("It is not known yet"));
    EXPECT_THAT(Step({"status", "bookshop"}), HasSubstr("have no answer yet"));
    service.Misbehave("missing", 1, pass);
    EXPECT_THAT(Step({"pay-taxes"}, 1), HasSubstr("Nothing was sent. An earlier payment"));
    EXPECT_THAT(Checks(), ElementsAre("VXSent"));
    Step({"efile-sync"});

    service.Misbehave("gateway", 1, pass); // the engine never gets these two
    Step({"file-form", "NY-1", "pay"}, 1);
    EXPECT_THAT(Checks(), ElementsAre("EFESubmit", "VXSent"));
    service.DecideForAgency(userId, "US", /*acknowledge=*/true);
    const std::string window = Step({"efile-sync"}, 0, "form 30832\npress OK\n");
    EXPECT_THAT(window, ContainsRegex("No Answer Yet.*New York taxes.*New York monthly return.*press OK"));
    EXPECT_THAT(window, Not(HasSubstr("form  New York")));
    EXPECT_THAT(Checks(), ElementsAre("AgencyAck"));
    service.Misbehave("gateway", 1, pass); // no synchronisation would miss this one
    EXPECT_THAT(Step({"file-form", "W-2"}, 1),
                AllOf(HasSubstr("again: ./run file-form W-2 bookshop."), Not(HasSubstr("efile-sync"))));

    const std::vector<host::EFileSubmission> held = service.EFileSubmissions(userId);
    ASSERT_EQ(held.size(), 1u);
    // The check pays what the month's paychecks owe.
    EXPECT_THAT(Sql("SELECT -sum(l.amount) FROM line l JOIN trans t ON t.rec = l.trans JOIN pay_item p ON p.rec = "
                    "l.payItem WHERE t.view = 20 AND t.date / 256 = 2025 * 256 + 2 AND l.amount < 0 AND (p.name = "
                    "'Federal Withholding' OR p.name LIKE 'Social%' OR p.name LIKE 'Medicare%')",
                    "bookshop"),
                ElementsAre(std::to_string(held[0].cents)));
}

TEST_F(EFile, EachFormNamesTheNextPeriodThatIsOver) {
    Step({"file-form", "NY-1"}, 0, signIn);
    Step({"file-form", "941"}, 0, signIn);
    Step({"file-form", "940"});
    const struct {
        const char *form, *day, *next;
    } cases[] = {
        {"NY-1", "2025-05-05", "04/30/2025"}, {"941", "2025-08-05", "06/30/2025"}, {"940", "2027-02-05", "12/31/2026"}};
    for (const auto& [form, day, next] : cases) {
        const Arguments step{"file-form", form};
        today = day;
        EXPECT_THAT(Step(step), HasSubstr(std::string("filed for the period that ends on ") + next +
                                          ": ./run file-form " + form + " bookshop\n"));
        EXPECT_THAT(Step(step), Not(HasSubstr("still to be filed")));
        EXPECT_THAT(Step(step, 1), testing::EndsWith("has been filed for its last period already.\n"));
    }
}

// IDs come from the clock: on the same day the restored file repeats them, on the next it does not.
TEST_F(EFile, NothingIsPaidOrFiledAgainAfterABackupIsRestored) {
    Step({"pay-taxes", "unemployment"}, 0, signIn);
    const std::string file = state + "/bookshop.company", backup = state + "/backup";
    std::filesystem::copy_file(file, backup);
    Step({"pay-taxes", "federal"});
    Step({"file-form", "941"});
    Step({"file-form", "NY-1", "pay"});
    const std::string lines = "SELECT efpServerId || ' ' || t.date || ' ' || payItem || ' ' || amount FROM line JOIN "
                              "trans t ON t.rec = trans WHERE efpServerId ORDER BY 1";
    const Arguments booked = Sql(lines, "bookshop");
    const auto restore = [&] {
        std::filesystem::copy_file(backup, file, std::filesystem::copy_options::overwrite_existing);
    };

    // This step succeeds if it happens to get its earlier ID: the engine then treats it as the same submission.
    restore();
    EXPECT_THAT(Pipe({"file-form", "NY-1", "pay"}, "").text, ContainsRegex("lacked [24] of.*No taxes are due"));
    EXPECT_EQ(Sql(lines, "bookshop"), booked);

    today = "2025-03-05";
    for (const Arguments& step : {Arguments{"pay-taxes"}, Arguments{"file-form", "941"}}) {
        restore();
        EXPECT_THAT(Step(step, 1), ContainsRegex("Nothing was sent.*lacked 4 of.*No taxes are due"));
        EXPECT_EQ(Sql(lines, "bookshop"), booked);
    }
    EXPECT_THAT(Step({"file-form", "941"}, 1), HasSubstr("has been filed"));
    const host::LocalService service(state + "/service");
    EXPECT_EQ(service.EFileSubmissions(example::bookshopSubscription.userId).size(), 4u);
}

TEST_F(EFile, AVoidAfterTheTaxPaymentShowsWhatWasPaidTooMuch) {
    EXPECT_THAT(Step({"pay-taxes"}, 0, signIn), Not(HasSubstr("More was paid")));
    const std::string inFebruary = "SELECT min(rec) FROM trans WHERE view = 20 AND date / 256 = 2025 * 256 + 2";
    Step({"void", Sql(inFebruary, "bookshop").at(0), "bookshop"});
    EXPECT_THAT(Step({"efile-sync"}), ContainsRegex("More was paid than is owed.*\n +federal .* 02/28/2025 +[1-9]"));
}

TEST_F(EFile, AnAccountWhoseCreationWasInterruptedIsCompleted) {
    for (const example::Subscription& company : {example::bakerySubscription, example::bookshopSubscription})
        host::LocalService(state + "/service").SetPin(company.userId, "4711");
    Step({"pay-taxes"}, 0, signIn);
    EXPECT_THAT(Checks(), ElementsAre("EFESubmit"));
    EXPECT_THAT(Step({"pay-vendors"}), HasSubstr("All is sent."));
}

TEST_F(EFile, ACheckThatRepeatsAnIdIsNotTakenForThePaidOne) {
    host::LocalService service(state + "/service");
    Subscribe(service);
    address = service.Address();
    Step({"pay-taxes", "federal"}, 0, signIn);
    // As if a restored file had used the ID for another tax, and the engine's refusal had been lost.
    Step({"efile-token"}, 0, SetToken("0"));
    Sql("UPDATE trans SET ePayStatus = 'VXSent', ePayRules = ePayRules + 1 WHERE efpServerId", "bookshop");
    EXPECT_THAT(Step({"efile-sync"}), ContainsRegex("lacked 1 of.*check Federal 941 taxes"));
    EXPECT_THAT(Checks(), ElementsAre("EFESubmit"));
}

TEST_F(EFile, ASignInThatIsNotRememberedIsAskedAgainAndAWrongOnePaysNothing) {
    Step({"pay-taxes"}, 0, "dialog agency_sign_in\nlantern-clerk\nheron-4711\nno\n");
    const std::string wrong = "dialog agency_sign_in\nlantern-clerk\nguess\nyes\n";
    EXPECT_THAT(
        Step({"pay-taxes"}, 1, wrong + wrong + wrong), HasSubstr("Nothing was sent. The agency refused the sign-in."));
    EXPECT_THAT(Checks(), ElementsAre("EFESubmit"));
    Step({"page", "reset-pin", "bookshop"}, 0, "page\n1\n");
    Step({"pay-taxes"}, 0, wrong);
    EXPECT_THAT(Checks(), ElementsAre("EFESubmit", "EFESubmit"));
}

TEST_F(EFile, AFormIsFiledWhenItsIdNeedsAll32Bits) {
    today = "2039-03-04";
    EXPECT_THAT(Step({"file-form", "941"}, 0, signIn), HasSubstr("12/31/2038             Received"));
}

TEST_F(EFile, ARaisedTokenDoesNotOutliveAKilledStep) {
    Step({"pay-taxes"}, 0, signIn);
    EXPECT_THAT(Step({"efile-token"}, 1, SetToken("2")), HasSubstr("The token stays at 1."));
    // A step that is killed after the form has raised the token from 0 leaves this behind.
    Sql("UPDATE preference SET value = '0' WHERE name = 'EFILE_TOKEN_BEFORE_RESET'", "bookshop");
    Sql("UPDATE trans SET ePayStatus = 'VXSent' WHERE efpServerId", "bookshop");
    Step({"efile-sync"});
    EXPECT_THAT(Checks(), ElementsAre("EFESubmit"));
}

// On 05/20/2025 the bookshop owes the taxes of April and gets the tax service.
class EFileWithTaxService : public EFile {
public:
    const std::string userId = example::bookshopSubscription.userId;
    const std::string file = state + "/bookshop.company", backup = state + "/backup";

    const std::vector<Arguments> afterRestore{
        {"efile-sync"}, {"update", "bookshop"}, {"efile-sync"}, {"send", "bookshop"}};

    EFileWithTaxService() { today = "2025-05-20"; }

    void StartTaxService() {
        const std::string start = DateToString(StringToDate(today), FourDigitYear).str();
        for (const char* const page : {"direct-deposit", "direct-deposit", "tax-service", "tax-service"})
            Step({"enrol", page, "bookshop"}, 0, "page\n1\n");
        Step({"command", "send_payroll_balance_file", "earlySignup=false", "fileThisQtr=true", "initialDate=" + start,
              "bookshop"});
    }
    void Reject(const std::string& agency) const {
        host::LocalService service(state + "/service");
        service.SetClock(DateToDateAndTime(StringToDate(today), 12, 0, 0));
        service.DecideForAgency(userId, agency, /*acknowledge=*/false);
    }
    void Restore() const {
        std::filesystem::copy_file(backup, file, std::filesystem::copy_options::overwrite_existing);
    }
    // The cents of the tax payments that have been made since the start.
    Arguments PaidInFile() const {
        return Sql("SELECT -amount FROM line JOIN trans t ON t.rec = trans WHERE position = 0 AND view = 21 AND NOT "
                   "isVoid AND date > " +
                       std::to_string(DateType32(5, 20, 2025).Raw()),
                   "bookshop");
    }
    Arguments PaidAtTheService() const {
        Arguments cents;
        for (const auto& one : host::LocalService(state + "/service").Holdings(userId).transactions)
            if (!one.voided && one.date > "2025-05-20") cents.push_back(std::to_string(-one.cents));
        return cents;
    }
};

TEST_F(EFileWithTaxService, APaymentThatIsRejectedAfterTheStartCanBeMadeAgainOnce) {
    Step({"pay-taxes", "federal"}, 0, signIn);
    std::filesystem::copy_file(file, backup);
    StartTaxService();
    Reject("US");
    EXPECT_THAT(Step({"efile-sync"}), ContainsRegex("\n  federal .* 04/30/2025 .*\n  state .* 04/30/2025"));
    const std::string april = " WHERE view = 20 AND date = (SELECT min(date) FROM trans WHERE view = 20 AND date > " +
                              std::to_string(DateType32(4, 1, 2025).Raw()) + ")";
    Sql("UPDATE trans SET onlineState = 1" + april, "bookshop");
    EXPECT_THAT(Step({"efile-sync"}), HasSubstr("No taxes are due.\nTaxes of months whose paychecks wait"));
    Sql("UPDATE trans SET onlineState = 2" + april, "bookshop");
    Step({"pay-taxes", "federal"});
    EXPECT_THAT(Step({"pay-taxes", "federal"}, 1), HasSubstr("No such liability is due."));
    EXPECT_THAT(PaidInFile(), SizeIs(1));

    // The backup voids the rejected payment before it learns that the first upload has brought it to the tax service.
    today = "2025-05-21";
    Restore();
    for (const Arguments& step : afterRestore) Step(step);
    EXPECT_THAT(PaidInFile(), SizeIs(1));
    EXPECT_EQ(PaidAtTheService(), PaidInFile()) << "the rejected one is void at both";
}

TEST_F(EFileWithTaxService, TheTaxesOfPaychecksInTheFirstUploadAreDueAlsoInTheNextQuarter) {
    today = "2025-06-25";
    StartTaxService();
    today = "2025-08-05";
    EXPECT_THAT(Step({"efile-sync"}), ContainsRegex("\n  federal .* 07/31/2025 "));
}

TEST_F(EFileWithTaxService, AfterItsEndTheCompanyIsToldWhatItOwesTheAgencies) {
    StartTaxService();
    EXPECT_THAT(Step({"efile-sync"}), ContainsRegex("Taxes that are due\n  federal .* 04/30/2025"));
    Step({"feature", "TFP", "TERMINATED", "bookshop"});
    EXPECT_THAT(Step({"efile-sync"}, 1),
                ContainsRegex("no longer pays or files electronically.*to the agency.*941 taxes of 04/30/2025"));
    EXPECT_THAT(Step({"efile-sync", "garage"}, 1), HasSubstr("does not pay or file electronically."));
}

TEST_F(EFileWithTaxService, ABackupFromBeforeTheStartTellsTheTaxServiceOfALaterPayment) {
    Step({"efile-sync"});
    std::filesystem::copy_file(file, backup);
    StartTaxService();
    Step({"pay-taxes", "federal"}, 0, signIn);
    today = "2025-05-21";
    Restore();
    for (const Arguments& step : afterRestore) Step(step);
    EXPECT_THAT(PaidAtTheService(), SizeIs(1));
    EXPECT_EQ(PaidInFile(), PaidAtTheService());
}

TEST_F(EFileWithTaxService, ABackupGetsEachPaymentOnceFromTheTwoServices) {
    StartTaxService();
    std::filesystem::copy_file(file, backup);
    Step({"pay-taxes", "federal"}, 0, signIn);
    Step({"pay-taxes", "state"}, 0, signIn);
    Step({"send", "bookshop"});
    Reject("NY");
    const Arguments paid = Sql("SELECT ePayAmount FROM trans WHERE efpServerId ORDER BY rec LIMIT 1", "bookshop");
    const std::string services = state + "/service", before = state + "/service before";
    std::filesystem::copy(services, before, std::filesystem::copy_options::recursive);
    today = "2025-05-21";
    const Arguments send{"send", "bookshop"}, synchronise{"efile-sync"};
    for (const std::vector<Arguments>& steps : {std::vector{send, synchronise, send}, {synchronise, send}}) {
        Restore();
        std::filesystem::remove_all(services);
        std::filesystem::copy(before, services, std::filesystem::copy_options::recursive);
        for (const Arguments& step : steps) Step(step);
        EXPECT_EQ(PaidInFile(), paid);
        EXPECT_EQ(PaidAtTheService(), paid);
        EXPECT_THAT(Step(synchronise), AllOf(ContainsRegex("Taxes that are due\n  state .* 04/30/2025 [^\n]*\n$"),
                                             Not(HasSubstr("More was paid"))));
    }
}

} // namespace
