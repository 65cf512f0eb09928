// Builds the workflow's employee list, and the paystub messages of a whole payroll.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "host/dialogkit/txlist.h"
#include "host/filingbridge/blobs.h"
#include "host/hostbase/query.h"
#include "updates/employeelist.h"
#include "updates/paystubstore.h"

#include <benchmark/benchmark.h>

namespace {

const DateType32 newestPayDate{12, 20, 2024};

std::string Company(std::int32_t employees) {
    return KeptCompany(
        "workflow-" + std::to_string(employees), {.employees = employees, .payDates = 6, .newest = newestPayDate});
}

void ListEmployees(benchmark::State& state, std::int32_t employees) {
    const OpenFile open(Company(employees));
    for (auto _ : state) state.counters["KiB"] = static_cast<double>(SvcMsgGetEeListXML().GetLength()) / 1024;
}

std::vector<FOTxlTag::Row> NewestPaychecks() {
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Line);
    query.SetStatement(Col::Date, SelectOp::Equal, newestPayDate);
    std::vector<FOTxlTag::Row> rows;
    for (bool more = query.DoQuery().Succeeded() && query.First(); more; more = query.Next())
        rows.push_back({query.GetInt(0), true});
    return rows;
}

void RebuildPaystubs(benchmark::State& state, std::int32_t employees) {
    const OpenFile open(Company(employees));
    const std::vector<FOTxlTag::Row> rows = NewestPaychecks();
    FOTxlTag list(rows);
    for (auto _ : state) {
        const std::uint64_t before = BlobUnprotectedStorage::SaveCount();
        SvcMsgRebuildPaystubs(&list);
        if (rows.empty() || BlobUnprotectedStorage::SaveCount() - before != rows.size())
            state.SkipWithError("not all messages were stored");
    }
    state.counters["paystubs"] = static_cast<double>(rows.size());
}

void WorkflowEmployeesQuarter(benchmark::State& state) { ListEmployees(state, 250); }
void WorkflowEmployeesThousand(benchmark::State& state) { ListEmployees(state, 1000); }
void WorkflowPaystubsQuarter(benchmark::State& state) { RebuildPaystubs(state, 250); }
void WorkflowPaystubsThousand(benchmark::State& state) { RebuildPaystubs(state, 1000); }
BENCHMARK(WorkflowEmployeesQuarter)->Unit(benchmark::kMillisecond)->Iterations(5)->Repetitions(3);
BENCHMARK(WorkflowEmployeesThousand)->Unit(benchmark::kMillisecond)->Iterations(5)->Repetitions(3);
BENCHMARK(WorkflowPaystubsQuarter)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3);
BENCHMARK(WorkflowPaystubsThousand)->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3);

const bool limits =
    AddLimit({"the list of 1,000 employees, against a quarter as many", "WorkflowEmployeesThousand",
              "WorkflowEmployeesQuarter", 6, ""}) &&
    AddLimit({"the paystub messages of 1,000 employees, against a quarter as many", "WorkflowPaystubsThousand",
              "WorkflowPaystubsQuarter", 6, ""});

} // namespace
