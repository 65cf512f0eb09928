// The local service as a process: it ends with its parent, persists its data and simulates faults on request.
#include "tests/localservice/company.h"

#include <sys/wait.h>
#include <chrono>
#include <ctime>
#include <fstream>
#include <iterator>
#include <thread>

namespace {

using namespace std::chrono_literals;

struct ProcessTest : testing::Test {
    ServiceFolder folder;
};

bool Responds(const std::string& address) { return HttpClient::Send({.url = address}).status != 0; }

TEST_F(ProcessTest, PersistsItsDataAndProtectsThePin) {
    {
        const LocalService service(folder.path);
        Company company(service);
        company.Update();
        company.SendData(Payroll(1));
    }
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path)) {
        using std::filesystem::perms;
        EXPECT_EQ(entry.status().permissions() & (perms::group_all | perms::others_all), perms::none) << entry.path();
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string text(std::istreambuf_iterator<char>(file), {});
        EXPECT_EQ(text.find("pin4711x"), std::string::npos) << entry.path();
        const bool isLog = entry.path().extension() == ".log";
        EXPECT_EQ(text.find("300400500 payroll data: good") != std::string::npos, isLog) << entry.path();
    }
    const LocalService again(folder.path);
    EXPECT_EQ(again.Holdings("300400500").NetPay(), netPay);
    EXPECT_THROW(again.Holdings("1"), std::runtime_error);
}

TEST_F(ProcessTest, EndsWithItsParentProcess) {
    std::string address;
    {
        const LocalService service(folder.path);
        address = service.Address();
        EXPECT_TRUE(Responds(address));
    }
    EXPECT_FALSE(Responds(address));
    EXPECT_THROW(LocalService("/dev/null/nowhere"), std::runtime_error);

    int line[2];
    ASSERT_EQ(pipe(line), 0);
    const pid_t starter = fork();
    if (starter == 0) {
        const LocalService service(folder.path);
        const std::string output = service.Address() + " " + service.AuthorityPath() + "\n";
        const bool good = write(line[1], output.data(), output.size()) > 0;
        _exit(good ? 0 : 1); // without stopping the service
    }
    close(line[1]);
    std::string output(1000, '\0');
    const ssize_t count = read(line[0], output.data(), output.size());
    ASSERT_GT(count, 0);
    close(line[0]);
    waitpid(starter, nullptr, 0);
    const std::string authority = output.substr(output.find(' ') + 1, output.find('\n') - output.find(' ') - 1);
    for (auto left = 6000; left > 0 && std::filesystem::exists(authority); --left) std::this_thread::sleep_for(10ms);
    EXPECT_FALSE(std::filesystem::exists(authority)); // the service removes the file on exit
}

TEST_F(ProcessTest, SimulatesEachFaultOnceInTheRequestedPass) {
    struct Case {
        const char* name;
        std::function<bool(const Reply&)> shows;
    };
    const auto status = [](const Reply& reply) { return reply.web.Header("Halvern-VOZ-Status").value_or(""); };
    const std::vector<Case> cases{
        {"wrong-pin", [](const Reply& reply) { return reply.SignOn().GetCode() == OEStatusInvalidSignOn; }},
        {"clock",
         [](const Reply& reply) {
             return reply.file->GetResponse(0)->GetMessageSet(0)->GetSignOnRs()->GetDtServer().GetTimeT() >
                    std::time(nullptr) + 1800;
         }},
        {"gateway", [&](const Reply& reply) { return reply.web.status == 503 && status(reply) == "900001"; }},
        {"gateway-client", [&](const Reply& reply) { return reply.web.status == 403 && status(reply) == "400001"; }},
        {"gateway-down", [&](const Reply& reply) { return reply.web.status == 502 && status(reply).empty(); }},
        {"missing", [](const Reply& reply) { return !OEUtility::AllRequiredPresent(reply.file.get()); }},
        {"no-token", [](const Reply& reply) { return !reply.Update().ValidateTag(OE_ID_TOKEN); }},
        {"several", [](const Reply& reply) { return reply.file->GetNumberOfResponse() == 2; }},
        {"cut", [](const Reply& reply) { return reply.web.failure == HttpTransport && reply.web.status == 200; }},
        {"endless", [](const Reply& reply) { return reply.web.failure == HttpTransport && !reply.web.body.empty(); }},
        {"silence", [](const Reply& reply) { return reply.web.failure == HttpTransport && reply.web.status == 0; }},
    };
    constexpr std::int32_t shortTimeout = 300; // milliseconds
    LocalService service(folder.path);
    EXPECT_EQ(service.Misbehaviours().size(), cases.size());
    EXPECT_THROW(service.Misbehave("nonsense"), std::runtime_error);
    Company company(service);
    company.Update();
    for (const Case& one : cases) {
        SCOPED_TRACE(one.name);
        service.Misbehave(one.name, 1, LocalService::Pass::Update);
        EXPECT_EQ(company.SendData(new OEPayrollRq).Data().GetSeverity(), OESeverityInfo); // another pass
        const bool timesOut = one.name == std::string_view("silence");
        const auto request = company.File(nullptr);
        EXPECT_TRUE(one.shows(timesOut ? company.Send(*request, shortTimeout) : company.Send(*request)));
        if (timesOut) service.Behave(); // on a busy machine the service may not have read the request yet
        EXPECT_EQ(company.Update().SignOn().GetSeverity(), OESeverityInfo);
    }
    service.Misbehave("silence", 5);
    service.Behave();
    service.SetClock(1000000);
    const Reply reply = company.Update();
    const OESignOnRs& signOn = *reply.file->GetResponse(0)->GetMessageSet(0)->GetSignOnRs();
    EXPECT_NEAR(static_cast<double>(signOn.GetDtServer().GetTimeT()), 1000000, 600);
}

} // namespace
