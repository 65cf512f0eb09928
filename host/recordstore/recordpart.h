#pragma once
// The stored side of a list record. A kind of record is one struct with one field table; a kind that adds fields to
// another one (an employee to a name) keeps them in a struct and table of its own, under the same record number.
// Each such struct is a part of the record object: its values as they stand on the object and, from the first change
// on, as they were read, so that only what was changed is written.
#include "host/storehost/recordtable.h"
#include "host/storehost/rollback.h"

#include <cstdint>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

// What every list record has. The struct of a record's first part derives from it.
struct ListRecord {
    std::string name;            // without the names of its parents
    std::uint32_t parent = 0;
    std::uint8_t hidden = 0;     // inactive
    std::uint8_t deleted = 0;    // stays readable for the transactions that name it
    std::int64_t created = 0;    // seconds
    std::int64_t modified = 0;
};

// The field table of a first part: the common fields, then its own.
std::vector<Field> ListFields(std::vector<Field> own);

class RecordPart {
public:
    virtual ~RecordPart() = default;

    virtual const TableCore& Table() const = 0;
    virtual bool Read(std::uint32_t record) = 0;          // false: there is none, and the values are a new record's
    virtual std::uint32_t ReadNext(std::uint32_t after, const char* where) = 0;
    virtual bool Refresh(std::uint32_t record) = 0;       // reads again under what was changed on the object
    virtual std::uint32_t Insert(std::uint32_t record) = 0;   // 0: under the next number
    virtual bool Update(std::uint32_t record) = 0;        // writes the changed columns
    // What was written is what the file holds. After a rollback it counts as changed and not yet written again.
    virtual void Settle(RollbackActions& onRollback) = 0;
    virtual bool IsChanged() const = 0;
    virtual void Undo() = 0;
    virtual void Clear() = 0;

    virtual const ListRecord* Common() const = 0;   // null in a part that only adds fields
    virtual ListRecord* EditCommon() = 0;
    template <class Member, class Value> void SetCommon(Member ListRecord::*member, Value&& value) {
        EditCommon()->*member = std::forward<Value>(value);
        assigned_.Add(member);
    }

protected:
    AssignedFields assigned_;   // since the part was read or written
};

// The part for struct T, which names its table: `static const RecordTable<T>& Table();`
template <class T>
class Stored final : public RecordPart {
public:
    Stored() = default;
    Stored(const Stored& other)
        : RecordPart(other), now_(other.now_), read_(other.read_ ? std::make_unique<T>(*other.read_) : nullptr),
          missing_(other.missing_) {}
    Stored& operator=(const Stored& other) {
        if (this == &other) return *this;
        RecordPart::operator=(other);
        now_ = other.now_;
        read_ = other.read_ ? std::make_unique<T>(*other.read_) : nullptr;
        missing_ = other.missing_;
        return *this;
    }

    const T& operator*() const { return now_; }
    const T* operator->() const { return &now_; }
    const T& AsRead() const { return read_ ? *read_ : now_; }
    // For setters: the field is written even when it is set to the value that was read. Nothing reaches the file
    // before the record is written.
    template <class Member, class Value> void Set(Member T::*member, Value&& value) {
        Edit().*member = std::forward<Value>(value);
        assigned_.Add(member);
    }
    // For changing values in place: only the fields that end up different are written.
    T& Edit() {
        if (!read_) read_ = std::make_unique<T>(now_);
        return now_;
    }

    const TableCore& Table() const override { return T::Table().Core(); }
    bool Read(std::uint32_t record) override {
        ForgetChanges();
        missing_ = !T::Table().Load(record, now_);
        if (missing_) now_ = T();
        return !missing_;
    }
    std::uint32_t ReadNext(std::uint32_t after, const char* where) override {
        ForgetChanges();
        const std::uint32_t record = T::Table().LoadNext(after, now_, where);
        missing_ = record == 0;
        if (missing_) now_ = T();
        return record;
    }
    bool Refresh(std::uint32_t record) override {
        T fresh;
        missing_ = !T::Table().Load(record, fresh);
        if (missing_) return false;
        if (read_) {
            now_ = T::Table().Merge(*read_, now_, fresh, assigned_);
            *read_ = std::move(fresh);
        } else {
            now_ = std::move(fresh);
        }
        return true;
    }
    std::uint32_t Insert(std::uint32_t record) override { return T::Table().Insert(now_, record); }
    bool Update(std::uint32_t record) override {
        if (missing_) return Insert(record) != 0;
        return !read_ || T::Table().Update(record, *read_, now_, assigned_);
    }
    void Settle(RollbackActions& onRollback) override {
        if (RollbackActions::AreNeeded() && (read_ || missing_)) {
            onRollback.Add([this, before = AsRead(), written = now_, assigned = assigned_, missing = missing_] {
                read_ = std::make_unique<T>(T::Table().Merge(written, before, AsRead()));
                assigned_.Add(assigned);
                missing_ = missing;
            });
        }
        missing_ = false;
        ForgetChanges();
    }
    bool IsChanged() const override { return read_ && !T::Table().Equal(*read_, now_); }
    void Undo() override {
        if (!read_) return;
        now_ = std::move(*read_);
        ForgetChanges();
    }
    void Clear() override {
        missing_ = false;
        ForgetChanges();
        now_ = T();
    }

    const ListRecord* Common() const override {
        if constexpr (std::is_base_of_v<ListRecord, T>) return &now_;
        else return nullptr;
    }
    ListRecord* EditCommon() override {
        if constexpr (std::is_base_of_v<ListRecord, T>) return &Edit();
        else return nullptr;
    }

private:
    void ForgetChanges() {
        read_.reset();
        assigned_.Clear();
    }

    T now_;
    std::unique_ptr<T> read_;   // null while nothing was changed
    bool missing_ = false;      // the record has no row in this table yet
};

#pragma GCC visibility pop
