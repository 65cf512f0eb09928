#pragma once
// The lists whose records have few fields: classes, service items, workers-comp codes and sales reps.
#include "host/corekit/tstring.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct ClassRecord : ListRecord {
    static const RecordTable<ClassRecord>& Table();
};
extern template class Stored<ClassRecord>;

class CClass : public CAbstractEdListElement {
public:
    CClass() : CClass(0) {}
    explicit CClass(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_class : nullptr; }
    Stored<ClassRecord> m_class;
};

struct ItemRecord : ListRecord {
    std::int16_t type = 0; // 0 = service item

    static const RecordTable<ItemRecord>& Table();
};
extern template class Stored<ItemRecord>;

class CItem : public CAbstractEdListElement {
public:
    CItem() : CItem(0) {}
    explicit CItem(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;
    void SetType(std::int16_t type) { m_item.Set(&ItemRecord::type, type); }

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_item : nullptr; }
    void SetItemType(std::int16_t type) override { SetType(type); }
    Stored<ItemRecord> m_item;
};

struct WorkersCompRecord : ListRecord {
    std::uint8_t exempt = 0;

    static const RecordTable<WorkersCompRecord>& Table();
};
extern template class Stored<WorkersCompRecord>;

class CWorkersCompCode : public CAbstractEdListElement {
public:
    CWorkersCompCode() : CWorkersCompCode(0) {}
    explicit CWorkersCompCode(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;
    // Finds the code for work that needs no insurance. If the company has none, it returns false and `out` is invalid.
    static bool GetExemptCode(CWorkersCompCode& out);
    void DumpRateHistory() const; // to the trace log

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_code : nullptr; }
    Stored<WorkersCompRecord> m_code;
};

EdListTag* GetWorkersCompCodeListPtr();

struct SalesRepRecord : ListRecord {
    std::uint32_t associatedName = 0;

    static const RecordTable<SalesRepRecord>& Table();
};
extern template class Stored<SalesRepRecord>;

// A sales rep's name is the initials; two reps may have the same ones.
class CSalesRep : public CAbstractEdListElement {
public:
    explicit CSalesRep(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;
    void SetInitials(Util::TextView text) { SetName(text); }
    CName GetAssociatedName() const { return CName(static_cast<std::int32_t>(m_rep->associatedName)); }
    void SetAssociatedName(const CName& name, ChangeCallback* = nullptr);

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_rep : nullptr; }
    bool NameIsUnique() const override { return false; }
    Stored<SalesRepRecord> m_rep;
};

#pragma GCC visibility pop
