#include "tests/simulation/walk.h"

#include "app/example/services.h"
#include "app/host/staff.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "tests/program/signupscript.h"
#include "tests/simulation/paymentbooks.h"
#include "tests/simulation/provider.h"
#include "tests/simulation/reader.h"
#include "tests/simulation/support.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <filesystem>
#include <regex>
#include <sstream>
#include <thread>
#include <utility>

namespace {

using host::LocalService;

constexpr std::int32_t year = 2025;
constexpr DateType32 signUpDay(5, 20, year);
constexpr std::array enrolments{"direct-deposit", "vendors", "tax-service"};

std::string Written(DateType32 date) {
    return Util::FormatText("%d-%02d-%02d", date.GetYear(), date.GetMonth(), date.GetDay());
}

// For the format %b of the shell's printf.
std::string Quoted(const std::string& text) {
    std::string quoted = "'";
    for (const char character : text) {
        if (character == '\n') quoted += "\\n";
        else if (character == '\t') quoted += "\\t";
        else if (character == '\\') quoted += "\\\\";
        else quoted += character;
    }
    return quoted + "'";
}

const example::Subscription* SubscriptionOf(const std::string& company) {
    if (company == "bakery") return &example::bakerySubscription;
    if (company == "garage") return &example::garageSubscription;
    return company == "bookshop" ? &example::bookshopSubscription : nullptr;
}

bool IsOneOf(const std::string& text, std::initializer_list<const char*> all) {
    return std::ranges::any_of(all, [&](const char* one) { return text == one; });
}

// Of a company whose services have changed, the service has only a part of the payroll, but all deposits and their
// voids.
bool IsDeposit(const std::string& entry) {
    return entry.starts_with("paycheck") && (!entry.ends_with(";") || entry.ends_with(", void;"));
}

void Merge(StaffRecords& records, StaffRecords more) {
    records.paychecks.merge(more.paychecks);
    records.transactions.merge(more.transactions);
    records.settled.merge(more.settled);
    records.undated.merge(more.undated);
}

const std::string waitingVoids = "isVoid AND onlineState = " + std::to_string(ONLINE_TO_SEND);

// With its log, which a step that was killed leaves behind.
void CopyCompanyFile(const std::string& from, const std::string& to) {
    std::filesystem::remove(to + "-shm");
    for (const char* const part : {"", "-wal"}) {
        std::filesystem::remove(to + part);
        if (std::filesystem::exists(from + part)) std::filesystem::copy_file(from + part, to + part);
    }
}

void CheckOutcome(const Outcome& outcome) {
    constexpr std::int32_t usageError = 2, interrupted = 130;
    const bool isKnown = outcome.code >= 0 && (outcome.code <= usageError || outcome.code == interrupted);
    if (!isKnown || outcome.Has("Sanitizer") || outcome.Has("runtime error:"))
        throw Finding("crash", std::to_string(outcome.code) + " " + outcome.text);
    if (outcome.code == usageError) throw Finding("refused as wrong usage", outcome.text);
    static const std::regex fault("[^\n]*This is a fault of the program[^\n]*");
    if (std::smatch line; std::regex_search(outcome.text, line, fault))
        throw Finding("a fault that the service reports", line[0]);
    // The update that follows a send of vendor payments or their voids can wait.
    if (outcome.code != 0 || outcome.Has("The payroll service accepted the vendor payments and voids of this send."))
        return;
    if (outcome.Has("so the payroll goes on without that update.")) return;
    // Neither is a failure of this step: vendor payments that wait, and a deposit that a bank has returned.
    static const std::regex failure("[^\n]*(could not (?!be paid)|cannot be (?!sent while|shown at the "
                                    "terminal|finished on)|failed|refused)[^\n]*");
    if (std::smatch line; std::regex_search(outcome.text, line, failure))
        throw Finding("success after a failure", line[0]);
}

} // namespace

std::span<const Walk::Kind> Walk::Kinds() {
    static constexpr Kind kinds[] = {
        {"pay", 4, [](Walk& walk) { walk.Do({"pay"}); }},
        {"send", 2, [](Walk& walk) { walk.Do({"send"}); }},
        {"update", 2, [](Walk& walk) { walk.Do({"update"}); }},
        {"verify", 1, [](Walk& walk) { walk.Do({"verify"}); }},
        {"checkup", 1, [](Walk& walk) { walk.Do({"checkup"}); }},
        {"correct", 1, [](Walk& walk) { walk.Do({"correct"}); }},
        {"get-updates", 1, [](Walk& walk) { walk.Do({"get-updates"}); }},
        {"account", 2, [](Walk& walk) { walk.Do({"account"}); }},
        {"void", 5, [](Walk& walk) { walk.VoidOrDelete("void", "NOT isVoid"); }},
        {"delete", 2, [](Walk& walk) { walk.VoidOrDelete("delete", "1"); }},
        {"enrol", 2, [](Walk& walk) { walk.Enrol(); }},
        {"feature", 3, [](Walk& walk) { walk.ChangeFeature(); }},
        {endOfDeposits, 0, [](Walk& walk) { walk.EndDeposits(); }},
        {"first upload", 1, [](Walk& walk) { walk.SendBalance(); }},
        {"pay-vendors", 3, [](Walk& walk) { walk.Do({"pay-vendors"}); }, "bakery"},
        {"pay-taxes", 4, [](Walk& walk) { walk.Do({"pay-taxes"}); }, "bookshop"},
        {"file-form", 4, [](Walk& walk) { walk.FileForm(); }, "bookshop"},
        {"days pass", 7, [](Walk& walk) { walk.DaysPass(); }},
        {"older copy", 2, [](Walk& walk) { walk.UseOtherCopy(false); }},
        {"other copy", 1, [](Walk& walk) { walk.UseOtherCopy(true); }},
        {"lost response", 4, [](Walk& walk) { walk.LoseResponse(); }},
        {"staff", 3, [](Walk& walk) { walk.StaffWork(); }},
        {"provider", 2, [](Walk& walk) { walk.ProviderChangesService(); }},
        {"tax service starts", 1, [](Walk& walk) { walk.StartTaxService(); }},
        {"leaves by feature", 0, [](Walk& walk) { walk.LeaveByFeature(); }},
        {"leaves by update", 0, [](Walk& walk) { walk.LeaveByUpdate(); }},
        {"tax service ends", 0, [](Walk& walk) { walk.EndTaxService(); }},
        {"is cancelled", 0, [](Walk& walk) { walk.CancelServices(cancelling); }},
        {"is cancelled, keeping marks", 0, [](Walk& walk) { walk.CancelServices(cancellingButKeepingMarks); }},
        {"applies", 0,
         [](Walk& walk) {
             walk.Do({"enrol", "direct-deposit"});
         }},
        {"is turned down", 0, [](Walk& walk) { walk.TurnDown(); }},
        {"withdraws payroll", 0, [](Walk& walk) { walk.WithdrawPayroll(); }},
        {"first upload fails", 0, [](Walk& walk) { walk.FailFirstUpload(); }},
        {"void before the first upload", 0, [](Walk& walk) { walk.VoidBeforeFirstUpload(); }},
        {"returns by page", 0, [](Walk& walk) { walk.ReturnByPage(); }},
        {"returns by wizard", 1, [](Walk& walk) { walk.ReturnByWizard(); }},
        {"edits", 0, [](Walk& walk) { walk.EditPayroll(); }},
        {"deposits pause", 0, [](Walk& walk) { walk.PauseDeposits(); }},
        {"agencies", 3, [](Walk& walk) { walk.AgenciesDecide(); }, "bookshop"},
    };
    return kinds;
}

std::vector<std::string> Walk::Names(const std::string& company) {
    std::vector<std::string> names;
    for (const Kind& kind : Kinds()) {
        if (*kind.onlyFor == '\0' || kind.onlyFor == company)
            names.insert(names.end(), static_cast<std::size_t>(kind.weight), kind.name);
    }
    return names;
}

Walk::Walk(const std::string& company, std::uint64_t seed) : m_company(company), m_random(seed) {
    constexpr std::int32_t daysInYear = 365;
    SetDay(company == "cafe" ? signUpDay : DateAdd({1, 1, year}, static_cast<std::int32_t>(Pick(daysInYear))));
    m_clerk.Run({"show", company}); // makes the company file
    Note("PAYROLL_TODAY=" + m_clerk.today + " ./run show " + company);
    if (company == "cafe") SignUp();
    if (company == "florist") {
        Do({"enrol", "direct-deposit"});
        Do({"enrol", "direct-deposit"});
    }
    if (IsWhole() && Pick(2)) Do({"account"}); // voids are then sent whole
}

void Walk::Play(const Move& move) {
    m_random.seed(move.seed);
    std::ranges::find(Kinds(), move.name, &Kind::name)->play(*this);
}

void Walk::SetDay(DateType32 day) {
    m_day = day;
    m_clerk.today = Written(day);
}

// --- steps

void Walk::SignUp() {
    constexpr std::int32_t stateTaxes = 5;
    const std::string totals = m_clerk.Run({"totals", std::to_string(year), "1", m_company}).text;
    const std::string script =
        SignUpScript::Whole(SignUpScript::QuarterFrom(totals), SignUpScript::TaxesDue(stateTaxes));
    const Outcome outcome = m_clerk.Pipe({"sign-up", m_company}, script);
    if (outcome.code != 0) throw Finding("sign-up", outcome.text);
    TakeFirstUpload();
    Note("printf %b " + Quoted(script) + " | PAYROLL_TODAY=" + m_clerk.today + " ./run sign-up " + m_company);
}

void Walk::Note(const std::string& command) {
    m_commands.push_back(command);
    if (std::getenv("SIMULATION_TALKS")) std::cout << "$ " << command << std::endl;
}

Outcome Walk::Do(Arguments step, const std::string& service) {
    step.push_back(m_company);
    std::string command =
        "PAYROLL_TODAY=" + m_clerk.today +
        (service.empty()        ? ""
         : service == noService ? " PAYROLL_SERVICE=" + service
                                : " PAYROLL_SERVICE=https://localhost:$port/payroll/payrollwebexchange.dll") +
        " ./run";
    for (const std::string& word : step) command += " " + word;
    m_commands.push_back(command);
    const Outcome outcome = m_clerk.Do(step, service);
    std::string typed;
    for (const std::string& line : m_clerk.Typed())
        typed += (typed.empty() ? "" : ", ") + (line.empty() ? "Enter" : line);
    if (!typed.empty()) m_commands.back() += "   # type: " + typed;
    if (std::getenv("SIMULATION_TALKS"))
        std::cout << "$ " << m_commands.back() << "\n" << outcome.text << "[" << outcome.code << "]" << std::endl;
    CheckOutcome(outcome);
    NoteConsequences(step, outcome);
    const bool staysHere = IsOneOf(step.front(), {"void", "delete", "verify", "checkup", "correct"});
    if (service.empty() && !staysHere) Observe();
    return outcome;
}

void Walk::NoteConsequences(const Arguments& step, const Outcome& outcome) {
    const std::string& name = step.front();
    const bool signsUp = name == "sign-up" && outcome.Has("The tax service is active.");
    const bool enrols = signsUp || (name == "enrol" && outcome.Has(" is now "));
    m_uploadsToCloud |= name == "account" && outcome.code == 0;
    m_corrected |= name == "correct";
    m_servicesChanged |= enrols;
    m_mayPayTwice |= enrols && m_lacksPayroll;
    m_hasLeft |= outcome.Has("The company has left its payroll service.");
    m_hasNewIds |= enrols && (m_restored || m_hasLeft);
    m_mayPayTwice |= m_keepsPaidPeriods && outcome.Has("They are recreated for");
    m_keepsPaidPeriods |= outcome.Has(" removes a paycheck for a period");
    const auto hasPaychecks = [this](const std::string& condition) {
        return !m_clerk.Sql("SELECT 1 FROM trans WHERE view = 20 AND " + condition, m_company).empty();
    };
    m_repeatsPeriod |= outcome.Has(" removes a paycheck for a period") &&
                       (hasPaychecks("onlineState = 1") ||
                        hasPaychecks("NOT isVoid AND NOT isDraft GROUP BY payee, payPeriodEnd HAVING count(*) > 1"));
    if (outcome.Has("The payroll service is not told of this")) NoteUntold("rec = " + step.at(1));
    // An update can bring these back.
    if (name == "delete" && outcome.Has("The payroll service is not told of this")) {
        NoteServiceIds();
        m_withdrawn.clear(); // a returning company goes on after the period that the service has kept
    }
    if (outcome.Has("The voids of these direct deposits were waiting and will not be sent")) NoteUntold(waitingVoids);
    if (outcome.Has("The voids of these direct deposits wait until")) NoteUntold(waitingVoids);
    m_lacksVoids |= outcome.Has("Unrecorded voids:");
    // A backup from before the first exchange is told nothing if another copy has left the service and enrolled again.
    const bool isTold = !outcome.Has("The company has left its payroll service.");
    if (isTold && outcome.Has("The exchange with the payroll service is complete.")) m_lacksPayroll = false;
    if (!signsUp && (name != "command" || outcome.code != 0)) return;
    m_servicesChanged = true;
    TakeFirstUpload();
}

void Walk::TakeFirstUpload() {
    FollowAccount(UserId());
    for (const std::string& id : m_clerk.Sql(
             "SELECT rec || '-' || timeStamp FROM trans WHERE NOT onService AND payrollEverSent <> 0 AND view = " +
                 std::to_string(TVIEW_PAYCHECK),
             m_company))
        m_paidByCompany.insert(id);
    WithService([&](const LocalService& service) {
        m_deposits.TakeFirstUpload(service.Holdings(m_userId), m_notPaidByService);
    });
}

void Walk::NoteUntold(const std::string& condition) {
    for (const std::string& id : m_clerk.Sql("SELECT rec || '-' || timeStamp FROM trans WHERE " + condition, m_company))
        m_untold.push_back(" " + id);
}

void Walk::CheckThatNothingWaits() {
    if (m_company == "bookshop" && m_servicesChanged) return; // its employees wait for the first deposits
    const std::string status = Status();
    const std::size_t marks = status.find("Marked to send");
    if (marks == std::string::npos) throw Finding("status", "does not show what waits\n" + status);
    // The first upload of the tax service takes the payroll items, also after a return.
    static const std::regex appliedFor("TFP +(APPLIED|VERIFIED)"), isOff("TFP +(NO|TERMINATED)");
    const bool itemsWait =
        std::regex_search(status, appliedFor) || (m_servicesChanged && std::regex_search(status, isOff));
    std::istringstream lines(status.substr(marks));
    std::string line;
    std::getline(lines, line); // the heading
    while (std::getline(lines, line) && !line.empty()) {
        if (line.ends_with(" 0") || (itemsWait && line.starts_with("  payroll items "))) continue;
        throw Finding("still waits after a successful send", line);
    }
}

void Walk::DaysPass() {
    static constexpr std::array days{1, 2, 7, 14, 14, 14, 30, 95}; // the last is more than a quarter
    SetDay(DateAdd(m_day, OneOf(days)));
}

void Walk::Enrol() {
    const Arguments step{"enrol", OneOf(enrolments)};
    Outcome outcome = Do(step);
    if (outcome.Has("Run this step again") && Pick(3)) outcome = Do(step);
    if (Pick(2)) FollowAdvice(outcome.text); // such as the first upload
}

void Walk::SendBalance(const std::string& service) {
    const std::string day = DateToString(m_day, FourDigitYear).str();
    Do({"command", "send_payroll_balance_file", "earlySignup=false", "fileThisQtr=true", "initialDate=" + day},
       service);
}

void Walk::FileForm() {
    static constexpr std::array forms{"941", "940", "NY-1", "W-2"};
    Arguments step{"file-form", OneOf(forms)};
    if (Pick(2)) step.emplace_back("pay");
    Do(step);
}

void Walk::VoidOrDelete(const char* step, const std::string& condition) {
    constexpr std::size_t newest = 12;
    const Arguments all = m_clerk.Sql(
        "SELECT rec FROM trans WHERE (view = " + std::to_string(TVIEW_PAYCHECK) +
            " OR vendorDirectDeposit) AND NOT isDraft AND " + condition + " ORDER BY date DESC, rec LIMIT " +
            std::to_string(newest),
        m_company);
    if (!all.empty()) Do({step, OneOf(all)});
}

// Returns the next IDs that `status` shows, or "" if the tax service is not active.
std::string Walk::IdsOfTaxService() const {
    const std::string status = Status();
    static const std::regex active("TFP +ACTIVE[^]*(Next identifiers[^]*?\n\n)");
    std::smatch found;
    return std::regex_search(status, found, active) ? found[1].str() : "";
}

// The tax service goes on with the same IDs.
void Walk::EndDeposits() {
    const std::string before = IdsOfTaxService();
    m_servicesChanged = true;
    Do({"feature", "DD", "NO"});
    if (IdsOfTaxService() != before) throw Finding("the next IDs have changed", before);
}

void Walk::ChangeFeature() {
    static constexpr std::array features{"DD", "TFP", "DD4V"};
    static constexpr std::array statuses{"TERMINATED", "APPLIED", "VERIFIED", "NO", "ACTIVE"};
    const std::string feature = OneOf(features);
    m_servicesChanged |= feature != "DD4V";
    Do({"feature", feature, OneOf(statuses)});
    // No message names the void of a deposit from before the company left its service: the file has forgotten the send.
    if (m_hasLeft && feature == "DD") NoteUntold(waitingVoids);
    static constexpr std::array meanwhile{"pay", "send", "update"};
    if (Pick(2)) Do({OneOf(meanwhile)});
    if (Pick(4)) Do({"feature", feature, "ACTIVE"});
}

// --- the service, its staff and the agencies

std::vector<std::string> Walk::Accounts() const {
    const std::string accounts = m_clerk.state + "/service";
    if (!std::filesystem::exists(accounts)) return {};
    const example::Subscription* const known = SubscriptionOf(m_company);
    std::vector<std::string> found;
    for (const auto& file : std::filesystem::directory_iterator(accounts)) {
        const std::string id = file.path().stem();
        const bool isExample =
            std::ranges::any_of(example::subscriptions, [&](const auto& one) { return one.userId == id; });
        const bool isOther = isExample && !(known && known->userId == id);
        if (file.path().extension() == ".account" && !isOther) found.push_back(id);
    }
    return found;
}

std::string Walk::UserId() const {
    const std::vector<std::string> found = Accounts();
    if (found.size() < 2) return found.empty() ? "" : found.front();
    // It has left its service and enrolled again, with a new account.
    const std::string dump = m_clerk.Run({"dump", m_company}).text;
    const auto isPresent = [&](const std::string& id) { return dump.find(": " + id) != std::string::npos; };
    const auto present = std::ranges::find_if(found, isPresent);
    return present == found.end() ? "" : *present;
}

// The middle of the half hour in which each step begins.
std::int64_t Walk::Now() const {
    constexpr std::int32_t hour = 9, minute = 15;
    return DateToDateAndTime(m_day, hour, minute, 0);
}

void Walk::WithService(const std::function<void(LocalService&)>& use) {
    LocalService service(m_clerk.state + "/service");
    service.SetClock(Now());
    use(service);
}

// A company that enrols again can get another account, and later the former one.
void Walk::FollowAccount(const std::string& userId) {
    if (!m_userId.empty() && userId != m_userId) {
        m_otherAccounts[m_userId] = {m_deposits, m_notPaidByService};
        auto [deposits, notPaid] = m_otherAccounts[userId];
        notPaid.settled.merge(m_notPaidByService.settled);
        m_deposits = deposits;
        m_notPaidByService = notPaid;
        m_restored = true; // one account lacks what the other has
    }
    m_userId = userId;
}

void Walk::Observe() {
    const std::string id = UserId();
    if (id.empty()) return;
    FollowAccount(id);
    for (const std::string& paycheck : m_clerk.Sql(
             "SELECT rec || '-' || timeStamp || ' ' || payee || ' until ' || payPeriodEnd FROM trans WHERE view = " +
                 std::to_string(TVIEW_PAYCHECK),
             m_company)) {
        const std::size_t space = paycheck.find(' ');
        m_periods.emplace(paycheck.substr(0, space), "employee " + paycheck.substr(space + 1));
    }
    WithService([&](const LocalService& service) {
        const host::ServiceHoldings held = service.Holdings(id);
        m_deposits.Observe(held, m_notPaidByService, m_day);
        CheckVoids(held);
        for (const auto& paycheck : held.paychecks)
            if (m_lacksVoids && paycheck.voided) m_untold.push_back(" " + paycheck.uniqueId);
    });
    m_lacksVoids = false;
}

// Of a void paycheck that it had whole, the service keeps either all lines or none.
void Walk::CheckVoids(const host::ServiceHoldings& held) {
    for (const auto& paycheck : held.paychecks) {
        const auto hasLine = [&](bool deposit) {
            return std::ranges::any_of(paycheck.lines, [deposit](const auto& line) {
                return line.cents != 0 && (line.kind == "DIRDEPLINE") == deposit;
            });
        };
        if (hasLine(false)) m_whole.insert(paycheck.uniqueId);
        else if (paycheck.voided && hasLine(true) && m_whole.contains(paycheck.uniqueId))
            throw Finding("deposits of a void paycheck", std::to_string(paycheck.id));
    }
}

// The step reaches a service that takes its request, but whose response is lost.
void Walk::LoseResponse() {
    using Pass = LocalService::Pass;
    struct Exchange {
        Arguments step;
        Pass pass;
    };
    static const std::array payroll{
        Exchange{{"pay"}, Pass::Update}, Exchange{{"pay"}, Pass::Data}, Exchange{{"send"}, Pass::Update},
        Exchange{{"send"}, Pass::Data}, Exchange{{"update"}, Pass::Update}};
    if (UserId().empty()) return;
    Exchange exchange = OneOf(payroll);
    if (Pick(3) == 0) {
        if (m_company == "bakery") exchange = {{"pay-vendors"}, Pass::Vendors};
        else if (m_company == "bookshop") exchange = {{"pay-taxes"}, Pass::EFile};
        else exchange = {{"enrol", OneOf(enrolments)}, Pass::Page};
    }
    m_servicesChanged |= exchange.pass == Pass::Page;
    WithService([&](LocalService& service) {
        std::string signIn;
        std::getline(std::ifstream(m_clerk.state + "/authorization"), signIn);
        service.SignIn(signIn);
        service.Misbehave("cut", 1, exchange.pass);
        Note("coproc build/run/app/payroll-service state/service; read -ru ${COPROC[0]} _ port _; printf '%b\\n' " +
             Quoted("clock\t" + std::to_string(Now())) + " \"sign in\\t$(cut -d' ' -f2- state/authorization)\" " +
             Quoted("misbehave\tcut\t1\t" + std::to_string(static_cast<int>(exchange.pass))) + " >&${COPROC[1]}");
        Do(exchange.step, service.Address());
        Note("kill $COPROC_PID; wait");
    });
    Observe();
}

// `act` has the provider change something, and returns what.
void Walk::AsProvider(const std::function<std::string(LocalService&)>& act) {
    if (UserId().empty()) return;
    WithService([&](LocalService& service) {
        const std::string what = act(service);
        if (service.LastCommand().empty()) return;
        Note("printf '%b\\n' " + Quoted("clock\t" + std::to_string(Now())) + " " + Quoted(service.LastCommand()) +
             " | build/run/app/payroll-service state/service   # " + what);
    });
    Observe();
}

// A company without the tax service takes none of the staff's changes.
void Walk::StaffWork() {
    if (!IsWhole()) return;
    AsProvider([&](LocalService& service) {
        Provider provider(service, UserId());
        const std::string what = provider.Work(m_random(), Now());
        Merge(m_ofStaff, provider.Added());
        Merge(m_notPaidByService, provider.Added());
        return what;
    });
}

void Walk::StartTaxService() {
    const std::string start = Written(Pick(2) ? m_day : DateAdd(m_day, 20));
    AsProvider([&](LocalService& service) {
        m_servicesChanged = true;
        host::Staff(service, UserId()).StartTaxService(start);
        return "the tax service starts on " + start;
    });
}

// The company learns of it with its next exchange.
void Walk::ProviderChangesService() {
    using Status = LocalService::Status;
    struct Change {
        const char* what;
        void (*make)(LocalService&, const std::string& userId);
    };
    static constexpr Change changes[] = {
        {"ends direct deposit", [](auto& service, auto& id) { service.SetServices(id, Status::Terminated, {}); }},
        {"starts direct deposit", [](auto& service, auto& id) { service.SetServices(id, Status::Active, {}); }},
        {"ends the tax service", [](auto& service, auto& id) { service.SetServices(id, {}, Status::Terminated); }},
        {"ends deposits to vendors",
         [](auto& service, auto& id) { service.SetVendorDeposits(id, Status::Terminated); }},
        {"starts deposits to vendors", [](auto& service, auto& id) { service.SetVendorDeposits(id, Status::Active); }},
    };
    const Change& change = OneOf(changes);
    AsProvider([&](LocalService& service) {
        m_servicesChanged = true;
        change.make(service, UserId());
        return std::string(change.what);
    });
}

void Walk::AgenciesDecide() {
    static constexpr std::array decisions{"acknowledge", "reject"};
    Do({"efile-sync", OneOf(decisions)});
}

// --- copies of the company file

// `keepsBoth`: the two copies are used in turn. Otherwise the present one is lost.
void Walk::UseOtherCopy(bool keepsBoth) {
    const std::string copy = File() + ".copy", present = File() + ".present";
    const std::string file = "state/" + m_company + ".company"; // as it is typed
    if (!std::filesystem::exists(File())) return;
    if (!std::filesystem::exists(copy) || (!keepsBoth && Pick(2))) {
        CopyCompanyFile(File(), copy);
        Note("rm -rf copy; mkdir copy; cp " + file + "{,-wal} copy");
        return;
    }
    if (keepsBoth) CopyCompanyFile(File(), present);
    CopyCompanyFile(copy, File());
    if (keepsBoth) CopyCompanyFile(present, copy);
    Note((keepsBoth ? "mkdir new; cp " + file + "{,-wal} new; " : "") + "rm " + file + "{,-wal,-shm}; cp copy/* state" +
         (keepsBoth ? "; rm -r copy; mv new copy" : "") + "; sleep 1");
    // Two copies that write in the same second give different records the same unique ID, which only a test can do.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    m_lacksPayroll = true;
    m_withdrawn.clear();
    ForgetIds();
}

// The company file has lost service IDs. What the service has then comes back as new records.
void Walk::ForgetIds() {
    m_restored = true;
    m_edits.FileIsLost(File());
    NoteServiceIds();
}

void Walk::NoteServiceIds() {
    if (UserId().empty()) return;
    WithService([&](const LocalService& service) {
        const host::ServiceHoldings held = service.Holdings(UserId());
        for (const auto& paycheck : held.paychecks) {
            m_beforeRestore.paychecks.insert(paycheck.id);
            m_beforeRestore.undated.insert(paycheck.id);
        }
        for (const auto& transaction : held.transactions) m_beforeRestore.transactions.insert(transaction.id);
    });
}

// --- what must hold

// The service has the whole payroll.
bool Walk::IsWhole() const { return IsOneOf(m_company, {"bakery", "cafe"}) && !m_servicesChanged; }

Uploads Walk::WhatIsSent() const {
    if (m_company == "garage" || (m_company == "bookshop" && !m_servicesChanged) || (IsWhole() && m_uploadsToCloud))
        return Uploads::AllInUse;
    return IsWhole() ? Uploads::All : Uploads::Deposits;
}

bool Walk::FollowAdvice(const std::string& message) {
    static const std::regex command("\\./run ((?:[a-zA-Z0-9_=/-]+ ){1,6}?)(bakery|garage|bookshop|florist|cafe)");
    std::string oneLine = message;
    std::ranges::replace(oneLine, '\n', ' ');
    bool followed = false, stillFails = true;
    for (std::sregex_iterator found(oneLine.begin(), oneLine.end(), command), end; found != end; ++found) {
        std::istringstream words((*found)[1]);
        Arguments step;
        for (std::string word; words >> word;) step.push_back(word);
        if (step.front() == "reset") throw Finding("bad advice", message);
        const bool needsNumber = std::ranges::find(step, "NUMBER") != step.end();
        const bool isVoid = needsNumber && step.front() == "void";
        if ((needsNumber && !isVoid) || step.front() == "pay" || step.front() == "paychecks") continue;
        if (!isVoid) {
            const Outcome outcome = Do(step);
            stillFails = outcome.code != 0;
            RepeatVoid(outcome.text);
        } else if (stillFails) {
            VoidThoseThatWait(message);
        }
        followed = true;
    }
    return followed;
}

void Walk::VoidThoseThatWait(const std::string& message) {
    static const std::regex waiting("\n +(\\d+) +\\d\\d/\\d\\d/\\d{4} [^\n]* waits to be sent");
    std::set<std::string> numbers;
    for (std::sregex_iterator found(message.begin(), message.end(), waiting), end; found != end; ++found)
        numbers.insert((*found)[1]);
    for (const std::string& number : numbers) Do({"void", number});
}

// Returns whether the message names a void that this copy of the company file lacks.
bool Walk::RepeatVoid(const std::string& message) {
    static const std::regex lacking(
        "Paycheck \\d+ \\((.+)\\) of (\\d+)-(\\d+)-(\\d+) is void at the payroll service, but not");
    std::smatch found;
    if (!std::regex_search(message, found, lacking)) return false;
    const DateType32 date(std::stoi(found[3]), std::stoi(found[4]), std::stoi(found[2]));
    const std::string condition = " AND NOT isVoid AND t.date = " + std::to_string(date.Raw());
    for (const std::string& number : m_clerk.Sql(
             "SELECT t.rec FROM trans t JOIN name n ON n.rec = payee WHERE t.view = " + std::to_string(TVIEW_PAYCHECK) +
                 " AND n.name = '" + found[1].str() + "'" + condition,
             m_company))
        Do({"void", number});
    return true;
}

// The bookshop's payroll goes in batches, and what is due to the agencies by itself.
Outcome Walk::PayOrSend() {
    if (m_company != "bookshop") return Do({"pay"});
    const Outcome synced = Do({"efile-sync"});
    // This is so once its tax service has ended.
    m_filesOnPaper = synced.Has("The company does not pay or file electronically.") ||
                     synced.Has("The company no longer pays or files electronically.");
    if (synced.code != 0 && !m_filesOnPaper) throw Finding("efile-sync", synced.text);
    if (HasBothServices()) return Do({"pay"});
    constexpr std::int32_t mostBatches = 20;
    Outcome sent = Do({"send"});
    for (std::int32_t i = 0; i < mostBatches && sent.code == 0 && sent.Has("uploads the next batch."); ++i)
        sent = Do({"send"});
    return sent;
}

void Walk::PayAndCompare(bool needsConfirmation) {
    std::string said;
    for (const char* const repair : {"update", "verify", "send", "update", "verify", ""}) {
        const Outcome outcome = PayOrSend();
        if (outcome.code == 0) {
            const bool someAreTooOld = outcome.Has("Everything else is sent.");
            if (someAreTooOld) Do({"verify"});
            const bool vendorsWait = outcome.Has("These vendor payments still wait"); // until they can be paid again
            const bool isSent =
                !vendorsWait && (someAreTooOld || outcome.Has("All is sent.") || m_company == "bookshop");
            if (isSent) CheckThatNothingWaits();
            if (outcome.Has("  written")) CheckWithdrawnPeriods();
            CheckYear();
            CheckWithdrawals();
            if (!CheckConfirmation(outcome.text) && needsConfirmation)
                throw Finding("no confirmation to compare", outcome.text);
            return Compare(isSent);
        }
        said = outcome.text;
        if (!FollowAdvice(said) && *repair != '\0') Do({repair});
    }
    throw Finding("cannot pay", said);
}

// Returns an employee and pay period with two direct deposits, or with one and a check, or "".
std::string Walk::PaidTwice(const host::ServiceHoldings& held) const {
    std::set<std::pair<std::int64_t, std::string>> paid;
    std::set<std::string> deposited, periods; // the first by unique ID and by service ID
    for (const auto& paycheck : held.paychecks) {
        if (paycheck.voided || m_notPaidByService.paychecks.contains(paycheck.id)) continue;
        if (std::ranges::find(paycheck.lines, "DIRDEPLINE", &host::ServiceHoldings::Line::kind) == paycheck.lines.end())
            continue;
        const auto period = m_periods.find(paycheck.uniqueId);
        const std::string paidFor = period == m_periods.end() || m_keepsPaidPeriods ? paycheck.date : period->second;
        if (!paid.emplace(paycheck.person, paidFor).second)
            return "person " + std::to_string(paycheck.person) + " on " + paycheck.date + " for " + paidFor;
        deposited.insert({paycheck.uniqueId, std::to_string(paycheck.id)});
        if (period != m_periods.end()) periods.insert(period->second);
    }
    std::string found;
    if (m_keepsPaidPeriods && m_restored) return found; // written before it learned of the others
    Reader(File()).Each(
        "SELECT rec || '-' || timeStamp, payrollServiceID, 'employee ' || payee || ' until ' || payPeriodEnd FROM "
        "trans WHERE NOT isVoid AND NOT isDraft AND view = " +
            std::to_string(TVIEW_PAYCHECK),
        [&](const Reader::Row& row) {
            if (!deposited.contains(row.Text(0)) && !deposited.contains(row.Text(1)) && periods.contains(row.Text(2)))
                found = row.Text(2) + ", also by paycheck " + row.Text(0);
        });
    return found;
}

// Returns a void paycheck of this year that the service still pays, or whose taxes it keeps, or "".
std::string Walk::PaidThoughVoid(const host::ServiceHoldings& held) const {
    static const std::regex isActive("\n  (DD|TFP) +ACTIVE");
    std::string found;
    if (!std::regex_search(Status(), isActive)) return found; // the void waits for the company's return
    Reader(File()).Each(
        // An older copy does not know that another one has sent the paycheck.
        "SELECT rec || '-' || timeStamp FROM trans WHERE isVoid AND view = " + std::to_string(TVIEW_PAYCHECK) +
            (m_restored ? " AND payrollEverSent <> 0" : "") + " AND date > " +
            std::to_string(DateType32(1, 1, m_day.GetFullYear()).Raw()),
        [&](const Reader::Row& row) {
            const auto paycheck =
                std::ranges::find(held.paychecks, row.Text(0), &host::ServiceHoldings::Entry::uniqueId);
            if (paycheck != held.paychecks.end() && !paycheck->voided && !paycheck->withoutPin &&
                !m_notPaidByService.paychecks.contains(paycheck->id) && !m_paidByCompany.contains(row.Text(0)))
                found = row.Text(0);
        });
    return found;
}

// `isSent`: nothing may wait any more.
void Walk::Compare(bool isSent) {
    const std::string id = UserId();
    if (id.empty()) return;
    WithService([&](const LocalService& service) {
        const auto expectNone = [](const char* kind, const std::string& found) {
            if (!found.empty()) throw Finding(kind, found);
        };
        const auto first = [](const Entries& entries) { return entries.empty() ? "" : entries.front(); };
        if (m_company == "bookshop") {
            std::vector<host::EFileSubmission> submissions;
            for (const std::string& account : Accounts())
                std::ranges::copy(service.EFileSubmissions(account), std::back_inserter(submissions));
            Entries violations = TaxViolations(File(), submissions);
            // The void that another copy has sent replaces a rejected payment, and has no e-file status. After
            // the end of the service a copy gets no payments that it lacks. One that lacks a void owes more, as does a
            // company after a correction, and pays the rest in addition.
            const Entries paid = TaxEntriesOfService(submissions);
            const auto isRest = [&](const std::string& one) {
                static const std::regex amount(", \\d+ cents");
                std::smatch found;
                return one.starts_with("twice for") && std::regex_search(one, found, amount) &&
                       std::ranges::count_if(
                           paid, [&](const auto& entry) { return entry.find(found[0]) != entry.npos; }) < 2;
            };
            if (m_restored || m_corrected) std::erase_if(violations, isRest);
            if (m_restored)
                std::erase_if(violations, [this](const std::string& one) {
                    return one.starts_with("the company file lacks check") &&
                           (m_filesOnPaper || one.find(", void,") != one.npos);
                });
            expectNone("taxes", first(violations));
        }
        const host::ServiceHoldings held = service.Holdings(id);
        if (!m_mayPayTwice) expectNone("paid twice", PaidTwice(held));
        expectNone("paid though void", PaidThoughVoid(held));
        expectNone("undone", first(m_edits.Undone(File(), {})));
        if (m_deposits.Withdrawn() != m_deposits.Ordered())
            throw Finding("deposits", std::to_string(m_deposits.Withdrawn()) + " cents withdrawn for deposits of " +
                                          std::to_string(m_deposits.Ordered()));
        if (m_company == "bookshop" && m_servicesChanged) return;
        if (!m_restored || IsWhole()) expectNone("differences", DifferencesTo(held));
        else expectNone("not at the service", NotAtService(held));
        if (isSent) expectNone("left over", first(LeftOvers(File(), WhatIsSent())));
        if (m_company != "bakery" || m_restored || !isSent) return;
        expectNone("vendor payments",
                   Differences({VendorEntriesOfFile(File()), {}}, VendorEntriesOfService(service.VendorPayments(id))));
    });
}

// Whether an older copy was used or not: the service has each deposit that the company file takes for sent.
std::string Walk::NotAtService(const host::ServiceHoldings& held) const {
    StaffRecords downloaded = m_ofStaff;
    Merge(downloaded, m_beforeRestore);
    std::set<std::string> known;
    // The void of a paycheck from before a new enrolment gets a new ID, but keeps the unique ID.
    const auto head = [this](const std::string& entry) {
        const std::size_t beforePerson = entry.find(',');
        if (!m_hasNewIds) return entry.substr(0, entry.find(',', beforePerson + 1));
        const std::size_t beforeUniqueId = entry.rfind(' ', beforePerson);
        const bool hasUniqueId = beforeUniqueId + 1 != beforePerson;
        return hasUniqueId ? entry.substr(beforeUniqueId, beforePerson - beforeUniqueId)
                           : entry.substr(0, beforePerson);
    };
    // A first upload gives the service's paycheck the ID of one that an update has added here, with a unique ID of its
    // own. So the ID, the person and the date are enough.
    const auto withoutUniqueId = [](const std::string& entry) {
        const std::size_t beforePerson = entry.find(','), beforeDate = entry.find(',', beforePerson + 1);
        return entry.substr(0, entry.rfind(' ', beforePerson)) +
               entry.substr(beforePerson, entry.find(',', beforeDate + 1) - beforePerson);
    };
    for (const std::string& entry : EntriesOfService(held, Uploads::Deposits, downloaded))
        known.insert({head(entry), withoutUniqueId(entry)});
    // The entries of what was there before the restore have no unique IDs.
    for (const auto& paycheck : held.paychecks)
        if (m_hasNewIds) known.insert(" " + paycheck.uniqueId);
    // No update names a paycheck that another copy has deleted, so an older copy keeps it.
    const auto isDeleted = [&](const std::string& entry) {
        return std::ranges::any_of(held.deleted.paychecks, [&](std::int64_t id) {
            return entry.starts_with("paycheck " + std::to_string(id) + " ");
        });
    };
    std::string missing;
    for (const std::string& entry : EntriesOfFile(File(), Uploads::Deposits, downloaded).all)
        if (entry.starts_with("paycheck") && !entry.ends_with(";") && !known.contains(head(entry)) &&
            !known.contains(withoutUniqueId(entry)) && !isDeleted(entry))
            missing += entry + "\n";
    return missing;
}

std::string Walk::DifferencesTo(const host::ServiceHoldings& held) const {
    StaffRecords downloaded = m_ofStaff;
    Merge(downloaded, m_beforeRestore);
    // Once a tax service has started, no send takes changes of earlier years.
    if (m_servicesChanged) downloaded.firstPayday = std::to_string(m_day.GetFullYear());
    Books file = EntriesOfFile(File(), WhatIsSent(), downloaded);
    Entries service = EntriesOfService(held, WhatIsSent(), downloaded);
    if (!m_servicesChanged) return Differences(file, service);
    std::erase_if(file.all, std::not_fn(IsDeposit));
    // A first upload after the end of direct deposit leaves the deposits out.
    for (const std::int64_t id : m_notPaidByService.paychecks)
        std::erase_if(file.all, [head = "paycheck " + std::to_string(id) + " "](const std::string& entry) {
            return entry.starts_with(head);
        });
    std::erase_if(file.all, [&](const std::string& entry) {
        return std::ranges::any_of(m_untold, [&](const std::string& one) { return entry.find(one) != entry.npos; });
    });
    // The service also keeps what it got before the company left it and came back.
    std::erase_if(service, [&](const std::string& entry) { return !std::ranges::binary_search(file.all, entry); });
    return Differences(file, service);
}
