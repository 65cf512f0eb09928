// Marks a company's whole payroll year for sending, as happens when the company joins the payroll service.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "service/psids.h"
#include "service/psmark.h"

#include <benchmark/benchmark.h>

namespace {

// The company has 26 biweekly pay dates. Each iteration assigns all service IDs and marks all records again.
void MarkAll(benchmark::State& state, const std::string& company, std::int32_t employees) {
    const OpenFile open(KeptCompany(company, {.employees = employees, .payDates = 26, .newest = {12, 20, 2024}}));
    for (auto _ : state) {
        SetDefaultServerIDs(true);
        const std::int64_t before = ResidentBytes();
        if (!MarkPayrollServiceItems({12, 13, 2024}, false)) state.SkipWithError("the marking failed");
        state.counters["KiB"] = static_cast<double>(ResidentBytes() - before) / 1024;
    }
}

void MarkHalf(benchmark::State& state) { MarkAll(state, "marking-500", 500); }
void MarkThousand(benchmark::State& state) { MarkAll(state, "marking-1000", 1000); }
BENCHMARK(MarkHalf)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3);
BENCHMARK(MarkThousand)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3);

const bool limits =
    AddLimit({"marking 1,000 employees with 26 pay dates, against half as many", "MarkThousand", "MarkHalf", 2.5});

} // namespace
