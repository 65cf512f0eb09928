// A company goes through random edits, voids, deletions and sends by two users, while computers fail, connections are
// cut, replies get lost or garbled, and one user locks records that the other needs. Meanwhile the provider's staff
// change the bakery's records, and days pass. After each round a user who follows the messages must be able to send.
// Then the service has the same data as the company file, nobody was paid twice, and nothing is left over.
// Another simulation also restores backups, a third one starts the tax service of a company with direct deposit, and a
// fourth one adds payments to vendors; taxes.cpp has the one for tax payments and forms. In anyorder.cpp each example
// company goes through the steps of the program in any order.
//
//     test_simulation         runs a few fixed seeds
//     test_simulation SEED    runs only that seed, of each simulation
//
// With the environment variable SIMULATION_TALKS set, every step is printed.
#include "app/example/services.h"
#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "exchange/psstat.h"
#include "host/hostbase/clocktime.h"
#include "tests/simulation/actions.h"
#include "tests/simulation/books.h"
#include "tests/simulation/harness.h"
#include "tests/simulation/paymentbooks.h"
#include "tests/simulation/provider.h"
#include "tests/simulation/support.h"
#include "tests/simulation/user.h"

#include <gmock/gmock.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>

namespace {

using host::LocalService;

constexpr std::int32_t rounds = 4;

class Simulation : public Harness {
public:
    Simulation() : Simulation(ExampleOf(GetParam())) {}

protected:
    explicit Simulation(Example kind)
        : Harness(kind), m_uploads(UploadsOf(kind)), m_provider(m_service, example::bakerySubscription.userId) {}

    static Example ExampleOf(std::uint64_t seed) {
        switch (seed % 8) {
        case 0: return Example::GarageWithDeposits;
        case 4: return Example::Garage;
        case 6: return Example::DepositsOnly;
        default: return Example::Bakery;
        }
    }
    static Uploads UploadsOf(Example kind) {
        if (kind == Example::DepositsOnly) return Uploads::Deposits;
        return kind == Example::Garage || kind == Example::GarageWithDeposits ? Uploads::AllInUse : Uploads::All;
    }

    std::string RandomEdit() {
        static constexpr std::array verbs{
            "pay",      "pay",  "pay",    "change", "change",    "change",    "void",    "void",   "delete",
            "delete",   "hire", "person", "person", "deduction", "deduction", "dismiss", "item",   "makeitem",
            "dropitem", "open", "open",   "close",  "agency",    "agency",    "payment", "payment"};
        return OneOf(verbs);
    }
    // The ranges match what a command reaches: an edit writes about thirty times, a send shows about a hundred steps.
    std::string RandomFailure(bool sends) {
        struct Kind {
            const char* name;
            std::int64_t ofEdits, ofSends;
        };
        static constexpr std::array<Kind, 8> kinds{
            {{"write", 26, 26},
             {"write", 26, 26},
             {"refuse", 20, 60},
             {"begin", 4, 20},
             {"end", 4, 20},
             {"lock", 3, 30},
             {"step", 1, 110},
             {"cancel", 1, 110}}};
        const Kind& kind = kinds[static_cast<std::size_t>(Pick(sends ? 8 : 6))];
        return std::string("fail ") + kind.name + " " + std::to_string(Pick(sends ? kind.ofSends : kind.ofEdits)) + " ";
    }

    void Edit(User& user, const std::string& failure = "") {
        Do(user, failure + RandomEdit());
        m_edits.Observe(m_office.company);
    }

    void Work() {
        for (std::int64_t left = 4 + Pick(12); left > 0; --left)
            Edit(RandomUser(), Pick(4) == 0 ? RandomFailure(false) : "");
    }

    // Without the tax service a company would take none of the staff's changes.
    void TimePasses() {
        for (std::int64_t left = m_uploads != Uploads::All || Pick(2) ? 0 : 1 + Pick(4); left > 0; --left)
            Note("the staff: " + m_provider.Work(m_random(), m_office.now));
        if (Pick(4) != 0) return;
        DaysPass(1 + Pick(Pick(2) ? 12 : 75));
    }

    void Observe() {
        for (const std::string& company : m_service.Companies()) {
            const host::ServiceHoldings held = m_service.Holdings(company);
            m_withdrawn.merge(WithdrawalsOfService(held));
            m_deposits.Observe(held, m_provider.Added(), m_serviceDay);
        }
    }

    // Runs a send with a random failure while the other user keeps working.
    void SendWithFailure() {
        User& sender = RandomUser();
        User& other = OtherThan(sender);
        std::string command = "send";
        if (Pick(2)) Do(sender, "postpone");
        bool otherSends = Pick(3) == 0;
        switch (Pick(5)) {
        case 0:
        case 1: command = RandomFailure(true) + command; break;
        case 2: // the worst case: the service has accepted the data, but the company gets no confirmation
            m_service.Misbehave("cut", 1, LocalService::Pass::Data);
            Note("the service: its response to the data is lost");
            break;
        default: {
            const std::string fault = OneOf(m_service.Misbehaviours());
            const auto pass = static_cast<LocalService::Pass>(1 + Pick(2));
            m_service.Misbehave(fault, 1, pass);
            Note("the service: " + fault + (pass == LocalService::Pass::Data ? " with the data" : " at first"));
            if (fault != "silence" && fault != "endless") break;
            command = "fail step " + std::to_string(Pick(40)) + " " + command; // ends a send that would hang
            otherSends = false;
        }
        }
        command += " " + std::to_string(Pick(1'000'000'000));
        SetServiceClock();
        sender.Post(command);
        for (std::int64_t left = Pick(4); left > 0; --left) Edit(other);
        Observe();
        if (otherSends) Do(other, "send");
        CheckOutcome(sender, command, sender.WaitForOutcome());
        m_service.Behave();
        Observe();
        TimePasses();
        SetServiceClock();
        if (Pick(2)) Do(RandomUser(), "update"); // if this wrongly frees a paycheck, the next step may delete it
        for (std::int64_t left = Pick(4); left > 0; --left) Do(RandomUser(), "regret");
    }

    void SuccessfulSend() {
        for (const auto& user : m_users) Do(*user, "look"); // closes the windows that hold locks
        User& sender = RandomUser();
        SetServiceClock();
        const auto stopped = [](PSStatErrCode code) { return "not sent, status " + std::to_string(code) + ":"; };
        std::string outcome = Do(sender, "send");
        // At worst the first reason comes again, for paychecks that an update has freed.
        for (std::int32_t triesLeft = 4; triesLeft > 0 && !outcome.starts_with("sent, status"); --triesLeft) {
            if (outcome.starts_with("too late")) Do(sender, "postpone");
            else if (outcome.starts_with("sent, but")) { // the tax service has started, and takes none of last year
                Do(sender, "postpone");
                Do(sender, "verify");
            } else if (outcome.starts_with(stopped(PSStatNeedsSingleUser))) OtherThan(sender).Kill();
            else if (!outcome.starts_with(stopped(PSStatSuccessWithText))) break;
            outcome = Do(sender, "send");
        }
        EXPECT_THAT(outcome, testing::StartsWith("sent, status 1"));
        EXPECT_THAT(outcome, testing::Not(testing::HasSubstr("could not get the payroll update")));
        Observe();
        for (const auto& user : m_users) EXPECT_EQ(Do(*user, "look"), "nothing waits");
    }

    void Compare() {
        const std::vector<std::string> companies = m_service.Companies();
        ASSERT_EQ(companies.size(), 1u);
        StaffRecords downloaded = m_provider.Added();
        if (!m_taxServiceStart.IsZero() && Today() >= m_taxServiceStart)
            downloaded.firstPayday = std::to_string(m_taxServiceStart.GetFullYear());
        downloaded.undated.merge(std::set(m_restored.undated));
        downloaded.paychecks.merge(std::set(m_restored.paychecks));
        downloaded.transactions.merge(std::set(m_restored.transactions));
        const Books file = EntriesOfFile(m_office.company, m_uploads, downloaded);
        const host::ServiceHoldings held = m_service.Holdings(companies[0]);
        EXPECT_EQ(Differences(file, EntriesOfService(held, m_uploads, downloaded)), "");
        // The comparison above would also pass if a withdrawal had been overwritten.
        EXPECT_THAT(WithdrawalsOfService(held), testing::IsSupersetOf(m_withdrawn));
        EXPECT_EQ(LeftOvers(m_office.company, m_uploads), Entries());
        EXPECT_EQ(m_edits.Undone(m_office.company, m_provider.TakeChanged()), Entries());
        EXPECT_EQ(m_deposits.Withdrawn(), m_deposits.Ordered());
        std::ifstream log(m_folder + "/service/service.log");
        EXPECT_TRUE(log);
        for (std::string line; std::getline(log, line);)
            EXPECT_THAT(line, testing::Not(testing::HasSubstr("disburse advice")));
    }

    // Its backup may lack any record that the service has, and get it back with another unique ID. A paycheck that it
    // has as sent keeps its date when the service reports a later change.
    void FileIsLost() {
        m_edits.FileIsLost(m_office.company);
        const host::ServiceHoldings held = m_service.Holdings(example::bakerySubscription.userId);
        for (const auto& paycheck : held.paychecks) {
            m_restored.paychecks.insert(paycheck.id);
            m_restored.undated.insert(paycheck.id);
        }
        for (const auto& transaction : held.transactions) m_restored.transactions.insert(transaction.id);
    }

    DateType32 Today() const { return DateAndTimeToDate(static_cast<std::uint32_t>(m_office.now)); }

    DateType32 m_taxServiceStart; // if it starts during the simulation

private:
    const Uploads m_uploads;
    Provider m_provider;
    StaffRecords m_restored;
    std::set<std::string> m_withdrawn; // every withdrawal seen at the service so far
    Deposits m_deposits;
    UserEdits m_edits;
};

TEST_P(Simulation, ServiceMatchesCompanyFileAfterFailures) {
    for (std::int32_t round = 1; round <= rounds && !HasFailure(); ++round) {
        SCOPED_TRACE("seed " + std::to_string(GetParam()) + ", round " + std::to_string(round));
        Work();
        TimePasses();
        for (std::int64_t left = 1 + Pick(4); left > 0; --left) {
            SendWithFailure();
            if (Pick(2)) Work();
        }
        SuccessfulSend();
        Compare();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, Simulation, testing::ValuesIn(Seeds({1, 2, 3, 4, 5, 6, 7, 8, 12, 14, 16})),
                         testing::PrintToStringParamName());

// The bakery also loses its company file, and goes on with a backup.
class BackupSimulation : public Simulation {
public:
    BackupSimulation() : Simulation(Example::Bakery) {}

protected:
    void BackUp() {
        Note("a backup is made");
        CopyFile(m_office.company, m_backup);
    }
    void Restore() {
        Note("the backup is restored");
        FileIsLost();
        CopyFile(m_backup, m_office.company);
    }

private:
    // SQLite's log is a part of the file.
    void CopyFile(const std::string& from, const std::string& to) {
        for (const auto& user : m_users) user->Kill();
        std::filesystem::remove(to + "-shm");
        for (const char* const part : {"", "-wal"}) {
            std::filesystem::remove(to + part);
            if (std::filesystem::exists(from + part)) std::filesystem::copy_file(from + part, to + part);
        }
    }

    const std::string m_backup = m_folder + "/backup";
};

TEST_P(BackupSimulation, ServiceMatchesCompanyFileAfterARestoredBackup) {
    for (std::int32_t round = 1; round <= rounds && !HasFailure(); ++round) {
        SCOPED_TRACE("seed " + std::to_string(GetParam()) + ", round " + std::to_string(round));
        Work();
        if (Pick(2)) SendWithFailure();
        BackUp();
        for (std::int64_t left = 1 + Pick(3); left > 0; --left) {
            Work();
            SendWithFailure();
        }
        Restore();
        if (Pick(2)) Work();
        if (Pick(2)) SendWithFailure();
        SuccessfulSend();
        Compare();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, BackupSimulation, testing::ValuesIn(Seeds({1, 2})), testing::PrintToStringParamName());

// A company with direct deposit alone also gets the tax service, at once or from next January on.
class TaxServiceSimulation : public Simulation {
public:
    TaxServiceSimulation() : Simulation(Example::DepositsOnly) {}

protected:
    void StartTaxService() {
        m_taxServiceStart = GetParam() % 2 ? Today() : DateType32(1, 1, Today().GetFullYear() + 1);
        const std::string day = DMDateType(m_taxServiceStart).GetString();
        host::Staff(m_service, example::garageSubscription.userId).StartTaxService(day);
        Note("the staff: the tax service starts on " + day);
    }
};

TEST_P(TaxServiceSimulation, EachDepositIsPaidOnceAfterTheTaxServiceHasStarted) {
    for (std::int32_t round = 1; round <= rounds && !HasFailure(); ++round) {
        SCOPED_TRACE("seed " + std::to_string(GetParam()) + ", round " + std::to_string(round));
        Work();
        if (Pick(2)) SendWithFailure();
        if (round == rounds / 2) StartTaxService();
        if (Pick(2)) Work();
        SendWithFailure();
        SuccessfulSend();
        Compare();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, TaxServiceSimulation, testing::ValuesIn(Seeds({1, 2})),
                         testing::PrintToStringParamName());

// The bakery also pays its vendors, with or without payroll.
class VendorSimulation : public Simulation {
public:
    VendorSimulation() : Simulation(Example::BakeryWithVendors) {}

protected:
    void WritePayments() {
        static constexpr std::array verbs{"vendor", "vendor", "recall", "pay"};
        if (Pick(2)) Do(RandomUser(), "recall");
        for (std::int64_t left = Pick(4); left > 0; --left) {
            const std::string failure = Pick(6) == 0 ? RandomFailure(false) : "";
            const std::string verb = OneOf(verbs);
            Do(RandomUser(), failure + verb);
        }
        Do(RandomUser(), "vendor");
    }

    // Returns the failures to put before the send. Those of the company file hit the booking of a response.
    std::string Prepare(const std::string& trouble, User& other) {
        static const std::map<std::string, std::int64_t> reach{
            {"write", 30}, {"refuse", 8}, {"begin", 4}, {"end", 4}, {"lock", 3}, {"read", 40}, {"step", 3}};
        if (reach.contains(trouble)) {
            const std::string request = Fail("posted", Pick(3) == 0 ? 2 : 1); // the payments, then the voids
            return request + Fail(trouble, reach.at(trouble));
        }
        // A send can pause at the PIN (0), at its first request to the bill-payment service (1), and at its second.
        if (trouble.starts_with("pause")) return "fail " + trouble + " ";
        if (trouble == "hold") Do(other, trouble);
        else Misbehave(trouble, LocalService::Pass::Vendors);
        return "";
    }

    void SendWithTrouble() {
        User& sender = RandomUser();
        User& other = OtherThan(sender);
        Do(sender, "look");
        if (Pick(4) != 0) Do(sender, "recallold");
        const std::string trouble = Deal(m_troubles), failures = Prepare(trouble, other);
        const std::set<std::string> waiting = VendorPaymentsToSend(m_office.company);
        SetServiceClock();
        const std::string outcome =
            DoWithPause(sender, failures + "send", {"withdraw", "withdraw", "recall", "hold", "vendor", "send"});
        m_service.Behave();
        Observe();
        const bool confirmed = outcome.find(vendorsConfirmed) != outcome.npos;
        EXPECT_EQ(
            FalseVendorClaims(m_office.company, Held(), confirmed ? waiting : std::set<std::string>()), Entries());
        constexpr std::int64_t longAbsence = 14; // after it, a payment that was never sent is too old
        if (trouble == "cut") DaysPass(longAbsence);
        else if (Pick(4) == 0) DaysPass(1 + Pick(9));
    }

    void CompareVendors() {
        EXPECT_EQ(Differences({VendorEntriesOfFile(m_office.company), {}}, VendorEntriesOfService(Held())), "");
    }

private:
    host::VendorHoldings Held() const { return m_service.VendorPayments(example::bakerySubscription.userId); }

    Deck m_troubles{
        {"write",   "write",   "refuse", "begin", "end",       "lock",    "read",    "step",     "pause 0", "pause 1",
         "pause 1", "pause 2", "hold",   "hold",  "wrong-pin", "gateway", "missing", "no-token", "several", "cut"}};
};

TEST_P(VendorSimulation, EachPaymentVoidAndFeeIsHeldOnceAfterFailures) {
    constexpr std::int32_t sendsPerRound = 5; // all rounds together use each trouble once
    for (std::int32_t round = 1; round <= rounds && !HasFailure(); ++round) {
        SCOPED_TRACE("seed " + std::to_string(GetParam()) + ", round " + std::to_string(round));
        for (std::int32_t i = 0; i < sendsPerRound; ++i) {
            WritePayments();
            SendWithTrouble();
        }
        for (const auto& user : m_users) Do(*user, "look");
        Do(RandomUser(), "recallold");
        SuccessfulSend();
        Compare();
        CompareVendors();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, VendorSimulation, testing::ValuesIn(Seeds({1, 2})), testing::PrintToStringParamName());

} // namespace

int main(int count, char** arguments) {
    if (count > 1 && arguments[1] == std::string(userOption)) return RunAsUser(count, arguments);
    if (count > 1 && arguments[1] == std::string(supportOption)) return RunAsSupport(count, arguments);
    if (count > 1 && arguments[1][0] != '-') UseOnlySeed(std::strtoull(arguments[1], nullptr, 10));
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}
