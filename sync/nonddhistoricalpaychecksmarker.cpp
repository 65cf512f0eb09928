#include "sync/nonddhistoricalpaychecksmarker.h"

#include "host/corekit/log.h"
#include "sync/historicalpaychecksmarking.h"
#include "sync/markingsupport.h"

using PaycheckManagement::HistoricalPaychecksMarking;

NonDDHistoricalPaychecksMarker::NonDDHistoricalPaychecksMarker()
    : NonDDBaseEntityMarker({ALL_EMPLOYEES_MARKED}, HISTORICAL_PAYCHECKS_MARKED) {}

// The result is also true when no batch was due: only a send moves the state on.
bool NonDDHistoricalPaychecksMarker::MarkEntities() {
    if (EmployeesFillABatch()) return false;
    if (!HistoricalPaychecksMarking::PrepareHistoricalPaychecksForCloudUpload().Succeeded()) return false;
    Log::Trace("NonDDHistoricalPaychecksMarker: historical paychecks marked");
    TrackNonDD("HISTORICAL_PAYCHECKS_MARKING", "MARKED");
    return true;
}

bool NonDDHistoricalPaychecksMarker::IsMarkingComplete() {
    return HistoricalPaychecksMarking().HasSentCompleteHistoricalData();
}
