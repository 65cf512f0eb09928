#include "tests/simulation/user.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "app/example/vendors.h"
#include "app/host/catalogue.h"
#include "app/host/host.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/small/cloudgate.h"
#include "host/storehost/companyfile.h"
#include "host/windows/clock.h"
#include "host/windows/http.h"
#include "host/windows/webaddress.h"
#include "service/psdates.h"
#include "service/servicestates.h"
#include "tests/fixture/socketlines.h"
#include "tests/simulation/actions.h"
#include "tests/simulation/failures.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <array>
#include <csignal>
#include <exception>
#include <filesystem>
#include <iostream>
#include <sstream>
#include <stdexcept>

namespace {

constexpr int parentSocket = 3;

void SetAddresses(const std::string& folder, const std::string& service) {
    host::SetCatalogueValue(folder, "DirectDeposit", "DDEmpPayUrl", service);
    host::SetCatalogueValue(
        folder, "DirectDeposit", "DDVendorPayUrl", "https://" + HttpsServerOf(service) + vendorPath);
    for (const char* const key : {"UpdateHost", "EFileHost"}) {
        if (!_UtilWritePrivateProfileString(
                "Addresses", key, HttpsServerOf(service).c_str(), GetVXDataIniFileName().c_str(), __FILE__, __LINE__))
            throw std::runtime_error("The settings could not be written.");
    }
}

void MakeCompany(const std::string& path, Example kind) {
    // All pay dates are in the future, so at first no deposit is too late for the bank.
    const example::Size size{.employees = 8, .payDates = 4, .newest = DateAdd(GetSystemDate(), 60)};
    // The bookshop's payroll runs from two months ago into the future, so each month brings new liabilities.
    const example::Size months{.employees = 3, .payDates = 28, .newest = DateAdd(GetSystemDate(), 320)};
    if (kind == Example::Bookshop) example::MakeBookshop(path, months);
    else if (kind == Example::Garage) example::MakeGarage(path, size);
    else if (kind == Example::GarageWithDeposits || kind == Example::DepositsOnly) example::MakeFlorist(path, size);
    else example::MakeBakery(path, size);
    example::GiveServices();
    // The local service withdraws the bakery's taxes from the first day on.
    if (TaxServiceIsActive()) GetPPayrollDynPrefs()->SetWendraDtActive(TimeOfServiceStart(GetSystemDate()));
    if (kind == Example::GarageWithDeposits || kind == Example::DepositsOnly)
        example::GiveDirectDeposit(/*withCloud=*/kind == Example::GarageWithDeposits);
    example::GiveEFiling();
    if (kind == Example::BakeryWithVendors) example::GiveVendorDeposits();
    host::CloseCompany();
}

} // namespace

// --- the parent process

User::User(Office& office, std::string name, std::string folder)
    : m_office(office), m_name(std::move(name)), m_folder(std::move(folder)) {
    Start();
}

User::~User() { Kill(); }

void User::Start() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        throw std::runtime_error("The socket pair could not be created.");
    const std::string now = std::to_string(m_office.now), kind = std::to_string(static_cast<int>(m_office.example));
    m_process = fork();
    if (m_process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        dup2(ends[1], parentSocket);
        const int log = open((m_folder + ".log").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
        dup2(log, STDOUT_FILENO);
        dup2(log, STDERR_FILENO);
        execl("/proc/self/exe", "test_simulation", userOption, m_name.c_str(), m_folder.c_str(),
              m_office.company.c_str(), kind.c_str(), m_office.service.c_str(), m_office.authority.c_str(), now.c_str(),
              nullptr);
        _exit(1);
    }
    close(ends[1]);
    m_socket = ends[0];
    if (m_process < 0 || ReadLine(m_socket) != "ready") {
        Reap();
        throw std::runtime_error(m_name + " could not open the company.");
    }
}

void User::Post(const std::string& command) {
    if (m_process <= 0) Start();
    constexpr std::int64_t minutes = 60;
    m_office.now += 3 * minutes + 1;
    WriteLine(m_socket, std::to_string(m_office.now) + " " + command);
}

std::string User::WaitForOutcome() {
    constexpr int timeoutMilliseconds = 600'000; // long enough for a busy machine
    pollfd waits{.fd = m_socket, .events = POLLIN, .revents = 0};
    if (poll(&waits, 1, timeoutMilliseconds) == 0) {
        Kill();
        return "FAILED: timed out";
    }
    std::string outcome = ReadLine(m_socket);
    if (!outcome.empty()) return outcome;
    Reap();
    return m_crashed ? "CRASHED" : "died";
}

std::string User::Resume() {
    WriteLine(m_socket, "resume");
    return WaitForOutcome();
}

std::string User::Do(const std::string& command) {
    Post(command);
    return WaitForOutcome();
}

void User::Kill() {
    if (m_process > 0) kill(m_process, SIGKILL);
    Reap();
}

void User::Reap() {
    if (m_socket >= 0) close(m_socket);
    m_socket = -1;
    int status = 0;
    if (m_process > 0 && waitpid(m_process, &status, 0) == m_process)
        m_crashed = m_crashed || !WIFSIGNALED(status) || WTERMSIG(status) != SIGKILL;
    m_process = -1;
}

// --- the child process

void PauseUser() {
    WriteLine(parentSocket, pausedOutcome);
    if (ReadLine(parentSocket).empty()) _exit(0);
}

int RunAsUser(int count, char** arguments) {
    if (count != 9) return 2;
    const std::string name = arguments[2], folder = arguments[3], company = arguments[4];
    Clock::Stop(std::stoll(arguments[8]));
    Actions actions;
    try {
        host::Start({.folder = folder});
        SetAddresses(folder, arguments[6]);
        HttpClient::TrustAuthority(arguments[7]);
        CloudGate::User().header = authorization;
        if (!std::filesystem::exists(company)) MakeCompany(company, static_cast<Example>(std::stoi(arguments[5])));
        host::OpenCompany(company, name);
        host::RunMessages();
    } catch (const std::exception& error) {
        std::cerr << error.what() << std::endl;
        return 1;
    }
    WriteLine(parentSocket, "ready");
    for (std::string command = ReadLine(parentSocket); !command.empty(); command = ReadLine(parentSocket)) {
        std::istringstream tokens(command);
        std::int64_t now = 0;
        tokens >> now;
        Clock::Stop(now);
        std::string outcome;
        try {
            outcome = actions.Do(tokens);
        } catch (const std::exception& error) {
            outcome = std::string("FAILED: ") + error.what();
        }
        failures::Clear();
        WriteLine(parentSocket, outcome);
    }
    _exit(0);
}
