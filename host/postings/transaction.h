#pragma once
// A transaction object represents a stored or new transaction and owns the edit buffer in which it is changed. Setters
// change memory; Save stores only the changes. Destroying the object releases its lock and discards unsaved changes.
//
// Operations and setters return 0 on success and a negative code on failure.
#include "host/confirmkit/confirm.h"
#include "host/entryeditor/tedit.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

class EPayRules;

class CTransaction {
public:
    // Creates an object of the class that matches the stored view; record 0 starts a new transaction. `out` is set if
    // and only if the result is not negative.
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CTransaction>& out, std::int32_t feature = 1,
                               TViewType view = TVIEW_NONE);
    // Creates an object that is only read, which takes less time: it lacks the minor lines of company-paid items. It
    // cannot be locked, saved or deleted. Returns null on failure.
    static std::unique_ptr<CTransaction> CreateToRead(std::uint32_t trans);
    virtual ~CTransaction();
    CTransaction(const CTransaction&) = delete;
    CTransaction& operator=(const CTransaction&) = delete;

    enum EditState : std::int32_t { NeverRecorded = 0, Recorded = 1 };
    std::int32_t GetEditState() const;
    // Takes the lock and reads the stored record again, keeping unsaved changes. Always succeeds for a new transaction.
    bool AcquireWriteLock(LockReturnInfoType* info = nullptr);
    bool HoldsWriteLock() const { return m_edit->IsLocked(); }
    void ReleaseWriteLock(); // does not save
    std::int32_t Save();     // takes the lock temporarily if it is not held
    std::int32_t Delete();   // releases the lock on success; the object stays readable
    std::int32_t Void();
    // Whether the stored transaction is void and the changes would put money into it, as when another user voided it
    // during the edit. Save refuses that. Known for certain only under the write lock.
    bool PutsMoneyIntoVoid();

    TEditTag* GetTEditHandle() { return m_edit.get(); }
    TXNConfirm& GetConfirm() { return *m_confirm; }
    // Returns 0 if the object is of that class, otherwise E_NOINTERFACE.
    virtual std::int32_t IsClass(const char* name) const;

    std::int32_t GetNumLines();            // counts line 0
    TargType* GetLine(std::int32_t index); // from 0; null past the end
    TargType& GetAccountLine() { return Own(); }

    // Header fields
    std::uint32_t GetRecNum() const { return m_edit->GetRecNum(); }
    Util::TString GetListID() const; // record number and creation stamp, "%lu-%lu"
    TViewType GetView() const { return Head().view; }
    std::int32_t GetRecordKind() const { return Head().recordKind; }
    std::uint32_t GetTimeStamp() const { return Head().timeStamp; }
    std::uint32_t GetModTime() const { return Head().modTime; }
    DateType32 GetDate() const { return Head().date; }
    std::int32_t SetDate(DateType32 date);
    DateType32 GetPeriodDate() const { return PayrollDateOf(Head()); }
    DateType32 GetThruDate() const { return Head().thruDate; }
    std::int32_t SetThruDate(DateType32 date);
    Util::TString GetDocument() const;
    std::int32_t SetDocument(const char* number);
    bool GetToBePrinted() const { return Head().toBePrinted; }
    std::int32_t SetToBePrinted(bool print);
    std::uint32_t GetPayrollServiceID() const { return Head().payrollServiceID; }
    std::int32_t SetPayrollServiceID(std::uint32_t id);
    bool GetOnService() const { return Head().onService; }
    std::int32_t SetOnService(bool on);
    OnlineStateType GetOnlineState() const { return Head().onlineState; }
    std::int32_t SetOnlineState(OnlineStateType state);
    std::uint8_t GetPayrollEverSent() const { return Head().payrollEverSent; }
    std::int32_t SetPayrollEverSent(std::uint8_t sent);
    bool IsVoid() const { return Head().isVoid; }
    bool IsDraft() const { return Head().isDraft; } // a pending paycheck
    std::int32_t SetDraft(bool draft);

    // Payment by the service or an agency's electronic channel
    bool GetVendorDirectDeposit() const { return Head().vendorDirectDeposit; }
    std::int32_t SetVendorDirectDeposit(bool by);
    std::int32_t GetDirectDepositStatus() const { return Head().directDepositStatus; }
    std::int32_t SetDirectDepositStatus(std::int32_t status);
    Util::TString GetDirectDepositGuid() const;
    std::int32_t SetDirectDepositGuid(const char* guid);
    std::int32_t GetBankAccountId() const { return Head().bankAccountId; }
    std::int32_t SetBankAccountId(std::int32_t id);
    std::uint32_t GetEfpServerId() const { return Head().efpServerId; }
    std::int32_t SetEfpServerId(std::uint32_t id);
    Util::TString GetEPayStatus() const;
    std::int32_t SetEPayStatus(const char* status);
    BalType GetEPayAmount() const { return Head().ePayAmount; }
    std::int32_t SetEPayAmount(const BalType& amount);
    BalType GetEPayOtherAmount() const { return Head().ePayOtherAmount; }
    std::int32_t SetEPayOtherAmount(const BalType& amount);
    Util::TString GetPaymentReasonCode() const;
    std::int32_t SetPaymentReasonCode(const char* code);
    bool GetEPaySubmit() const { return Head().ePaySubmit; }
    std::int32_t SetEPaySubmit(bool submit);
    const EPayRules& GetEPayRules() const; // may be invalid
    std::int32_t SetEPayRules(const EPayRules& rules);

    // Fields of line 0
    BalType GetAmount(); // as booked
    std::int32_t SetAmount(const BalType& amount);
    CName GetPayee() const;
    virtual std::int32_t SetPayee(const CName& payee);
    CAccnt GetAccount() const;
    std::int32_t SetAccount(const CAccnt& account);
    CClass GetClass() const;
    std::int32_t SetClass(const CClass& payClass);
    const char* GetMemo() const; // null when there is none
    std::int32_t SetMemo(const char* memo);

protected:
    explicit CTransaction(std::unique_ptr<TXNConfirm> confirm, TViewType view = TVIEW_NONE);

    // Creates a `Concrete`, which is or derives from `Requested`.
    template <class Concrete, class Requested>
    static std::int32_t Make(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm, std::unique_ptr<Requested>& out,
                             bool toRead = false) {
        std::unique_ptr<Concrete> created(new Concrete(std::move(confirm)));
        const std::int32_t result = created->CTransaction::Load(trans, toRead);
        if (result >= 0) out = std::move(created);
        return result;
    }

    virtual bool Accepts(const TransRecord&) const { return true; }
    // Hooks for classes that keep changes outside the current record. Loaded is called after the record was read or
    // stored (true), or merged or voided (false). ApplyChanges applies the pending changes to the record. Prepare is
    // called just before the record is stored.
    virtual void Loaded(bool) {}
    virtual void ApplyChanges() {}
    virtual bool Prepare() { return true; }

    TransRecord& Head() const { return m_edit->Current().GetMaster()->Fields(); }
    TargType& Own() const { return *m_edit->Current().GetTarget(0); } // line 0
    // Every setter goes through Set, so that tests can make it fail by its name.
    template <class Change>
    static std::int32_t Set(const char* setter, Change change);
    template <class Member, class Value>
    std::int32_t Set(const char* setter, Member TransRecord::*member, const Value& value);

    TEditHolder m_edit;
    RollbackActions m_onRollback;

private:
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CTransaction>& out, TViewType view, bool toRead);
    std::int32_t Load(std::uint32_t trans, bool toRead);
    void AfterMerge();
    void ClearAmounts();

    std::unique_ptr<TXNConfirm> m_confirm;
    bool m_voiding = false; // voided, but not yet stored
    mutable std::unique_ptr<EPayRules> m_rules;
};

class CPayrollTransaction : public CTransaction {
public:
    // These do nothing: a blank check can always be created.
    static void SetOkToCreateBlankCheck() {}
    static void ResetOkToCreateBlankCheck() {}

protected:
    using CTransaction::CTransaction;
};

#pragma GCC visibility pop
