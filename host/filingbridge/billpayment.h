#pragma once
// The client of the provider's bill-payment service, which pays vendors by direct deposit, and the records that it
// exchanges. The service knows a payment by its GUID and pays it once, however often it is sent. For a known GUID it
// reports the fee of the first send again, under the same reference and with its present amount.
//
// The records hold the PIN and bank numbers, so they are never logged.
#include "host/corekit/baltype.h"
#include "host/filingbridge/adapter.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <functional>
#include <string>

#pragma GCC visibility push(default)

struct ISenderInfoAdapter {
    ISenderInfoAdapter() = default;
    ISenderInfoAdapter(const ISenderInfoAdapter&) = default;
    ISenderInfoAdapter& operator=(const ISenderInfoAdapter&) = default;
    ~ISenderInfoAdapter(); // wipes the PIN

    std::string userId, pin, legalName, productName, applicationVersion;
};

struct IAddressInfoAdapter {
    std::string street1, street2, city, state, zip, country;
};

struct IPayeeInfoAdapter {
    std::string reference, name, email, phone, taxId;
    IAddressInfoAdapter address;
    bool vendor1099 = false;
    std::string accountOrNote;
};

// The part of a payment that goes to one bank account.
struct IBillPaymentSplitAdapter {
    std::string splitGuid, bankAccountGuid, routingNumber, accountNumber;
    std::int32_t checking = 0;
    std::string referenceName;
    BalType amount; // never negative
};
using IBillPaymentSplitListAdapter = FileAndPayList<IBillPaymentSplitAdapter>;

struct IPaymentInfoAdapter {
    std::string transactionGuid;
    DateType32 date;
    IBillPaymentSplitListAdapter splits;
    std::string memo;
    IPayeeInfoAdapter payee;
    std::int32_t billPayment = 0; // 0 for a check, 1 for a bill-payment check
};
using IPaymentInfoListAdapter = FileAndPayList<IPaymentInfoAdapter>;
using ITransactionGuidListAdapter = FileAndPayList<std::string>;

struct IProcessingErrorAdapter {
    std::int32_t code = 0;
};
using IProcessingErrorListAdapter = FileAndPayList<IProcessingErrorAdapter>;

namespace FileAndPayFeeTypes {
enum FeeTypesEnum : std::int32_t { Miscellaneous = 0, PerDeposit = 1 };
}

struct IFeeTransactionAdapter {
    BalType amount;
    FileAndPayFeeTypes::FeeTypesEnum type = FileAndPayFeeTypes::Miscellaneous;
    std::int32_t depositCount = 0;
    DateType32 date;
    std::string reference;
    BalType salesTax;
    ITransactionGuidListAdapter guids;
    bool fundsNotRecovered = false; // then this is no fee: `guids` are voided payments whose money did not come back
};
using IFeeTransactionListAdapter = FileAndPayList<IFeeTransactionAdapter>;

struct BillPaymentResponse {
    bool received = false;
    IProcessingErrorListAdapter errors;
    IFeeTransactionListAdapter fees;
    std::int32_t success = 0; // not 0 if the service accepted the request
};

// Both getters return null if the service gave no response.
struct IVendorPaymentTransactionResponseAdapter : BillPaymentResponse {
    const BillPaymentResponse* GetIVendorPaymentTransactionResponsePtr() const { return received ? this : nullptr; }
};
struct IVoidVendorPaymentTransactionResponseAdapter : BillPaymentResponse {
    const BillPaymentResponse* GetIVoidVendorPaymentTransactionResponsePtr() const { return received ? this : nullptr; }
};

class IVendorTransactionProcessorAdapter {
public:
    void SetDD4VUrl(const std::string& url) { m_url = url; } // only https is called

    // After a negative result the service may or may not have taken the request.
    HRESULT SendPaymentToVendor(const ISenderInfoAdapter& sender, const IPaymentInfoListAdapter& payments,
                                IVendorPaymentTransactionResponseAdapter& out) const;
    HRESULT VoidVendorPayment(const ISenderInfoAdapter& sender, const ITransactionGuidListAdapter& guids,
                              IVoidVendorPaymentTransactionResponseAdapter& out) const;

    // For tests: the script responds in place of the service.
    struct Request {
        std::string url;
        ISenderInfoAdapter sender;
        IPaymentInfoListAdapter payments;
        ITransactionGuidListAdapter voids;
    };
    static void SetScript(std::function<HRESULT(const Request&, BillPaymentResponse&)> script);

private:
    std::string m_url;
};

#pragma GCC visibility pop
