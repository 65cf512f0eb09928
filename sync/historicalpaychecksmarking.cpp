#include "sync/historicalpaychecksmarking.h"

#include "exchange/historicalpaychecks.h"
#include "foundation/payrolltracking.h"
#include "host/corekit/log.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/switches.h"
#include "host/hostbase/working.h"
#include "host/recordstore/lists.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/windows/clock.h"
#include "resources/texts/mainworking.h"
#include "service/ddsendhelper.h"
#include "service/fsfeatures.h"
#include "service/servicestates.h"
#include "service/trackedrealm.h"
#include "sync/markingsupport.h"
#include "sync/nonddhelper.h"
#include "sync/nonddstatehelper.h"
#include "sync/paycheckbatch.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace PaycheckManagement {

using Util::Status;

namespace {

constexpr char section[] = "HistoricalCloudUpload";
constexpr std::int32_t usualYears = 3;
constexpr std::int32_t usualThreshold = 100;
constexpr std::uint32_t unreadableProgress = std::numeric_limits<std::uint32_t>::max();

// Company preferences.
constexpr char lastMarked[] = "CLOUDDATA_LASTPAYCHECK_MARKED";
constexpr char completeTill[] = "HISTORICALPAYCHECK_COMPLETETILLDATE";

bool IsOn(const char* key) { return KillSwitchHelper::getInstance().IsFeatureEnabled(section, key); }

// A switch that holds no date leaves `date` as it is.
void ReadSendTillDate(const char* key, DateType32& date) {
    StringToDate(KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE(section, key), date);
    Log::Trace("HistoricalPaychecksMarking: SendTillDate set to %s.", DateToString(date, FourDigitYear));
}

bool ReadStartDay(const char* preference, DateType32& day) {
    const DateType32 stored = DayOfStoredTime(preference);
    if (!stored.IsZero()) day = stored;
    return !stored.IsZero();
}

bool AreMarkedPaychecksSent() {
    const std::string sent = CompanyPreference(markedAndSent);
    return sent.empty() || sent == "TRUE";
}

void Track(const char* accessPoint, const std::string& parameters) {
    TrackAction("PAYROLL_HISTPAYCHECK", "OPEN_SENDCENTRE", accessPoint, parameters);
}

// Returns false if the paychecks could not be counted.
bool TrackBeginning(const PaycheckSearch& search) {
    const std::optional<std::int32_t> count = search.Count();
    if (!count) return false;
    Track("SEND_HISTORICAL_PAYCHECKS_BEGIN",
          Util::FormatText("NUMHISTORICAL_PAYCHECKS=%d; NUM_ACTIVE_EMP=%d; REALMID=%s; TILLDATE=%s", *count,
                           EdListGetTot(EdListTypeToList(nameList), EmployeeView), TrackedRealm(),
                           DateToString(search.firstDay, FourDigitYear)));
    Log::Trace("ScanAndMarkHistoricalPaychecks: Total Historical paychecks are %ld", *count);
    return true;
}

bool StoreProgress(std::uint32_t last) {
    return DBPreferences::SetCompanyDBPreference(lastMarked, std::to_string(last)).Succeeded() &&
           DBPreferences::SetCompanyDBPreference(markedAndSent, "FALSE").Succeeded();
}

Status MarkHistoricalPaychecks(PaycheckBatch& batch, const PaycheckSearch& search,
                               const std::vector<std::uint32_t>& paychecks) {
    if (batch.Room() == 0) {
        Log::Trace("MarkHistoricalPaychecks: Could not mark historical paycheck as current paychecks exceed threhsold");
        return Status::GetSucceeded();
    }
    const std::uint32_t start = GetTickCount();
    {
        const WorkingDialog working(text::WorkingOneByOne, static_cast<std::int32_t>(paychecks.size()));
        if (!batch.Mark(search, paychecks, StoreProgress, [] { Percent(1); })) return Status::GetFailed();
    }
    const std::uint32_t elapsed = GetTickCount() - start;
    Track("MARK_PAYCHECKS",
          Util::FormatText("NUMHISTORICAL_PAYCHECKS_MARKED=%d; NUMTOTAL_PAYCHECKS_MARKED=%d; FAILED_MARKING=%d; "
                           "TIMEELAPSED=%ld; REALMID=%s",
                           batch.Marked(), batch.Total(), batch.Failed(), elapsed, TrackedRealm()));
    Log::Trace("MarkHistoricalPaychecks: Timer taken to mark %d paychecks is %ld", batch.Marked(), elapsed);
    return Status::GetSucceeded();
}

} // namespace

using Marking = HistoricalPaychecksMarking;

Marking::HistoricalPaychecksMarking() {
    Init();
    InitNonDD();
}

void Marking::Init() {
    m_sendTillDate = DateType32(1, 1, GetSystemDate().GetFullYear() - usualYears);
    ReadSendTillDate("SendTillDate", m_sendTillDate);
    std::string last;
    if (DBPreferences::GetCompanyDBPreference(lastMarked, last).Succeeded() &&
        !StringToVXTypeConverter::StringToLong(last, m_lastMarkedRecNum)) {
        Log::Trace("HistoricalPaychecksMarking: Last marked Recnum not found.");
        m_lastMarkedRecNum = unreadableProgress;
    }
    m_threshold = SwitchNumber(section, "Threshold", usualThreshold);
    Log::Trace("HistoricalPaychecksMarking: Threshold set to %d.", m_threshold);
}

void Marking::InitNonDD() {
    m_isNonDD = IsNonDDPaycheckMarkingEnabled();
    if (!m_isNonDD) return;
    ReadSendTillDate("NonDDSendTillDate", m_sendTillDate);
    m_threshold = NonDDStateHelper::GetInstance().GetPaycheckMarkingThreshold();
    Log::Trace("HistoricalPaychecksMarking: Threshold set to %d.", m_threshold);
}

// --- whether a batch is due

bool Marking::IsNonDDPaycheckMarkingEnabled() {
    try {
        if (!IsOn("NonDDEnabled")) {
            Log::Trace("IsNonDDPaycheckMarkingEnabled: historical paychecks marking for non dd feature disabled.");
            return false;
        }
        if (!NonDDHelper::GetInstance().GetNonDDEligibilityStatus()) {
            Log::Trace("IsNonDDPaycheckMarkingEnabled: Non DD feature disabled.");
            return false;
        }
        return ReadStartDay(nonDDPaycheckStart, m_autoEnableDate);
    } catch (...) {
        Log::UnexpectedError("IsNonDDPaycheckMarkingEnabled");
        return false;
    }
}

bool Marking::IsCompanyCrewlaneEnabled() {
    std::string day = CompanyPreference("CREWLANEAUTOENABLEDSTAMP");
    if (day.empty()) day = CompanyPreference("CREWLANEAUTOENABLEDTIMESTAMP");
    if (day.empty() || !IsFeatureActivated(FeatureSRK2)) return false;
    Log::Trace("IsCompanyCrewlaneEnabled: Crewlane auto-enabled on %s", day);
    return StringToDate(day, m_autoEnableDate);
}

bool Marking::IsCompanyDDSendEnabled() {
    try {
        if (IsOn("DisabledDDSend")) {
            Log::Trace("IsCompanyDDSendEnabled: SendPaychecks feature disabled.");
            return false;
        }
        if (!DDSendHelper::IsDDSendAvailable()) {
            Log::Trace("IsCompanyDDSendEnabled: DD Send feature disabled.");
            return false;
        }
        return ReadStartDay("DDSEND_START_TIMESTAMP", m_autoEnableDate);
    } catch (...) {
        Log::UnexpectedError("IsCompanyDDSendEnabled");
        return false;
    }
}

bool Marking::CheckWhetherWecanMarkHistoricalPaychecks() {
    if (TaxServiceIsInUse()) {
        Log::Trace("CheckWhetherWecanMarkHistoricalPaychecks: This workflow is only for DIY files.");
        return false;
    }
    if (IsOn("Disabled") && IsOn("DisabledDDSend") && !IsOn("NonDDEnabled")) {
        Log::Trace("CheckWhetherWecanMarkHistoricalPaychecks: SendPaychecks feature disabled.");
        return false;
    }
    if (!m_isNonDD && !IsCompanyCrewlaneEnabled() && !IsCompanyDDSendEnabled()) {
        Log::Trace("CheckWhetherWecanMarkHistoricalPaychecks: Crewlane, DDSend and Non DD Data Sync  disabled!");
        return false;
    }
    if (HasSentCompleteHistoricalData()) {
        Log::Trace("CheckWhetherWecanMarkHistoricalPaychecks: We have already sent complete historical data.");
        return false;
    }
    if (m_lastMarkedRecNum == unreadableProgress) return false;
    if (m_autoEnableDate <= m_sendTillDate) {
        Log::Trace("CheckWhetherWecanMarkHistoricalPaychecks: SendTillDate is more than or equal to Auto-enable date.");
        return false;
    }
    return true;
}

bool Marking::HasSentCompleteHistoricalData() const {
    DateType32 reached;
    return StringToDate(CompanyPreference(completeTill), reached) && reached <= m_sendTillDate;
}

bool Marking::HasBegunAndIsUnfinished() {
    Marking marking;
    return marking.m_lastMarkedRecNum != 0 && marking.CheckWhetherWecanMarkHistoricalPaychecks();
}

bool Marking::HasEarlierHistoryToSend() const {
    DateType32 reached;
    return StringToDate(CompanyPreference(completeTill), reached) && reached > m_sendTillDate;
}

// --- a batch

Status Marking::PrepareHistoricalPaychecksForCloudUpload() {
    const ReadWatch reads; // with a progress that could not be read, the whole history would be sent again
    Marking marking;
    const bool due = marking.CheckWhetherWecanMarkHistoricalPaychecks() && AreMarkedPaychecksSent();
    if (reads.Failed()) return Status::GetFailed();
    if (!due) return Status::GetNotUsed();
    Log::Trace("MarkHistoricalPaychecks: Historical Paychecks Marking workflow triggered.");
    return marking.ScanAndMarkHistoricalPaychecks();
}

Status Marking::ScanAndMarkHistoricalPaychecks() const {
    const PaycheckSearch search{m_sendTillDate, m_autoEnableDate, DQE::Descending, m_lastMarkedRecNum};
    const bool beginsPass = m_lastMarkedRecNum == 0 || HasEarlierHistoryToSend();
    PaycheckBatch batch(m_threshold);
    std::vector<std::uint32_t> paychecks;
    // Even without room, one row is needed to know whether any is left.
    if (!search.Find(paychecks, std::max(batch.Room(), 1)).Succeeded() || (beginsPass && !TrackBeginning(search))) {
        Log::Trace("ScanAndMarkHistoricalPaychecks: Error finding historical paychecks to be marked.");
        return Status::GetFailed();
    }
    return paychecks.empty() ? FinishPass() : MarkHistoricalPaychecks(batch, search, paychecks);
}

Status Marking::FinishPass() const {
    Log::Trace("ScanAndMarkHistoricalPaychecks: No more Historical paychecks to be sent!");
    const Util::TString till = DateToString(m_sendTillDate, FourDigitYear);
    if (!DBPreferences::SetCompanyDBPreference(completeTill, till).Succeeded()) return Status::GetFailed();
    Track("SEND_HISTORICAL_PAYCHECKS_END", Util::FormatText("REALMID=%s; TILLDATE=%s", TrackedRealm(), till));
    return Status::GetNotUsed();
}

} // namespace PaycheckManagement
