#pragma once
// Which elements an upload may write depends on its payroll level: on the service that the company uses, and on the
// data that the request carries. An upload checks here before it writes an optional element.
#include "api.h"
#include "exchange/queueitemtype.h"
#include "foundation/transfertype.h"
#include "host/ofxmodel/codes.h"

#include <cstdint>
#include <span>

class PAYROLL_API CPayrollLevelHandler {
public:
    enum PayrollLevel : std::int32_t {
        DirectDepositLevel = 0,
        OstrelLevel = 1,
        BalanceFileLevel = 2,
        UsageDataLevel = 3,
        CloudLevel = 4,
    };
    struct PayrollLevelFieldInfo {
        bool allowed;
    };
    struct Field {
        std::uint16_t aggregate;
        std::uint16_t element;
        auto operator<=>(const Field&) const = default;
    };

    CPayrollLevelHandler(PayrollServiceQueueItemType item, PayrollServiceTransferType transfer);
    explicit CPayrollLevelHandler(PayrollLevel level);

    // Returns null if the level has no such element. With `fallBack`, also searches the other levels that the company's
    // service allows.
    const PayrollLevelFieldInfo* FindPayrollField(OETagID aggregate, OETagID element, bool fallBack) const;

private:
    std::span<const Field> m_fields;
};

// FindPayrollField for the level of the queue's active item.
bool IsPayrollFieldSupported(OETagID aggregate, OETagID element, bool fallBack);

// A member of the payroll queue. A company with only direct deposit sends either the few elements that direct deposit
// needs or the whole payroll. While a queue exists this is decided only once, so that it cannot change during a
// request.
class PayrollLevelChoice {
public:
    PayrollLevelChoice();
    ~PayrollLevelChoice();
    PayrollLevelChoice(const PayrollLevelChoice&) = delete;
    PayrollLevelChoice& operator=(const PayrollLevelChoice&) = delete;
};
