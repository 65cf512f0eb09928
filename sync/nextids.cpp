#include "sync/nextids.h"

#include "exchange/psqueuedebug.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/ofxmodel/objects.h"

#include <cstdlib>
#include <utility>

namespace {

template <class Id>
std::optional<Id> NextId(const OEString& text, Id stored) {
    const std::uint64_t id = std::strtoull(text.GetText(), nullptr, 10);
    if (!std::in_range<Id>(id)) return std::nullopt;
    return id == 0 ? stored : static_cast<Id>(id);
}

} // namespace

std::optional<NextIds> NextIdsOf(const OEPayrollUpdateRs& response) {
    const CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    if (DebugIgnoreServerIDs()) {
        return NextIds{prefs.GetLocalNextPayCheckID(), prefs.GetLocalNextPayrollTxID(), prefs.GetLocalNextEmployeeID(),
                       prefs.GetLocalNextPayrollItemID()};
    }
    const auto payCheck = NextId(response.GetPayCheckNextID(), prefs.GetServerNextPayCheckID());
    const auto payrollTx = NextId(response.GetPayrollTxNextID(), prefs.GetServerNextPayrollTxID());
    const auto employee = NextId(response.GetEmployeeNextID(), prefs.GetServerNextEmployeeID());
    const auto payrollItem = NextId(response.GetPayrollItemNextID(), prefs.GetServerNextPayrollItemID());
    if (!payCheck || !payrollTx || !employee || !payrollItem) return std::nullopt;
    return NextIds{*payCheck, *payrollTx, *employee, *payrollItem};
}
