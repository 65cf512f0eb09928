#pragma once
// The command that runs the sync of a company without direct deposit once: it marks the next batch and sends it in the
// background. The argument "accessPoint" names what triggered the run. The command also succeeds if there was nothing
// to send or the company is not eligible.
#include "webservices/modalcommand.h"

class ProcessPayrollNonDDDataVXCommand final : public ModalCommand {
public:
    static constexpr const char* Name = "vxw:process_payroll_nondd_data";
    ProcessPayrollNonDDDataVXCommand() : ModalCommand(Name) {}
    std::int32_t Execute(const CArguments& arguments, const VXCommandMap* map) const override;
};
