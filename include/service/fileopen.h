#pragma once
// What the library does after a company file has opened, and its other deferred messages.
#include "api.h"
#include "host/hostshell/messages.h"

#include <cstdint>

// Posts a PSFileOpenMsg, except for a sample company and on a database server.
PAYROLL_API void PaySvcFileOpenMessage();

// True if the company's plan has usage reporting but no day of its start. PSFileOpenMsg then gets payroll updates.
PAYROLL_API bool LacksUsageDataDate();

// Brings usage reporting up to date for the open company, and announces a status change that is still waiting.
class PAYROLL_API PSFileOpenMsg : public SequencedAppMsg {
public:
    std::int32_t ProcessMsg() override;
};

class PAYROLL_API LundaMessagesAppMsg : public AppMsg {
public:
    std::int32_t ProcessMsg() override;
};

class PAYROLL_API PSCancelApplyDelayedMsg : public SequencedAppMsg {}; // does nothing

// The notification that the payroll information was updated.
struct PAYROLL_API CUpdatePayrollCalled {
    void NotifyAll() const; // the host rebuilds its own status first
};
