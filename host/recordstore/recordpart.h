#pragma once
// The storage of a list record. A kind of record is one struct with one field table. A kind that adds fields to another
// one (as an employee does to a name) keeps them in its own struct and table, under the same record number. Each such
// struct is a part of the record object. A part holds the current values and, once one is changed, also the values as
// they were read, so that only changed fields are written.
#include "host/storehost/recordtable.h"
#include "host/storehost/rollback.h"

#include <cstdint>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

// The fields of every list record. The struct of a record's first part derives from it.
struct ListRecord {
    std::string name; // without the names of its parents
    std::uint32_t parent = 0;
    std::uint8_t hidden = 0;  // inactive
    std::uint8_t deleted = 0; // a deleted record stays readable for the transactions that refer to it
    std::int64_t created = 0; // seconds
    std::int64_t modified = 0;
};

// Builds the field table of a first part: the common fields followed by `own`.
std::vector<Field> ListFields(std::vector<Field> own);

class RecordPart {
public:
    virtual ~RecordPart() = default;

    virtual const TableCore& Table() const = 0;
    virtual bool Read(std::uint32_t record) = 0; // returns false and resets the values if there is no such row
    virtual std::uint32_t ReadNext(std::uint32_t after, const char* where) = 0;
    virtual bool Refresh(std::uint32_t record) = 0;         // reads again, keeping the unsaved changes
    virtual std::uint32_t Insert(std::uint32_t record) = 0; // record 0 takes the next free number
    virtual bool Update(std::uint32_t record) = 0;          // writes the changed columns
    // Marks the current values as stored. After a rollback they count as unsaved changes again.
    virtual void MarkStored(RollbackActions& onRollback) = 0;
    virtual bool IsChanged() const = 0;
    virtual void Undo() = 0;
    virtual void Clear() = 0;

    virtual const ListRecord* Common() const = 0; // null in a part that only adds fields
    virtual ListRecord* EditCommon() = 0;
    template <class Member, class Value>
    void SetCommon(Member ListRecord::*member, Value&& value) {
        EditCommon()->*member = std::forward<Value>(value);
        m_assigned.Add(member);
    }

protected:
    AssignedFields m_assigned; // since the part was read or written
};

// The part for struct T, which must define `static const RecordTable<T>& Table();`
template <class T>
class Stored final : public RecordPart {
public:
    Stored() = default;
    Stored(const Stored& other)
        : RecordPart(other),
          m_now(other.m_now),
          m_read(other.m_read ? std::make_unique<T>(*other.m_read) : nullptr),
          m_missing(other.m_missing) {}
    Stored& operator=(const Stored& other) {
        if (this == &other) return *this;
        RecordPart::operator=(other);
        m_now = other.m_now;
        m_read = other.m_read ? std::make_unique<T>(*other.m_read) : nullptr;
        m_missing = other.m_missing;
        return *this;
    }

    const T& operator*() const { return m_now; }
    const T* operator->() const { return &m_now; }
    const T& AsRead() const { return m_read ? *m_read : m_now; }
    // For setters: the field is written even when it is set to the value that was read. Nothing reaches the file
    // before the record is written.
    template <class Member, class Value>
    void Set(Member T::*member, Value&& value) {
        Edit().*member = std::forward<Value>(value);
        m_assigned.Add(member);
    }
    // For changing values in place: only the fields that end up different are written.
    T& Edit() {
        if (!m_read) m_read = std::make_unique<T>(m_now);
        return m_now;
    }

    const TableCore& Table() const override { return T::Table().Core(); }
    bool Read(std::uint32_t record) override {
        ForgetChanges();
        m_missing = !T::Table().Load(record, m_now);
        if (m_missing) m_now = T();
        return !m_missing;
    }
    std::uint32_t ReadNext(std::uint32_t after, const char* where) override {
        ForgetChanges();
        const std::uint32_t record = T::Table().LoadNext(after, m_now, where);
        m_missing = record == 0;
        if (m_missing) m_now = T();
        return record;
    }
    bool Refresh(std::uint32_t record) override {
        T fresh;
        m_missing = !T::Table().Load(record, fresh);
        if (m_missing) return false;
        if (m_read) {
            m_now = T::Table().Merge(*m_read, m_now, fresh, m_assigned);
            *m_read = std::move(fresh);
        } else {
            m_now = std::move(fresh);
        }
        return true;
    }
    std::uint32_t Insert(std::uint32_t record) override { return T::Table().Insert(m_now, record); }
    bool Update(std::uint32_t record) override {
        if (m_missing) return Insert(record) != 0;
        return !m_read || T::Table().Update(record, *m_read, m_now, m_assigned);
    }
    void MarkStored(RollbackActions& onRollback) override {
        if (RollbackActions::AreNeeded() && (m_read || m_missing)) {
            onRollback.Add([this, before = AsRead(), written = m_now, assigned = m_assigned, missing = m_missing] {
                m_read = std::make_unique<T>(T::Table().Merge(written, before, AsRead()));
                m_assigned.Add(assigned);
                m_missing = missing;
            });
        }
        m_missing = false;
        ForgetChanges();
    }
    bool IsChanged() const override { return m_read && !T::Table().Equal(*m_read, m_now); }
    void Undo() override {
        if (!m_read) return;
        m_now = std::move(*m_read);
        ForgetChanges();
    }
    void Clear() override {
        m_missing = false;
        ForgetChanges();
        m_now = T();
    }

    const ListRecord* Common() const override {
        if constexpr (std::is_base_of_v<ListRecord, T>) return &m_now;
        else return nullptr;
    }
    ListRecord* EditCommon() override {
        if constexpr (std::is_base_of_v<ListRecord, T>) return &Edit();
        else return nullptr;
    }

private:
    void ForgetChanges() {
        m_read.reset();
        m_assigned.Clear();
    }

    T m_now;
    std::unique_ptr<T> m_read; // null while nothing was changed
    bool m_missing = false;    // the record has no row in this table yet
};

#pragma GCC visibility pop
