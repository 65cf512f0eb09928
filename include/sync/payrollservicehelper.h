#pragma once
// The hooks that run when the user saves, voids or deletes a payroll transaction. For each edit the host creates the
// helper of the transaction's kind and calls its hooks in this order:
//
//     save    PreLockValidate, lock, SetDataBeforeRecord, write
//     void    Void, amounts to zero, then as a save
//     delete  PreLockValidateForDelete, lock, delete, FinishDeleteTransData
//     copy    lines into a new paycheck, each with SetRecNum(0), FillInTxn of the new paycheck's helper, then as a save
//
// The hooks return 0 or a code; a negative code means refused or failed. Their changes to the transaction are stored
// when the host writes it, but they write ID counters and logs themselves. One host transaction around
// SetDataBeforeRecord or FinishDeleteTransData and the write keeps these together. Void and PreLockValidate may ask the
// user, so they come before it.
//
// Before the user changes a stored transaction, the host asks TransactionWasSent(RestrictIfEitherActive), and
// rules/editchecks.h for each field. Of the amounts, PreLockValidate only judges direct deposits, which the service
// must be able to pay and the pay must cover, and those of a tax payment that was submitted electronically.
//
// The hooks do not judge the date of a new paycheck. Before it is written, the host asks PSRestrictTokenOutOfSynch,
// PSRestrictPaycheckDate, PSRestrictCreatePaycheck and ValidatePaycheckDate.
//
// Before the paychecks of a cancelled payroll run are sent, the host deletes their deposit lines. SetFromCancelledRun
// alone is not enough: an upload with the tax service would still order the deposits.
#include "api.h"
#include "host/hostbase/dates.h"
#include "host/journalengine/views.h"
#include "host/windows/results.h"
#include "service/fsfeatures.h"

#include <cstdint>

class CBeginBal;
class CLiabilityAdjust;
class CLiabilityCheck;
class CLiabilityRefund;
class CPaycheck;
class CPayrollTransaction;
class TransTag;

// Results of the hooks besides E_FAIL. Those for a paycheck's date are defined in rules/paycheckrules.h.
inline constexpr HRESULT RESULT_NOT_PREPARED = E_ABORT;
inline constexpr HRESULT RESULT_VOID_REFUSED = static_cast<HRESULT>(0x80041020u);
inline constexpr HRESULT RESULT_ITEM_ON_SERVICE = static_cast<HRESULT>(0x8004104Du);
inline constexpr HRESULT RESULT_TRANSACTION_ON_SERVICE = static_cast<HRESULT>(0x80041081u);
inline constexpr HRESULT RESULT_WAS_SENT = static_cast<HRESULT>(0x80041082u);
inline constexpr HRESULT RESULT_AFTER_ACTIVE_DATE = static_cast<HRESULT>(0x80041089u);
inline constexpr HRESULT RESULT_MOVED_AFTER_ACTIVE_DATE = static_cast<HRESULT>(0x8004108Bu);
inline constexpr HRESULT RESULT_DEPOSIT_NOT_ACTIVE = static_cast<HRESULT>(0x800410C0u);
inline constexpr HRESULT RESULT_DEPOSITS_EXCEED_PAY = static_cast<HRESULT>(0x800410C1u);
inline constexpr HRESULT RESULT_PAYMENT_SUBMITTED = static_cast<HRESULT>(0x800410C2u);
inline constexpr HRESULT RESULT_ITEMS_UNCHECKED = static_cast<HRESULT>(0x00040F1Eu); // a success

class PAYROLL_API CPayrollServiceHelper {
public:
    explicit CPayrollServiceHelper(CPayrollTransaction* transaction) : m_pTransaction(transaction) {}

    virtual std::int32_t CanVoid() { return 0; }
    virtual std::int32_t PreDeleteTransData() { return 0; }
    virtual std::int32_t ValidateOnService(std::uint8_t) { return 0; }
    virtual std::int32_t ValidateOnlineState(OnlineStateType) { return 0; }
    virtual std::int32_t PreLockValidateForDelete();
    virtual std::int32_t ValidatePayrollEverSent(std::uint8_t) { return 0; }
    // Returns a negative code if the deletion was not logged, or if PreLockValidateForDelete allowed it and the
    // transaction has been sent since: abort the edit.
    virtual std::int32_t FinishDeleteTransData();
    virtual std::int32_t FillInTxn(TransTag*); // the helper's transaction is a copy, and new to the service
    virtual std::int32_t PreLockValidate() { return 0; }
    // Call this while the transaction is locked. Returns RESULT_NOT_PREPARED if no ID could be assigned or a log not
    // written, and RESULT_WAS_SENT if a paycheck has been sent, or a tax payment submitted, since PreLockValidate:
    // abort the edit. Returns E_FAIL if a marking handler failed: the host saves the paycheck anyway.
    virtual std::int32_t SetDataBeforeRecord();
    virtual std::int32_t ValidatePayrollServiceID(std::uint32_t) { return 0; }
    // Asks the user if money may have moved, also for a tax payment that the agency may have. Holds the transaction's
    // lock meanwhile; returns E_FAIL if another user has it.
    virtual std::int32_t Void();
    virtual void CallShowSendToHalvernDialog();
    virtual std::int32_t TestServiceStatus(PSServiceType type, PSServiceStatus status);
    // Returns whether the result has a text; otherwise the buffer is unchanged. The buffer must hold 256 bytes.
    virtual std::uint8_t GetErrorStringForResult(std::int32_t result, char* text);
    virtual std::int32_t TransactionWasSent(std::int16_t serviceKinds); // a RestrictionMask

    // Whether the company preferences hold a complete legal address.
    static bool ValidateLegalInformation();

protected:
    virtual std::int32_t SaveVoidInfo(); // the tax lines as they were before the void
    virtual std::int32_t _PreLockValidateForDelete();

    CPayrollTransaction* m_pTransaction;
    bool m_wasUnsent = false; // at the last PreLockValidate of a paycheck, or when Void asked the user

private:
    bool Mark(DateType32 date, bool directDeposit);
    bool GiveID(DateType32 date, bool directDeposit);
    bool ShouldUnmark() const; // a paycheck that isn't paid by direct deposit
    std::int32_t CheckDeletion();

    bool m_deletionAllowed = false; // by the last PreLockValidateForDelete
};

class PAYROLL_API CPaycheckPayrollServiceHelper : public CPayrollServiceHelper {
public:
    explicit CPaycheckPayrollServiceHelper(CPaycheck* paycheck);
    std::int32_t PreLockValidate() override;
    std::int32_t SetDataBeforeRecord() override;
    std::int32_t FinishDeleteTransData() override;
};

class PAYROLL_API CBeginBalPayrollServiceHelper : public CPayrollServiceHelper {
public:
    explicit CBeginBalPayrollServiceHelper(CBeginBal* balance);
    std::uint8_t GetErrorStringForResult(std::int32_t result, char* text) override;
    // Call before the date of the opening balance changes.
    virtual std::int32_t ValidateDate(DateType32 date);
    virtual std::int32_t IsAfterActiveDate();
};

class PAYROLL_API CLiabilityCheckPayrollServiceHelper : public CPayrollServiceHelper {
public:
    explicit CLiabilityCheckPayrollServiceHelper(CLiabilityCheck* payment);
    std::int32_t PreLockValidate() override;
    std::int32_t SetDataBeforeRecord() override;

protected:
    std::int32_t _PreLockValidateForDelete() override;
};

class PAYROLL_API CLiabilityAdjustPayrollServiceHelper : public CPayrollServiceHelper {
public:
    explicit CLiabilityAdjustPayrollServiceHelper(CLiabilityAdjust* adjustment);

protected:
    std::int32_t _PreLockValidateForDelete() override;
};

class PAYROLL_API CLiabilityRefundPayrollServiceHelper : public CPayrollServiceHelper {
public:
    explicit CLiabilityRefundPayrollServiceHelper(CLiabilityRefund* refund);

protected:
    std::int32_t _PreLockValidateForDelete() override;
};
