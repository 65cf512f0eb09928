#pragma once
// The audit trail of electronic payments and filings: one entry for each response, or for each error of a response.
#include "api.h"
#include "host/filingbridge/eferecords.h"
#include "host/wagehistory/payhistory.h"

#include <cstdint>
#include <list>
#include <vector>

namespace EFP {

struct AuditTimestampRec {
    std::int32_t taxFormId = 0;
    std::uint32_t timestamp = 0; // in seconds; 0 = none found
};

class PAYROLL_API EFPAuditTrail {
public:
    struct Data {
        std::uint32_t recordId = 0; // set by the queries, in place of recordNumber
        LiabilityPayment::EFPHistoryType historyType = {};
        std::uint32_t recordNumber = 0; // of the liability check or tax form
        Util::TString submitMethod, confirmationCode, status, statusMessage;
        Util::TString errorCode, errorMessage, errorHelpText;
        std::uint32_t serverTimestamp = 0; // in seconds
        Util::TString rulesIdentifier;     // not returned by the queries
        Util::TString agencyAckNumber;
    };
    enum ResultSet : std::int32_t { AllEntries = 0, ErrorEntries = 1 };

    virtual ~EFPAuditTrail() = default;

    HRESULT CreateAuditTrailEntry(Data entry);
    // Writes `entry` once for each error, or once if there is none. A response can come twice, so entries that are
    // already stored are skipped.
    HRESULT CreateResponseEntries(const Data& entry, const IEFPTransactionErrorListAdapter& errors);

    // These return the oldest entry first, and nothing if the query fails.
    std::list<Data> GetAuditTrail(LiabilityPayment::EFPHistoryType type, std::uint32_t record) const;
    std::list<Data> GetAuditTrailErrors(LiabilityPayment::EFPHistoryType type, std::uint32_t record) const;
    // Sets the earliest timestamp of each record and returns how many have one.
    static std::int32_t GetAuditTrailTimestamps(std::vector<AuditTimestampRec>& records,
                                                LiabilityPayment::EFPHistoryType type);

private:
    Util::Status WriteAuditTrailToDb(const Data& entry);

    DMPayHistory::IDBPayHistory m_history;
};

} // namespace EFP
