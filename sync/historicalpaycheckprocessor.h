#pragma once
// Marks the paychecks that were written before the company began to report its usage, with a working dialog when there
// are many.
#include "sync/usagereportingpaycheckmarkinghandler.h"

#include <cstdint>
#include <memory>

namespace EmployeeManagement {

class VisualHistoricalPaycheckProcessor : public IPaycheckMarkingProgressUpdater {
public:
    VisualHistoricalPaycheckProcessor(); // counts the paychecks

    // Returns NotUsed if there were none, else the status of ScanAndMarkAllPaychecks.
    Util::Status ScanAndMark();
    void UpdateProgress(std::uint32_t processed) override;

private:
    Util::Status ScanAndMarkCounted();

    std::shared_ptr<UsageReportingPaycheckMarkingHandler> m_handler;
    std::uint32_t m_paychecksToMark = 0;
    bool m_countFailed = false;
};

} // namespace EmployeeManagement
