// The checkup's verification of a year, against a company of half the size.
#include "benchmarks/apart.h"
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"

#include "app/host/host.h"
#include "host/windows/clock.h"
#include "wizards/paydiag.h"

#include <benchmark/benchmark.h>

#include <stdexcept>

namespace {

void VerifyByQuarter() {
    CWizPayDiag checkup;
    if (!checkup.PayDiagInit() || !checkup.EmployeeInit(false, nullptr, nullptr, true) ||
        !checkup.VerifyEmpTrans(CVfyWizBase::GetToday(), true, CWizPayDiag::allEmployees, false))
        throw std::runtime_error("The checkup did not complete.");
    if (checkup.GetProblemMask() != CheckupResult::Completed || checkup.GetWageBaseAdjustmentCount() != 0 ||
        !checkup.GetLeftOver().notChecked.empty())
        throw std::runtime_error("The checkup found a problem in the example company.");
}

Cost CheckYear(const std::string& company, const std::filesystem::path& folder) {
    Clock::Stop(SystemTime{2024, 12, 23, 17, 0, 0, 0});
    host::Start({.folder = folder / "application"});
    std::filesystem::copy_file(company, folder / "company");
    const host::OpenedCompany open(folder / "company", "Rosa");
    return Measure(1, VerifyByQuarter);
}

void CheckupHalf(benchmark::State& state) { RunApart(state, PayrollYear(500), CheckYear); }
void CheckupFull(benchmark::State& state) { RunApart(state, PayrollYear(1000), CheckYear); }
BENCHMARK(CheckupHalf)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);
BENCHMARK(CheckupFull)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);

const bool limits =
    AddLimit({"the checkup of a year with 1,000 employees, against half as many", "CheckupFull", "CheckupHalf", 2.5}) &&
    AddLimit({"the SQLite steps of that checkup, against half as many", "CheckupFull", "CheckupHalf", 2.1, "steps"});

} // namespace
