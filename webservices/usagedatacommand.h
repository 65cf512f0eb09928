#pragma once
// The command that marks the open company's past paychecks for usage reporting and sends them in the background. Its
// arguments are flags, all off unless given:
//
//     scanAndMarkPaychecks   marks the paychecks; with oneTime only if that has never been done
//     sendUsageData          sends what is marked, even if the marking failed
//     sendOnlyUsageData      sends although direct deposits are waiting for the Send Center
//     useUsageDataTimeouts, displaySendSuccess, displaySendFailure, tracking   options of the send
#include "webservices/modalcommand.h"

class ProcessPayrollUsageDataVXCommand final : public ModalCommand {
public:
    static constexpr const char* Name = "vxw:process_payroll_usage_data";
    ProcessPayrollUsageDataVXCommand() : ModalCommand(Name) {}
    std::int32_t Execute(const CArguments& arguments, const VXCommandMap* map) const override;
};
