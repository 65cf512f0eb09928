#pragma once
// Somebody at a terminal who runs steps of the program and agrees to whatever it asks, but gives up when the same
// window comes again and again.
#include "tests/program/program.h"

#include <map>
#include <sstream>
#include <string>
#include <vector>

class Clerk : public TerminalTest {
public:
    // `service` = the address of another payroll service. Returns the output without its progress lines.
    Outcome Do(const Arguments& step, const std::string& service = "");
    const Arguments& Typed() const { return m_typed; } // during the last step
    void TestBody() override {}

private:
    // `window` = the output since the last reply.
    std::string Reply(const std::string& prompt, const std::string& window);
    std::string NextAmount(const std::string& window);

    std::string m_company;
    Arguments m_typed;
    std::map<std::string, std::size_t> m_asked; // how often each window has asked during this step
    std::istringstream m_amounts;               // the lines for the panes that ask for amounts
};
