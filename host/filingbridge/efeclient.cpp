#include "host/filingbridge/efeclient.h"

#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/desk/desk.h"
#include "host/filingbridge/efexml.h"
#include "host/hostbase/product.h"
#include "host/windows/http.h"

#include <string.h>
#include <cstdlib>
#include <utility>

using namespace efexml;

namespace {

constexpr std::uint64_t longestReply = 16u << 20;
constexpr std::int32_t signInTries = 3;

void Wipe(std::string& text) { explicit_bzero(text.data(), text.size()); }

// --- requests

std::string Text(const char* name, const Util::TString& text) { return Field(name, text.str()); }
std::string Date(const char* name, DateType32 date) { return Text(name, DMDateType(date).GetString()); }
std::string Cents(const char* name, BalType amount) { return Field(name, BalToCents(amount)); }

std::string SenderXml(const IEFPServiceCredentialsAdapter& sender) {
    return Group("Sender", Text("Application", sender.application1) + Text("Version", sender.applicationVersion) +
                               Text("Product", sender.application2) + Text("Subscription", sender.subscriptionId) +
                               Text("ServiceKey", sender.serviceKey) + Text("EmployerId", sender.employerId) +
                               Text("LegalName", sender.legalName) + Text("Email", sender.email));
}

std::string ContactXml(const char* name, const IEFPContactInformationAdapter& contact) {
    return Group(name, Text("Name", contact.name) + Text("Address", contact.address) + Text("City", contact.city) +
                           Text("State", contact.state) + Text("Zip", contact.zip) + Text("Phone", contact.phone) +
                           Text("Email", contact.email));
}

std::string BankXml(const IEFPBankAccountAdapter& bank) {
    return Group("Bank", Text("RoutingNumber", bank.routingNumber) + Text("AccountNumber", bank.accountNumber) +
                             Field("Checking", bank.checking ? 1 : 0) + Text("Holder", bank.companyName) +
                             Text("Name", bank.accountName));
}

// Returns nothing if a subcategory cannot be fetched.
std::optional<std::string> PaymentXml(const IEFPPaymentAdapter& payment) {
    std::string xml =
        Text("ClientId", payment.transactionNumber) + Text("Agency", payment.jurisdiction) +
        Text("Rules", payment.rulesId) + Text("SecondCode", payment.rulesCode2) +
        Text("ThirdCode", payment.rulesCode3) + Text("Name", payment.recordName) + Text("Text", payment.paymentText) +
        Field("Number", payment.paymentNumber) + Date("Date", payment.checkDate) +
        Text("Reference", payment.checkReference) + Text("TaxId", payment.companyTaxId) +
        Text("LegalName", payment.legalName) + Cents("Amount", payment.amount) +
        Cents("Booked", payment.paymentInformation.amount) + Cents("Total", payment.paymentInformation.total) +
        Text("ReasonKey", payment.reasonKey) + Text("ReasonCode", payment.reasonCode) + BankXml(payment.bankAccount) +
        ContactXml("Company", payment.companyContact) + ContactXml("Contact", payment.taxFormContact);
    if (payment.period.present) xml += Date("Start", payment.period.start) + Date("End", payment.period.end);
    for (std::int32_t i = 0; i < payment.subcategories.GetCount(); ++i) {
        IEFPSubcategoryAdapter part;
        if (FAILED(payment.subcategories.Item(i, part))) return {};
        xml += Group("Part", Text("Law", part.taxLaw) + Text("Item", part.itemName) + Cents("Amount", part.amount) +
                                 Cents("WageBase", part.wageBase));
    }
    return Group("Payment", xml);
}

// The library writes a filing's ID as a signed number, which is negative from 2038 on. The engine's are unsigned.
std::string ClientIdOf(const IEFPFilingAdapter& filing) {
    return std::to_string(
        static_cast<std::uint32_t>(std::strtoll(filing.clientFilingId.c_str(), nullptr, /*base=*/10)));
}

std::string FilingXml(const IEFPFilingAdapter& filing) {
    constexpr char digits[] = "0123456789abcdef";
    std::string data;
    for (const std::uint8_t byte : filing.formData) data += {digits[byte / 16], digits[byte % 16]};
    return Group("Filing", Field("ClientId", ClientIdOf(filing)) + Text("Agency", filing.agencyText1) +
                               Text("AgencyName", filing.agencyText2) + Text("Rules", filing.rulesId) +
                               Text("Frequency", filing.frequency) + Text("FirstText", filing.firstText) +
                               Text("SecondText", filing.secondText) + Text("Number", filing.filingNumber) +
                               Date("Start", filing.periodStart) + Date("End", filing.periodEnd) + Group("Data", data));
}

std::optional<std::string> RequestXml(const EfeRequest& request) {
    const auto payment = request.payment ? PaymentXml(*request.payment) : std::string();
    if (!payment || !request.service) return {};
    std::string xml = Field("Type", request.type) + Field("Token", request.token) + SenderXml(*request.service) +
                      *payment + (request.filing ? FilingXml(*request.filing) : "");
    if (request.signIn) {
        const auto& texts = request.signIn->credentials.text;
        xml += Group("SignIn", Text("User", texts.front()) + Text("Password", texts.back()));
    }
    return Group("EFileRequest", xml);
}

// --- replies

std::optional<IEFPTransactionResponseAdapter> ReadResponse(const XmlNode& node) {
    const auto type = NumberIn(node, "Type"), filingId = NumberIn(node, "FilingId"), token = NumberIn(node, "Token");
    const auto time = NumberIn<std::uint32_t>(node, "Time"), clientId = NumberIn<std::uint32_t>(node, "ClientId");
    IEFPTransactionResponseAdapter response;
    response.status = TextIn(node, "Status");
    if (!type || !filingId || !token || !time || !clientId || response.status.IsEmpty()) return {};
    response.type = *type;
    response.clientFilingId = std::to_string(*clientId);
    response.efeFilingId = *filingId;
    response.efeToken = *token;
    response.serverTime = *time;
    for (const XmlNode& number : Children(node, "Ack")) {
        IEFPTransactionAckAdapter ack;
        ack.number = number.text();
        response.acks.Add(ack);
    }
    for (const XmlNode& details : Children(node, "Error")) {
        IEFPTransactionErrorAdapter error;
        error.code = TextIn(details, "Code");
        error.message = TextIn(details, "Message");
        error.helpText = TextIn(details, "Help");
        response.errors.Add(error);
    }
    return response;
}

bool Answers(const IEFPTransactionResponseAdapter& response, const EfeRequest& request) {
    if (response.type != request.type) return false;
    if (request.payment) return response.clientFilingId == request.payment->transactionNumber;
    return request.filing && response.clientFilingId.str() == ClientIdOf(*request.filing);
}

// Returns false unless the reply is complete. The caller would delete the payment of a response that is missing.
bool ReadResponses(const XmlNode& reply, const EfeRequest& request, IEFPTransactionResponseListAdapter& out) {
    std::int32_t token = request.token;
    bool answered = request.type == EfeSynchronize;
    for (const XmlNode& node : Children(reply, "Response")) {
        const auto response = ReadResponse(node);
        if (!response) return false;
        const bool own = Answers(*response, request);
        const bool repeated = own && out.GetCount() == 0 && response->efeToken <= token;
        if (!repeated && response->efeToken - 1 != token) return false;
        if (!repeated) token = response->efeToken;
        answered = answered || own;
        out.Add(*response);
    }
    return answered && NumberIn(reply, "LastToken") == token;
}

std::optional<EfeReceipt> ReadReceipt(const XmlNode& response, const XmlNode& node) {
    EfeReceipt receipt;
    receipt.isPayment = node.name() == "Paid";
    receipt.clientId = NumberIn<std::uint32_t>(response, "ClientId").value_or(0);
    receipt.rulesId = TextIn(node, "Rules");
    receipt.periodStart = StringToDate(TextIn(node, "Start"));
    receipt.periodEnd = StringToDate(TextIn(node, "End"));
    receipt.checkDate = StringToDate(TextIn(node, "Date"));
    for (const XmlNode& part : Children(node, "Part")) {
        const auto cents = AmountOfPart(part);
        if (!cents) return {};
        receipt.amounts.emplace_back(TextIn(part, "Item"), *cents);
    }
    if (receipt.clientId == 0 || !receipt.periodStart.IsValid() || !receipt.periodEnd.IsValid()) return {};
    if (receipt.isPayment && (!receipt.checkDate.IsValid() || receipt.amounts.empty())) return {};
    return receipt;
}

// Returns nothing if one of them cannot be read.
std::optional<std::vector<EfeReceipt>> ReadReceipts(const XmlNode& reply) {
    std::vector<EfeReceipt> receipts;
    for (const XmlNode& response : Children(reply, "Response")) {
        for (const XmlNode& node : {Child(response, "Paid"), Child(response, "Filed")}) {
            if (!node) continue;
            const std::optional<EfeReceipt> receipt = ReadReceipt(response, node);
            if (!receipt) return {};
            receipts.push_back(*receipt);
        }
    }
    return receipts;
}

// Returns false if the user cancels.
bool AskForSignIn(const EfeRequest& request, bool refused) {
    EfeSignIn& signIn = *request.signIn;
    Values values{{"agency", (request.payment ? request.payment->jurisdiction : request.filing->agencyText1).str()},
                  {"user", signIn.credentials.text.front().str()},
                  {"remember", signIn.remember ? "1" : "0"}};
    if (refused) values["refused"] = "1";
    const bool given = GetDesk().Dialog("agency_sign_in", values);
    if (given) {
        signIn.credentials.text.front() = values["user"];
        signIn.credentials.text.back() = values["password"];
        signIn.remember = values["remember"] == "1";
    }
    Wipe(values["password"]);
    return given;
}

} // namespace

HttpsEfeEngine::Outcome HttpsEfeEngine::Fail(Outcome outcome, std::string problem) {
    m_problem = std::move(problem);
    return outcome;
}

HttpsEfeEngine::Outcome HttpsEfeEngine::Post(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses) {
    const std::string host = ReadSetting(GetVXDataIniFileName().str(), "Addresses", "EFileHost").value_or("");
    if (host.empty()) return Fail(Outcome::NotSent, "The setting EFileHost names no filing service.");
    std::optional<std::string> body = RequestXml(request);
    if (!body) return Fail(Outcome::NotSent, "The request is incomplete.");
    HttpRequest post;
    post.method = "POST";
    post.url = "https://" + host + path;
    post.headers = std::string("Content-Type: ") + mediaType + "\r\n";
    if (!authorization.empty()) post.headers += authorization + "\r\n";
    post.body = std::move(*body);
    post.replyLimit = longestReply;
    post.progress = [](HttpPhase, std::uint64_t, std::uint64_t) {
        GetDesk().Working({.caption = "Waiting for the filing service..."});
        return true;
    };
    const HttpReply reply = HttpClient::Send(post);
    Wipe(post.body);
    if (reply.failure != HttpReplied) return Fail(reply.unsent ? Outcome::NotSent : Outcome::Unknown, reply.message);
    if (reply.status != HttpStatusOk) // a gateway may have passed the request on
        return Fail(Outcome::Unknown, "The filing service returned HTTP status " + std::to_string(reply.status) + ".");

    XmlDocument document;
    const bool parsed = document.loadXML(reply.body.c_str()) == S_OK;
    const XmlNode root =
        parsed && document.documentElement().name() == "EFileReply" ? document.documentElement() : XmlNode();
    const XmlNode refused = Child(root, "Refused");
    if (const auto code = NumberIn(refused, "Code")) {
        const bool signIn = *code == static_cast<std::int32_t>(Refusal::SignIn);
        m_conflict = *code == static_cast<std::int32_t>(Refusal::Conflict);
        return Fail(signIn ? Outcome::SignInRefused : Outcome::Refused, TextIn(refused, "Message"));
    }
    IEFPTransactionResponseListAdapter read;
    const auto receipts = ReadReceipts(root);
    if (!receipts || !ReadResponses(root, request, read)) return Fail(Outcome::Unknown, "The reply is incomplete.");
    if (const std::string problem = onReceipts ? onReceipts(*receipts) : ""; !problem.empty())
        return Fail(Outcome::Unknown, problem);
    responses = std::move(read);
    m_problem.clear();
    return Outcome::Answered;
}

HttpsEfeEngine::Outcome HttpsEfeEngine::PostSignedIn(const EfeRequest& request,
                                                     IEFPTransactionResponseListAdapter& responses) {
    const auto& texts = request.signIn->credentials.text;
    bool refused = false;
    for (std::int32_t i = 0; i < signInTries; ++i, refused = true) {
        const bool usable = !refused && !texts.front().IsEmpty() && !texts.back().IsEmpty();
        if (!usable && !AskForSignIn(request, refused)) return Fail(Outcome::Refused, "The sign-in was cancelled.");
        if (const Outcome outcome = Post(request, responses); outcome != Outcome::SignInRefused) return outcome;
    }
    return Outcome::SignInRefused;
}

HRESULT HttpsEfeEngine::Exchange(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses) {
    m_conflict = false;
    const Outcome outcome = request.signIn ? PostSignedIn(request, responses) : Post(request, responses);
    if (outcome == Outcome::Answered) return S_OK;
    Log::Error("An exchange with the e-file engine failed, outcome %d", static_cast<std::int32_t>(outcome));
    if (outcome == Outcome::NotSent) return E_FAIL;
    if (outcome == Outcome::Unknown) return EfeOutcomeUnknown;
    responses.SetHResult(E_ABORT);
    return S_OK;
}
