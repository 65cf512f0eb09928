#pragma once
// Passes a saved or deleted paycheck to every marking handler that the company's service requires.
#include "host/corekit/status.h"
#include "sync/markingrules.h"

#include <memory>
#include <vector>

namespace EmployeeManagement {

// A processor serves one paycheck and reads the service state when it is created. Each handler sees the changes of
// those before it and returns one status; these replace the contents of `results`.
class PaycheckMarkingProcessor {
public:
    PaycheckMarkingProcessor();
    virtual void ProcessSavedPaycheck(IPayrollTransaction& paycheck, std::vector<Util::Status>& results);
    virtual void ProcessDeletedPaycheck(IPayrollTransaction& paycheck, std::vector<Util::Status>& results);
    bool AllStatusesSucceeded(const std::vector<Util::Status>& results) const;

private:
    std::vector<std::unique_ptr<IPaycheckMarkingHandler>> m_handlers;
};

} // namespace EmployeeManagement
