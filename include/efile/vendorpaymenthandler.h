#pragma once
// Sends direct deposits to vendors, and their voids, to the bill-payment service, and books each response in one host
// transaction: the fees, and the payments' new status. Whatever fails, the payments keep waiting and are sent again
// under the same GUIDs, by which the service pays them once. Just before the post they are marked SentUnanswered, which
// only a refusal of their first post undoes.
//
// Payments are not locked during the request. A host lets users void one at any time, but never change or delete it:
// the service may have it, whatever its status. A void after the pay date recovers no money. After restoring a backup,
// the host must compare the payments with the service's: those that the file lacks would be paid again.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/filingbridge/billpayment.h"
#include "host/journalengine/records.h"

#include <cstdint>
#include <string>
#include <vector>

// Besides these, E_FAIL means that a payment is unreadable or incomplete or could not be marked, or that other users
// have locked them all, and that nothing was sent.
inline constexpr HRESULT VendorNoResponse = static_cast<HRESULT>(0x80041164);
inline constexpr HRESULT VendorNotCommitted = static_cast<HRESULT>(0x80041165); // accepted, but not booked
inline constexpr HRESULT VendorNotAccepted = static_cast<HRESULT>(0x80041166);
inline constexpr HRESULT VendorBookingFailed = static_cast<HRESULT>(0x80041167); // accepted, but a write failed
inline constexpr HRESULT VendorError292 = static_cast<HRESULT>(0x80041168);      // the service's processing errors
inline constexpr HRESULT VendorError293 = static_cast<HRESULT>(0x80041169);

class PAYROLL_API VendorPaymentHandler {
public:
    using Records = std::vector<std::uint32_t>; // transaction record numbers

    VendorPaymentHandler();

    HRESULT FillSenderInfo(ISenderInfoAdapter& sender) const;
    // Both leave out the payments that no longer wait. The first also leaves out those that another user has locked,
    // and adds the reported fees to the two totals.
    HRESULT SendVendorPaymentsToPSP(const ISenderInfoAdapter& sender, const Records& payments, BalType& fees,
                                    BalType& salesTax);
    HRESULT VoidVendorPayments(const ISenderInfoAdapter& sender, const Records& payments) const;

    // What the service accepted in the last send.
    struct Accepted {
        std::size_t count = 0;
        BalType total = refBalEmptyDollar;
    };
    const Accepted& GetAccepted() const { return m_accepted; }

private:
    // Marks as sent the payments that still have the status `waiting`.
    static HRESULT HandleResponse(const Records& payments, VendorDepositStatus waiting,
                                  const IFeeTransactionListAdapter& entries, BalType& fees, BalType& salesTax);

    std::string m_url;
    Accepted m_accepted;
};
