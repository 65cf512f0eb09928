// A company's employees and its whole payroll year come back in one download, into a file that has neither.
#include "tests/fixture/download.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "benchmarks/apart.h"
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "exchange/queueguard.h"
#include "host/recordstore/lists.h"
#include "host/wagecalc/employee.h"
#include "host/windows/clock.h"
#include "mapping/pscpemp.h"
#include "sync/downloadmanager.h"
#include "sync/psmanage.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <stdexcept>

namespace {

namespace fs = std::filesystem;

// Moves the employees and their paychecks from the company file into the download.
void MoveIntoDownload(OEPayrollUpdateData& data) {
    const UploadLevel level;
    download::MarkAllAsSent();
    CPayrollEmployee employee;
    EdListViewIter all(GetNameListPtr(), EmployeeView, ShowInactive);
    for (all.First(employee); employee.IsValid(); all.Next(employee))
        data.AppendEmployeeMod(VXEmployeeToOfxEmployeeMod(employee, false, true).release());
    for (const std::uint32_t record : download::Transactions("view = " + std::to_string(TVIEW_PAYCHECK)))
        data.AppendPayCheckMod(download::PaycheckMod(record).release());
    for (const std::string table : {"line", "trans", "employee"}) RunSql("DELETE FROM " + table);
    RunSql("UPDATE name SET deleted = 1 WHERE type = ?", EmployeeName);
}

Cost ApplyTheYear(const std::string& company, const fs::path& folder) {
    Clock::Stop(SystemTime{2024, 12, 20, 17, 0, 0, 0});
    host::Start({.folder = folder / "application"});
    fs::copy_file(company, folder / "company");
    const host::OpenedCompany open(folder / "company", "Rosa");
    example::GiveServices();
    const QueueGuard queue(OstrelTransfer);
    OEPayrollUpdateData data;
    MoveIntoDownload(data);

    CPayrollServiceManager* const manager = queue->GetPayrollServiceManager();
    manager->m_bDownloading = 1;
    bool applied = false, recreated = false, companyChanged = false;
    const Cost cost = Measure(data.GetNumPayCheckMod(), [&] {
        applied = CDownloadManager(manager, &data).Update(recreated, companyChanged);
    });
    if (!applied || download::Transactions("1").size() != data.GetNumPayCheckMod())
        throw std::runtime_error("Not all paychecks were stored.");
    return cost;
}

void DownloadHalf(benchmark::State& state) { RunApart(state, PayrollYear(500), ApplyTheYear); }
void DownloadThousand(benchmark::State& state) { RunApart(state, PayrollYear(1000), ApplyTheYear); }
BENCHMARK(DownloadHalf)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);
BENCHMARK(DownloadThousand)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);

const bool limits = AddLimit(
    {"downloading 1,000 employees with 26 pay dates, against half as many", "DownloadThousand", "DownloadHalf", 2.5});

} // namespace
