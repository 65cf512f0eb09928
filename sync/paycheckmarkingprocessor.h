#pragma once
// Hands a saved or deleted paycheck to every marking handler that the company's service asks for.
#include "host/corekit/status.h"
#include "sync/markingrules.h"

#include <memory>
#include <vector>

namespace EmployeeManagement {

// For one paycheck: it asks for the service when it is made. Each handler sees what those before it have changed, and
// answers one status; what was in `results` goes.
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
