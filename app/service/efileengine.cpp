#include "app/service/efileengine.h"

#include "app/service/account.h"
#include "app/service/efilestore.h"
#include "app/service/exchange.h"
#include "app/service/faultyreplies.h"
#include "app/service/fields.h"
#include "app/service/webserver.h"
#include "host/filingbridge/eferecords.h"
#include "host/filingbridge/efexml.h"

#include <algorithm>
#include <ctime>
#include <set>

using namespace efexml;
using namespace LiabilityPayment;

namespace {

using Submission = EFileStore::Submission;

constexpr std::size_t longestRequest = 16u << 20;
constexpr std::int64_t agencyDelay = 20 * 3600; // seconds; by the next morning

struct Refused {
    Refusal code;
    std::string why; // for the user and the log
};

void Require(bool condition, Refusal code, const char* why) {
    if (!condition) throw Refused{code, why};
}

std::int64_t Now(const Exchange& service) { return std::time(nullptr) + service.clockAhead; }
std::string Status(EFPStatus status) { return EFPStatusText(status).str(); }

// W-2 forms are only kept; they go to no agency.
bool WaitsForAgency(const Submission& one) { return one.type != EfeW2 && one.status == Status(EFPSubmitted); }

// --- checking a request

std::string SubscriberOf(const std::string& folder, const XmlNode& sender) {
    const std::string key = TextIn(sender, "ServiceKey");
    for (const std::string& userId : Account::All(folder)) {
        if (!key.empty() && Account(folder, userId).Detail(eFileKeyDetail) == key) return userId;
    }
    throw Refused{Refusal::NotSubscribed, "The filing service does not know the company's service key."};
}

// The sign-in is checked for the agency that the request names, so the rules must be that agency's.
void CheckAgency(const XmlNode& part, const std::string& agency) {
    Require(TextIn(part, "Rules").starts_with(agency + "-"), Refusal::BadValue, "The agency has no such tax or form.");
}

std::string SubjectOf(const XmlNode& part) {
    const DateType32 start = StringToDate(TextIn(part, "Start")), end = StringToDate(TextIn(part, "End"));
    Require(start.IsValid() && end.IsValid() && start <= end, Refusal::BadValue, "The tax period is not valid.");
    return Field("Rules", TextIn(part, "Rules")) + Field("Start", DMDateType(start).GetString().str()) +
           Field("End", DMDateType(end).GetString().str());
}

// Returns the date and the parts of a payment as XML.
std::string DetailsOf(const XmlNode& payment, std::int64_t cents) {
    constexpr char wrongParts[] = "The parts of the payment do not add up to its amount.";
    Require(StringToDate(TextIn(payment, "Date")).IsValid(), Refusal::BadValue, "The payment's date is not valid.");
    std::string xml = Field("Date", TextIn(payment, "Date"));
    std::int64_t sum = 0;
    for (const XmlNode& part : Children(payment, "Part")) {
        const auto amount = AmountOfPart(part);
        Require(amount.has_value(), Refusal::BadValue, wrongParts);
        sum += *amount;
        xml += Group("Part", Field("Item", TextIn(part, "Item")) + Field("Amount", *amount));
    }
    Require(sum == cents, Refusal::BadValue, wrongParts);
    return xml;
}

std::int64_t AmountOf(const XmlNode& payment) {
    Require(billpayment::HasBankAccount(Child(payment, "Bank")), Refusal::BadValue,
            "The bank account is not valid. Correct its routing and account numbers.");
    const auto cents = NumberIn<std::int64_t>(payment, "Amount");
    Require(cents > 0 && cents == NumberIn<std::int64_t>(payment, "Booked"), Refusal::BadValue,
            "The amount is not valid, or is not that of the check.");
    return *cents;
}

Submission SubmissionIn(const XmlNode& request, std::int32_t type) {
    const XmlNode payment = Child(request, "Payment"), filing = Child(request, "Filing");
    const bool pays = type == EfePayment || type == EfePaymentAndFiling;
    const bool files = type == EfeFiling || type == EfePaymentAndFiling || type == EfeW2;
    const XmlNode first = pays ? payment : filing;
    const std::uint32_t clientId = NumberIn<std::uint32_t>(first, "ClientId").value_or(0);
    Submission one;
    one.type = type;
    one.clientId = std::to_string(clientId);
    one.agency = TextIn(first, "Agency");
    Require((pays || files) && clientId != 0 && (type == EfeW2 || !one.agency.empty()), Refusal::BadValue,
            "The submission lacks its type, ID or agency.");
    if (pays) {
        CheckAgency(payment, one.agency);
        one.paid = SubjectOf(payment);
        one.cents = AmountOf(payment);
        one.receipt = Group("Paid", one.paid + DetailsOf(payment, one.cents));
    }
    if (files) {
        one.filed = SubjectOf(filing);
        one.formData = TextIn(filing, "Data");
        Require(!one.formData.empty(), Refusal::BadValue, "The form is empty.");
    }
    if (files && type != EfeW2) {
        CheckAgency(filing, one.agency);
        one.receipt += Group("Filed", one.filed);
    }
    return one;
}

void CheckSignIn(Account account, const std::string& agency, const XmlNode& signIn, Fault fault) {
    constexpr char wrong[] =
        "The agency refused the sign-in. If its password is lost, reset the payroll PIN: that resets "
        "the agencies' passwords too.";
    const std::string name = agencySignInSecret + agency, user = TextIn(signIn, "User");
    const std::string password = TextIn(signIn, "Password"), secret = fields::Join({user, password});
    Require(fault != Fault::WrongPin && !user.empty() && !password.empty(), Refusal::SignIn, wrong);
    if (!account.HasSecret(name)) account.SetSecret(name, secret);
    else Require(account.IsSecret(name, secret), Refusal::SignIn, wrong);
}

// --- responding

// Whether a submission that was taken after the token, and not rejected, pays or files the same as this one.
bool RepeatsUnseen(EFileStore& store, const Submission& one, std::int32_t token) {
    std::set<std::int64_t> earlier;
    for (const Submission& other : store.ResponsesAfter(token)) {
        const bool same =
            (!one.paid.empty() && other.paid == one.paid) || (!one.filed.empty() && other.filed == one.filed);
        if (same && WaitsForAgency(other)) earlier.insert(other.id);
        if (other.status == Status(EFPRejected)) earlier.erase(other.id);
    }
    return !earlier.empty();
}

// Returns the submission with its latest response.
Submission Take(EFileStore& store, const Submission& one, std::int32_t token, std::int64_t now) {
    const bool isW2 = one.type == EfeW2;
    if (const auto known = store.Find(one.clientId, isW2)) {
        if (known->paid == one.paid && known->filed == one.filed && known->cents == one.cents &&
            known->formData == one.formData)
            return *known;
        // The company keeps no record of W-2 forms, so it can use their ID again.
        Require(isW2, Refusal::Conflict, "The filing service has another submission with the same ID.");
    }
    Require(!RepeatsUnseen(store, one, token), Refusal::Conflict,
            "The filing service already has a payment or form for this tax and period.");
    store.Respond(store.Add(one), Status(EFPSubmitted), now);
    return store.Find(one.clientId, isW2).value();
}

std::string ResponseXml(const Submission& one, Fault fault) {
    std::string xml = Field("Type", one.type) + Field("ClientId", one.clientId) + Field("FilingId", one.id) +
                      Field("Status", one.status) + Field("Time", one.time) + one.receipt;
    if (fault != Fault::NoToken) xml += Field("Token", one.token);
    if (one.status == Status(EFPAcknowledged)) xml += Field("Ack", one.agency + "-" + std::to_string(one.id));
    if (one.status == Status(EFPRejected)) {
        xml += Group("Error", Field("Code", "R-100") + Field("Message", "The agency did not accept the submission.") +
                                  Field("Help", "Nothing was paid or filed. Submit it again."));
    }
    return Group("Response", xml);
}

// Returns the content of the reply. A refusal rolls everything back.
std::string Serve(const Exchange& service, const std::string& userId, const XmlNode& request, Fault fault) {
    const auto type = NumberIn(request, "Type"), token = NumberIn(request, "Token");
    Require(type && token, Refusal::BadValue, "The request lacks its type or token.");
    EFileStore store(service.Folder(), userId);
    // With such a token the company would miss responses, and delete their payments as unanswered.
    Require(*token <= store.LastToken(), Refusal::Token,
            "The company's e-file token is ahead of the filing service. Set it back.");
    const std::int64_t now = Now(service);
    for (const Submission& one : store.All()) {
        if (WaitsForAgency(one) && one.time + agencyDelay <= now) store.Respond(one.id, Status(EFPAcknowledged), now);
    }

    std::string xml;
    if (*type != EfeSynchronize) {
        const Submission submitted = SubmissionIn(request, *type);
        if (*type == EfePayment || *type == EfeFiling) // the other types carry no sign-in
            CheckSignIn(Account(service.Folder(), userId), submitted.agency, Child(request, "SignIn"), fault);
        if (const Submission own = Take(store, submitted, *token, now); own.token <= *token)
            xml = ResponseXml(own, fault);
    }
    std::vector<Submission> responses = store.ResponsesAfter(*token);
    if (fault == Fault::Missing && !responses.empty()) responses.pop_back();
    for (const Submission& one : responses) xml += ResponseXml(one, fault);
    xml += Field("LastToken", store.LastToken());
    store.Commit();
    return xml;
}

std::string ServeOrRefuse(const Exchange& service, const XmlNode& request, Fault fault) {
    std::string userId;
    try {
        userId = SubscriberOf(service.Folder(), Child(request, "Sender"));
        const std::string content = Serve(service, userId, request, fault);
        service.Log(userId, "e-file", "good");
        return content;
    } catch (const Refused& refused) {
        service.Log(userId, "e-file", refused.why);
        return Group("Refused", Field("Code", static_cast<std::int32_t>(refused.code)) + Field("Message", refused.why));
    }
}

} // namespace

WebReply RespondToEFileRequest(Exchange& service, const WebRequest& request) {
    const std::lock_guard lock(service.Mutex());
    const Fault fault = service.faults.Next(Pass::EFile);
    if (const auto reply = ReplyInPlaceOfTaking(fault)) return *reply;

    const auto fail = [&](std::int32_t status, const char* why) {
        service.Log("", "e-file", why);
        return WebReply{.status = status};
    };
    // Every example company's service key is known, so the key alone proves nothing.
    if (!service.IsSignedIn(request)) return fail(WebUnauthorized, "The authorization is missing or wrong.");
    XmlDocument document;
    if (request.body.size() > longestRequest || document.loadXML(std::string(request.body).c_str()) != S_OK ||
        document.documentElement().name() != "EFileRequest") {
        return fail(WebBadRequest, "not a readable request");
    }
    try {
        const std::string content = ServeOrRefuse(service, document.documentElement(), fault);
        return Spoiled({.body = Group("EFileReply", content), .mediaType = mediaType}, fault);
    } catch (const std::exception& error) {
        return fail(WebServerError, error.what());
    }
}

void DecideForAgency(const Exchange& service, const std::string& userId, const std::string& agency, bool acknowledge) {
    EFileStore store(service.Folder(), userId);
    for (const Submission& one : store.All()) {
        if (!WaitsForAgency(one) || (!agency.empty() && one.agency != agency)) continue;
        // Audit trails are sorted by time, and the clock may have been set back.
        store.Respond(
            one.id, Status(acknowledge ? EFPAcknowledged : EFPRejected), std::max(Now(service), one.time + 1));
    }
    store.Commit();
}

std::string ListEFileHoldings(const std::string& folder, const std::string& userId) {
    std::string lines;
    for (const Submission& one : EFileStore(folder, userId).All()) {
        lines +=
            fields::Join({std::to_string(one.type), one.clientId, one.agency, std::to_string(one.cents), one.status});
        lines += '\n';
    }
    return lines;
}
