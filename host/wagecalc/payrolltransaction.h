#pragma once
// The view of a payroll transaction that is used by the rules that mark paychecks for the payroll service.
#include "host/hostbase/dates.h"
#include "host/journalengine/views.h"
#include "host/ledgerentries/name.h"

#include <cstdint>

class CPayrollTransaction;
class TransTag;
struct TEditTag;

#pragma GCC visibility push(default)

namespace EmployeeManagement {

class IPayrollTransaction {
public:
    virtual ~IPayrollTransaction() = default;
    virtual TViewType GetViewType() const = 0;
    virtual bool IsDraft() const = 0;
    virtual bool IsVoid() const = 0;
    virtual bool IsBeingVoided() const = 0;      // the current change voids it
    virtual std::uint32_t GetRecNum() const = 0; // 0 = never recorded
    virtual const OnlineStateType& GetOnlineState() const = 0;
    virtual void SetOnlineState(OnlineStateType state) = 0;
    virtual std::uint32_t GetPayrollServiceID() const = 0; // 0 = none
    virtual void SetPayrollServiceID(std::uint32_t id) = 0;
    virtual const CName& GetPayee() const = 0;
    virtual const DateType32& GetDate() const = 0;
    virtual bool IsEverAccepted() const = 0;   // by the payroll service
    virtual bool IsSentUnanswered() const = 0; // posted without a reply: the service may have it
    // Whether the state before the current change is known, which GetOldOnlineState and WasOldEverSent need.
    virtual bool HasOldTransactionData() const = 0;
    virtual OnlineStateType GetOldOnlineState() const = 0;
    virtual bool WasOldEverSent() const = 0;
    virtual bool HasDirectDepositTarget() const = 0;
    // For a paycheck that the service may already have. One that is new, was a draft or still waits is left as it is.
    virtual void SetSendAsModification(bool send) = 0;
};

// Adapts a transaction object. Setters change the object and are stored when it is saved.
class PayrollTransactionProxy final : public IPayrollTransaction {
public:
    explicit PayrollTransactionProxy(CPayrollTransaction& transaction, const TransTag* stored = nullptr);

    TViewType GetViewType() const override;
    bool IsDraft() const override;
    bool IsVoid() const override;
    bool IsBeingVoided() const override;
    std::uint32_t GetRecNum() const override;
    const OnlineStateType& GetOnlineState() const override;
    void SetOnlineState(OnlineStateType state) override;
    std::uint32_t GetPayrollServiceID() const override;
    void SetPayrollServiceID(std::uint32_t id) override;
    const CName& GetPayee() const override;
    const DateType32& GetDate() const override;
    bool IsEverAccepted() const override;
    bool IsSentUnanswered() const override;
    bool HasOldTransactionData() const override;
    OnlineStateType GetOldOnlineState() const override;
    bool WasOldEverSent() const override;
    bool HasDirectDepositTarget() const override;
    void SetSendAsModification(bool send) override;

private:
    CPayrollTransaction& m_transaction;
    const TransTag* m_stored;
    // Storage for the values that are returned by reference.
    mutable OnlineStateType m_onlineState = 0;
    mutable DateType32 m_date;
    mutable CName m_payee;
};

// The next ID of a paycheck at the payroll service.
class IPayrollServerPreferences {
public:
    virtual ~IPayrollServerPreferences() = default;
    virtual std::uint32_t GetNextPaycheckServiceID() const = 0; // 0 = never set
    virtual void SetNextPaycheckServiceID(std::uint32_t id) = 0;
    virtual std::uint32_t IncrementNextPaycheckServiceID() = 0; // returns the ID issued, or 0 on failure
};

class PreferencesFactory {
public:
    static IPayrollServerPreferences* GetPayrollServerPreferences(); // the caller deletes it
};

} // namespace EmployeeManagement

bool IsDirectDepositPaycheck(TEditTag* edit);  // has a direct-deposit line
bool IsDDPaychFromCancelledPR(TEditTag* edit); // comes from a payroll run that was cancelled

// Updates the opening balances before a send, and returns 1 on success. The host layer never has anything to update.
std::int32_t CreateAdjustingTxns(DateType32 date);

#pragma GCC visibility pop
