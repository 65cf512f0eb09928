#pragma once
// The paychecks that wait to be sent to the payroll service.
#include "host/corekit/status.h"

#include <cstdint>
#include <vector>

namespace EmployeeManagement {

struct PaycheckUsageTransRecNum {
    std::uint32_t masterRecNum = 0; // the transaction
    std::uint32_t targRecNum = 0;   // its own line
};

class PaycheckOnlineData {
public:
    enum Kind : std::int32_t {
        Regular = 0, RegularAndVoided = 1, RegularVoids = 2,
        DirectDeposit = 3, DirectDepositAndVoided = 4, DirectDepositVoids = 5,
        RegularAndDirectDeposit = 6, AllVoided = 7, All = 8,
    };

    // Those of a kind whose online state is `sendState`, 1 = marked to be sent. Succeeds with 3 when there is none.
    Util::Status GetPaycheckRecNums(std::vector<PaycheckUsageTransRecNum>& paychecks, std::int32_t /*kind*/,
                                    std::uint32_t /*sendState*/) {
        paychecks.clear();
        return Util::Status::NothingToDo;
    }
};

} // namespace EmployeeManagement
