#include "app/host/localservice.h"

#include "app/service/fields.h"
#include "host/windows/clock.h"
#include "host/windows/http.h"

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <stdexcept>
#include <thread>

extern char** environ;

namespace host {
namespace {

using namespace std::chrono_literals;
using Tokens = std::vector<std::string>;

constexpr const char* serviceEnded = "The local payroll service ended unexpectedly. Run the step again.";

// One end of a socket pair between two processes.
class SocketEnd {
public:
    ~SocketEnd() { Close(); }
    SocketEnd() = default;
    SocketEnd(const SocketEnd&) = delete;
    SocketEnd& operator=(const SocketEnd&) = delete;

    static void Connect(SocketEnd& one, SocketEnd& other) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
            throw std::runtime_error("The local payroll service cannot be started: the system has no socket left. "
                                     "Close some programs and try again.");
        one.m_end = ends[0];
        other.m_end = ends[1];
    }
    int Get() const { return m_end; }
    void Close() {
        if (m_end >= 0) close(m_end);
        m_end = -1;
    }

private:
    int m_end = -1;
};

std::int64_t Number(const std::string& token) { return std::stoll(token); }

ServiceHoldings::Entry ReadEntry(const Tokens& tokens) {
    return {.id = Number(tokens.at(1)),
            .uniqueId = tokens.at(2),
            .person = Number(tokens.at(3)),
            .date = tokens.at(4),
            .cents = Number(tokens.at(5)),
            .type = static_cast<std::uint16_t>(Number(tokens.at(6))),
            .voided = tokens.at(7) == "Y"};
}

// Parses the output of the "holdings" command line by line; an entry's pay lines follow the entry.
class HoldingsReader {
public:
    explicit HoldingsReader(ServiceHoldings& to) : m_to(to) {}

    void Take(const Tokens& tokens) {
        const std::string& what = tokens.at(0);
        if (what == "next") {
            m_to.token = Number(tokens.at(1));
            m_to.next = {Number(tokens.at(2)), Number(tokens.at(3)), Number(tokens.at(4)), Number(tokens.at(5))};
        } else if (what == "legal name") {
            m_to.legalName = tokens.at(1);
        } else if (what == "person") {
            m_to.people.push_back({Number(tokens.at(1)), tokens.at(2), tokens.at(3), tokens.at(4) == "Y"});
        } else if (what == "item") {
            m_to.items.push_back({Number(tokens.at(1)), tokens.at(2), tokens.at(3), tokens.at(4)});
        } else if (what == "paycheck" || what == "transaction") {
            m_entries = what == "paycheck" ? &m_to.paychecks : &m_to.transactions;
            m_entries->push_back(ReadEntry(tokens));
        } else if (what == "line") {
            m_entries->back().lines.push_back({tokens.at(1), Number(tokens.at(2)), Number(tokens.at(3))});
        } else if (what == "deposited") { // follows its paycheck
            m_to.paychecks.back().deposited = Number(tokens.at(1));
        } else if (what == "without pin") { // follows its record
            if (tokens.at(1) == "person") m_to.people.back().withoutPin = true;
            if (tokens.at(1) == "item") m_to.items.back().withoutPin = true;
            if (tokens.at(1) == "paycheck") m_to.paychecks.back().withoutPin = true;
        } else if (what == "deleted") {
            DeletedOf(tokens.at(1)).push_back(Number(tokens.at(2)));
        }
    }

private:
    std::vector<std::int64_t>& DeletedOf(const std::string& kind) {
        if (kind == "person") return m_to.deleted.people;
        if (kind == "item") return m_to.deleted.items;
        return kind == "paycheck" ? m_to.deleted.paychecks : m_to.deleted.transactions;
    }

    ServiceHoldings& m_to;
    std::vector<ServiceHoldings::Entry>* m_entries = nullptr;
};

} // namespace

std::int64_t ServiceHoldings::NetPay() const {
    std::int64_t sum = 0;
    for (const Entry& paycheck : paychecks) sum += paycheck.voided ? 0 : paycheck.cents;
    return sum;
}

std::int64_t ServiceHoldings::Deposited() const {
    std::int64_t sum = 0;
    for (const Entry& paycheck : paychecks) sum += paycheck.deposited;
    return sum;
}

const ServiceHoldings::Entry* ServiceHoldings::Paycheck(std::int64_t id) const {
    const auto found = std::ranges::find(paychecks, id, &Entry::id);
    return found == paychecks.end() ? nullptr : &*found;
}

std::int64_t VendorHoldings::Paid() const {
    std::int64_t sum = 0;
    for (const Payment& payment : payments) sum += payment.state == State::Cancelled ? 0 : payment.cents;
    return sum;
}

std::int64_t VendorHoldings::Fees() const {
    std::int64_t sum = 0;
    for (const Fee& fee : fees) sum += fee.cents;
    return sum;
}

class LocalService::Process {
public:
    explicit Process(const std::string& folder) {
        SocketEnd other;
        SocketEnd::Connect(m_line, other);
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_adddup2(&actions, other.Get(), STDIN_FILENO);
        posix_spawn_file_actions_adddup2(&actions, other.Get(), STDOUT_FILENO);
        std::string program = PAYROLL_SERVICE;
        std::string place = folder;
        char* const arguments[] = {program.data(), place.data(), nullptr};
        const int error = posix_spawn(&m_id, program.c_str(), &actions, nullptr, arguments, environ);
        posix_spawn_file_actions_destroy(&actions);
        if (error != 0)
            throw std::runtime_error("The local payroll service cannot be started. Build " + program + " again.");
        other.Close();
        try {
            const Tokens ready = fields::Split(ReadLine());
            port = static_cast<std::uint16_t>(std::stoi(ready.at(1)));
            authority = ready.at(2);
        } catch (const std::exception&) {
            End();
            throw std::runtime_error("The local payroll service did not start. Check that the folder " + folder +
                                     " can be written, then try again.");
        }
    }
    ~Process() { End(); }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    std::vector<std::string> RunCommand(std::string order) {
        order += '\n';
        for (std::string_view left = order; !left.empty();) {
            const ssize_t count = send(m_line.Get(), left.data(), left.size(), MSG_NOSIGNAL);
            if (count < 0 && errno != EINTR) throw std::runtime_error(serviceEnded);
            left.remove_prefix(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
        }
        std::vector<std::string> lines;
        for (std::string line = ReadLine(); line != fields::End; line = ReadLine()) lines.push_back(std::move(line));
        if (!lines.empty() && lines[0].starts_with(fields::Refused)) throw std::runtime_error(lines[0].substr(1));
        return lines;
    }

    std::uint16_t port = 0;
    std::string authority;

private:
    std::string ReadLine() {
        for (;;) {
            if (const auto end = m_got.find('\n', m_at); end != std::string::npos) {
                std::string line = m_got.substr(m_at, end - m_at);
                m_at = end + 1;
                return line;
            }
            m_got.erase(0, m_at);
            m_at = 0;
            char buffer[65536];
            const ssize_t count = recv(m_line.Get(), buffer, sizeof buffer, 0);
            if (count == 0 || (count < 0 && errno != EINTR)) throw std::runtime_error(serviceEnded);
            if (count > 0) m_got.append(buffer, static_cast<std::size_t>(count));
        }
    }

    // The service exits when its input is closed; if it hangs, it is killed.
    void End() {
        if (m_id <= 0) return;
        m_line.Close();
        const auto deadline = std::chrono::steady_clock::now() + 10s;
        while (waitpid(m_id, nullptr, WNOHANG) == 0) {
            if (std::chrono::steady_clock::now() > deadline) kill(m_id, SIGKILL);
            std::this_thread::sleep_for(2ms);
        }
        m_id = 0;
    }

    SocketEnd m_line;
    pid_t m_id = 0;
    std::string m_got;
    std::size_t m_at = 0;
};

LocalService::LocalService(const std::string& folder) : m_process(std::make_unique<Process>(folder)) {
    TrustAuthority();
    SetClock(Clock::Seconds());
}

LocalService::~LocalService() = default;

std::uint16_t LocalService::Port() const { return m_process->port; }

std::string LocalService::Address(const std::string& path) const {
    return "https://localhost:" + std::to_string(Port()) + path;
}

std::string LocalService::AuthorityPath() const { return m_process->authority; }

void LocalService::TrustAuthority() const {
    if (!HttpClient::TrustAuthority(AuthorityPath()))
        throw std::runtime_error("The local payroll service's certificate cannot be read. Check the free disk space.");
}

void LocalService::Misbehave(const std::string& name, std::int32_t times, Pass pass) {
    m_process->RunCommand(
        fields::Join({"misbehave", name, std::to_string(times), std::to_string(static_cast<int>(pass))}));
}

std::vector<std::string> LocalService::Misbehaviours() const {
    std::vector<std::string> names = m_process->RunCommand("misbehaviours");
    for (std::string& line : names) line = fields::Split(line).front();
    return names;
}

void LocalService::Behave() { m_process->RunCommand("behave"); }

void LocalService::Subscribe(const Subscription& company) {
    const std::string status = std::to_string(static_cast<int>(company.services));
    m_process->RunCommand(fields::Join({"subscribe", company.userId, company.pin, status,
                                        company.paysVendors ? status : "", company.eFileKey, company.employerId}));
}

void LocalService::SetPin(const std::string& userId, const std::string& pin) {
    m_process->RunCommand(fields::Join({"pin", userId, pin}));
}

void LocalService::SetRealm(const std::string& userId, const std::string& realm) {
    m_process->RunCommand(fields::Join({"realm", userId, realm}));
}

void LocalService::SignIn(const std::string& header) {
    const std::size_t value = std::min(header.find_first_not_of(' ', header.find(':') + 1), header.size());
    m_process->RunCommand(fields::Join({"sign in", header.substr(value)}));
}

void LocalService::SetClock(std::int64_t secondsSince1970) {
    m_process->RunCommand(fields::Join({"clock", std::to_string(secondsSince1970)}));
}

std::vector<std::string> LocalService::RunCommand(const std::string& line) {
    m_lastCommand = line;
    return m_process->RunCommand(line);
}

void LocalService::SetServices(const std::string& userId, std::optional<Status> directDeposit,
                               std::optional<Status> taxService, const std::string& taxStart) {
    const auto token = [](std::optional<Status> status) {
        return status ? std::to_string(static_cast<int>(*status)) : "-";
    };
    RunCommand(fields::Join({"services", userId, token(directDeposit), token(taxService), taxStart}));
}

void LocalService::SetVendorDeposits(const std::string& userId, Status status) {
    RunCommand(fields::Join({"vendor deposits", userId, std::to_string(static_cast<int>(status))}));
}

VendorHoldings LocalService::VendorPayments(const std::string& userId) const {
    VendorHoldings held;
    for (const std::string& line : m_process->RunCommand(fields::Join({"vendor holdings", userId}))) {
        const Tokens tokens = fields::Split(line);
        if (tokens.at(0) == "fee") {
            held.fees.push_back({tokens.at(1), Number(tokens.at(2))});
        } else {
            const auto state = static_cast<VendorHoldings::State>(Number(tokens.at(4)));
            held.payments.push_back({tokens.at(1), tokens.at(2), Number(tokens.at(3)), state, tokens.at(5)});
        }
    }
    return held;
}

void LocalService::SubscribeToEFile(const std::string& userId, const std::string& serviceKey) {
    m_process->RunCommand(fields::Join({"e-file key", userId, serviceKey}));
}

void LocalService::DecideForAgency(const std::string& userId, const std::string& agency, bool acknowledge) {
    m_process->RunCommand(fields::Join({"agency", userId, agency, acknowledge ? "acknowledge" : "reject"}));
}

std::vector<EFileSubmission> LocalService::EFileSubmissions(const std::string& userId) const {
    std::vector<EFileSubmission> held;
    for (const std::string& line : m_process->RunCommand(fields::Join({"e-file holdings", userId}))) {
        const Tokens tokens = fields::Split(line);
        held.push_back({std::stoi(tokens.at(0)), static_cast<std::uint32_t>(Number(tokens.at(1))), tokens.at(2),
                        Number(tokens.at(3)), tokens.at(4)});
    }
    return held;
}

std::vector<std::string> LocalService::Companies() const { return m_process->RunCommand("companies"); }

ServiceHoldings LocalService::Holdings(const std::string& userId) const {
    ServiceHoldings holdings{.userId = userId};
    HoldingsReader reader(holdings);
    for (const std::string& line : m_process->RunCommand(fields::Join({"holdings", userId})))
        reader.Take(fields::Split(line));
    return holdings;
}

} // namespace host
