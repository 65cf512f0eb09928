#pragma once
// Which elements an upload may write depends on its payroll level: on the service that the company uses, and on the
// data that the request carries. Every upload asks before it writes an element that is not always there.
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

    // Null when the level has no such element. With `fallBack` the other levels that the company's service allows
    // are asked too.
    const PayrollLevelFieldInfo* FindPayrollField(OETagID aggregate, OETagID element, bool fallBack) const;

private:
    std::span<const Field> m_fields;
};

// Held by a payroll queue. Companies with direct deposit alone send either the few elements that it needs or the
// whole payroll; while a queue lives, this is decided once, so that no request changes in the middle.
class PayrollLevelChoice {
public:
    PayrollLevelChoice();
    ~PayrollLevelChoice();
    PayrollLevelChoice(const PayrollLevelChoice&) = delete;
    PayrollLevelChoice& operator=(const PayrollLevelChoice&) = delete;
};
