// A company's whole payroll year is sent to the local payroll service in one exchange: from the Send Center's report
// over HTTPS to the confirmation.
#include "app/example/services.h"
#include "app/host/catalogue.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "benchmarks/apart.h"
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"
#include "benchmarks/plainsqlite.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/desk/desk.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/ofxmodel/testhooks.h"
#include "host/storehost/statement.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "service/fsfeatures.h"
#include "service/psids.h"
#include "service/psmark.h"
#include "service/servicerecordchange.h"

#include <benchmark/benchmark.h>
#include <zlib.h>

#include <filesystem>
#include <stdexcept>

namespace {

namespace fs = std::filesystem;

// A desk that enters the PIN and presses the default button of every message box.
class Sender : public Desk {
public:
    std::int32_t Message(const Box& box) override { return box.defaultButton; }
    void Form(FormDriver&) override { throw std::runtime_error("The send showed an unexpected form."); }
    void Wizard(WizardDriver&) override {}
    void Page(PageDriver&) override {}
    bool Dialog(const std::string& name, Values& values) override {
        values["pin"] = "4711";
        return name == "pin";
    }
};

// The service handles the company's taxes and deposits from the first paycheck on, and has received no paycheck yet.
std::size_t MarkTheYear(DateType32 newYear) {
    example::GiveServices();
    GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime(newYear, 12, 0, 0));
    SetDefaultServerIDs(true);
    if (!MarkPayrollServiceItems(newYear, false)) throw std::runtime_error("The payroll could not be marked.");
    RunSql("UPDATE trans SET onService = 1 WHERE view = ?", TVIEW_PAYCHECK);
    Statement count(
        "SELECT count(*) FROM trans WHERE view IN " + InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK}) + " AND date >= ?");
    count.Bind(1, newYear.Raw()).Step();
    return static_cast<std::size_t>(count.Int(0));
}

// The service only pays the deposits. The paper checks between them are not sent, so the record numbers that are
// locked for the send have gaps.
std::size_t MarkTheDeposits(DateType32 newYear) {
    MarkTheYear(newYear);
    // The record is changed directly, because ending the tax service would also clear all marks.
    const auto subscribe = [](ClassicPayrollService& service) {
        constexpr std::int32_t depositsOnly = 2;
        service.SetEsAgreementSubType(depositsOnly);
        return SetFeature(service, GetCodeFromFeature(FeatureTFP).c_str(), ESG_FS_INACTIVE);
    };
    if (!ChangeServiceRecord(subscribe)) throw std::runtime_error("The subscription could not be changed.");
    EmptyFeatureCaches();
    RunSql("UPDATE trans SET onlineState = rec IN (SELECT trans FROM line WHERE ddAccountNumber <> '')");
    RunSql("UPDATE trans SET onService = 0, payrollServiceID = NULL WHERE onlineState = ?", ONLINE_NOT_TO_SEND);
    Statement count("SELECT count(*) FROM trans WHERE onlineState = ?");
    count.Bind(1, ONLINE_TO_SEND).Step();
    return static_cast<std::size_t>(count.Int(0));
}

// --- the floor: what any program must do for the same request

// Reads the paychecks that were sent and their lines once. The rows are read whole, as the library reads them.
void ReadPlainly(const fs::path& company) {
    const Plain file = OpenPlain(company, SQLITE_OPEN_NOMUTEX); // as the host layer opens it
    const std::string sent = " WHERE t.view IN " + InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK}) +
                             " AND t.onlineState = " + std::to_string(ONLINE_SENT);
    const std::string paychecks = "SELECT t.* FROM trans t";
    const std::string lines = "SELECT l.* FROM trans t CROSS JOIN line l ON l.trans = t.rec";
    if (ReadAll(file.get(), paychecks + sent) <= 0 || ReadAll(file.get(), lines + sent) <= 0)
        throw std::runtime_error("The plain queries failed.");
}

std::string Decompressed(const std::string& bytes) {
    constexpr std::size_t bestRatio = 100;
    std::string text(bytes.size() * bestRatio, '\0');
    uLongf size = text.size();
    if (uncompress(reinterpret_cast<Bytef*>(text.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
                   bytes.size()) != Z_OK)
        throw std::runtime_error("The request could not be decompressed.");
    text.resize(size);
    return text;
}

// Returns the size of the compressed text.
std::size_t Compress(const std::string& text) {
    uLongf size = compressBound(text.size());
    const auto bytes = std::make_unique_for_overwrite<Bytef[]>(size);
    return compress(bytes.get(), &size, reinterpret_cast<const Bytef*>(text.data()), text.size()) == Z_OK ? size : 0;
}

void MeasureFloor(const fs::path& company, const std::string& posted, Cost& cost) {
    const std::string text = Decompressed(posted);
    cost.textBytes = static_cast<double>(text.size());
    const auto work = [&] {
        ReadPlainly(company);
        if (Compress(text) != posted.size()) throw std::runtime_error("The library compresses at another level.");
    };
    cost.floorSeconds = Measure(0, work).ownSeconds;
}

// --- the send

using Marking = std::size_t (*)(DateType32 newYear); // returns the number of paychecks to send

Cost SendTheYear(const std::string& company, const fs::path& folder, Marking mark) {
    Clock::Stop(SystemTime{2023, 12, 20, 17, 0, 0, 0});
    host::Start({.folder = folder / "application"});
    fs::copy_file(company, folder / "company");
    const host::OpenedCompany open(folder / "company", "Rosa");
    const std::size_t paychecks = mark({1, 1, 2024});
    host::LocalService service(folder / "service");
    host::SetCatalogueValue(folder / "application", "DirectDeposit", "DDEmpPayUrl", service.Address());
    SetConnected(true);
    Sender sender;
    const DeskInUse desk(sender);

    host::SendReport report;
    OETestHooks::Get().record = true;
    Cost cost = Measure(paychecks, [&] { report = host::SendPayroll(); });
    if (!report.sent) throw std::runtime_error("Status " + std::to_string(report.status) + ": " + report.message);
    if (host::PayrollWaits() || service.Holdings(service.Companies().at(0)).paychecks.size() != paychecks)
        throw std::runtime_error("Not all paychecks have arrived.");
    MeasureFloor(folder / "company", OETestHooks::Get().posts.back().body, cost);
    return cost;
}

void SendAll(benchmark::State& state, std::int32_t employees, Marking mark = MarkTheYear) {
    RunApart(state, PayrollYear(employees),
             [mark](const std::string& company, const fs::path& folder) { return SendTheYear(company, folder, mark); });
}

void SendHalf(benchmark::State& state) { SendAll(state, 500); }
void SendThousand(benchmark::State& state) { SendAll(state, 1000); }
void SendMixedHalf(benchmark::State& state) { SendAll(state, 1000, MarkTheDeposits); }
void SendMixed(benchmark::State& state) { SendAll(state, 2000, MarkTheDeposits); }
BENCHMARK(SendHalf)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);
BENCHMARK(SendThousand)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);
BENCHMARK(SendMixedHalf)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);
BENCHMARK(SendMixed)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->Repetitions(3);

const bool limits =
    AddLimit({"sending 1,000 employees with 26 pay dates, against half as many", "SendThousand", "SendHalf", 2.5}) &&
    AddLimit({"the memory of that send, against half as many", "SendThousand", "SendHalf", 2.5, "MB"}) &&
    AddLimit({"its own time, against reading the paychecks with plain SQLite and compressing the request with zlib",
              "SendThousand", "SendThousand", 2, "own s", "floor s"}) &&
    AddLimit({"its memory, against the request's text", "SendThousand", "SendThousand", 3, "MB", "text MB"}) &&
    AddLimit(
        {"the deposits among the checks of 2,000 employees, against half as many", "SendMixed", "SendMixedHalf", 2.5});

} // namespace
