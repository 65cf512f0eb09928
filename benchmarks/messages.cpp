// The index of the service's messages is downloaded, so its cost must depend on its size alone.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"

#include "app/host/host.h"
#include "service/psmsg.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include <unistd.h>

namespace {

void WriteIndex(const std::filesystem::path& path, std::int64_t messages, std::int64_t claimed) {
    std::ofstream index(path);
    index << "[MessageList]\nNumMsgs=" << claimed << "\n";
    for (std::int64_t i = 0; i < messages; ++i) index << "Msg" << i << "=M" << i << "\n";
    for (std::int64_t i = 0; i < messages; ++i) {
        index << "[M" << i << "]\nMessageType=INFO\nFileName=page.htm\nVersions=All\nStates=All\nCanDelete=Y\n"
              << "FirstDate=01/01/2025\nLastDate=12/31/2025\nHeader=Message " << i << "\n";
    }
}

void Load(benchmark::State& state, std::int64_t messages, std::int64_t claimed) {
    const auto folder = CompaniesFolder() / ("messages.run" + std::to_string(getpid()));
    host::Start({.folder = folder});
    for (auto _ : state) {
        state.PauseTiming();
        WriteIndex(folder / "Components/Payroll/PSMsg.dat", messages, claimed++); // a new text is parsed again
        state.ResumeTiming();
        if (CMessageList(AnyMessage).GetMessageCount() != messages) state.SkipWithError("messages are missing");
    }
    host::Stop();
    std::filesystem::remove_all(folder);
}

void ThousandMessages(benchmark::State& state) { Load(state, 1000, 1000); }
BENCHMARK(ThousandMessages)->Repetitions(3);

void TenThousandMessages(benchmark::State& state) { Load(state, 10000, 10000); }
BENCHMARK(TenThousandMessages)->Repetitions(3);

void OverstatedMessages(benchmark::State& state) { Load(state, 1000, 2000000000); }
BENCHMARK(OverstatedMessages)->Repetitions(3);

const bool growth =
    AddLimit({"loading 10,000 messages, against 1,000", "TenThousandMessages", "ThousandMessages", 25, ""});
const bool claim =
    AddLimit({"1,000 messages in an index that claims 2,000,000,000", "OverstatedMessages", "ThousandMessages", 2, ""});

} // namespace
