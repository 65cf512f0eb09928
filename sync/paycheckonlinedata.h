#pragma once
// Queries for the paychecks that wait to be sent, and for the deletions that the service has not received yet.
#include "host/corekit/status.h"

#include <cstdint>
#include <vector>

namespace DQE {
class IDBDynamicCannedQuery;
}

namespace EmployeeManagement {

struct PaycheckUsageTransRecNum {
    std::uint32_t masterRecNum = 0; // the transaction
    std::uint32_t targRecNum = 0;   // its own line
};

// The queries return Done when they found something, and NothingToDo when they found nothing.
class IPaycheckOnlineData {
public:
    virtual ~IPaycheckOnlineData() = default;
    // Finds the paychecks of a kind whose online state is `sendState`, an OnlineStateType.
    virtual Util::Status GetPaycheckRecNums(std::vector<PaycheckUsageTransRecNum>& paychecks, std::int32_t kind,
                                            std::uint32_t sendState) = 0;
    virtual Util::Status GetDeletedPaycheckIDs(std::vector<std::uint32_t>& ids) = 0; // payroll-service IDs
    virtual void ClearDeletedItems() = 0; // of every kind, not paychecks alone
};

class PaycheckOnlineData : public IPaycheckOnlineData {
public:
    enum Kind : std::int32_t {
        Regular = 0,
        RegularAndVoided = 1,
        RegularVoids = 2,
        DirectDeposit = 3,
        DirectDepositAndVoided = 4,
        DirectDepositVoids = 5,
        RegularAndDirectDeposit = 6,
        AllVoided = 7,
        All = 8,
    };

    Util::Status GetPaycheckRecNums(std::vector<PaycheckUsageTransRecNum>& paychecks, std::int32_t kind,
                                    std::uint32_t sendState) override;
    Util::Status GetDeletedPaycheckIDs(std::vector<std::uint32_t>& ids) override;
    void ClearDeletedItems() override;

    // Runs a query whose parameters are set. Rows read before a faulty row are kept.
    virtual Util::Status ProcessQuery(DQE::IDBDynamicCannedQuery* query,
                                      std::vector<PaycheckUsageTransRecNum>& paychecks) const;
};

} // namespace EmployeeManagement
