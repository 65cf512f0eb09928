// A company without direct deposit uploads its history in the background: the command is repeated until all batches of
// 50 have reached the local payroll service.
#include "app/example/services.h"
#include "app/host/catalogue.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/signin.h"
#include "benchmarks/apart.h"
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "host/commandhub/runner.h"
#include "host/journalengine/views.h"
#include "host/storehost/statement.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "sync/nonddstatehelper.h"

#include <stdexcept>

namespace {

namespace fs = std::filesystem;

constexpr char header[] = "Authorization: Bearer 0815";

std::size_t CountPaychecks() {
    Statement count("SELECT count(*) FROM trans WHERE view = ?");
    count.Bind(1, TVIEW_PAYCHECK).Step();
    return static_cast<std::size_t>(count.Int(0));
}

void RepeatTheCommand(std::size_t mostRuns) {
    while (NonDDStateHelper::GetInstance().GetNonDDState() != HISTORICAL_PAYCHECKS_MARKED) {
        if (mostRuns-- == 0 || ExecuteCommand({"vxw:process_payroll_nondd_data", ""}) != 0)
            throw std::runtime_error("The upload of the history failed.");
    }
}

Cost UploadHistory(const std::string& company, const fs::path& folder) {
    const example::Subscription& account = example::bookshopSubscription;
    Clock::Stop(SystemTime{2024, 12, 23, 17, 0, 0, 0});
    host::Start({.folder = folder / "application"});
    fs::copy_file(company, folder / "company");
    const host::OpenedCompany open(folder / "company", "Rosa");
    example::GiveServices();
    host::SignIn(header);
    host::LocalService service(folder / "service");
    service.SetServices(account.userId, host::LocalService::Status::No, host::LocalService::Status::No);
    service.SetRealm(account.userId, account.realm);
    service.SignIn(header);
    host::SetCatalogueValue(folder / "application", "DDPayrollService", "DDEmpPayUrl", service.Address());
    SetConnected(true);

    const std::size_t paychecks = CountPaychecks();
    const Cost cost = Measure(paychecks, [&] { RepeatTheCommand(paychecks); });
    if (service.Holdings(account.userId).paychecks.size() != paychecks)
        throw std::runtime_error("Not all paychecks have arrived.");
    return cost;
}

void Upload(benchmark::State& state, std::int32_t payDates) {
    const example::Size size{.employees = 1000, .payDates = payDates, .newest = {12, 20, 2024}};
    RunApart(state, KeptCompany("history-" + std::to_string(payDates), size, example::MakeBookshop), UploadHistory);
}

void HistoryHalfYear(benchmark::State& state) { Upload(state, 13); }
void HistoryYear(benchmark::State& state) { Upload(state, 26); }
BENCHMARK(HistoryHalfYear)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);
BENCHMARK(HistoryYear)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);

const bool limits =
    AddLimit({"the history of 1,000 employees with 26 pay dates, against 13", "HistoryYear", "HistoryHalfYear", 2.5}) &&
    AddLimit({"the database steps of that upload, against 13", "HistoryYear", "HistoryHalfYear", 2.5, "steps"});

} // namespace
