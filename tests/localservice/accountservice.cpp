// The account service's checks.
#include "host/windows/xml.h"
#include "tests/localservice/company.h"

namespace {

const std::string authorization = "Authorization: Bearer 4711";

std::string Replaced(std::string text, const std::string& part, const std::string& with) {
    return text.replace(text.find(part), part.size(), with);
}

std::string Envelope(const std::string& verb, const std::string& noun, const std::string& content) {
    const std::string outer = "ns2:" + verb + "_" + noun, inner = verb + noun + "Request";
    return "<S:Envelope xmlns:S=\"http://schemas.xmlsoap.org/soap/envelope/\"><S:Body xmlns:ns2=\"urn:halvern:ews\"><" +
           outer + "><" + inner + "><DateTimeStamp>2025-03-04T14:00:00</DateTimeStamp><PSID>300400500</PSID>" +
           content + "</" + inner + "></" + outer + "></S:Body></S:Envelope>";
}

const std::string query =
    Envelope("Query", "Account", "<Company><EIN>123456789</EIN></Company><SubscriptionNumber>0</SubscriptionNumber>");
const std::string update = Envelope(
    "Update", "Account",
    "<Company><EIN>123456789</EIN><RealmId>R&amp;1</RealmId><PayrollAdmin><FirstName/><LastName/><JobTitle/><EMail/>"
    "<WorkPhone/></PayrollAdmin><MailingAddress><AddressLine1/><City>A &lt;&amp;&quot; B</City><State/><Zip/>"
    "</MailingAddress><PrimaryPrincipal><FirstName/><LastName/><EMail/><WorkPhone/></PrimaryPrincipal></Company>");
const std::string addition = Envelope("Add", "Service", "<Services><Stubrook/></Services>");

class AccountService : public testing::Test {
public:
    AccountService() {
        service.SignIn(authorization);
        service.SetServices("300400500", LocalService::Status::Active, LocalService::Status::No);
        OECompanyInfoMod company;
        company.SetFein("12-3456789");
        company.SetMailCity("A <&\" B");
        host::Staff(service, "300400500").Change(company);
    }

    // Returns the response code, or the HTTP status of a request that was turned away.
    std::string Post(const std::string& body, const std::string& lines = headers) {
        const HttpReply web = HttpClient::Send(
            {.method = "POST",
             .url = service.Address("/EWSAdapter/services/EWSAdapter/v1_10?wsdl="),
             .headers = lines,
             .body = body});
        reply.loadXML(web.body.c_str());
        return web.status == HttpStatusOk ? Value("//ResponseStatus/Code") : std::to_string(web.status);
    }
    std::string Value(const char* path) const { return reply.selectSingleNode(path).text(); }
    std::string State() {
        EXPECT_EQ(Post(query), "0");
        return Value("//RealmId") + " " + Value("//PinExists") + " " + Value("//StubrookResponse/Status");
    }

    static inline const std::string headers =
        "Content-Type: text/xml\r\nhalvern_autosrksource: VXDT\r\n" + authorization;
    ServiceFolder folder;
    LocalService service{folder.path};
    XmlDocument reply;
};

TEST_F(AccountService, AddsPaystubsOnceTheAccountHasARealmAndAPin) {
    EXPECT_EQ(State(), " false No");
    EXPECT_EQ(Value("//MailingAddress/City"), "A <&\" B");
    EXPECT_EQ(Post(update), "0");
    EXPECT_EQ(Post(addition), "5");
    service.SetPin("300400500", "pin4711x");
    EXPECT_EQ(Post(addition, Replaced(headers, "autosrksource", "other")), "1");
    EXPECT_EQ(State(), "R&1 true No");
    EXPECT_EQ(Post(addition), "0");
    EXPECT_EQ(Post(addition), "0");
    EXPECT_EQ(State(), "R&1 true Active");
}

TEST_F(AccountService, ARefusedRequestSeesAndChangesNothing) {
    service.SetPin("300400500", "pin4711x");
    const struct {
        std::string body;
        const char* result;
        std::string lines = headers;
    } cases[] = {
        {query, "401", "Content-Type: text/xml"},
        {update, "401", headers + "2"},
        {update, "400", Replaced(headers, "text/xml", "text/plain")},
        {"<!DOCTYPE x>" + update, "400"},
        {update.substr(0, update.size() - 1), "400"},
        {Replaced(update, "urn:halvern:ews", "urn:other"), "400"},
        {Envelope("Delete", "Account", ""), "400"},
        {Replaced(update, "2025-03-04T", "today "), "1"},
        {Replaced(update, "R&amp;1", ""), "1"},
        {Replaced(query, "Number>0<", "Number>x<"), "1"},
        {Replaced(update, "300400500", "../300400500"), "2"},
        {Replaced(query, "123456789", "987654321"), "3"},
        {Replaced(update, "A &lt;&amp;&quot; B", ""), "4"},
        {Replaced(update, "<Zip/>", ""), "4"},
        {addition, "5"},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(Post(one.body, one.lines), one.result) << &one - cases;
        EXPECT_EQ(Value("//CompanyResponse"), "");
    }
    EXPECT_EQ(State(), " true No");
    EXPECT_EQ(service.Companies().size(), 1u);
}

} // namespace
