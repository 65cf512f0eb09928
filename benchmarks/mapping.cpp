// Converts the company's employees to OFX for an upload, compared with only reading their records.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"

#include "host/ofxmodel/ofxmodel.h"
#include "host/wagecalc/employee.h"
#include "mapping/fieldwriter.h"
#include "mapping/pscpemp.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

namespace {

struct Staff {
    Staff() {
        CPayrollEmployee employee;
        for (std::int32_t record = 1; record < 3000; ++record) {
            employee.SetRecNum(record);
            if (employee.IsValid()) employees.push_back(employee);
        }
    }
    const OpenFile file{KeptCompany("large-2", {.employees = 1000, .payDates = 100})};
    std::vector<CPayrollEmployee> employees;
};

void ReadEmployees(benchmark::State& state) {
    const Staff staff;
    const auto& employees = staff.employees;
    for (auto _ : state) {
        for (const CPayrollEmployee& employee : employees)
            benchmark::DoNotOptimize(CPayrollEmployee(employee.GetRecNum()).GetPayrollServiceID());
    }
    state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(employees.size()));
}
BENCHMARK(ReadEmployees)->Unit(benchmark::kMicrosecond)->Repetitions(3);

void EmployeesToOfx(benchmark::State& state) {
    const Staff staff;
    const auto& employees = staff.employees;
    for (auto _ : state) {
        const UploadLevel upload;
        for (const CPayrollEmployee& employee : employees) {
            if (!VXEmployeeToOfxEmployee(employee)) state.SkipWithError("an employee could not be converted");
        }
    }
    state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(employees.size()));
}
BENCHMARK(EmployeesToOfx)->Unit(benchmark::kMicrosecond)->Repetitions(3);

const bool limits =
    AddLimit({"employees converted for sending, against reading them", "EmployeesToOfx", "ReadEmployees", 4});

} // namespace
