#include "host/corekit/log.h"
#include "host/corekit/status.h"

#include <gmock/gmock.h>
#include <filesystem>
#include <fstream>
#include <sstream>

using testing::ElementsAre;
using Util::Status;

namespace Wizard {
struct Pane {
    bool Leave(std::vector<int>) {
        Util::GetOps().MessageFunctor(Util::LogDetail, Util::LogEventType, HERE)(
            "PS_INFO: %ld of %s ", std::int64_t{7}, "nine");
        return true;
    }
};
} // namespace Wizard

TEST(Log, KeepsLinesWithTheirPlace) {
    Util::GetOps().MessageFunctor(Util::LogError, Util::LogEventType, HERE)("before any sink");
    const Util::LogCapture log;
    Wizard::Pane().Leave({});
    Util::GetOps()
        .MessageFunctor(Util::LogTrace, Util::TraceEventType, "dir/esgservices.cpp", 12, "PSOnStatusChange", "")
        .Plain("100%s from outside\r\n");
    ASSERT_EQ(log.lines.size(), 2u);
    EXPECT_EQ(log.lines[0].text, "PS_INFO: 7 of nine ");
    EXPECT_EQ(log.lines[0].level, 1);
    EXPECT_EQ(log.lines[0].eventType, 5);
    EXPECT_EQ(log.lines[0].file, "reports");
    EXPECT_EQ(log.lines[0].function, "Wizard::Pane::Leave");
    EXPECT_EQ(log.lines[1].text, "100%s from outside\r\n");
    EXPECT_EQ(log.lines[1].file, "esgservices");
    EXPECT_EQ(log.lines[1].line, 12);
    EXPECT_EQ(log.lines[1].function, "PSOnStatusChange");
}

namespace {

struct Sender {
    // Returns the line of its first call.
    std::int32_t Send() const {
        const std::int32_t first = __LINE__ + 1;
        Log::Trace("%d of %s", 7, std::string("nine"));
        Log::Plain(Util::LogWarning, "100%s");
        Log::CheckFailed("pQueue != NULL");
        Refuse("the %s");
        [] { Log::Detail("in a lambda"); }();
        return first;
    }
    static void Refuse(Log::Format format) { Log::Error(format, "reason"); }
};

} // namespace

TEST(Log, RecordsTheCallersPlace) {
    const Util::LogCapture log;
    std::int32_t number = Sender().Send();
    std::vector<std::string> lines;
    for (const Util::LogLine& line : log.lines) {
        EXPECT_EQ(line.file, "reports");
        EXPECT_EQ(line.line, number++);
        EXPECT_EQ(line.function, "Sender::Send");
        lines.push_back(Util::FormatText("%d %d %s", line.level, line.eventType, line.text));
    }
    EXPECT_THAT(lines, ElementsAre("0 6 7 of nine", "3 5 100%s", "4 5 Check failed: pQueue != NULL", "4 5 the reason",
                                   "1 5 in a lambda"));
}

TEST(Log, FindsTheFunctionNameInTheSignaturesOfBothCompilers) {
    const struct {
        const char* gcc;
        const char* clang;
        const char* name;
    } cases[] = {
        {"const char* N::{anonymous}::Name()", "const char *N::(anonymous namespace)::Name()", "N::Name"},
        {"{anonymous}::Queue::~Queue()", "(anonymous namespace)::Queue::~Queue()", "Queue::~Queue"},
        {"{anonymous}::Send()::<lambda(int)>",
         "auto (anonymous namespace)::Send()::(anonymous class)::operator()(int) const", "Send"},
        {"std::map<T, int> Queue::Count(T) const [with T = int]", "std::map<T, int> Queue::Count(T) const [T = int]",
         "Queue::Count"},
        {"Key& Key::operator<<(int)", "Key &Key::operator<<(int)", "Key::operator<<"},
        {"char* Key::operator()(int)", "char *Key::operator()(int)", "Key::operator()"},
    };
    for (const auto& one : cases) {
        for (const char* signature : {one.gcc, one.clang}) {
            const Util::LogCapture log;
            Log::Plain(Util::LogTrace, "", Util::SourceContext("queue.cpp", 1, "", signature));
            EXPECT_EQ(log.lines.at(0).function, one.name) << signature;
        }
    }
}

TEST(Log, FormatsAnExceptionByItsType) {
    const Util::LogCapture log;
    const auto fail = [](const auto& thrown) {
        try {
            throw thrown;
        } catch (...) {
            Log::UnexpectedError("Send");
        }
    };
    fail(std::runtime_error("100%s full"));
    fail(7);
    ASSERT_EQ(log.Count(Util::LogError), 2);
    EXPECT_EQ(log.lines[0].text, "Send: Unexpected Error. Exception: 100%s full");
    EXPECT_EQ(log.lines[1].text, "Send: Unexpected Error. ");
    for (const Util::LogLine& line : log.lines) EXPECT_EQ(line.file, "reports");
}

TEST(Log, ASinkCanBeRemovedWhileALineIsDelivered) {
    std::int32_t delivered = 0;
    auto second = std::make_unique<Util::LogSink>([&delivered](const Util::LogLine&) { ++delivered; });
    std::unique_ptr<Util::LogSink> first;
    {
        const Util::LogSink ends([&second](const Util::LogLine&) { second.reset(); });
        Util::GetOps().MessageFunctor(Util::LogInformation, Util::LogEventType, HERE)("x");
        Util::GetOps().MessageFunctor(Util::LogInformation, Util::LogEventType, HERE)("y");
    }
    EXPECT_EQ(delivered, 1);
}

TEST(Log, File) {
    const std::string path = "/tmp/corekitlog" + std::to_string(getpid());
    ASSERT_TRUE(Util::LogToFile(path, Util::LogWarning));
    Util::GetOps().MessageFunctor(Util::LogInformation, Util::LogEventType, HERE)("too small");
    Util::GetOps().MessageFunctor(Util::LogWarning, Util::LogEventType, HERE)("tax table is old");
    ASSERT_TRUE(Util::LogToFile(""));
    Util::GetOps().MessageFunctor(Util::LogWarning, Util::LogEventType, HERE)("closed");
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    std::filesystem::remove(path);
    EXPECT_THAT(text.str(), testing::MatchesRegex("[^\n]* 3 reports:[^\n]*: tax table is old\n"));
    EXPECT_FALSE(Util::LogToFile("/none/at/all"));
}

TEST(Verify, ReportsTheExpression) {
    const Util::LogCapture log;
    EXPECT_FALSE(Util::Ops::Verify("buf != NULL", HERE));
    Util::Ops::SetVerifyResult(true);
    EXPECT_TRUE(Util::Ops::Verify("FALSE", HERE));
    Util::Ops::SetVerifyResult(false);
    EXPECT_THAT(log.checks, ElementsAre("buf != NULL", "FALSE"));
    EXPECT_EQ(log.Count(Util::LogError), 2);
}

TEST(Status, MessageNamesItsAttributes) {
    Status status(3);
    status.SetMessage("100% of %count% for %name%, %unknown% 5%");
    status.SetAttribute("count", 7);
    status.SetAttribute("name", "%count% %s");
    const Status copy = status;
    status.SetAttribute("count", -8);
    EXPECT_EQ(copy.GetStatusMessage(), "100% of 7 for %count% %s, %unknown% 5%");
    EXPECT_EQ(status.GetStatusMessage(), "100% of -8 for %count% %s, %unknown% 5%");
    EXPECT_EQ(boost::any_cast<std::int64_t>(copy.GetAttribute("count")), 7);

    enum class View : std::uint8_t { Bill = 9 };
    status.SetMessage("%view% %who%");
    status.SetAttribute("view", View::Bill);
    status.SetAttribute("who", std::string("Ann"));
    EXPECT_EQ(status.GetStatusMessage(), "9 Ann");
}

TEST(Status, Attributes) {
    struct Day {
        std::int32_t number;
    };
    Status status;
    status.SetAttribute("unsent", true);
    status.SetAttribute("oldest", Day{5});
    EXPECT_TRUE(status.GetBoolAttribute("unsent"));
    EXPECT_FALSE(status.GetBoolAttribute("oldest"));
    EXPECT_FALSE(status.GetBoolAttribute("none"));
    EXPECT_EQ(boost::any_cast<Day>(status.GetAttribute("oldest")).number, 5);
    EXPECT_TRUE(status.GetAttribute("none").empty());
}

TEST(Status, ReportStatusStoresItAndLogsFailures) {
    const Util::LogCapture log;
    const Util::LocalOps ops{Util::SourceContext(HERE)};
    EXPECT_TRUE(Status::GetNotUsed().Succeeded());
    ops.ReportStatus(Status::GetNotUsed());
    EXPECT_TRUE(log.lines.empty());
    Status failed = Status::GetFailed();
    failed.SetMessage("no luck with 5%d");
    ops.ReportStatus(failed);
    EXPECT_EQ(Util::GetStatusHistory().GetLastStatus().GetStatusMessage(), "no luck with 5%d");
    ASSERT_EQ(log.lines.size(), 1u);
    EXPECT_EQ(log.lines[0].level, 4);
    EXPECT_EQ(log.lines[0].text, "Status -1: no luck with 5%d");
    ops.ReportStatus({});
}
