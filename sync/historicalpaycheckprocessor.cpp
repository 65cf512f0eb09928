#include "sync/historicalpaycheckprocessor.h"

#include "host/corekit/log.h"
#include "host/hostbase/working.h"
#include "host/storehost/failedreads.h"
#include "resources/texts/working.h"
#include "sync/paycheckmarking.h"

namespace EmployeeManagement {

using Util::Status;

VisualHistoricalPaycheckProcessor::VisualHistoricalPaycheckProcessor() {
    const ReadWatch reads;
    m_handler = CreateUsageReportingPaycheckMarkingHandler();
    Log::Detail("Initializing processor to scan for historical paychecks that need to be marked.");
    m_paychecksToMark = m_handler->GetNumberOfPaychecksToMark();
    m_countFailed = reads.Failed();
}

Status VisualHistoricalPaycheckProcessor::ScanAndMark() {
    if (m_countFailed) return StatusWithReason(Status::Failure, "The historical paychecks could not be counted.");
    const Status result = ScanAndMarkCounted();
    Log::Detail("Finished marking historical paychecks.");
    return result;
}

Status VisualHistoricalPaycheckProcessor::ScanAndMarkCounted() {
    constexpr std::uint32_t mostWithoutDialog = 10;
    if (m_paychecksToMark == 0) {
        Log::Detail("No historical paychecks found; skipping process actions.");
        return Status::GetNotUsed();
    }
    if (m_paychecksToMark <= mostWithoutDialog) {
        Log::Detail("Found %d historical paychecks to be marked.  Will process silently...", m_paychecksToMark);
        return m_handler->ScanAndMarkAllPaychecks(nullptr);
    }
    Log::Detail("Found %d historical paychecks to be marked.  Will process with working dialog...", m_paychecksToMark);
    const WorkingDialog dialog(text::MarkingPastPaychecks, static_cast<std::int32_t>(m_paychecksToMark));
    return m_handler->ScanAndMarkAllPaychecks(this);
}

void VisualHistoricalPaycheckProcessor::UpdateProgress(std::uint32_t) { Percent(1, false); }

} // namespace EmployeeManagement
