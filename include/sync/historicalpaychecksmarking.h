#pragma once
// Historical paychecks were created before the company began to send its paychecks to the cloud. They are marked in
// batches, newest first and back to the send-till date, and each batch waits until the one before it has been sent.
#include "api.h"
#include "host/corekit/status.h"
#include "host/hostbase/dates.h"

#include <cstdint>

namespace PaycheckManagement {

// An object serves one operation; the progress is stored in the company file.
class PAYROLL_API HistoricalPaychecksMarking {
public:
    HistoricalPaychecksMarking();

    // Marks the next batch. Returns the not-used status, which is a success, if there is none to mark now.
    static Util::Status PrepareHistoricalPaychecksForCloudUpload();

    // Whether a batch has been marked, and no search has found the end of the history yet.
    static bool HasBegunAndIsUnfinished();

    bool HasSentCompleteHistoricalData() const;

private:
    void Init();
    void InitNonDD();

    // The three ways to begin sending. Each sets m_autoEnableDate if it returns true.
    bool IsNonDDPaycheckMarkingEnabled();
    bool IsCompanyCrewlaneEnabled();
    bool IsCompanyDDSendEnabled();

    bool CheckWhetherWecanMarkHistoricalPaychecks();
    bool HasEarlierHistoryToSend() const; // the send-till date has moved back since a pass was completed
    Util::Status ScanAndMarkHistoricalPaychecks() const;
    Util::Status FinishPass() const;

    DateType32 m_autoEnableDate; // when the company began to send
    std::uint32_t m_lastMarkedRecNum = 0;
    DateType32 m_sendTillDate;
    std::int32_t m_threshold = 0; // the most paychecks that may wait to be sent
    bool m_isNonDD = false;
};

} // namespace PaycheckManagement
