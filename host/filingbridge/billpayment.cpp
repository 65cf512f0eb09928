#include "host/filingbridge/billpayment.h"

#include "host/corekit/log.h"
#include "host/filingbridge/billpaymentxml.h"
#include "host/small/statereset.h"
#include "host/windows/http.h"

#include <string.h>
#include <utility>

using namespace billpayment;

namespace {

constexpr std::uint64_t longestReply = 4u << 20;

std::function<HRESULT(const IVendorTransactionProcessorAdapter::Request&, BillPaymentResponse&)> testScript;

// --- requests

// Appends the XML of each item. Returns false if one cannot be fetched.
template <class Item, class Write>
bool AppendAll(std::string& xml, const FileAndPayList<Item>& list, Write write) {
    for (std::int32_t i = 0; i < list.GetCount(); ++i) {
        Item item;
        if (list.Item(i, item) < 0) return false;
        xml += write(item);
    }
    return true;
}

std::string SenderXml(const ISenderInfoAdapter& sender) {
    return Group(
        "Sender", Field("UserId", sender.userId) + Field("Pin", sender.pin) + Field("LegalName", sender.legalName) +
                      Field("Product", sender.productName) + Field("Version", sender.applicationVersion));
}

std::string PayeeXml(const IPayeeInfoAdapter& payee) {
    const IAddressInfoAdapter& at = payee.address;
    const std::string address = Field("Street1", at.street1) + Field("Street2", at.street2) + Field("City", at.city) +
                                Field("State", at.state) + Field("Zip", at.zip) + Field("Country", at.country);
    return Group(
        "Payee", Field("Reference", payee.reference) + Field("Name", payee.name) + Field("Email", payee.email) +
                     Field("Phone", payee.phone) + Field("TaxId", payee.taxId) + Group("Address", address) +
                     Field("Vendor1099", payee.vendor1099 ? 1 : 0) + Field("AccountOrNote", payee.accountOrNote));
}

std::string SplitXml(const IBillPaymentSplitAdapter& split) {
    return Group("Split", Field("Guid", split.splitGuid) + Field("BankAccountGuid", split.bankAccountGuid) +
                              Field("RoutingNumber", split.routingNumber) +
                              Field("AccountNumber", split.accountNumber) + Field("Checking", split.checking) +
                              Field("ReferenceName", split.referenceName) + Field("Amount", BalToCents(split.amount)));
}

// --- responses

std::optional<IFeeTransactionAdapter> ReadFee(const XmlNode& node) {
    IFeeTransactionAdapter fee;
    for (const XmlNode& guid : Children(node, "Guid")) fee.guids.Add(guid.text());
    fee.fundsNotRecovered = node.name() == "NotRecovered";
    if (fee.fundsNotRecovered) return fee;

    const auto amount = NumberIn(node, "Amount"), tax = NumberIn(node, "SalesTax"), type = NumberIn(node, "Type");
    const auto deposits = NumberIn(node, "Deposits");
    fee.reference = TextIn(node, "Reference");
    if (!amount || !tax || !type || !deposits || fee.reference.empty()) return {};
    if (!StringToDate(TextIn(node, "Date"), fee.date)) return {};
    fee.amount = BalFromCents(*amount);
    fee.salesTax = BalFromCents(*tax);
    fee.type = static_cast<FileAndPayFeeTypes::FeeTypesEnum>(*type);
    fee.depositCount = *deposits;
    return fee;
}

bool ReadResponse(const std::string& body, BillPaymentResponse& out) {
    XmlDocument document;
    if (document.loadXML(body.c_str()) != S_OK || document.documentElement().name() != "Response") return false;
    const XmlNode root = document.documentElement(), fees = Child(root, "Fees");
    const auto accepted = NumberIn(root, "Accepted");
    if (!accepted || !fees) return false;
    for (const XmlNode& error : Children(root, "Error")) out.errors.Add({NumberIn(error, "Code").value_or(0)});
    for (const XmlNode& node : fees.children()) {
        if (const auto fee = ReadFee(node)) out.fees.Add(*fee);
        else out.fees.AddUnreadable();
    }
    out.success = *accepted;
    out.received = true;
    return true;
}

HRESULT Post(const std::string& url, std::string body, BillPaymentResponse& out) {
    HttpRequest request;
    request.method = "POST";
    request.url = url;
    request.headers = std::string("Content-Type: ") + mediaType + "\r\n";
    request.body = std::move(body);
    request.replyLimit = longestReply;
    const HttpReply reply = HttpClient::Send(request);
    explicit_bzero(request.body.data(), request.body.size());
    if (reply.failure == HttpReplied && reply.status == HttpStatusOk && ReadResponse(reply.body, out)) return S_OK;
    Log::Error(
        "The bill-payment service gave no readable response: failure %d, HTTP status %d", reply.failure, reply.status);
    return E_FAIL;
}

const StateReset stateReset([] { testScript = nullptr; });

} // namespace

ISenderInfoAdapter::~ISenderInfoAdapter() { explicit_bzero(pin.data(), pin.size()); }

HRESULT IVendorTransactionProcessorAdapter::SendPaymentToVendor(
    const ISenderInfoAdapter& sender, const IPaymentInfoListAdapter& payments,
    IVendorPaymentTransactionResponseAdapter& out) const {
    out = {};
    if (testScript) return testScript({m_url, sender, payments, {}}, out);
    std::string xml;
    bool splitsFetched = true;
    const bool fetched = AppendAll(xml, payments, [&](const IPaymentInfoAdapter& payment) {
        std::string fields =
            Field("Guid", payment.transactionGuid) + Field("Date", DMDateType(payment.date).GetString().str()) +
            Field("Memo", payment.memo) + Field("BillPayment", payment.billPayment) + PayeeXml(payment.payee);
        if (!AppendAll(fields, payment.splits, SplitXml)) splitsFetched = false;
        return Group("Payment", fields);
    });
    if (!fetched || !splitsFetched) return E_INVALIDARG;
    return Post(m_url, Group("SendPayments", SenderXml(sender) + xml), out);
}

HRESULT IVendorTransactionProcessorAdapter::VoidVendorPayment(
    const ISenderInfoAdapter& sender, const ITransactionGuidListAdapter& guids,
    IVoidVendorPaymentTransactionResponseAdapter& out) const {
    out = {};
    if (testScript) return testScript({m_url, sender, {}, guids}, out);
    std::string xml;
    if (!AppendAll(xml, guids, [](const std::string& guid) { return Field("Guid", guid); })) return E_INVALIDARG;
    return Post(m_url, Group("VoidPayments", SenderXml(sender) + xml), out);
}

void IVendorTransactionProcessorAdapter::SetScript(
    std::function<HRESULT(const Request&, BillPaymentResponse&)> script) {
    testScript = std::move(script);
}
