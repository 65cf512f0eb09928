#include "tests/simulation/user.h"

#include "app/example/example.h"
#include "app/host/catalogue.h"
#include "app/host/host.h"
#include "host/storehost/companyfile.h"
#include "host/windows/clock.h"
#include "host/windows/http.h"
#include "tests/simulation/actions.h"
#include "tests/simulation/failures.h"

#include <array>
#include <csignal>
#include <exception>
#include <fcntl.h>
#include <filesystem>
#include <iostream>
#include <poll.h>
#include <sstream>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr int lineToOthers = 3;

// "" = nobody is there any more.
std::string ReadLine(int line) {
    std::string text;
    for (char letter; read(line, &letter, 1) == 1;) {
        if (letter == '\n') return text;
        text += letter;
    }
    return {};
}

void WriteLine(int line, std::string text) {
    for (char& letter : text) letter = letter == '\n' ? ' ' : letter;
    text += '\n';
    if (send(line, text.data(), text.size(), MSG_NOSIGNAL) < 0) return; // the reader sees the end of the line
}

}

// --- the one who tells

User::User(Office& office, std::string name, std::string folder)
    : office_(office), name_(std::move(name)), folder_(std::move(folder)) {
    Start();
}

User::~User() {
    Kill();
}

void User::Start() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw std::runtime_error("There is no line.");
    const std::string now = std::to_string(office_.now);
    process_ = fork();
    if (process_ == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        dup2(ends[1], lineToOthers);
        const int log = open((folder_ + ".log").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
        dup2(log, STDOUT_FILENO);
        dup2(log, STDERR_FILENO);
        execl("/proc/self/exe", "test_simulation", userMark, name_.c_str(), folder_.c_str(), office_.company.c_str(),
              office_.cloud ? "garage" : "bakery", office_.service.c_str(), office_.authority.c_str(), now.c_str(),
              nullptr);
        _exit(1);
    }
    close(ends[1]);
    line_ = ends[0];
    if (process_ < 0 || ReadLine(line_) != "ready") {
        Reap();
        throw std::runtime_error(name_ + " could not open the company.");
    }
}

void User::Tell(const std::string& order) {
    if (process_ <= 0) Start();
    constexpr std::int64_t minutes = 60;
    office_.now += 3 * minutes + 1;
    WriteLine(line_, std::to_string(office_.now) + " " + order);
}

std::string User::Answer() {
    constexpr int patience = 120'000; // milliseconds
    pollfd waits{.fd = line_, .events = POLLIN, .revents = 0};
    if (poll(&waits, 1, patience) == 0) {
        Kill();
        return "FAILED: no answer";
    }
    std::string answer = ReadLine(line_);
    if (!answer.empty()) return answer;
    Reap();
    return crashed_ ? "CRASHED" : "died";
}

std::string User::Do(const std::string& order) {
    Tell(order);
    return Answer();
}

void User::Kill() {
    if (process_ > 0) kill(process_, SIGKILL);
    Reap();
}

void User::Reap() {
    if (line_ >= 0) close(line_);
    line_ = -1;
    int status = 0;
    if (process_ > 0 && waitpid(process_, &status, 0) == process_)
        crashed_ = crashed_ || !WIFSIGNALED(status) || WTERMSIG(status) != SIGKILL;
    process_ = -1;
}

// --- the one who is told

int LiveAsUser(int count, char** arguments) {
    if (count != 9) return 2;
    const std::string name = arguments[2], folder = arguments[3], company = arguments[4], kind = arguments[5];
    Clock::Stop(std::stoll(arguments[8]));
    Actions actions;
    try {
        host::Start({.folder = folder});
        host::SetCatalogueValue(folder, "DirectDeposit", "DDEmpPayUrl", arguments[6]);
        HttpClient::TrustAuthority(arguments[7]);
        if (!std::filesystem::exists(company)) {
            // All of it lies ahead: nothing comes too late for the bank.
            const example::Size size{.employees = 8, .payDates = 4, .newest = DateAdd(GetSystemDate(), 60)};
            kind == "garage" ? example::MakeGarage(company, size) : example::MakeBakery(company, size);
            example::GiveServices();
            host::CloseCompany();
        }
        host::OpenCompany(company, name);
        host::RunMessages();
    } catch (const std::exception& error) {
        std::cerr << error.what() << std::endl;
        return 1;
    }
    WriteLine(lineToOthers, "ready");
    for (std::string order = ReadLine(lineToOthers); !order.empty(); order = ReadLine(lineToOthers)) {
        std::istringstream words(order);
        std::int64_t now = 0;
        words >> now;
        Clock::Stop(now);
        std::string answer;
        try {
            answer = actions.Do(words);
        } catch (const std::exception& error) {
            answer = std::string("FAILED: ") + error.what();
        }
        failures::Clear();
        WriteLine(lineToOthers, answer);
    }
    _exit(0);
}
