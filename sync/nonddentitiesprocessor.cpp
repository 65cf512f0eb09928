#include "sync/nonddentitiesprocessor.h"

#include "foundation/deletedlogs.h"
#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "service/payrollstatus.h"
#include "service/psids.h"
#include "service/uploadwindow.h"
#include "sync/markingsupport.h"
#include "sync/nonddemployeesmarker.h"
#include "sync/nonddhistoricalpaychecksmarker.h"
#include "sync/nonddnewpaychecksmarker.h"
#include "sync/nonddpaychecksunmarker.h"
#include "sync/nonddpayrollitemsmarker.h"

#include <algorithm>

namespace {

constexpr char lastSend[] = "NON_DD_LAST_MARKED_TIMESTAMP";

bool AnythingWaits() {
    const auto isMarked = [](const CCPayItem& item) { return item.GetToSend() != 0; };
    return std::ranges::any_of(Records<CCPayItem>(AllRecordsView, ShowInactive), isMarked) ||
           PayrollStatus::GetEmployeesMarkedToSend() > 0 || PaychecksForUpload() != 0 ||
           CWendraDeletedItemsLog().FirstPaycheck() != 0;
}

} // namespace

NonDDRealEntitiesProcessor::NonDDRealEntitiesProcessor()
    : m_markers{std::make_shared<NonDDPayrollItemsMarker>(), std::make_shared<NonDDPaychecksUnmarker>(),
                std::make_shared<NonDDEmployeesMarker>(), std::make_shared<NonDDNewPaychecksMarker>(),
                std::make_shared<NonDDHistoricalPaychecksMarker>()} {}

bool NonDDRealEntitiesProcessor::MarkPayrollEntities() const {
    bool marked = false;
    for (const auto& marker : m_markers) marked |= marker->MarkEntitiesIfApplicable();
    return marked;
}

void NonDDRealEntitiesProcessor::UpdateState() const {
    for (const auto& marker : m_markers) marker->UpdateState();
}

NonDDProxyEntitiesProcessor::NonDDProxyEntitiesProcessor()
    : m_useRealProcessor(NonDDStateHelper::GetInstance().GetNonDDState() != HISTORICAL_PAYCHECKS_MARKED),
      m_newPaychecksMarker(m_useRealProcessor ? nullptr : std::make_shared<NonDDNewPaychecksMarker>()) {}

bool NonDDProxyEntitiesProcessor::MarkPayrollEntities() const {
    try {
        const std::uint32_t lastMarked = SystemTimeAndTimeTConverter::timestamp(CompanyPreference(lastSend));
        if (GetVXSystemTime() < lastMarked) {
            // A send would replace the time stamp, and the reset would not be tried again.
            if (!NonDDStateHelper::GetInstance().Reset(false)) return false;
            TrackNonDD("ENTITIES_MARKING", "DATE_CHANGE_RESET_STATE");
            Log::Trace("Non DD last marked timestamp is newer than current system time, hence resetting Non DD state");
        }
        const bool marked = m_useRealProcessor ? m_realProcessor.MarkPayrollEntities()
                                               : m_newPaychecksMarker->MarkEntitiesIfApplicable();
        const ReadWatch reads; // a send would replace the time stamp, and earlier changes would never be marked
        const bool modified = ModifiedPayrollItemAssignPSIDs(lastMarked + ownWritesSeconds) > 0;
        return !reads.Failed() && (marked || modified || AnythingWaits());
    } catch (...) {
        Log::EncounteredException("NonDDProxyEntitiesProcessor::MarkPayrollEntities");
        return false;
    }
}

void NonDDProxyEntitiesProcessor::UpdateState() const {
    try {
        DBPreferences::SetCompanyDBPreference(lastSend, GetVXSystemTimeString());
        if (m_useRealProcessor) m_realProcessor.UpdateState();
    } catch (...) {
        Log::EncounteredException("NonDDBaseEntityMarker::UpdateState");
    }
}
