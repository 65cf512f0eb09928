#pragma once
// The stored side of a list record. A kind of record is one struct with one field table; a kind that adds fields to
// another one (an employee to a name) keeps them in a struct and table of its own, under the same record number.
// Each such struct is a part of the record object: its values as they stand on the object and, from the first change
// on, as they were read, so that only what was changed is written.
#include "host/storehost/recordtable.h"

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
    virtual void Settle() = 0;                            // what was written is what the file holds
    virtual bool IsChanged() const = 0;
    virtual void Undo() = 0;
    virtual void Clear() = 0;

    virtual const ListRecord* Common() const = 0;   // null in a part that only adds fields
    virtual ListRecord* EditCommon() = 0;
};

// The part for struct T, which names its table: `static const RecordTable<T>& Table();`
template <class T>
class Stored final : public RecordPart {
public:
    Stored() = default;
    Stored(const Stored& other)
        : now_(other.now_), read_(other.read_ ? std::make_unique<T>(*other.read_) : nullptr),
          missing_(other.missing_) {}
    Stored& operator=(const Stored& other) {
        if (this == &other) return *this;
        now_ = other.now_;
        read_ = other.read_ ? std::make_unique<T>(*other.read_) : nullptr;
        missing_ = other.missing_;
        return *this;
    }

    const T& operator*() const { return now_; }
    const T* operator->() const { return &now_; }
    // For changing values. Nothing reaches the file before the record is written.
    T& Edit() {
        if (!read_) read_ = std::make_unique<T>(now_);
        return now_;
    }

    const TableCore& Table() const override { return T::Table().Core(); }
    bool Read(std::uint32_t record) override {
        read_.reset();
        missing_ = !T::Table().Load(record, now_);
        if (missing_) now_ = T();
        return !missing_;
    }
    std::uint32_t ReadNext(std::uint32_t after, const char* where) override {
        read_.reset();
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
            now_ = T::Table().Merge(*read_, now_, fresh);
            *read_ = std::move(fresh);
        } else {
            now_ = std::move(fresh);
        }
        return true;
    }
    std::uint32_t Insert(std::uint32_t record) override { return T::Table().Insert(now_, record); }
    bool Update(std::uint32_t record) override {
        if (missing_) return Insert(record) != 0;
        return !read_ || T::Table().Update(record, *read_, now_);
    }
    void Settle() override {
        missing_ = false;
        read_.reset();
    }
    bool IsChanged() const override { return read_ && !T::Table().Equal(*read_, now_); }
    void Undo() override {
        if (!read_) return;
        now_ = std::move(*read_);
        read_.reset();
    }
    void Clear() override {
        missing_ = false;
        read_.reset();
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
    T now_;
    std::unique_ptr<T> read_;   // null while nothing was changed
    bool missing_ = false;      // the record has no row in this table yet
};

#pragma GCC visibility pop
