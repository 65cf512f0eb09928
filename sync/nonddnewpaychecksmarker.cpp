#include "sync/nonddnewpaychecksmarker.h"

#include "host/corekit/log.h"
#include "host/hostbase/codes.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "sync/markingsupport.h"
#include "sync/paycheckbatch.h"

#include <limits>

namespace {

constexpr char lastMarked[] = "NON_DD_LAST_PAYCHECK_MARKED_RECNUM";
constexpr std::int32_t unreadableProgress = std::numeric_limits<std::int32_t>::min();

void Track(const std::string& message) { TrackNonDD("NEW_PAYCHECKS_MARKING", message); }

// Sends the tracking line and returns `result`.
bool Tracked(const char* message, bool result) {
    Track(message);
    return result;
}

void GetAllUnsentPaychecks(std::vector<std::uint32_t>& paychecks, const PaycheckSearch& search, std::int32_t limit) {
    try {
        if (search.Find(paychecks, limit).Succeeded()) return;
        Log::Trace("NonDDNewPaychecksMarker::GetAllUnsentPaychecks: CreateQueryForGettingNewPaychecks failed");
        Track("Failure_CreateQueryForGettingNewPaychecks");
    } catch (const std::exception&) {
        Log::Error("NonDDNewPaychecksMarker::GetAllUnsentPaychecks: Exception while fetching paycheck data from "
                   "database ");
        Track("Exception_GetAllUnsentPaychecks");
    }
}

bool MarkUnsentPaychecksInBatches(PaycheckBatch& batch, const PaycheckSearch& search,
                                  const std::vector<std::uint32_t>& paychecks) {
    const auto store = [](std::uint32_t last) {
        return DBPreferences::SetCompanyDBPreference(lastMarked, std::to_string(last)).Succeeded();
    };
    if (!batch.Mark(search, paychecks, store)) return false;
    const std::string counts =
        Util::FormatText("NUMNEW_PAYCHECKS_MARKED=%d; NUMTOTAL_PAYCHECKS_MARKED=%d; FAILED_MARKING=%d", batch.Marked(),
                         batch.Total(), batch.Failed());
    Track(counts);
    Log::Trace("NonDDNewPaychecksMarker::MarkUnsentPaychecksInBatches: %s", counts);
    return true;
}

} // namespace

NonDDNewPaychecksMarker::NonDDNewPaychecksMarker()
    : NonDDBaseEntityMarker({ALL_EMPLOYEES_MARKED, HISTORICAL_PAYCHECKS_MARKED}, COMPLETED),
      m_markingThreshold(NonDDStateHelper::GetInstance().GetPaycheckMarkingThreshold()) {
    InitialiseLastRecnumMarked();
}

void NonDDNewPaychecksMarker::InitialiseLastRecnumMarked() {
    m_lastRecnumMarked = unreadableProgress; // without its progress the marker would send all paychecks again
    try {
        const ReadWatch reads;
        std::string last;
        if (!DBPreferences::GetCompanyDBPreference(lastMarked, last).Succeeded()) {
            if (!reads.Failed()) m_lastRecnumMarked = 0;
        } else if (std::int32_t number = 0; StringToVXTypeConverter::StringToLong(last, number)) {
            m_lastRecnumMarked = number;
        } else {
            Log::Error("InitialiseLastRecnumMarked: Last marked Recnum not found.");
            Track("ERROR_RECNUM_NOT_FOUND");
        }
    } catch (...) {
        Log::EncounteredException("NonDDNewPaychecksMarker::InitialiseLastRecnumMarked");
    }
}

bool NonDDNewPaychecksMarker::MarkEntities() {
    try {
        return MarkNextBatch();
    } catch (...) {
        Log::EncounteredException("NonDDNewPaychecksMarker::MarkEntities");
        return false;
    }
}

bool NonDDNewPaychecksMarker::MarkNextBatch() const {
    if (m_lastRecnumMarked == unreadableProgress) return Tracked("ERROR_RECNUM_FAILED_INTMIN", false);
    const PaycheckSearch search{DayOfStoredTime(nonDDPaycheckStart), GetSystemDate(), DQE::Ascending,
                                static_cast<std::uint32_t>(m_lastRecnumMarked)};
    if (search.firstDay.IsZero() || search.lastDay < search.firstDay) return Tracked("START_DATE_CORRUPTED", false);
    if (EmployeesFillABatch()) return Tracked("EMPLOYEES_ALREADY_MARKED", true);
    PaycheckBatch batch(m_markingThreshold);
    if (batch.Room() == 0) return Tracked("PAYCHECKS_ALREADY_MARKED", true);
    std::vector<std::uint32_t> paychecks;
    GetAllUnsentPaychecks(paychecks, search, batch.Room());
    if (paychecks.empty()) return Tracked("NO_UNSENT_PAYCHECKS", false);
    return MarkUnsentPaychecksInBatches(batch, search, paychecks);
}
