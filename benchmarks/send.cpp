// A company's whole payroll year goes to the local payroll service in one exchange: from the Send Center's report over
// HTTPS to the confirmation. Each send has a process of its own, since the application starts once in a process, and
// so that the most memory it ever needed is its own.
#include "app/host/catalogue.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/desk/desk.h"
#include "host/hostbase/clocktime.h"
#include "host/storehost/statement.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "include/foundation/psids.h"
#include "include/foundation/psmark.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <optional>
#include <stdexcept>

namespace {

namespace fs = std::filesystem;

// Knows the PIN and agrees to everything.
class Sender : public Desk {
public:
    std::int32_t Message(const Box& box) override { return box.defaultButton; }
    void Form(FormDriver&) override { throw std::runtime_error("The send has asked something."); }
    void Wizard(WizardDriver&) override {}
    void Page(PageDriver&) override {}
    bool Dialog(const std::string& name, Values& values) override {
        values["pin"] = "4711";
        return name == "pin";
    }
};

struct Cost {
    double seconds = 0;    // as the user waits
    double ownSeconds = 0; // of them, without the service's work and the disk
    double bytes = 0;      // the most that was in memory, above what was there before
    double paychecks = 0;
};

// Since the last call.
double MostResidentBytes() {
    std::ifstream status("/proc/self/status");
    double kibibytes = 0;
    for (std::string word; status >> word && !(word == "VmHWM:" && status >> kibibytes);) {
    }
    std::ofstream("/proc/self/clear_refs") << "5";
    return kibibytes * 1024;
}

// The service does its taxes and deposits from the first paycheck on, and has seen none of them.
std::size_t MarkTheYear(DateType32 newYear) {
    example::GiveServices();
    GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime(newYear, 12, 0, 0));
    SetDefaultServerIDs(true);
    if (!MarkPayrollServiceItems(newYear, false)) throw std::runtime_error("The payroll could not be marked.");
    RunSql("UPDATE trans SET onService = 1 WHERE view = 20");
    Statement count("SELECT count(*) FROM trans WHERE view IN (20, 22) AND date >= ?");
    count.Bind(1, newYear.Raw()).Step();
    return static_cast<std::size_t>(count.Int(0));
}

Cost SendTheYear(const std::string& company, const fs::path& folder) {
    Clock::Stop(SystemTime{2023, 12, 20, 17, 0, 0, 0});
    host::Start({.folder = folder / "application"});
    fs::copy_file(company, folder / "company");
    const host::OpenedCompany open(folder / "company", "Rosa");
    const std::size_t paychecks = MarkTheYear({1, 1, 2024});
    host::LocalService service(folder / "service");
    service.SetClock(Clock::Seconds());
    host::SetCatalogueValue(folder / "application", "DirectDeposit", "DDEmpPayUrl", service.Address());
    SetConnected(true);
    Sender sender;
    const DeskInUse desk(sender);

    malloc_trim(0);
    MostResidentBytes();
    const double before = MostResidentBytes();
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t ownStart = std::clock();
    const host::SendReport report = host::SendPayroll();
    const Cost cost{.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
                    .ownSeconds = static_cast<double>(std::clock() - ownStart) / CLOCKS_PER_SEC,
                    .bytes = MostResidentBytes() - before,
                    .paychecks = static_cast<double>(paychecks)};

    if (!report.sent) throw std::runtime_error("Status " + std::to_string(report.status) + ": " + report.message);
    if (host::PayrollWaits() || service.Holdings(service.Companies().at(0)).paychecks.size() != paychecks)
        throw std::runtime_error("Not all paychecks have arrived.");
    return cost;
}

// None = it failed, and has said why.
std::optional<Cost> SendApart(const std::string& company) {
    const fs::path folder = company + ".send" + std::to_string(getpid());
    int line[2];
    if (pipe(line) != 0) return {};
    Cost cost;
    const pid_t sender = fork();
    if (sender == 0) {
        try {
            cost = SendTheYear(company, folder);
            _exit(write(line[1], &cost, sizeof cost) != sizeof cost);
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s\n", error.what());
            _exit(1);
        }
    }
    close(line[1]);
    const bool sent = read(line[0], &cost, sizeof cost) == sizeof cost;
    close(line[0]);
    if (sender > 0) waitpid(sender, nullptr, 0);
    fs::remove_all(folder);
    return sent ? std::optional(cost) : std::nullopt;
}

void SendAll(benchmark::State& state, std::int32_t employees) {
    const std::string company = KeptCompany("send-" + std::to_string(employees),
                                            {.employees = employees, .payDates = 26, .newest = {12, 20, 2024}});
    for (auto _ : state) {
        const std::optional<Cost> cost = SendApart(company);
        if (!cost) return state.SkipWithError("the payroll was not sent");
        state.SetIterationTime(cost->seconds);
        state.counters["own s"] = cost->ownSeconds;
        state.counters["bytes"] = cost->bytes;
        state.counters["paychecks"] = cost->paychecks;
    }
}

void SendHalf(benchmark::State& state) { SendAll(state, 500); }
void SendThousand(benchmark::State& state) { SendAll(state, 1000); }
BENCHMARK(SendHalf)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);
BENCHMARK(SendThousand)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);

const bool promised =
    AddLimit({"sending 1,000 employees with 26 pay dates, against half as many", "SendThousand", "SendHalf", 2.5}) &&
    AddLimit({"the memory of that send, against half as many", "SendThousand", "SendHalf", 2.5, "bytes"});

} // namespace
