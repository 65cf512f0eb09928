#pragma once
// Somebody at a terminal who runs steps of the program and agrees to whatever it asks, but gives up when the same
// window comes again and again.
#include "tests/program/program.h"

#include <map>
#include <string>
#include <vector>

class Clerk : public TerminalTest {
public:
    // `service` = the address of another payroll service. Returns the output without its progress lines.
    Outcome Do(const Arguments& step, const std::string& service = "");
    const Arguments& Typed() const { return m_typed; } // during the last step
    void TestBody() override {}

private:
    std::string Reply(const std::string& prompt);

    Arguments m_typed;
    std::map<std::string, std::size_t> m_asked; // how often each window has asked during this step
};
