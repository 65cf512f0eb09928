#include "app/service/billpayments.h"

#include "app/service/account.h"
#include "app/service/exchange.h"
#include "app/service/faultyreplies.h"
#include "app/service/fields.h"
#include "app/service/vendorstore.h"
#include "app/service/webserver.h"
#include "host/filingbridge/billpayment.h"
#include "host/filingbridge/billpaymentxml.h"
#include "host/ofxmodel/codes.h"

#include <algorithm>
#include <ctime>
#include <set>

using namespace billpayment;

namespace {

using State = VendorStore::State;

constexpr std::size_t longestRequest = 16u << 20;

enum class ErrorCode : std::int32_t {
    BadValue = 100,
    SignOn = 101,
    Conflict = 102,
    NotActive = 292,
    BankAccount = 293
};

struct Rejection {
    ErrorCode code;
    const char* why; // for the log
};

void Require(bool condition, ErrorCode code, const char* why) {
    if (!condition) throw Rejection{code, why};
}

std::string IsoDate(DateType32 date) { return DMDateType(date).GetString(); }

DateType32 Today(const Exchange& service) {
    const std::time_t now = std::time(nullptr) + service.clockAhead;
    std::tm local{};
    localtime_r(&now, &local);
    return CreateDate(local.tm_mon + 1, local.tm_mday, local.tm_year + 1900);
}

bool IsActive(Account& account) {
    return account.GetMode(directDepositMode).mode == OEModeActive &&
           account.GetMode(vendorDepositsMode).mode == OEModeActive;
}

std::int64_t AmountOf(const XmlNode& payment) {
    std::int64_t total = 0;
    for (const XmlNode& split : Children(payment, "Split")) {
        Require(HasBankAccount(split), ErrorCode::BankAccount, "A bank account is not valid.");
        const auto cents = NumberIn<std::int64_t>(split, "Amount");
        Require(cents && *cents <= mostCents, ErrorCode::BadValue, "An amount is not valid.");
        total += *cents;
    }
    Require(total > 0, ErrorCode::BadValue, "A payment has no amount.");
    return total;
}

// One request of a company that has signed on.
class Batch {
public:
    Batch(const Exchange& service, const std::string& userId)
        : m_store(service.Folder(), userId), m_today(Today(service)) {}

    // A known payment is confirmed even after the company has left the service, since it was paid.
    void Pay(const XmlNode& node, bool active) {
        VendorStore::Payment payment;
        payment.guid = TextIn(node, "Guid");
        payment.payee = TextIn(Child(node, "Payee"), "Name");
        payment.cents = AmountOf(node);
        const DateType32 date = StringToDate(TextIn(node, "Date"));
        Require(!payment.guid.empty() && !payment.payee.empty() && date.IsValid(), ErrorCode::BadValue,
                "A payment lacks its GUID, payee or date.");
        if (const auto known = m_store.Find(payment.guid)) {
            // Accepting either would let the company book a payment that is not made.
            Require(known->state != State::Cancelled, ErrorCode::Conflict, "A payment was voided before.");
            Require(known->cents == payment.cents, ErrorCode::Conflict, "A known payment has another amount.");
            m_fees.insert(known->fee);
            return;
        }
        Require(active, ErrorCode::NotActive, "Direct deposit for vendors is not active.");
        if (m_newFee.empty()) m_newFee = m_store.AddFee(IsoDate(m_today));
        payment.date = IsoDate(std::max(date, IncDate(m_today)));
        payment.fee = m_newFee;
        m_store.Hold(payment);
        m_fees.insert(m_newFee);
    }

    // An unknown GUID is stored too, so that it is never paid.
    void Void(const std::string& guid) {
        VendorStore::Payment payment = m_store.Find(guid).value_or(VendorStore::Payment{.guid = guid});
        if (payment.state == State::Paid) {
            const bool hasLeft = !payment.fee.empty() && payment.date <= IsoDate(m_today);
            payment.state = hasLeft ? State::NotRecovered : State::Cancelled;
            m_store.Hold(payment);
        }
        if (!payment.fee.empty()) m_fees.insert(payment.fee);
        if (payment.state == State::NotRecovered) m_notRecovered += Field("Guid", guid);
    }

    // Returns the fee entries of the response.
    std::string Commit(Fault fault) {
        std::string entries;
        for (const std::string& reference : m_fees) {
            const VendorStore::Fee fee = m_store.FeeOf(reference);
            entries +=
                Group("Fee", Field("Reference", fault == Fault::NoToken ? "" : reference) + Field("Date", fee.date) +
                                 Field("Type", FileAndPayFeeTypes::PerDeposit) + Field("Deposits", fee.deposits) +
                                 Field("Amount", fee.Cents()) + Field("SalesTax", fee.SalesTax()));
        }
        m_store.Commit();
        return m_notRecovered.empty() ? entries : entries + Group("NotRecovered", m_notRecovered);
    }

private:
    VendorStore m_store;
    DateType32 m_today;
    std::string m_newFee;
    std::set<std::string> m_fees; // the references of those to report
    std::string m_notRecovered;
};

// Returns the content of the response.
std::string Take(const Exchange& service, const XmlNode& request, Fault fault) {
    const XmlNode sender = Child(request, "Sender");
    const std::string userId = TextIn(sender, "UserId");
    const bool known = Account::Exists(service.Folder(), userId);
    const bool voids = request.name() == "VoidPayments";
    const auto log = [&](const char* outcome) {
        service.Log(known ? userId : "", voids ? "vendor voids" : "vendor payments", outcome);
    };
    try {
        Require(known, ErrorCode::SignOn, "No account has this user ID.");
        Account account(service.Folder(), userId);
        Require(fault != Fault::WrongPin && account.HasPin() && account.IsPin(TextIn(sender, "Pin")), ErrorCode::SignOn,
                "The PIN is wrong.");
        const bool active = IsActive(account);
        Batch batch(service, userId);
        for (const XmlNode& node : Children(request, voids ? "Guid" : "Payment")) {
            if (voids) batch.Void(node.text());
            else batch.Pay(node, active);
        }
        const std::string entries = batch.Commit(fault);
        log("good");
        return Field("Accepted", 1) + (fault == Fault::Missing ? "" : Group("Fees", entries));
    } catch (const Rejection& rejection) {
        log(rejection.why);
        return Field("Accepted", 0) + Group("Error", Field("Code", static_cast<std::int32_t>(rejection.code))) +
               Group("Fees", "");
    }
}

// Returns an empty node unless the body is a send or a void.
XmlNode Parse(const WebRequest& web, XmlDocument& document) {
    if (web.body.size() > longestRequest || document.loadXML(std::string(web.body).c_str()) != S_OK) return {};
    const XmlNode root = document.documentElement();
    return root.name() == "SendPayments" || root.name() == "VoidPayments" ? root : XmlNode();
}

} // namespace

WebReply RespondToBillPaymentRequest(Exchange& service, const WebRequest& request) {
    const std::lock_guard lock(service.Mutex());
    const Fault fault = service.faults.Next(Pass::Vendors);
    if (const auto reply = ReplyInPlaceOfTaking(fault)) return *reply;

    const auto refuse = [&](std::int32_t status, const char* why) {
        service.Log("", "vendor payments", why);
        return WebReply{.status = status};
    };
    XmlDocument document;
    const XmlNode root = Parse(request, document);
    if (!root) return refuse(WebBadRequest, "not a readable request");
    try {
        return Spoiled({.body = Group("Response", Take(service, root, fault)), .mediaType = mediaType}, fault);
    } catch (const std::exception& error) {
        return refuse(WebServerError, error.what());
    }
}

std::string ListVendorHoldings(const std::string& folder, const std::string& userId) {
    using std::to_string;
    VendorStore store(folder, userId);
    std::string lines;
    for (const VendorStore::Payment& payment : store.Payments()) {
        lines += fields::Join({"payment", payment.guid, payment.payee, to_string(payment.cents),
                               to_string(static_cast<std::int32_t>(payment.state)), payment.date});
        lines += '\n';
    }
    for (const VendorStore::Fee& fee : store.Fees())
        lines += fields::Join({"fee", fee.reference, to_string(fee.Cents() + fee.SalesTax())}) + '\n';
    return lines;
}
