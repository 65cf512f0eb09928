#pragma once
// Pays a liability check electronically. The host has stored the check with an ID from NewFilingId (SetEfpServerId),
// the status "VXSent" (SetEPayStatus), SetEPaySubmit(true), the positive total (SetEPayAmount), SetEPayRules,
// SetPaymentReasonCode, and a bank account that has a number, a routing number and a type. The rules' first code names
// the tax, such as "US-941-PAYMENT", "US-940-PAYMENT" or "NY-PAYMENT".
//
// The agency gets the amounts of the first Submit, so a check is not changed after that. If they are wrong, the host
// synchronises, and voids the check if the payment was not made.
//
// A check that the engine rejects ("EFEReject") is never paid: the host voids it, so that its liability is due again,
// and pays that with a new check. Any other is voided only if the agency or the bank has returned the payment. No
// response reports that, so CPayrollServiceHelper::Void asks the user.
#include "efile/efptransaction.h"
#include "host/filingbridge/upcomingpayments.h"

#include <cstdint>

class CCPayItem;
class CLiabilityCheck;

namespace EFP {

class PAYROLL_API EFPPayment : public EFPTransaction {
public:
    EFPPayment() = default;
    // `upcoming` must outlive the transaction. `combined` is set for a payment that is sent with a filing.
    EFPPayment(std::uint32_t check, const UpcomingPayment* upcoming, bool combined)
        : m_check(check), m_upcoming(upcoming), m_combined(combined) {}

    // Sets `warned` if the user was told what is missing.
    HRESULT SetPaymentData(IEFPPaymentAdapter& request, bool& warned);

protected:
    BalType FindWagebaseForPayItem(const CCPayItem& item) const;
    Util::TString GetPaymentReasonCodeValueString(const Util::TString& code) const;

private:
    friend class EFPPaymentAndFiling;

    HRESULT Initialize() override;
    HRESULT Preprocess() override;
    HRESULT SubmitRequest() override;
    void FillPayment(IEFPPaymentAdapter& request, const CLiabilityCheck& check) const;
    HRESULT FillSubcategories(IEFPPaymentAdapter& request, CLiabilityCheck& check) const;

    std::uint32_t m_check = 0;
    const UpcomingPayment* m_upcoming = nullptr;
    IEFPPaymentAdapter m_request;
    bool m_combined = false;
};

} // namespace EFP
