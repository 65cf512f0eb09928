// The steps "messages" and "dump".
#include "tests/program/program.h"

namespace {

using MessagesStep = ProgramTest;

TEST_F(MessagesStep, ListsThoseThatApplyShowsOneAndRemembersItForThatCompany) {
    const Outcome first = Run({"messages"});
    EXPECT_EQ(first.code, 0) << first.text;
    EXPECT_EQ(first.Count("  unread  "), 3) << first.text;
    EXPECT_TRUE(first.Has("The tax service pays") && !first.Has("Pay your employees")) << first.text;
    EXPECT_TRUE(first.Has("Write your paychecks as usual.")) << first.text;

    EXPECT_TRUE(Run({"messages", "3"}).Has("Do not pay them yourself"));
    const Outcome third = Run({"messages", "bakery"});
    EXPECT_TRUE(third.Has("1  read") && third.Has("2  unread") && third.Has("3  read")) << third.text;
    EXPECT_TRUE(Run({"messages"}).Has("All have been read"));

    const Outcome garage = Run({"messages", "garage"});
    EXPECT_TRUE(garage.Has("1  unread") && garage.Has("2  unread  Pay your employees")) << garage.text;
    for (const char* wrong : {"4", "0", "1x", "shop"}) EXPECT_EQ(Run({"messages", wrong}).code, 2) << wrong;
}

TEST_F(MessagesStep, AMessageWithoutItsPageFailsAndStaysUnread) {
    ASSERT_EQ(Run({"messages"}).code, 0);
    std::ofstream(state + "/application/Components/Payroll/PSDelMsg.dat") << "[FileList]\nFile0=dd_dates.htm\n";
    for (std::int32_t run = 0; run < 2; ++run) {
        const Outcome outcome = Run({"messages"});
        EXPECT_EQ(outcome.code, 1);
        EXPECT_TRUE(outcome.Has("2  unread") && outcome.Has("cannot be shown")) << outcome.text;
    }
}

TEST_F(MessagesStep, ADamagedListIsNotTakenForAnEmptyOne) {
    ASSERT_EQ(Run({"messages"}).code, 0);
    const std::string list = state + "/application/Components/Payroll/PSMsg.dat";
    std::ofstream(list) << "damaged";
    const Outcome outcome = Run({"messages"});
    EXPECT_TRUE(outcome.code == 1 && outcome.Has("Delete it")) << outcome.text;
    std::filesystem::remove(list);
    EXPECT_TRUE(Run({"messages"}).Has("1  read"));
}

using DumpStep = ProgramTest;

TEST_F(DumpStep, PrintsBothDumpsWithoutTheServiceKey) {
    const Outcome outcome = Run({"dump"});
    EXPECT_EQ(outcome.code, 0) << outcome.text;
    EXPECT_TRUE(outcome.Has("\nService key                  : *************\n")) << outcome.text;
    EXPECT_TRUE(outcome.Has("\nPAYCHECK LIST\n")) << outcome.text;
    EXPECT_FALSE(outcome.Has("4MILL") || outcome.Has("MORRO_TRACE"));
}

} // namespace
