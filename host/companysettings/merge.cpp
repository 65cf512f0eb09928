// Updates the payroll preferences when two accounts or classes are merged.
#include "host/companysettings/records.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"

namespace {
[[maybe_unused]] const bool known = [] {
    OnMerge([](std::int32_t listType, std::uint32_t from, std::uint32_t into) {
        if (listType != accountList && listType != classList) return true;
        return PayrollPrefs().Write([&](PayrollRecord& record) {
            const auto move = [&](std::uint32_t& link) {
                if (link == from) link = into;
            };
            if (listType == classList) return move(record.ClassForPSFees);
            for (std::uint32_t* link : {&record.ServiceLiabAccnt, &record.ServiceFeesAccnt, &record.PayrollAccnt,
                                        &record.LiabAccnt, &record.LiabRefundAccnt}) {
                move(*link);
            }
        });
    });
    return true;
}();
}
