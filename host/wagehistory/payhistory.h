#pragma once
// The payroll history: one row for each filing or payment that was sent to an agency, with its outcome.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

enum PayHistoryType : std::int16_t { PayHistoryFiling = 1, PayHistoryPayment = 2 };

struct PayHistoryRow {
    std::int16_t type = 0;    // a PayHistoryType
    std::uint32_t record = 0; // of the tax form or liability check
    std::string confirmationCode;
    std::string status;
    std::string statusMessage;
    std::string serverTimestamp; // "YYYYMMDDHHMMSS.000", UTC
    std::string submitMethod;
    std::string errorCode;
    std::string errorMessage;
    std::string errorHelpText;
    std::string agencyAckNum;
    std::string rulesIdent;
};

namespace DMPayHistory {

class IDBPayHistory {
public:
    void SetPayrollHistoryTypeId(std::int16_t type) { m_row.type = type; }
    void SetVxRecordNumberId(std::uint32_t record) { m_row.record = record; }
    void SetConfirmationCode(Util::TextView text) { m_row.confirmationCode = text; }
    void SetStatus(Util::TextView text) { m_row.status = text; }
    void SetStatusMessage(Util::TextView text) { m_row.statusMessage = text; }
    void SetServerTimestamp(Util::TextView text) { m_row.serverTimestamp = text; }
    void SetSubmitMethod(Util::TextView text) { m_row.submitMethod = text; }
    void SetErrorCode(Util::TextView text) { m_row.errorCode = text; }
    void SetErrorMessage(Util::TextView text) { m_row.errorMessage = text; }
    void SetErrorHelpText(Util::TextView text) { m_row.errorHelpText = text; }
    void SetAgencyAckNum(Util::TextView text) { m_row.agencyAckNum = text; }
    void SetRulesIdent(Util::TextView text) { m_row.rulesIdent = text; }

    // Writes a new row each time; the object can be refilled and added again.
    Util::Status Add(void* transaction = nullptr) const;

private:
    PayHistoryRow m_row;
};

} // namespace DMPayHistory

#pragma GCC visibility pop
