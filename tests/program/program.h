#pragma once
// Runs the built program as a process with its own state folder, with or without a terminal.
#include <gtest/gtest.h>
#include <sqlite3.h>

#include <poll.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct Outcome {
    std::int32_t code = -1;
    std::string text; // both outputs

    bool Has(const std::string& part) const { return text.find(part) != std::string::npos; }
    std::int32_t Count(const std::string& part) const {
        std::int32_t count = 0;
        for (std::size_t at = 0; (at = text.find(part, at)) != std::string::npos; at += part.size()) ++count;
        return count;
    }
};

// Returns the reading end of a pipe that holds these lines, at most 64 KB, and then ends.
inline int PipeWith(const std::string& lines) {
    int ends[2] = {-1, -1};
    EXPECT_EQ(pipe(ends), 0);
    EXPECT_EQ(write(ends[1], lines.data(), lines.size()), std::ssize(lines));
    close(ends[1]);
    return ends[0];
}

class ProgramTest : public testing::Test {
public:
    ProgramTest() {
        std::string name = (std::filesystem::temp_directory_path() / "program-XXXXXX").string();
        state = mkdtemp(name.data());
    }
    ~ProgramTest() override { std::filesystem::remove_all(state); }

    using Arguments = std::vector<std::string>;

    // With nobody there. `service` = the address of another payroll service.
    Outcome Run(const Arguments& args, const std::string& service = "") const { return Pipe(args, "", service); }

    // With a script on the input, such as "form 32510\ntick 29747\npress 51\n".
    Outcome Pipe(const Arguments& args, const std::string& lines, const std::string& service = "") const {
        int line[2];
        if (pipe(line) != 0) return {};
        const pid_t id = fork();
        if (id == 0) {
            dup2(PipeWith(lines), STDIN_FILENO);
            dup2(line[1], STDOUT_FILENO);
            dup2(line[1], STDERR_FILENO);
            Become(args, service);
        }
        close(line[1]);
        Outcome outcome;
        ReadAll(line[0], outcome.text);
        close(line[0]);
        outcome.code = Wait(id);
        ExpectCommandsToName(CompanyOf(args), outcome.text);
        return outcome;
    }

    // With nobody there and an output that cannot be written. Returns the exit code.
    std::int32_t RunWithLostOutput(const std::string& step) const {
        const std::string program = "PAYROLL_STATE=" + state + " PAYROLL_TODAY=" + today + " " PROGRAM " ";
        return WEXITSTATUS(std::system((program + step + " </dev/null >/dev/full 2>&1").c_str()));
    }

    std::string Pin() const {
        std::string pin;
        std::getline(std::ifstream(state + "/pin"), pin);
        return pin;
    }

    // Runs SQL on a company's file and returns the first column of the rows.
    Arguments Sql(const std::string& statement, const std::string& company = "bakery") const {
        sqlite3* file = nullptr;
        Arguments rows;
        const auto take = [](void* to, int, char** values, char**) {
            static_cast<Arguments*>(to)->emplace_back(values[0] ? values[0] : "");
            return 0;
        };
        sqlite3_open((state + "/" + company + ".company").c_str(), &file);
        EXPECT_EQ(sqlite3_exec(file, statement.c_str(), take, &rows, nullptr), SQLITE_OK) << sqlite3_errmsg(file);
        sqlite3_close(file);
        return rows;
    }

    std::string state;
    std::string today = "2025-03-04"; // PAYROLL_TODAY of the next run; a Tuesday

protected:
    // Returns "" for the bakery, which most steps take by default.
    static std::string CompanyOf(const Arguments& args) {
        if (args.empty()) return "";
        for (const char* const name : {"bakery", "garage", "bookshop", "florist", "cafe"}) {
            if (args.back() == name) return args.back() == "bakery" ? "" : name;
        }
        if (args.front() == "sign-up") return "cafe";
        for (const char* const step : {"pay-taxes", "file-form", "efile-sync", "efile-token"}) {
            if (args.front() == step) return "bookshop";
        }
        return "";
    }

    // Whoever follows a command that lacks the company's name changes another company.
    static void ExpectCommandsToName(const std::string& company, const std::string& output) {
        constexpr std::string_view start = "./run ";
        for (std::size_t at = 0; (at = output.find(start, at)) != output.npos;) {
            at += start.size();
            const std::string command = output.substr(at, std::min(output.find(start, at), output.find('\n', at)) - at);
            if (command.starts_with("reset") || command.starts_with("help")) continue;
            EXPECT_TRUE(command.find(company) != command.npos) << "without " << company << ": ./run " << command;
        }
    }

    [[noreturn]] void Become(const Arguments& args, const std::string& service) const {
        setenv("PAYROLL_STATE", state.c_str(), 1);
        setenv("PAYROLL_TODAY", today.c_str(), 1);
        setenv("PAYROLL_SERVICE", service.c_str(), 1);
        std::string program = PROGRAM;
        std::vector<char*> arguments{program.data()};
        Arguments copies = args;
        for (std::string& arg : copies) arguments.push_back(arg.data());
        arguments.push_back(nullptr);
        execv(PROGRAM, arguments.data());
        _exit(127);
    }

    static void ReadAll(int line, std::string& text) {
        char buffer[4096];
        for (ssize_t count; (count = read(line, buffer, sizeof buffer)) > 0;)
            text.append(buffer, static_cast<std::size_t>(count));
    }

    static std::int32_t Wait(pid_t id) {
        int status = 0;
        while (waitpid(id, &status, 0) < 0 && errno == EINTR) {
        }
        return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    }
};

// Simulates a user at a terminal, who waits for output and types.
class TerminalTest : public ProgramTest {
public:
    ~TerminalTest() override {
        if (m_id > 0) End();
    }

    void Start(const Arguments& args, const std::string& service = "") {
        shown.clear();
        m_id = forkpty(&m_line, nullptr, nullptr, nullptr);
        if (m_id == 0) Become(args, service);
    }

    // Returns false if the text does not appear within five minutes, which is enough on a busy machine.
    bool Shows(const std::string& text) {
        for (std::int32_t pollsLeft = 3000; shown.find(text) == std::string::npos; --pollsLeft) {
            pollfd waiting{m_line, POLLIN, 0};
            if (pollsLeft == 0) return false;
            if (poll(&waiting, 1, 100) <= 0) continue;
            char buffer[4096];
            const ssize_t count = read(m_line, buffer, sizeof buffer);
            if (count <= 0) return false; // it has ended
            shown.append(buffer, static_cast<std::size_t>(count));
        }
        return true;
    }

    // Returns what `find` makes of the output since the last call, as soon as that is not empty. Returns nothing when
    // the program has ended, or has been silent for five minutes.
    std::optional<std::string> WaitFor(std::string (*find)(const std::string& output)) {
        constexpr int longestSilence = 5 * 60 * 1000; // milliseconds
        const std::size_t start = shown.size();
        pollfd waiting{m_line, POLLIN, 0};
        while (poll(&waiting, 1, longestSilence) > 0) {
            char buffer[4096];
            const ssize_t count = read(m_line, buffer, sizeof buffer);
            if (count <= 0) return {};
            shown.append(buffer, static_cast<std::size_t>(count));
            if (std::string found = find(shown.substr(start)); !found.empty()) return found;
        }
        kill(m_id, SIGKILL);
        return {};
    }

    void Type(const std::string& text) {
        ASSERT_EQ(write(m_line, text.data(), text.size()), static_cast<ssize_t>(text.size()));
    }

    // The program loses its terminal, as when the window is closed. Returns its exit code.
    std::int32_t CloseTerminal() {
        close(m_line);
        return Wait(std::exchange(m_id, 0));
    }

    std::int32_t End() {
        ReadAll(m_line, shown);
        close(m_line);
        return Wait(std::exchange(m_id, 0));
    }

    std::string shown;

private:
    int m_line = -1;
    pid_t m_id = 0;
};

// Another user's terminal, on the same state folder.
class SecondTerminal : public TerminalTest {
public:
    explicit SecondTerminal(const std::string& shared) { std::filesystem::remove(std::exchange(state, shared)); }
    void TestBody() override {}
};
