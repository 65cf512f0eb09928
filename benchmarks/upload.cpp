// A company's whole payroll year on its way to the payroll service: collected, locked and converted, and confirmed
// afterwards.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "host/ofxmodel/objects.h"
#include "host/windows/clock.h"
#include "include/exchange/payrolllevelhandler.h"
#include "include/exchange/psqueue.h"
#include "include/foundation/psids.h"
#include "include/foundation/psmark.h"
#include "include/mapping/fieldwriter.h"
#include "include/sync/psmanage.h"

#include <benchmark/benchmark.h>

namespace {

void SendAll(benchmark::State& state, const std::string& company, std::int32_t employees) {
    Clock::Stop(SystemTime{2024, 12, 13, 17, 0, 0, 0});
    const OpenFile open(KeptCompany(company, {.employees = employees, .payDates = 26, .newest = {12, 20, 2024}}));
    for (auto _ : state) {
        state.PauseTiming();
        SetDefaultServerIDs(true);
        if (!MarkPayrollServiceItems({12, 13, 2024}, false)) state.SkipWithError("the marking failed");
        const std::int64_t before = ResidentBytes();
        state.ResumeTiming();

        const UploadLevel level{CPayrollLevelHandler(CPayrollLevelHandler::DirectDepositLevel)};
        COfxPayrollQueue::CreateQueue(DirectDepositTransfer);
        CPayrollServiceManager& manager = *GetActivePayrollServiceManager();
        OEPayrollRq request;
        if (!manager.AddOfxUploadData(&request)) state.SkipWithError("the upload could not be built");
        state.counters["KiB"] = static_cast<double>(ResidentBytes() - before) / 1024;
        state.counters["runs"] = request.GetNumPayrollRun();
        OEPayrollUpdateRs answer;
        if (manager.ConfirmUploadData(&request, &answer, nullptr, true, false) != PSStatSuccess)
            state.SkipWithError("the upload could not be confirmed");
        COfxPayrollQueue::DeleteQueue();
    }
    Clock::Reset();
}

void SendHalf(benchmark::State& state) { SendAll(state, "marking-500", 500); }
void SendThousand(benchmark::State& state) { SendAll(state, "marking-1000", 1000); }
BENCHMARK(SendHalf)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3);
BENCHMARK(SendThousand)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3);

const bool promised = AddLimit({"sending 1,000 employees with 26 pay dates, against half as many", "SendThousand",
                                "SendHalf", 2.5});

} // namespace
