#pragma once
// One line of a transaction ("target"). Line 0 is the transaction's own line, lines 1 and up are its payroll item or
// account lines. A line also shows the header of its transaction, which all its lines share. Two numbers must not be
// mixed up: the line's record number and the transaction's ("master").
//
// A standalone line, read by its number or copied from a transaction, has its own copy of the header. Assigning to a
// line of a transaction copies the line's fields and keeps the header. Setters change memory only; StoreTrans or
// CTargChange writes.
#include "host/journalengine/records.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

class CAccnt;
class CClass;
class CCPayItem;
class CName;
class TransTag;
struct TxList;
namespace Util {
class TString;
}

// The header of a transaction.
class MasterType {
public:
    // Returns false if the transaction is missing or has another record kind.
    bool Read(std::uint32_t trans, std::int32_t recordKind);

    std::uint32_t GetRecNum() const { return m_recNum; }
    DateType32 GetDate() const { return m_fields.date; }
    std::int32_t SetDate(DateType32 date) { return SetField(&TransRecord::date, date); }
    std::uint32_t GetTimeStamp() const { return m_fields.timeStamp; }
    std::uint32_t GetModTime() const { return m_fields.modTime; }

    TransRecord& Fields() { return m_fields; }
    const TransRecord& Fields() const { return m_fields; }
    // For setters: the field is stored even when it is set to the value that was read.
    template <class Member, class Value>
    std::int32_t SetField(Member TransRecord::*member, const Value& value) {
        m_fields.*member = value;
        m_assigned.Add(member);
        return 0;
    }
    const AssignedFields& Assigned() const { return m_assigned; }

private:
    friend class TargType;
    friend class TransTag;
    std::uint32_t m_recNum = 0;
    bool m_stored = false; // true if the header has a row in the file
    TransRecord m_fields;
    AssignedFields m_assigned; // since the header was read or stored
};

class TargType {
public:
    explicit TargType(std::int32_t feature = 1, std::int32_t option = 0, TViewType view = TVIEW_NONE);
    TargType(std::uint32_t line, std::int32_t feature, std::int32_t option, TViewType view);
    TargType(const TargType& other);
    TargType& operator=(const TargType& other);
    ~TargType();

    // Returns false and clears the object if there is no such line. `view` is only a hint; the stored view is used.
    bool Read(std::uint32_t line, std::int32_t option = 0, TViewType view = TVIEW_NONE, std::int32_t failSafe = 0);
    bool ReadFromMaster(std::uint32_t trans, TViewType view = TVIEW_NONE); // reads its line 0
    bool SetThisTarg(TxList& list);                                        // reads the list's current line

    std::uint32_t GetRecNum() const { return m_recNum; }
    std::uint32_t GetMasterRecNum() const { return m_master->m_recNum; }
    std::uint32_t GetSourceTargNum() const; // line 0's record number
    // For line 0 of a stored record: whether it was read again while the write lock was held.
    bool GetReadUnderLock() const { return m_readUnderLock; }
    void SetReadUnderLock(bool under) { m_readUnderLock = under; }

    // Header fields
    TViewType GetView() const { return Head().view; }
    DateType32 GetDate() const { return Head().date; }
    std::int32_t SetDate(DateType32 date) { return SetField(&TransRecord::date, date); }
    DateType32 GetThruDate() const { return Head().thruDate; }
    std::int32_t SetThruDate(DateType32 date) { return SetField(&TransRecord::thruDate, date); }
    Util::TString GetDocument() const;
    std::int32_t SetDocument(const char* number);
    bool GetToBePrinted() const { return Head().toBePrinted; }
    std::int32_t SetToBePrinted(bool print) { return SetField(&TransRecord::toBePrinted, print); }
    std::uint32_t GetPayrollServiceID() const { return Head().payrollServiceID; }
    std::int32_t SetPayrollServiceID(std::uint32_t id) { return SetField(&TransRecord::payrollServiceID, id); }
    bool GetOnService() const { return Head().onService; }
    std::int32_t SetOnService(bool on) { return SetField(&TransRecord::onService, on); }
    OnlineStateType GetOnlineState() const { return Head().onlineState; }
    std::int32_t SetOnlineState(OnlineStateType state) { return SetField(&TransRecord::onlineState, state); }
    std::uint8_t GetPayrollEverSent() const { return Head().payrollEverSent; }
    std::int32_t SetPayrollEverSent(std::uint8_t sent) { return SetField(&TransRecord::payrollEverSent, sent); }

    // Line fields
    CName GetName() const;
    std::int32_t SetName(const CName& name);
    CName GetSiblingName() const; // the employee: the line's name when it is one, else line 0's, else none
    CAccnt GetAccount() const;
    std::int32_t SetAccount(const CAccnt& account);
    CCPayItem GetPayItem() const;
    std::int32_t SetPayItem(const CCPayItem& item);
    std::uint8_t GetMajorPayItem() const { return m_line.major; }
    std::int32_t SetMajorPayItem(std::uint8_t major) { return SetField(&LineRecord::major, major); }
    std::uint8_t GetMinorPayItem() const { return m_line.minor; }
    std::int32_t SetMinorPayItem(std::uint8_t minor) { return SetField(&LineRecord::minor, minor); }
    std::uint8_t GetHasPayItem() const { return m_line.hasPayItem; }
    std::int32_t SetHasPayItem(std::uint8_t has) { return SetField(&LineRecord::hasPayItem, has); }
    std::uint8_t GetIsBeginBal() const { return m_line.isBeginBal; }
    std::int32_t SetIsBeginBal(std::uint8_t is) { return SetField(&LineRecord::isBeginBal, is); }
    std::int8_t GetCleared() const { return m_line.cleared; }
    std::int32_t SetCleared(std::int8_t cleared) { return SetField(&LineRecord::cleared, cleared); }
    DateType32 GetReconcileDate() const { return m_line.reconcileDate; }
    std::int32_t SetReconcileDate(DateType32 date) { return SetField(&LineRecord::reconcileDate, date); }
    LiabAdjustTypeType GetLiabAdjustType() const { return m_line.liabAdjustType; }
    std::int32_t SetLiabAdjustType(LiabAdjustTypeType type) { return SetField(&LineRecord::liabAdjustType, type); }
    BalType GetAmount() const { return m_line.amount; }
    std::int32_t SetAllAmounts(const BalType& amount) { return SetField(&LineRecord::amount, amount); }
    BalType GetWageBase() const { return m_line.wageBase; }
    std::int32_t SetWageBase(const BalType& amount) { return SetField(&LineRecord::wageBase, amount); }
    BalType GetIncomeSubjectToTax() const { return m_line.incomeSubjectToTax; }
    std::int32_t SetIncomeSubjectToTax(const BalType& amount) {
        return SetField(&LineRecord::incomeSubjectToTax, amount);
    }
    BalType GetTipsWageBase() const { return m_line.tipsWageBase; }
    std::int32_t SetTipsWageBase(const BalType& amount) { return SetField(&LineRecord::tipsWageBase, amount); }
    std::int32_t SetHours(TimeType hours) { return SetField(&LineRecord::hours, hours); }
    CClass GetClass() const;
    std::int32_t SetClass(const CClass& payClass);
    Util::TString GetStrMemo() const;
    std::int32_t SetStrMemo(const char* memo);

    // Direct access to the rows, for the host layer itself and for bulk writing.
    LineRecord& Fields() { return m_line; }
    const LineRecord& Fields() const { return m_line; }
    TransRecord& Head() { return m_master->m_fields; }
    const TransRecord& Head() const { return m_master->m_fields; }
    // For setters: the field is stored even when it is set to the value that was read.
    template <class Member, class Value>
    std::int32_t SetField(Member TransRecord::*member, const Value& value) {
        return m_master->SetField(member, value);
    }
    template <class Member, class Value>
    std::int32_t SetField(Member LineRecord::*member, const Value& value) {
        m_line.*member = value;
        m_assigned.Add(member);
        return 0;
    }
    const AssignedFields& Assigned() const { return m_assigned; } // of the line's own fields
    // Chooses the number under which a new line will be stored.
    void SetRecNum(std::uint32_t line) { m_recNum = line; }
    // Returns a key that identifies the line while its transaction is in memory, even if the line moves.
    std::uint32_t GetKey() const { return m_key; }

private:
    friend class TransTag;
    TargType(MasterType* shared, std::uint32_t key) : m_master(shared), m_key(key) {}

    std::unique_ptr<MasterType> m_own; // null in a line of a TransTag, which has the header
    MasterType* m_master;
    std::uint32_t m_recNum = 0;
    std::uint32_t m_key = 0;
    bool m_readUnderLock = false;
    LineRecord m_line;
    AssignedFields m_assigned; // since the line was read or stored
};

// Returns the transaction number of a line, or 0 if there is no such line.
std::uint32_t TargNumToMasterNum(std::uint32_t line, TViewType view = TVIEW_NONE);
bool SourceTargIsVoid(const TargType& line);

#pragma GCC visibility pop
