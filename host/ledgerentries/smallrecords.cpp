#include "host/ledgerentries/smallrecords.h"

#include "host/corekit/log.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/ratehistory.h"
#include "host/ledgerentries/salesrepsearch.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"

#include <memory>

namespace {
template <class Element, class Record>
void Register(std::int32_t type, const char* name) {
    RegisterList({type, name, [] { return &Record::Table().Core(); },
                  [](std::int32_t record) -> std::unique_ptr<CAbstractEdListElement> {
                      return std::make_unique<Element>(record);
                  }});
}

[[maybe_unused]] const bool known = [] {
    Register<CClass, ClassRecord>(classList, "class list");
    Register<CItem, ItemRecord>(itemList, "item list");
    Register<CWorkersCompCode, WorkersCompRecord>(workersCompList, "workers comp code list");
    Register<CSalesRep, SalesRepRecord>(salesRepList, "sales rep list");
    return true;
}();
} // namespace

template class Stored<ClassRecord>;
template class Stored<ItemRecord>;
template class Stored<WorkersCompRecord>;
template class Stored<SalesRepRecord>;

const RecordTable<ClassRecord>& ClassRecord::Table() {
    static const RecordTable<ClassRecord> table("class", ListFields({}), {"name"});
    return table;
}

const RecordTable<ItemRecord>& ItemRecord::Table() {
    static const RecordTable<ItemRecord> table("item", ListFields({FieldOf("type", &ItemRecord::type)}), {"name"});
    return table;
}

const RecordTable<WorkersCompRecord>& WorkersCompRecord::Table() {
    static const RecordTable<WorkersCompRecord> table(
        "workers_comp_code", ListFields({FieldOf("exempt", &WorkersCompRecord::exempt)}), {"name"});
    return table;
}

const RecordTable<SalesRepRecord>& SalesRepRecord::Table() {
    static const RecordTable<SalesRepRecord> table(
        "sales_rep", ListFields({FieldOf("associated_name", &SalesRepRecord::associatedName)}), {"associated_name"});
    return table;
}

std::int32_t CClass::GetListType() const { return classList; }
std::int32_t CItem::GetListType() const { return itemList; }
std::int32_t CWorkersCompCode::GetListType() const { return workersCompList; }
std::int32_t CSalesRep::GetListType() const { return salesRepList; }

bool CWorkersCompCode::GetExemptCode(CWorkersCompCode& out) {
    EdListViewIter codes(GetWorkersCompCodeListPtr(), AllRecordsView, ShowInactive);
    for (codes.First(out); out.IsValid(); codes.Next(out)) {
        if (out.m_code->exempt) return true;
    }
    return false;
}

void CWorkersCompCode::DumpRateHistory() const {
    RateHistory history(RateHistory::codeRates);
    history.ReadFromDisk(GetRecNum());
    EffectiveRate* entries = nullptr;
    const std::int16_t count = history.DupRateHistory(entries);
    const std::unique_ptr<EffectiveRate[]> owned(entries);
    Log::Plain(Util::LogTrace, GetName());
    for (std::int16_t i = 0; i < count; ++i) {
        Log::Trace("\t%s\t%s", Money2Str(entries[i].rate, 0), DateToString(entries[i].start, FourDigitYear));
    }
}

void CSalesRep::SetAssociatedName(const CName& name, ChangeCallback*) {
    m_rep.Set(&SalesRepRecord::associatedName, ReferenceTo(name));
}

bool HasSalesRep(const CName& name) {
    if (!name.IsValid()) return false;
    Statement find("SELECT 1 FROM sales_rep WHERE associated_name = ? AND deleted = 0 LIMIT 1");
    return find.Bind(1, name.GetRecNum()).Step();
}

EdListTag* GetWorkersCompCodeListPtr() { return EdListTypeToList(workersCompList); }
