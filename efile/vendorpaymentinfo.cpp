#include "efile/vendorpaymentinfo.h"

#include "host/bankdetails/vendoraccount.h"
#include "host/corekit/text.h"
#include "host/ledgerentries/name.h"
#include "host/postings/transaction.h"

namespace {

IAddressInfoAdapter AddressOf(const CName& vendor) {
    IAddressInfoAdapter address{vendor.GetStreet1().str(), vendor.GetStreet2().str(), vendor.GetCity().str(),
                                vendor.GetState().str(),   vendor.GetZip().str(),     vendor.GetCountry().str()};
    if (address.street1.empty() || address.city.empty() || address.state.empty() || address.zip.empty()) return {};
    return address;
}

IPayeeInfoAdapter PayeeOf(const CName& vendor, const VendorDirectDepositAccount& account) {
    return {.reference = account.payeeReference,
            .name = vendor.GetName().str(),
            .email = account.sendEmail ? vendor.GetEmail().str() : std::string(),
            .phone = vendor.GetTel1().str(),
            .taxId = vendor.GetTaxID().str(),
            .address = AddressOf(vendor),
            .vendor1099 = vendor.GetIs1099Vendor(),
            .accountOrNote = vendor.GetNoteOrAccNum().str()};
}

// A payment goes to the bank account that it was written for, which need not be the vendor's present one.
std::optional<VendorAccount> BankAccountOf(std::int32_t id, const VendorDirectDepositAccount& present) {
    if (id == present.bankAccountId) {
        return VendorAccount{present.bankAccountGuid, present.referenceName, present.routingNumber,
                             present.accountNumber, present.accountType};
    }
    if (id <= 0) return {};
    DMEDLVendorBankAccountEditElement other;
    const Util::Status status = other.Load(id);
    if (!status.Succeeded() || status.GetCode() == Util::Status::NotStored) return {};
    return VendorAccount{other.GetGuid().str(), other.GetReferenceName().str(), other.GetRoutingNumber().str(),
                         other.GetAccountNumber().str(), other.GetAccountType()};
}

} // namespace

std::optional<IPaymentInfoAdapter> PaymentInfoOf(CTransaction& payment) {
    constexpr std::int16_t checkingAccount = 1;
    const CName vendor = payment.GetPayee();
    const VendorDirectDepositAccount* const account = vendor.GetDirectDepositAccount();
    const auto bank = account ? BankAccountOf(payment.GetBankAccountId(), *account) : std::nullopt;
    if (!bank || payment.GetDirectDepositGuid().IsEmpty()) return {};

    IPaymentInfoAdapter info;
    info.transactionGuid = payment.GetDirectDepositGuid().str();
    info.date = payment.GetDate();
    info.payee = PayeeOf(vendor, *account);
    info.billPayment = payment.GetRecordKind() == RECKIND_BILLPMTCHECK;
    if (info.billPayment && payment.GetMemo()) info.memo = payment.GetMemo();
    info.splits.Add({.splitGuid = Util::Guid().str(),
                     .bankAccountGuid = bank->guid,
                     .routingNumber = bank->routingNumber,
                     .accountNumber = bank->accountNumber,
                     .checking = bank->accountType == checkingAccount ? 1 : 0,
                     .referenceName = bank->referenceName,
                     .amount = BalAbs(payment.GetAmount())});
    return info;
}
