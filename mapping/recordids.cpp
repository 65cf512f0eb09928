#include "include/mapping/recordids.h"

#include "host/corekit/log.h"
#include "host/hostbase/query.h"
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/employee.h"
#include "include/mapping/pscutil.h"

#include <limits>

namespace {

// 0 = none.
std::int32_t FindRecord(ColumnId record, ColumnId serviceID, std::int32_t id) {
    if (id < 1 || id > std::numeric_limits<std::int16_t>::max()) return 0;
    DQEWrapper query;
    query.SetSelect(record);
    query.SetStatement(serviceID, SelectOp::Equal, id);
    return query.DoQuery().Succeeded() && query.First() ? query.GetInt(0) : 0;
}

std::int32_t NumberOf(const OEString& id, const char* complaint) {
    if (!IsOfxMarker(id)) return OfxStringToLong(id);
    Util::GetOps().MessageFunctor(Util::LogError, 5, HERE)(complaint);
    return 0;
}

} // namespace

void VXWendraPayItemIDToPayItem(CCPayItem& item, std::int32_t id) {
    item.SetRecNum(FindRecord(ColumnId(0x1000483), ColumnId(0x1000095), id));
    if (!item.IsValid())
        Util::GetOps().MessageFunctor(Util::LogError, 5, HERE)("PS_ERROR: Couldn't find payroll item %d\n", id);
}

void VXWendraPayItemIDToPayItem(CCPayItem& item, const OEString& id) {
    VXWendraPayItemIDToPayItem(
        item, NumberOf(id, "PS_ERROR: Shouldn't have empty OFX string for a payroll item ID\n"));
}

void VXWendraEmpIDToEmp(CPayrollEmployee& employee, std::int32_t id) {
    employee.SetRecNum(FindRecord(ColumnId(0x4D01EB), ColumnId(0xE70095), id));
}

void VXWendraEmpIDToEmp(CPayrollEmployee& employee, const OEString& id) {
    VXWendraEmpIDToEmp(employee, NumberOf(id, "PS_ERROR: Shouldn't have empty OFX string for an employee ID\n"));
}
