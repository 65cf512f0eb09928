#pragma once
// A record of one of the company's lists: a name, an account, a payroll item. The object stands on one stored record,
// or on none, and holds its values. Setters change the object; WriteToDisk and Save store what was changed and leave
// every other field as another user may have written it meanwhile. When the host transaction around a write is rolled
// back, the object is as after a failed write: its changes are still to be written, and a new record is new again.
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
//         bool Fits() const override { return GetType() == 2; }
//         Stored<EmployeeRecord> m_employee;
//     };
//
// A base sees only its own parts, so the constructor of the last class that has one calls Start.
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

struct ChangeCallback; // setters accept one; no record has anybody to call

// The flag of WriteToDisk. The host also takes 3 for a changed record.
enum WriteFlag : std::int32_t { WriteNew = 1, WriteChanged = 2 };

class CAbstractEdListElement {
public:
    static constexpr std::int32_t newRecord = 0x7FFFFFFE; // replaced by the real number when saved

    virtual void ReleaseWriteLock(); // writes nothing
    virtual void SetRecNum(std::int32_t record);
    virtual std::int64_t GetTimeStamp() const;    // of creation, in seconds
    virtual std::int64_t GetModTimeStamp() const; // moves with every write
    virtual Util::TString GetName() const;
    // Negative: the name is empty or taken, or the kind of record has a fault to tell.
    virtual std::int32_t Validate(void* form = nullptr, void* data = nullptr);
    virtual void SetName(Util::TextView name, ChangeCallback* = nullptr);
    virtual void SetIsHidden(bool hidden, ChangeCallback* = nullptr);
    virtual bool GetIsHidden() const;
    virtual ~CAbstractEdListElement() = default;

    // The list in which the record stands. With the record number it says which record this is: an employee and the
    // name of the same number are equal and share one lock.
    virtual std::int32_t GetListType() const = 0;
    std::int32_t GetRecNum() const { return m_record; }
    bool IsValid() const; // stands on a stored record that is not deleted
    std::uint8_t IsNotNew() const;
    bool operator==(const CAbstractEdListElement& other) const {
        return m_record == other.m_record && GetListType() == other.GetListType();
    }

    Util::TString GetQualifiedName() const; // with its parents, joined by ":"
    // Stands on the record with exactly that qualified name, else on none.
    bool StringToItem(Util::TextView qualifiedName, std::int32_t mode = 0);

    // Refused when another process has it. A granted lock reads the stored record again; what was set on the object
    // before stays. A new record always gets it: it has no number yet that another user could lock.
    bool AcquireWriteLock(LockReturnInfoType* info = nullptr);
    bool AcquireUseLock(LockReturnInfoType* info = nullptr) { return AcquireWriteLock(info); }
    bool HoldsWriteLock() const { return m_locked; }

    bool WriteToDisk(std::int32_t flag); // a WriteFlag
    bool Save(void* form = nullptr, std::int32_t flags = 0, void* data = nullptr);
    // Under its parents, which are made when missing.
    bool SaveQualifiedName(Util::TextView fullName, std::int16_t type);
    void ClearNeedsToBeWritten(); // drops what was changed on the object
    bool NeedsToBeWritten() const;
    // No list, look-up or IsValid finds the record any more; transactions that name it still read its name.
    bool DeleteElement(std::int32_t = 1, std::int32_t = 1, std::int32_t = 0);

    Util::Status GetExportableID(std::int32_t& id) const; // a new record leaves `id` alone
    static bool ExportableIDToRecNum(const EdListTag* list, std::int32_t id, std::int32_t& record);
    // "%lX-%ld" of record number and the low 32 bits of the creation stamp, "" before the first save.
    Util::TString GetListID() const;
    Util::TString GetExportableListID() const { return GetListID(); }

protected:
    CAbstractEdListElement() = default;
    // A copy holds no lock; assigning frees the target's own.
    CAbstractEdListElement(const CAbstractEdListElement& other);
    CAbstractEdListElement& operator=(const CAbstractEdListElement& other);

    // The record's parts: 0 has the common fields, null after the last one.
    virtual RecordPart* Part(std::int32_t index) = 0;
    // Which records of the first table are of this kind: a fixed SQL condition or null, and the same for the values
    // that were just read.
    virtual const char* Condition() const { return nullptr; }
    virtual bool Fits() const { return true; }
    virtual std::int32_t NameWidth() const { return 0; } // in characters, 0 = any
    virtual bool NameIsUnique() const { return true; }
    virtual bool HasParents() const { return true; } // a ":" in a qualified name divides parent and child
    virtual void SetItemType(std::int16_t) {}        // for records that are made by name

    void Start(std::int32_t record);               // what every constructor does with its record number
    bool IsNameTaken(std::string_view name) const; // by another record below the same parent
    const ListRecord& Common() const;
    ListRecord& EditCommon();

private:
    friend class EdListViewIter;
    std::int32_t ReadNext(std::int32_t after, const char* where);
    // The record with that name below that parent; `anyKind` asks for another one in the whole list.
    std::int32_t FindName(std::string_view name, std::uint32_t parent, bool anyKind) const;
    std::int32_t FindQualified(std::string_view name, std::uint32_t parent) const;
    std::uint32_t MakeParent(const std::string& fullName, std::int16_t type) const;
    bool ReadParts(std::int32_t record);
    bool ReadBeside(std::int32_t after);
    bool StoreNew();
    bool StoreChanges();
    void Settle(); // after every write

    std::int32_t m_record = 0;
    bool m_stored = false; // the record was found in the file
    bool m_locked = false;
    LockHold m_lock;
    RollbackActions m_onRollback;
};

// Cuts a text to a number of characters; 0 = keeps it whole.
std::string CutToWidth(std::string_view text, std::int32_t characters);

#pragma GCC visibility pop
