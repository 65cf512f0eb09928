#include "tests/simulation/walk.h"

#include "app/example/services.h"
#include "app/host/staff.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "tests/program/signupscript.h"
#include "tests/simulation/paymentbooks.h"
#include "tests/simulation/provider.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <regex>
#include <sstream>
#include <utility>

namespace {

using host::LocalService;

constexpr std::int32_t year = 2025;
constexpr DateType32 signUpDay(5, 20, year);

std::string Written(DateType32 date) {
    return Util::FormatText("%d-%02d-%02d", date.GetYear(), date.GetMonth(), date.GetDay());
}

std::string WithoutHyphens(std::string date) {
    std::erase(date, '-');
    return date;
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

// With its log, which a step that was killed leaves behind.
void CopyCompanyFile(const std::string& from, const std::string& to) {
    std::filesystem::remove(to + "-shm");
    for (const char* const part : {"", "-wal"}) {
        std::filesystem::remove(to + part);
        if (std::filesystem::exists(from + part)) std::filesystem::copy_file(from + part, to + part);
    }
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
        {"first upload", 1, [](Walk& walk) { walk.SendBalance(); }},
        {"pay-vendors", 3, [](Walk& walk) { walk.Do({"pay-vendors"}); }, "bakery"},
        {"pay-taxes", 4, [](Walk& walk) { walk.Do({"pay-taxes"}); }, "bookshop"},
        {"file-form", 4, [](Walk& walk) { walk.FileForm(); }, "bookshop"},
        {"days pass", 7, [](Walk& walk) { walk.DaysPass(); }},
        {"older copy", 2, [](Walk& walk) { walk.UseOtherCopy(false); }},
        {"other copy", 1, [](Walk& walk) { walk.UseOtherCopy(true); }},
        {"lost response", 4, [](Walk& walk) { walk.LoseResponse(); }},
        {"staff", 3, [](Walk& walk) { walk.StaffWork(); }},
        {"tax service starts", 1, [](Walk& walk) { walk.StartTaxService(); }},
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
    if (company == "cafe") SignUp();
    if (company == "florist") {
        Do({"enrol", "direct-deposit"});
        Do({"enrol", "direct-deposit"});
    }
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
    const Outcome outcome =
        m_clerk.Pipe({"sign-up", m_company},
                     SignUpScript::Whole(SignUpScript::QuarterFrom(totals), SignUpScript::TaxesDue(stateTaxes)));
    if (outcome.code != 0) throw Finding("sign-up", outcome.text);
    m_commands.push_back("# on " + m_clerk.today + " the cafe signs up for the tax service");
}

Outcome Walk::Do(Arguments step, const std::string& service) {
    step.push_back(m_company);
    std::string command =
        "PAYROLL_TODAY=" + m_clerk.today + (service.empty() ? "" : " PAYROLL_SERVICE=$ADDRESS") + " ./run";
    for (const std::string& word : step) command += " " + word;
    m_commands.push_back(command);
    const Outcome outcome = m_clerk.Do(step, service);
    std::string typed;
    for (const std::string& line : m_clerk.Typed())
        typed += (typed.empty() ? "" : ", ") + (line.empty() ? "Enter" : line);
    if (!typed.empty()) m_commands.back() += "   # type: " + typed;
    if (std::getenv("SIMULATION_TALKS")) std::cout << "$ " << m_commands.back() << "\n" << outcome.text << std::endl;
    CheckOutcome(step, outcome);
    if (step.front() == "account") m_uploadsToCloud = true;
    if (IsOneOf(step.front(), {"feature", "enrol"})) m_mayPayTwice |= m_lacksPayroll;
    if (outcome.Has("The exchange with the payroll service is complete.")) m_lacksPayroll = false;
    const bool staysHere = IsOneOf(step.front(), {"void", "delete", "verify", "checkup", "correct", "command"});
    if (service.empty() && !staysHere) Observe();
    return outcome;
}

void Walk::CheckOutcome(const Arguments& step, const Outcome& outcome) const {
    constexpr std::int32_t usageError = 2, interrupted = 130;
    const bool isKnown = outcome.code >= 0 && (outcome.code <= usageError || outcome.code == interrupted);
    if (!isKnown || outcome.Has("Sanitizer") || outcome.Has("runtime error:"))
        throw Finding("crash", std::to_string(outcome.code) + " " + outcome.text);
    if (outcome.code == usageError) throw Finding("refused as wrong usage", outcome.text);
    // After a successful send, an update that was not fetched can wait.
    if (outcome.code != 0 || outcome.Has("All is sent.")) return;
    if (!IsOneOf(step.front(), {"pay", "send", "update", "verify", "pay-vendors", "pay-taxes"})) return;
    static const std::regex failure("[^\n]*(could not|cannot be|failed|refused)[^\n]*");
    if (std::smatch line; std::regex_search(outcome.text, line, failure))
        throw Finding("success after a failure", line[0]);
}

void Walk::CheckThatNothingWaits() {
    if (m_company == "bookshop") return; // it sends one batch at a time
    const Outcome status = m_clerk.Run({"status", m_company});
    const std::size_t marks = status.text.find("Marked to send");
    if (marks == std::string::npos) throw Finding("status", "does not show what waits\n" + status.text);
    static const std::regex appliedFor("TFP +(APPLIED|VERIFIED)"); // its first upload takes the payroll items
    const bool itemsWait = std::regex_search(status.text, appliedFor);
    std::istringstream lines(status.text.substr(marks));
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
    static constexpr std::array services{"direct-deposit", "vendors", "tax-service"};
    m_servicesChanged = true;
    Do({"enrol", OneOf(services)});
}

void Walk::SendBalance() {
    const std::string day = DateToString(m_day, FourDigitYear).str();
    m_servicesChanged = true;
    const Outcome sent =
        Do({"command", "send_payroll_balance_file", "earlySignup=false", "fileThisQtr=true", "initialDate=" + day});
    if (sent.code == 0) {
        // It sends what was withdrawn as the company's own payments, and deposits that were paid in other ways.
        m_deposits = {};
        WithService([&](const LocalService& service) {
            for (const auto& paycheck : service.Holdings(UserId()).paychecks)
                m_notPaidByService.paychecks.insert(paycheck.id);
        });
    }
    Observe();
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

void Walk::ChangeFeature() {
    static constexpr std::array features{"DD", "TFP", "DD4V"};
    static constexpr std::array statuses{"TERMINATED", "APPLIED", "VERIFIED", "NO", "ACTIVE"};
    const std::string feature = OneOf(features);
    m_servicesChanged = true;
    Do({"feature", feature, OneOf(statuses)});
    static constexpr std::array meanwhile{"pay", "send", "update"};
    if (Pick(2)) Do({OneOf(meanwhile)});
    if (Pick(4)) Do({"feature", feature, "ACTIVE"});
}

// --- the service, its staff and the agencies

std::string Walk::UserId() const {
    const std::string accounts = m_clerk.state + "/service";
    if (!std::filesystem::exists(accounts)) return "";
    const example::Subscription* const known = SubscriptionOf(m_company);
    std::vector<std::string> found;
    for (const auto& file : std::filesystem::directory_iterator(accounts)) {
        const std::string id = file.path().stem();
        const bool isExample =
            std::ranges::any_of(example::subscriptions, [&](const auto& one) { return one.userId == id; });
        const bool isOther = isExample && !(known && known->userId == id);
        if (file.path().extension() == ".account" && !isOther) found.push_back(id);
    }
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

void Walk::Observe() {
    const std::string id = UserId();
    if (id.empty()) return;
    if (!m_userId.empty() && id != m_userId) {
        m_deposits = {};
        m_restored = true; // the new account lacks what the old one has
    }
    m_userId = id;
    WithService([&](const LocalService& service) {
        const host::ServiceHoldings held = service.Holdings(id);
        m_deposits.Observe(held, m_notPaidByService, m_day);
    });
}

// The step reaches a service that takes its request, but whose response is lost.
void Walk::LoseResponse() {
    static constexpr std::array steps{"pay", "send", "update"};
    if (UserId().empty()) return;
    const bool paysVendors = m_company == "bakery" && Pick(3) == 0;
    const auto pass = paysVendors ? LocalService::Pass::Vendors : static_cast<LocalService::Pass>(1 + Pick(2));
    WithService([&](LocalService& service) {
        std::string signIn;
        std::getline(std::ifstream(m_clerk.state + "/authorization"), signIn);
        service.SignIn(signIn);
        service.Misbehave("cut", 1, pass);
        m_commands.push_back("# a service started by hand loses its response: misbehave\tcut\t1\t" +
                             std::to_string(static_cast<int>(pass)));
        Do({paysVendors ? "pay-vendors" : OneOf(steps)}, service.Address());
    });
    Observe();
}

// A company without the tax service takes none of the staff's changes.
void Walk::StaffWork() {
    if (UserId().empty() || !IsWhole()) return;
    WithService([&](LocalService& service) {
        Provider provider(service, UserId());
        m_commands.push_back("# the provider's staff: " + provider.Work(m_random(), Now()));
        Merge(m_ofStaff, provider.Added());
        Merge(m_notPaidByService, provider.Added());
    });
    Observe();
}

void Walk::StartTaxService() {
    if (UserId().empty()) return;
    const std::string start = Written(Pick(2) ? m_day : DateAdd(m_day, 20));
    m_servicesChanged = true;
    WithService([&](LocalService& service) { host::Staff(service, UserId()).StartTaxService(start); });
    m_commands.push_back("printf 'start tax service\\t" + UserId() + "\\t" + WithoutHyphens(start) +
                         "\\n' | build/run/app/payroll-service state/service");
}

void Walk::AgenciesDecide() {
    static constexpr std::array decisions{"acknowledge", "reject"};
    Do({"efile-sync", OneOf(decisions)});
}

// --- copies of the company file

// `keepsBoth`: the two copies are used in turn. Otherwise the present one is lost.
void Walk::UseOtherCopy(bool keepsBoth) {
    const std::string copy = File() + ".copy", present = File() + ".present";
    if (!std::filesystem::exists(File())) return;
    if (!std::filesystem::exists(copy) || (!keepsBoth && Pick(2))) {
        CopyCompanyFile(File(), copy);
        m_commands.push_back("cp state/" + m_company + ".company copy");
        return;
    }
    if (keepsBoth) CopyCompanyFile(File(), present);
    CopyCompanyFile(copy, File());
    if (keepsBoth) CopyCompanyFile(present, copy);
    m_commands.push_back(std::string(keepsBoth ? "cp state/C.company new; cp copy state/C.company; mv new copy"
                                               : "cp copy state/C.company") +
                         "   # C = " + m_company);
    m_restored = m_lacksPayroll = true;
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
    if (m_company == "garage" || (IsWhole() && m_uploadsToCloud)) return Uploads::AllInUse;
    return IsWhole() ? Uploads::All : Uploads::Deposits;
}

bool Walk::FollowAdvice(const std::string& message) {
    static const std::regex command("\\./run ((?:[a-zA-Z0-9_=/-]+ ){1,6}?)(bakery|garage|bookshop|florist|cafe)");
    std::string oneLine = message;
    std::ranges::replace(oneLine, '\n', ' ');
    bool followed = false;
    for (std::sregex_iterator found(oneLine.begin(), oneLine.end(), command), end; found != end; ++found) {
        std::istringstream words((*found)[1]);
        Arguments step;
        for (std::string word; words >> word;) step.push_back(word);
        if (step.front() == "reset") throw Finding("bad advice", message);
        const bool needsNumber = std::ranges::find(step, "NUMBER") != step.end();
        if (needsNumber || step.front() == "pay" || step.front() == "paychecks") continue;
        Do(step);
        followed = true;
    }
    return followed;
}

void Walk::PayAndCompare() {
    const char* const payStep = m_company == "bookshop" ? "send" : "pay";
    std::string said;
    for (const char* const repair : {"update", "verify", "send", "update", "verify", ""}) {
        const Outcome outcome = Do({payStep});
        if (outcome.code == 0) {
            const bool someAreTooOld = outcome.Has("Everything else is sent.");
            if (someAreTooOld) Do({"verify"});
            const bool isSent = someAreTooOld || outcome.Has("All is sent.");
            if (isSent) CheckThatNothingWaits();
            return Compare(isSent);
        }
        said = outcome.text;
        // The provider has ended all services of the company.
        if (m_servicesChanged && outcome.Has("has no payroll service that takes its payroll")) return;
        if (!FollowAdvice(said) && *repair != '\0') Do({repair});
    }
    throw Finding("cannot pay", said);
}

// Returns an employee and date with two direct deposits, or "".
std::string Walk::PaidTwice(const host::ServiceHoldings& held) const {
    std::set<std::pair<std::int64_t, std::string>> paid;
    for (const auto& paycheck : held.paychecks) {
        if (paycheck.voided || m_notPaidByService.paychecks.contains(paycheck.id)) continue;
        if (std::ranges::find(paycheck.lines, "DIRDEPLINE", &host::ServiceHoldings::Line::kind) == paycheck.lines.end())
            continue;
        if (!paid.emplace(paycheck.person, paycheck.date).second)
            return "person " + std::to_string(paycheck.person) + " on " + paycheck.date;
    }
    return "";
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
            if (!m_restored) expectNone("taxes", first(TaxViolations(File(), service.EFileSubmissions(id))));
            return;
        }
        const host::ServiceHoldings held = service.Holdings(id);
        if (!m_mayPayTwice) expectNone("paid twice", PaidTwice(held));
        if (m_deposits.Withdrawn() != m_deposits.Ordered())
            throw Finding("deposits", std::to_string(m_deposits.Withdrawn()) + " cents withdrawn for deposits of " +
                                          std::to_string(m_deposits.Ordered()));
        if (!m_restored || IsWhole()) expectNone("differences", DifferencesTo(held));
        if (isSent) expectNone("left over", first(LeftOvers(File(), WhatIsSent())));
        if (m_company != "bakery" || m_restored) return;
        expectNone("vendor payments",
                   Differences({VendorEntriesOfFile(File()), {}}, VendorEntriesOfService(service.VendorPayments(id))));
    });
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
    // The service also keeps what it got before the company left it and came back.
    std::erase_if(service, [&](const std::string& entry) { return !std::ranges::binary_search(file.all, entry); });
    return Differences(file, service);
}
