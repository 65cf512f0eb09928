#include "app/service/accountservice.h"

#include "app/service/account.h"
#include "app/service/exchange.h"
#include "app/service/webserver.h"
#include "host/corekit/text.h"
#include "host/windows/xml.h"

#include <algorithm>
#include <cctype>
#include <ctime>
#include <span>

namespace {

constexpr std::size_t longestRequest = 64 << 10;
constexpr char envelopeNamespace[] = "http://schemas.xmlsoap.org/soap/envelope/";
constexpr char serviceNamespace[] = "urn:halvern:ews";
constexpr char paystubsDetail[] = "paystubs online";

enum class ResponseCode : std::int32_t { Good, BadValue, UnknownAccount, OtherEmployer, OtherContact, NotReady };

struct Declined {
    ResponseCode code;
    std::string why;
};

void Demand(bool condition, ResponseCode code, const std::string& why) {
    if (!condition) throw Declined{code, why};
}

// --- XML

std::string Element(const std::string& name, const std::string& content) {
    return "<" + name + ">" + content + "</" + name + ">";
}

std::string Value(const std::string& name, Util::TString text) {
    StringConvertCRAndLFToSpaces(text); // a client reads only the first line of a reply
    return Element(name, Util::XMLEncode(text));
}

// A request, read by paths below its operation's request element.
struct Call {
    const WebRequest& web;
    const XmlDocument& document;
    std::string root;

    XmlNode Node(const std::string& path) const { return document.selectSingleNode((root + "/" + path).c_str()); }
    std::string Text(const std::string& path) const { return Node(path).text(); }
};

// --- the company, as it has last described itself

struct Field {
    const char* name;
    OETagID source;
    bool ofContact = false;
};

constexpr Field adminFields[] = {
    {"FirstName", OE_ID_HALVPS_CONTACTFIRSTNAME, true},
    {"LastName", OE_ID_HALVPS_CONTACTLASTNAME, true},
    {"JobTitle", OE_ID_HALVPS_CONTACTTITLE, true},
    {"EMail", OE_ID_HALVPS_EMAIL, true},
    {"WorkPhone", OE_ID_HALVPS_PHONE, true}};
constexpr Field addressFields[] = {
    {"AddressLine1", OE_ID_HALVPS_MAILADDR1},
    {"City", OE_ID_HALVPS_MAILCITY},
    {"State", OE_ID_HALVPS_MAILSTATE},
    {"Zip", OE_ID_HALVPS_MAILPOSTALCODE}};
constexpr Field principalFields[] = {
    {"FirstName", OE_ID_HALVPS_PRINCIPALFIRSTNAME},
    {"LastName", OE_ID_HALVPS_PRINCIPALLASTNAME},
    {"EMail", OE_ID_HALVPS_EMAIL, true},
    {"WorkPhone", OE_ID_HALVPS_PHONE, true}};

constexpr struct {
    const char* name;
    std::span<const Field> fields;
} contactBlocks[] = {
    {"PayrollAdmin", adminFields}, {"MailingAddress", addressFields}, {"PrimaryPrincipal", principalFields}};

class CompanyInfo {
public:
    // Anybody may have sent a record that came without a PIN, so a restricted account's is not used.
    explicit CompanyInfo(Account& account) {
        const std::optional<KeptRecord> kept = account.Find(Kind::Company, 0);
        if (kept && !(kept->withoutPin && account.IsRestricted())) m_record = ReadKept(*kept);
    }

    std::string Text(const Field& field) const { // "" if the company has not sent it
        const OEDataObj* const holder =
            m_record && field.ofContact ? ChildOf(*m_record, OE_ID_HALVPS_CONTACT) : m_record.get();
        return holder ? std::string(ValueOf(*holder, field.source)) : "";
    }

private:
    std::unique_ptr<OEDataObj> m_record;
};

// --- checks

bool IsDigit(unsigned char character) { return std::isdigit(character) != 0; }

bool IsTimeStamp(const std::string& text) {
    std::tm time{};
    const char* const end = strptime(text.c_str(), "%Y-%m-%dT%H:%M:%S", &time);
    return end && *end == '\0';
}

bool IsNumber(std::string_view text) {
    if (text.starts_with('-')) text.remove_prefix(1);
    return !text.empty() && std::ranges::all_of(text, IsDigit);
}

void DemandEmployer(const Call& call, const CompanyInfo& company) {
    std::string known = company.Text({"EIN", OE_ID_HALVPS_FEIN});
    std::erase_if(known, std::not_fn(IsDigit));
    const std::string given = call.Text("Company/EIN");
    Demand(IsNumber(given), ResponseCode::BadValue, "The employer ID is missing or not valid.");
    Demand(known.empty() || given == known, ResponseCode::OtherEmployer, "The account has another employer ID.");
}

// --- operations; each returns what follows the response code

std::string Services(Account& account) {
    const std::string status = Value("Status", account.Detail(paystubsDetail).empty() ? "No" : "Active");
    return Element("ServicesResponse", Element("StubrookResponse", status) + Element("CloudV2Response", status));
}

std::string QueryAccount(const Call& call, Account& account) {
    const CompanyInfo company(account);
    DemandEmployer(call, company);
    Demand(IsNumber(call.Text("SubscriptionNumber")), ResponseCode::BadValue, "The subscription number is not valid.");
    std::string content = Value("RealmId", account.Realm());
    content += Value("PinExists", account.HasPin() ? "true" : "false");
    for (const auto& [block, fields] : contactBlocks) {
        std::string values;
        for (const Field& field : fields) values += Value(field.name, company.Text(field));
        content += Element(block, values);
    }
    return Element("CompanyResponse", content) + Services(account);
}

// The contact data changes with a payroll send only. A request that doesn't repeat it is out of date or damaged.
std::string UpdateAccount(const Call& call, Account& account) {
    const CompanyInfo company(account);
    DemandEmployer(call, company);
    for (const auto& [block, fields] : contactBlocks) {
        for (const Field& field : fields) {
            const std::string path = std::string("Company/") + block + "/" + field.name;
            Demand(call.Node(path) && Value(field.name, call.Text(path)) == Value(field.name, company.Text(field)),
                   ResponseCode::OtherContact, path + " is not what the account holds.");
        }
    }
    const std::string realm = call.Text("Company/RealmId");
    Demand(!realm.empty(), ResponseCode::BadValue, "The realm ID is missing.");
    account.SetRealm(realm);
    return {};
}

std::string AddService(const Call& call, Account& account) {
    Demand(!call.web.source.empty(), ResponseCode::BadValue, "The request does not name its source.");
    Demand(static_cast<bool>(call.Node("Services/Stubrook")), ResponseCode::BadValue, "There is no such service.");
    Demand(account.HasPin(), ResponseCode::NotReady, "The account has no PIN yet.");
    Demand(!account.Realm().empty(), ResponseCode::NotReady, "The account has no realm ID yet.");
    account.SetDetail(paystubsDetail, "active");
    return Services(account);
}

struct Operation {
    const char* name;
    const char* message; // with "Request" or "Response"
    std::string (*run)(const Call&, Account&);

    std::string RequestPath() const {
        return std::string("/S:Envelope/S:Body/ns2:") + name + "/" + message + "Request";
    }
};

constexpr Operation operations[] = {
    {"Query_Account", "QueryAccount", QueryAccount},
    {"Update_Account", "UpdateAccount", UpdateAccount},
    {"Add_Service", "AddService", AddService}};

// Loads the request. Returns null unless it is a SOAP call of one of the operations.
const Operation* Parse(const WebRequest& web, XmlDocument& document) {
    if (!web.contentType.starts_with("text/xml") || web.body.size() > longestRequest ||
        web.body.find("<!DOCTYPE") != web.body.npos || document.loadXML(std::string(web.body).c_str()) != S_OK) {
        return nullptr;
    }
    const XmlNode body = document.selectSingleNode("/S:Envelope/S:Body");
    if (document.documentElement().attribute("xmlns:S") != envelopeNamespace ||
        body.attribute("xmlns:ns2") != serviceNamespace || body.children().size() != 1) {
        return nullptr;
    }
    const auto found = std::ranges::find_if(operations, [&](const Operation& operation) {
        return static_cast<bool>(document.selectSingleNode(operation.RequestPath().c_str()));
    });
    return found == std::end(operations) ? nullptr : found;
}

std::string Status(ResponseCode code, const std::string& message) {
    return Element(
        "ResponseStatus", Value("Code", std::to_string(static_cast<std::int32_t>(code))) + Value("Message", message));
}

std::string Run(const Exchange& service, const Operation& operation, const Call& call) {
    const std::string userId = call.Text("PSID");
    const bool known = Account::Exists(service.Folder(), userId);
    const auto log = [&](const std::string& outcome) { service.Log(known ? userId : "", operation.name, outcome); };
    try {
        Demand(known, ResponseCode::UnknownAccount, "No account has this user ID.");
        Demand(IsTimeStamp(call.Text("DateTimeStamp")), ResponseCode::BadValue, "The time stamp is not valid.");
        Account account(service.Folder(), userId);
        const std::string content = operation.run(call, account);
        log("good");
        return Status(ResponseCode::Good, "") + content;
    } catch (const Declined& declined) {
        log(declined.why);
        return Status(declined.code, declined.why);
    }
}

std::string Envelope(const Operation& operation, const std::string& content) {
    const std::string response = Element(std::string("ns2:") + operation.name + "Response",
                                         Element(std::string(operation.message) + "Response", content));
    return std::string("<S:Envelope xmlns:S=\"") + envelopeNamespace + "\"><S:Body xmlns:ns2=\"" + serviceNamespace +
           "\">" + response + "</S:Body></S:Envelope>";
}

} // namespace

WebReply RespondToAccountRequest(Exchange& service, const WebRequest& request) {
    const std::lock_guard lock(service.Mutex());
    const auto refuse = [&](std::int32_t status, const std::string& why) {
        service.Log("", "account service", why);
        return WebReply{.status = status};
    };
    if (!service.IsSignedIn(request)) return refuse(WebUnauthorized, "The authorization is missing or wrong.");
    XmlDocument document;
    const Operation* const operation = Parse(request, document);
    if (!operation) return refuse(WebBadRequest, "not a readable request");
    try {
        const std::string content = Run(service, *operation, {request, document, operation->RequestPath()});
        return {.body = Envelope(*operation, content), .mediaType = "text/xml; charset=utf-8"};
    } catch (const std::exception& error) {
        return refuse(WebServerError, error.what());
    }
}
