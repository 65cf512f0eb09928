#include "mapping/recordids.h"

#include "host/corekit/log.h"
#include "host/hostbase/select.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscutil.h"

#include <limits>

namespace {

// Returns false if the query or the read of the record failed.
bool FindRecord(CAbstractEdListElement& element, std::int32_t rowKind, ColumnId record, std::int32_t id) {
    element.SetRecNum(0);
    if (id < 1 || id > std::numeric_limits<std::int16_t>::max()) return true;
    const ReadWatch reads;
    DQEWrapper query = DQE::Select({rowKind}, {record});
    query.SetStatement(Col::ServiceId, SelectOp::Equal, id);
    if (!query.DoQuery().Succeeded()) return false;
    if (query.First()) element.SetRecNum(query.GetInt(0));
    return !reads.Failed();
}

std::int32_t NumberOf(const OEString& id, Log::Format error) {
    if (!IsOfxMarker(id)) return OfxStringToLong(id);
    Log::Error(error);
    return 0;
}

} // namespace

bool VXWendraPayItemIDToPayItem(CCPayItem& item, std::int32_t id) {
    const bool searched = FindRecord(item, RowKind::PayItems, Col::PayItem, id);
    if (!item.IsValid()) Log::Error("PS_ERROR: Couldn't find payroll item %d\n", id);
    return searched;
}

bool VXWendraPayItemIDToPayItem(CCPayItem& item, const OEString& id) {
    return VXWendraPayItemIDToPayItem(
        item, NumberOf(id, "PS_ERROR: Shouldn't have empty OFX string for a payroll item ID\n"));
}

bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, std::int32_t id) {
    return FindRecord(employee, RowKind::Employees, Col::Employee, id);
}

bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, const OEString& id) {
    return VXWendraEmpIDToEmp(employee, NumberOf(id, "PS_ERROR: Shouldn't have empty OFX string for an employee ID\n"));
}
