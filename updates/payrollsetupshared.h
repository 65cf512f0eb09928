#pragma once
// What the launcher of payroll setup and the proxy of its interview have in common.
#include "host/windows/results.h"

#include <string>
#include <string_view>

inline constexpr std::string_view errorPrefix = "ERROR:";
inline constexpr std::string_view commandPrefix = "COMMAND:";
inline constexpr char unableToLoadSetup[] = "Unable to load payroll setup.";

struct PayrollSetupState {
    bool modal = false;    // an interview is running
    bool launched = false; // one has been started in this process
};
PayrollSetupState& GetPayrollSetupState();

// Closes the application's windows for an interview, and restores them at the end of the scope. The simple-payroll
// edition keeps its windows.
class InterviewDesktop {
public:
    InterviewDesktop();
    ~InterviewDesktop();
    InterviewDesktop(const InterviewDesktop&) = delete;
    InterviewDesktop& operator=(const InterviewDesktop&) = delete;

    bool IsReady() const { return m_ready; } // false if a window stayed open

private:
    bool m_saved = false;
    bool m_ready = true;
};

// Owns a wide text that is passed to the interview or received from it.
class InterviewText {
public:
    explicit InterviewText(BSTR text = nullptr) : m_text(text) {}
    ~InterviewText() { SysFreeString(m_text); }
    InterviewText(const InterviewText&) = delete;
    InterviewText& operator=(const InterviewText&) = delete;

    static std::string Narrow(BSTR text) { return text ? NarrowText(text) : ""; }
    std::string Text() const { return Narrow(m_text); }
    BSTR Get() const { return m_text; }
    BSTR Copy() const { return m_text ? SysAllocString(m_text) : nullptr; }
    BSTR* Address() { return &m_text; }

private:
    BSTR m_text;
};

bool HasResultPrefix(const std::string& result, std::string_view prefix); // ignores case
void ShowInterviewError(const std::string& detail);
void PostInterviewCommand(const std::string& command); // an empty one is dropped
