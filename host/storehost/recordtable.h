#pragma once
// A kind of record: a plain struct with one field table. The SQL table, loading, storing, comparing, merging and
// the columns of queries all come from that field table.
//
//     struct ItemRecord { std::string name; BalType rate; DateType32 since; std::vector<Entry> entries; };
//     const RecordTable<ItemRecord>& Items() {
//         static const RecordTable<ItemRecord> table("item", {
//             FieldOf("name", &ItemRecord::name, Col::Name),
//             FieldOf("rate", &ItemRecord::rate),
//             FieldOf("since", &ItemRecord::since).NullWhenZero(),
//             ListFieldOf("entries", &ItemRecord::entries, entryFields),
//         }, {"name"});
//         return table;
//     }
//
// Tables must be registered before a company file is created or opened: call the function from a static object of its
// folder (`const bool known = (Items(), true);`). Record numbers ascend from 1 and are not used again.
#include "host/corekit/baltype.h"
#include "host/corekit/timetype.h"
#include "host/storehost/columns.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

enum class FieldKind : std::uint8_t {
    Int8,
    UInt8,
    Int16,
    UInt16,
    Int32,
    UInt32,
    Int64,
    Text,
    Money, // two SQL columns: the value, and its state byte in "<name>_state"
    Time,  // seconds; no value = NULL
    Bytes, // a fixed array
    List,  // a vector of plain structs, stored as one value
};

// How a member type is stored. Folders with small value types of their own (dates) specialise it with the integer
// kind of the same size.
template <class T, class = void>
struct StoredAs;
template <>
struct StoredAs<std::string> {
    static constexpr FieldKind kind = FieldKind::Text;
};
template <>
struct StoredAs<BalType> {
    static constexpr FieldKind kind = FieldKind::Money;
};
template <>
struct StoredAs<TimeType> {
    static constexpr FieldKind kind = FieldKind::Time;
};
template <class T, std::size_t N>
struct StoredAs<std::array<T, N>, std::enable_if_t<sizeof(T) == 1>> {
    static constexpr FieldKind kind = FieldKind::Bytes;
};
template <class T>
struct StoredAs<T, std::enable_if_t<std::is_integral_v<T> || std::is_enum_v<T>>> {
    static constexpr bool isSigned = [] {
        if constexpr (std::is_enum_v<T>) return std::is_signed_v<std::underlying_type_t<T>>;
        else return std::is_signed_v<T>;
    }();
    static constexpr FieldKind kind =
        sizeof(T) == 8   ? FieldKind::Int64
        : sizeof(T) == 4 ? (isSigned ? FieldKind::Int32 : FieldKind::UInt32)
        : sizeof(T) == 2 ? (isSigned ? FieldKind::Int16 : FieldKind::UInt16)
                         : (isSigned ? FieldKind::Int8 : FieldKind::UInt8);
};

struct ListShape;

struct Field {
    const char* name = "";
    FieldKind kind{};
    std::uint32_t offset = 0;
    std::uint32_t size = 0;
    std::int32_t query = 0;      // column number in queries, 0 none
    std::int32_t stateQuery = 0; // the same for the state byte of an amount
    bool nullWhenZero = false;   // 0 and "" are stored as no value
    std::shared_ptr<const ListShape> list = nullptr;
    bool isFlag = false; // a bool: only 0 and 1 are valid

    Field NullWhenZero() const {
        Field f = *this;
        f.nullWhenZero = true;
        return f;
    }
    Field StateQuery(ColumnId column) const {
        Field f = *this;
        f.stateQuery = column.Column();
        return f;
    }
};

// The vector operations behind a list column, so that one piece of code stores them all.
struct ListShape {
    std::vector<Field> fields;
    std::size_t (*count)(const void* list);
    const void* (*at)(const void* list, std::size_t index);
    void* (*append)(void* list);
    void (*clear)(void* list);
    void (*swap)(void* a, void* b);
};

// Allocates records for code that does not know their type.
struct RecordAllocator {
    std::size_t size;
    std::shared_ptr<void> (*make)(std::size_t count);
};

template <class Record, class Member>
std::uint32_t MemberOffset(Member Record::*member) {
    union Storage { // storage for computing the offset; no record is constructed in it
        char byte;
        Record record;
        Storage() : byte(0) {}
        ~Storage() {}
    };
    static const Storage storage;
    return static_cast<std::uint32_t>(
        reinterpret_cast<const char*>(&(storage.record.*member)) - reinterpret_cast<const char*>(&storage));
}

template <class Record, class Member>
Field FieldOf(const char* name, Member Record::*member, ColumnId query = ColumnId(0)) {
    return {name,    StoredAs<Member>::kind,      MemberOffset(member), sizeof(Member), query.Column(), 0, false,
            nullptr, std::is_same_v<Member, bool>};
}

template <class Record, class Item>
Field ListFieldOf(const char* name, std::vector<Item> Record::*member, std::vector<Field> itemFields) {
    using List = std::vector<Item>;
    auto shape = std::make_shared<const ListShape>(ListShape{
        std::move(itemFields), [](const void* list) { return static_cast<const List*>(list)->size(); },
        [](const void* list, std::size_t i) -> const void* { return &(*static_cast<const List*>(list))[i]; },
        [](void* list) -> void* { return &static_cast<List*>(list)->emplace_back(); },
        [](void* list) { static_cast<List*>(list)->clear(); },
        [](void* a, void* b) { static_cast<List*>(a)->swap(*static_cast<List*>(b)); }});
    return {name, FieldKind::List, MemberOffset(member), sizeof(List), 0, 0, false, shape};
}

template <class T>
RecordAllocator AllocatorFor() {
    return {sizeof(T), [](std::size_t count) -> std::shared_ptr<void> {
                auto records = std::make_shared<std::vector<T>>(count);
                return {records, records->data()};
            }};
}

// The fields of one record that a setter was called for. Such a field counts as changed even when it was set to the
// value that had been read: another user may have stored a different one since.
class AssignedFields {
public:
    template <class Record, class Member>
    void Add(Member Record::*member) {
        Add(MemberOffset(member));
    }
    void Add(const AssignedFields& others);
    bool Has(const Field& field) const;
    void Clear() { m_offsets.clear(); }

private:
    void Add(std::uint32_t offset);

    std::vector<std::uint32_t> m_offsets;
};

class ReadAhead;

// The part of a record table that doesn't depend on the struct.
class TableCore {
public:
    TableCore(const char* name, std::vector<Field> fields, std::vector<const char*> indexes, RecordAllocator allocator);
    ~TableCore();
    TableCore(const TableCore&) = delete;
    TableCore& operator=(const TableCore&) = delete;

    const char* Name() const { return m_name; }
    const std::vector<Field>& Fields() const { return m_fields; }
    const std::vector<const char*>& Indexes() const { return m_indexes; }

    // Without an open file nothing is found and nothing is stored (false, 0). A read that fails throws StoreError; a
    // write that fails returns false or 0, and CompanyFile::LastError says why.
    // Fetch returns the cached copy of a record, which is valid until the next call; null if there is no such record.
    const void* Fetch(std::uint32_t record) const;
    void LoadEach(const char* where, std::int64_t value, const std::function<void*(std::uint32_t)>& placeOf) const;
    std::uint32_t LoadNext(std::uint32_t after, void* into, const char* where) const;
    bool Exists(std::uint32_t record) const;
    std::uint32_t Insert(const void* from, std::uint32_t record) const;
    bool Update(std::uint32_t record, const void* before, const void* now, const AssignedFields& assigned = {}) const;
    bool Delete(std::uint32_t record) const;
    std::uint32_t Count(const char* where) const;
    std::uint32_t Last() const;
    void ThrowIfReadIsRefused(std::uint32_t record) const; // for code that reads the table with its own SQL

    bool Equal(const void* a, const void* b) const;
    void Merge(const void* before, const void* mine, void* fresh, const AssignedFields& assigned = {}) const;
    std::shared_ptr<void> NewRecord() const { return m_allocator.make(1); } // with the defaults of the struct

    static const std::vector<const TableCore*>& All();

private:
    const char* m_name;
    std::vector<Field> m_fields;
    std::vector<const char*> m_indexes;
    RecordAllocator m_allocator;
    std::string m_select, m_insert;
    std::unique_ptr<ReadAhead> m_ahead;
};

template <class T>
class RecordTable {
public:
    RecordTable(const char* name, std::vector<Field> fields, std::vector<const char*> indexes = {})
        : m_core(name, std::move(fields), std::move(indexes), AllocatorFor<T>()) {}

    // Returns false if there is no such record; throws StoreError if it cannot be read.
    bool Load(std::uint32_t record, T& into) const {
        const T* const copy = Fetch(record);
        if (copy) into = *copy;
        return copy != nullptr;
    }
    // Loads a single member, which saves copying a large record.
    template <class Member>
    bool LoadMember(std::uint32_t record, Member T::*member, Member& into) const {
        const T* const copy = Fetch(record);
        if (copy) into = copy->*member;
        return copy != nullptr;
    }
    // Loads several records with one query, each into the struct that `placeOf` returns for its number. `where` is a
    // fixed SQL condition with one parameter, and may end with an ORDER BY that follows an index.
    template <class PlaceOf>
    void LoadEach(const char* where, std::int64_t value, PlaceOf placeOf) const {
        m_core.LoadEach(where, value, [&](std::uint32_t record) -> T* { return &placeOf(record); });
    }
    // Loads the next record after that number and returns its number, 0 at the end. `where` is a fixed SQL condition.
    std::uint32_t LoadNext(std::uint32_t after, T& into, const char* where = nullptr) const {
        return m_core.LoadNext(after, &into, where);
    }
    bool Exists(std::uint32_t record) const { return m_core.Exists(record); }
    // Stores a new record, under the next number or a given one. Returns the number, 0 on failure.
    std::uint32_t Insert(const T& from, std::uint32_t record = 0) const { return m_core.Insert(&from, record); }
    // Writes only the columns that differ between `before` and `now` or were assigned. Returns false on failure.
    bool Update(std::uint32_t record, const T& before, const T& now, const AssignedFields& assigned = {}) const {
        return m_core.Update(record, &before, &now, assigned);
    }
    bool Delete(std::uint32_t record) const { return m_core.Delete(record); }
    std::uint32_t Count(const char* where = nullptr) const { return m_core.Count(where); }
    std::uint32_t Last() const { return m_core.Last(); } // highest number ever given, 0 before the first

    bool Equal(const T& a, const T& b) const { return m_core.Equal(&a, &b); }
    // Returns `fresh` with the fields of `mine` that differ from `before` or were assigned.
    T Merge(const T& before, const T& mine, T fresh, const AssignedFields& assigned = {}) const {
        m_core.Merge(&before, &mine, &fresh, assigned);
        return fresh;
    }
    const TableCore& Core() const { return m_core; }

private:
    const T* Fetch(std::uint32_t record) const { return static_cast<const T*>(m_core.Fetch(record)); }

    TableCore m_core;
};

#pragma GCC visibility pop
