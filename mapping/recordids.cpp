#include "mapping/recordids.h"

#include "host/corekit/log.h"
#include "host/hostbase/query.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscutil.h"

#include <limits>

namespace {

// False = the query or the read of the record failed.
bool FindRecord(CAbstractEdListElement& element, ColumnId record, ColumnId serviceID, std::int32_t id) {
    element.SetRecNum(0);
    if (id < 1 || id > std::numeric_limits<std::int16_t>::max()) return true;
    const ReadWatch reads;
    DQEWrapper query;
    query.SetSelect(record);
    query.SetStatement(serviceID, SelectOp::Equal, id);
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
    const bool searched = FindRecord(item, ColumnId(0x1000483), ColumnId(0x1000095), id);
    if (!item.IsValid()) Log::Error("PS_ERROR: Couldn't find payroll item %d\n", id);
    return searched;
}

bool VXWendraPayItemIDToPayItem(CCPayItem& item, const OEString& id) {
    return VXWendraPayItemIDToPayItem(
        item, NumberOf(id, "PS_ERROR: Shouldn't have empty OFX string for a payroll item ID\n"));
}

bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, std::int32_t id) {
    return FindRecord(employee, ColumnId(0x4D01EB), ColumnId(0xE70095), id);
}

bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, const OEString& id) {
    return VXWendraEmpIDToEmp(employee, NumberOf(id, "PS_ERROR: Shouldn't have empty OFX string for an employee ID\n"));
}
