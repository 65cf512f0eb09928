#pragma once
// The lists with little in their records: classes, service items, workers-comp codes and sales reps.
#include "host/corekit/tstring.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct ClassRecord : ListRecord {
    static const RecordTable<ClassRecord>& Table();
};

class CClass : public CAbstractEdListElement {
public:
    CClass() : CClass(0) {}
    explicit CClass(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &class_ : nullptr; }
    Stored<ClassRecord> class_;
};

struct ItemRecord : ListRecord {
    std::int16_t type = 0;   // 0 = service item

    static const RecordTable<ItemRecord>& Table();
};

class CItem : public CAbstractEdListElement {
public:
    CItem() : CItem(0) {}
    explicit CItem(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;
    std::int16_t GetType() const { return item_->type; }
    void SetType(std::int16_t type) { item_.Set(&ItemRecord::type, type); }

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &item_ : nullptr; }
    void SetItemType(std::int16_t type) override { SetType(type); }
    Stored<ItemRecord> item_;
};

struct WorkersCompRecord : ListRecord {
    std::uint8_t exempt = 0;

    static const RecordTable<WorkersCompRecord>& Table();
};

class CWorkersCompCode : public CAbstractEdListElement {
public:
    CWorkersCompCode() : CWorkersCompCode(0) {}
    explicit CWorkersCompCode(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;
    // The code of work that needs no insurance; false, and `out` stands on none, when the company has none.
    static bool GetExemptCode(CWorkersCompCode& out);
    void DumpRateHistory() const;   // to the trace log
    const WorkersCompRecord& Fields() const { return *code_; }
    WorkersCompRecord& EditFields() { return code_.Edit(); }

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &code_ : nullptr; }
    Stored<WorkersCompRecord> code_;
};

EdListTag* GetWorkersCompCodeListPtr();

struct SalesRepRecord : ListRecord {
    std::uint32_t associatedName = 0;

    static const RecordTable<SalesRepRecord>& Table();
};

// The initials are its name; two reps may have the same.
class CSalesRep : public CAbstractEdListElement {
public:
    CSalesRep() : CSalesRep(0) {}
    explicit CSalesRep(std::int32_t record, std::int32_t = 1) { Start(record); }
    std::int32_t GetListType() const override;
    void SetInitials(Util::TextView text) { SetName(text); }
    CName GetAssociatedName() const { return CName(static_cast<std::int32_t>(rep_->associatedName)); }
    void SetAssociatedName(const CName& name, ChangeCallback* = nullptr);

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &rep_ : nullptr; }
    bool NameIsUnique() const override { return false; }
    Stored<SalesRepRecord> rep_;
};

#pragma GCC visibility pop
