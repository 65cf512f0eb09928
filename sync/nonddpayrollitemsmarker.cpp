#include "sync/nonddpayrollitemsmarker.h"

#include "host/corekit/log.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/storedsettings/dbpreferences.h"
#include "service/psids.h"
#include "sync/markingsupport.h"

#include <algorithm>

NonDDPayrollItemsMarker::NonDDPayrollItemsMarker() : NonDDBaseEntityMarker({NOT_STARTED}, PAYROLL_ITEMS_MARKED) {}

bool NonDDPayrollItemsMarker::MarkEntities() {
    const bool marked = PayrollItemAssignPSIDs(false, true);
    NonDDStateHelper::GetInstance().Reset(false);
    TrackNonDD("PAYITEMS_MARKING", "ALL_PITEMS_MARKED");
    Log::Trace("NonDDPayrollItemsMarker::MarkEntities: Payroll Items marked.");
    return marked;
}

bool NonDDPayrollItemsMarker::IsMarkingComplete() {
    return std::ranges::none_of(Records<CCPayItem>(AllRecordsView, ShowInactive), [](const CCPayItem& item) {
        return item.GetPayrollServiceID() == 0;
    });
}

bool NonDDPayrollItemsMarker::OnMarkingComplete() {
    return DBPreferences::SetCompanyDBPreference(nonDDStarted, "1").Succeeded();
}
