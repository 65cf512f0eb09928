#pragma once
// A record of one of the company's lists: a name, an account, a payroll item. The object refers to one stored record,
// or to none, and holds its values. Setters change only the object. WriteToDisk and Save store the changed fields and
// leave the others alone, so another user's changes to them survive. If the enclosing host transaction is rolled back,
// the object is left as after a failed write: its changes are still unsaved, and a new record is new again.
//
// A kind of record derives from this class, from CName and so on, with a part for each of its tables:
//
//     class CPayrollEmployee : public CName {
//     public:
//         explicit CPayrollEmployee(std::int32_t record = 0, std::int32_t = 1) : CName(NotStarted{}) {
//             Start(record);
//         }
//         std::int16_t GetPayPeriod() const { return m_employee->payPeriod; }
//         void SetPayPeriod(std::int16_t periods) { m_employee.Set(&EmployeeRecord::payPeriod, periods); }
//     protected:
//         RecordPart* Part(std::int32_t index) override { return index == 1 ? &m_employee : CName::Part(index); }
//         const char* Condition() const override { return "type = 2"; }
//         bool MatchesCondition() const override { return GetType() == 2; }
//         Stored<EmployeeRecord> m_employee;
//     };
//
// A base class constructor sees only its own parts, so the most derived class that adds a part calls Start.
#include "host/corekit/tstring.h"
#include "host/recordstore/recordpart.h"
#include "host/storehost/locks.h"

#include <cstdint>
#include <string>
#include <string_view>

struct EdListTag;
struct LockReturnInfoType;
namespace Util {
class Status;
}

#pragma GCC visibility push(default)

struct ChangeCallback; // setters accept one but never call it

// The argument of WriteToDisk. The value 3 is also accepted for a changed record.
enum WriteFlag : std::int32_t { WriteNew = 1, WriteChanged = 2 };

class CAbstractEdListElement {
public:
    static constexpr std::int32_t newRecord = 0x7FFFFFFE; // replaced by the real number when saved

    virtual void ReleaseWriteLock(); // writes nothing
    virtual void SetRecNum(std::int32_t record);
    virtual std::int64_t GetTimeStamp() const;    // of creation, in seconds
    virtual std::int64_t GetModTimeStamp() const; // increases with every write
    virtual Util::TString GetName() const;
    // Returns a negative value if the name is empty or taken, or if a check specific to this kind of record fails.
    virtual std::int32_t Validate(void* form = nullptr, void* data = nullptr);
    virtual void SetName(Util::TextView name, ChangeCallback* = nullptr);
    virtual void SetIsHidden(bool hidden, ChangeCallback* = nullptr);
    virtual bool GetIsHidden() const;
    virtual ~CAbstractEdListElement() = default;

    // Returns the list that the record belongs to. List type and record number identify a record: an employee and the
    // name with the same number are equal and share one lock.
    virtual std::int32_t GetListType() const = 0;
    std::int32_t GetRecNum() const { return m_record; }
    bool IsValid() const; // true if the object refers to a stored record that is not deleted
    std::uint8_t IsNotNew() const;
    bool operator==(const CAbstractEdListElement& other) const {
        return m_record == other.m_record && GetListType() == other.GetListType();
    }

    Util::TString GetQualifiedName() const; // with its parents, joined by ":"
    // Loads the record with exactly that qualified name. If there is none, the object becomes invalid.
    bool StringToItem(Util::TextView qualifiedName, std::int32_t mode = 0);

    // Fails if another process holds the lock. On success the stored record is read again, keeping the fields that were
    // set on the object. Always succeeds for a new record, which has no number yet that another user could lock.
    bool AcquireWriteLock(LockReturnInfoType* info = nullptr);
    bool HoldsWriteLock() const { return m_locked; }

    bool WriteToDisk(std::int32_t flag); // a WriteFlag
    bool Save(void* form = nullptr, std::int32_t flags = 0, void* data = nullptr);
    // Saves the record under its parents, which are created if they are missing.
    bool SaveQualifiedName(Util::TextView fullName, std::int16_t type);
    void ClearNeedsToBeWritten(); // discards the unsaved changes
    bool NeedsToBeWritten() const;
    // Marks the record as deleted: lists and look-ups skip it and IsValid returns false. Transactions that refer to it
    // can still read its name.
    bool DeleteElement(std::int32_t = 1, std::int32_t = 1, std::int32_t = 0);

    Util::Status GetExportableID(std::int32_t& id) const; // a new record leaves `id` alone
    static bool ExportableIDToRecNum(const EdListTag* list, std::int32_t id, std::int32_t& record);
    // Returns the record number and the low 32 bits of the creation time as "%lX-%ld", or "" before the first save.
    Util::TString GetListID() const;
    Util::TString GetExportableListID() const { return GetListID(); }

protected:
    CAbstractEdListElement() = default;
    // A copy holds no lock; assignment releases the target's lock.
    CAbstractEdListElement(const CAbstractEdListElement& other);
    CAbstractEdListElement& operator=(const CAbstractEdListElement& other);

    // Returns the record's part at that index, or null past the last one. Part 0 has the common fields.
    virtual RecordPart* Part(std::int32_t index) = 0;
    // Select the records of the first table that are of this kind. Condition returns a fixed SQL condition, or null for
    // all records; MatchesCondition applies the same test to the values that were just read.
    virtual const char* Condition() const { return nullptr; }
    virtual bool MatchesCondition() const { return true; }
    virtual std::int32_t NameWidth() const { return 0; } // in characters, 0 = any
    virtual bool NameIsUnique() const { return true; }
    virtual bool HasParents() const { return true; } // whether ":" separates parent and child in a qualified name
    virtual void SetItemType(std::int16_t) {}        // called by SaveQualifiedName

    void Start(std::int32_t record);               // loads the record
    bool IsNameTaken(std::string_view name) const; // by another record below the same parent
    const ListRecord& Common() const;
    ListRecord& EditCommon();

private:
    friend class EdListViewIter;
    std::int32_t ReadNext(std::int32_t after, const char* where);
    // Returns the record with that name below that parent. With `anyKind` it searches the whole list and skips this
    // record.
    std::int32_t FindName(std::string_view name, std::uint32_t parent, bool anyKind) const;
    std::int32_t FindQualified(std::string_view name, std::uint32_t parent) const;
    std::uint32_t MakeParent(const std::string& fullName, std::int16_t type) const;
    bool ReadParts(std::int32_t record);
    bool ReadAdditionalParts(std::int32_t after);
    bool StoreNew();
    bool StoreChanges();
    void MarkStored(); // called after every write

    std::int32_t m_record = 0;
    bool m_stored = false; // the record was found in the file
    bool m_locked = false;
    LockHold m_lock;
    RollbackActions m_onRollback;
};

// Truncates a text to that many characters; 0 means no limit.
std::string CutToWidth(std::string_view text, std::int32_t characters);

#pragma GCC visibility pop
