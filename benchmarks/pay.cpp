// One more payroll at the end of a year, written as the program writes it: paycheck by paycheck with all rules and
// marks, inside one host transaction.
#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "benchmarks/apart.h"
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/postings/paycheck.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/clock.h"

#include <stdexcept>
#include <vector>

namespace {

std::vector<std::uint32_t> NewestPaychecks() {
    Statement find("SELECT rec FROM trans WHERE view = ?1 AND date = (SELECT max(date) FROM trans WHERE view = ?1)");
    find.Bind(1, TVIEW_PAYCHECK);
    std::vector<std::uint32_t> found;
    while (find.Step()) found.push_back(static_cast<std::uint32_t>(find.Int(0)));
    return found;
}

void PayAgain(const std::vector<std::uint32_t>& paychecks, DateType32 day) {
    const host::CheckedPayDate date(day);
    RollbackOnExit payroll;
    if (!payroll) throw std::runtime_error("The payroll could not be started.");
    for (const std::uint32_t last : paychecks) {
        const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(last);
        if (!paycheck) throw std::runtime_error("A paycheck could not be read.");
        const host::EditResult saved = host::SaveWithNewTaxes(*paycheck, date);
        if (!saved || !saved.marked) throw std::runtime_error("A paycheck was not saved or marked. " + saved.reason);
    }
    if (!payroll.Commit()) throw std::runtime_error("The payroll could not be committed.");
}

Cost PayOnceMore(const std::string& company, const std::filesystem::path& folder) {
    Clock::Stop(SystemTime{2024, 12, 16, 17, 0, 0, 0});
    host::Start({.folder = folder / "application"});
    std::filesystem::copy_file(company, folder / "company");
    const host::OpenedCompany open(folder / "company", "Rosa");
    example::GiveServices();
    // No new paycheck may be written while the last one waits to be sent.
    RunSql("UPDATE trans SET onlineState = ?, payrollEverSent = ? WHERE onlineState = ?", ONLINE_SENT, EverSent,
           ONLINE_TO_SEND);
    GetPPayrollDynPrefs()->SetServerNextPayCheckID(GetPPayrollDynPrefs()->GetLocalNextPayCheckID());
    const std::vector<std::uint32_t> paychecks = NewestPaychecks();
    return Measure(paychecks.size(), [&] { PayAgain(paychecks, {12, 27, 2024}); });
}

void PayHalf(benchmark::State& state) { RunApart(state, PayrollYear(1000), PayOnceMore); }
void PayTwoThousand(benchmark::State& state) { RunApart(state, PayrollYear(2000), PayOnceMore); }
BENCHMARK(PayHalf)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);
BENCHMARK(PayTwoThousand)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);

const bool limits =
    AddLimit({"one more payroll for 2,000 employees, against half as many", "PayTwoThousand", "PayHalf", 2.5}) &&
    AddLimit({"the SQLite steps of that payroll, against half as many", "PayTwoThousand", "PayHalf", 2.1, "steps"});

} // namespace
