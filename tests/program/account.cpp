// The step "account".
#include "app/host/wholefile.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

class AccountStep : public ProgramTest {
public:
    Outcome File(const std::string& name) const { return {0, host::ReadFile(state + name)}; }
};

TEST_F(AccountStep, GivesTheRealmAndSwitchesOnPaystubsOnce) {
    ASSERT_EQ(Run({"send"}).code, 0);
    const Outcome first = Run({"account"});
    EXPECT_EQ(first.code, 0);
    EXPECT_EQ(first.text,
              "The payroll service has the company's realm ID, 9130100200301.\nPaystubs online are switched on.\n");
    EXPECT_THAT(Run({"status"}).text, ContainsRegex("CLOUD2 +ACTIVE.*SRK2 +ACTIVE"));

    const Outcome second = Run({"account"});
    EXPECT_EQ(second.code, 0);
    EXPECT_THAT(second.text, HasSubstr("Nothing was added."));
    EXPECT_EQ(File("/service/service.log").Count("100200301 Update_Account: good"), 1);
    EXPECT_EQ(File("/service/service.log").Count("100200301 Add_Service: good"), 1);
    EXPECT_THAT(Run({"pay"}).text, HasSubstr("All is sent."));

    const std::string header = File("/authorization").text;
    const std::string token = header.substr(header.rfind(' ') + 1, 40);
    ASSERT_EQ(token.size(), 40u);
    EXPECT_TRUE(File("/tracking.log").Has("AutoEnableAttempted"));
    for (const char* log : {"/payroll.log", "/tracking.log", "/service/service.log"})
        EXPECT_FALSE(File(log).Has(token) || File(log).Has(Pin())) << log;
}

TEST_F(AccountStep, NamesTheStepThatSetsAPinWhichTheServiceLacks) {
    ASSERT_EQ(Run({"send"}).code, 0);
    ASSERT_EQ(Pipe({"page", "reset-pin"}, "page\n1\n").code, 0);
    const Outcome refused = Run({"account"});
    EXPECT_EQ(refused.code, 1);
    EXPECT_THAT(refused.text, HasSubstr("./run update bakery sets it"));
    EXPECT_EQ(Run({"update"}).code, 0);
    EXPECT_EQ(Run({"account"}).code, 0);
}

TEST_F(AccountStep, AVoidStillStopsADeposit) {
    ASSERT_EQ(Run({"send"}).code, 0);
    ASSERT_EQ(Run({"account"}).code, 0);
    const std::string deposit =
        Sql("SELECT min(t.rec) FROM trans t JOIN line l ON l.trans = t.rec WHERE t.onlineState = 2 AND "
            "ddAccountNumber <> ''")
            .at(0);
    ASSERT_EQ(Pipe({"void", deposit}, "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n").code, 0);
    const Outcome sent = Run({"send"});
    EXPECT_EQ(sent.code, 0) << sent.text;
    EXPECT_THAT(sent.text, ContainsRegex("Direct Deposit +-2125.50"));
}

TEST_F(AccountStep, NamesTheStepsThatBringPaystubsBackAfterTheServiceHasEnded) {
    for (const Arguments& step : {Arguments{"send"}, {"account"}, {"feature", "TFP", "TERMINATED"}})
        ASSERT_EQ(Run(step).code, 0);
    for (std::int32_t page = 0; page < 2; ++page) Pipe({"enrol", "direct-deposit", "bakery"}, "page\n1\n");
    const Outcome refused = Run({"account"});
    EXPECT_EQ(refused.code, 1);
    for (const char* const feature : {"CLOUD2", "SRK2"}) {
        EXPECT_THAT(refused.text, HasSubstr(std::string("\n./run feature ") + feature + " ACTIVE bakery\n"));
        EXPECT_EQ(Run({"feature", feature, "ACTIVE", "bakery"}).code, 0);
    }
    EXPECT_THAT(Run({"account"}).text, HasSubstr("Paystubs online are on already."));
}

TEST_F(AccountStep, FailsWithoutDirectDepositOrAService) {
    const Outcome garage = Run({"account", "garage"});
    EXPECT_EQ(garage.code, 1);
    EXPECT_THAT(garage.text, HasSubstr("has not applied for direct deposit"));

    const Outcome unreachable = Run({"account"}, "https://localhost:1/payroll");
    EXPECT_EQ(unreachable.code, 1);
    EXPECT_THAT(unreachable.text, HasSubstr("did not take the company's realm ID"));
    EXPECT_THAT(Run({"status"}).text, Not(ContainsRegex("SRK2 +ACTIVE")));
    EXPECT_EQ(Run({"account"}).code, 0);
}

} // namespace
