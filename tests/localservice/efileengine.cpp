// The e-file engine's checks.
#include "host/filingbridge/efexml.h"
#include "tests/localservice/company.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

const std::string payment =
    "<EFileRequest><Type>1</Type><Token>0</Token><Sender><ServiceKey>4KEY</ServiceKey></Sender>"
    "<SignIn><User>rosa</User><Password>heron</Password></SignIn>"
    "<Payment><ClientId>7</ClientId><Agency>US</Agency><Rules>US-941-PAYMENT</Rules><Date>2025-03-05</Date>"
    "<Start>2025-02-01</Start><End>2025-02-28</End><Amount>100</Amount><Booked>100</Booked>"
    "<Bank><RoutingNumber>021000021</RoutingNumber><AccountNumber>1</AccountNumber></Bank>"
    "<Part><Item>A</Item><Amount>130</Amount></Part><Part><Item>B</Item><Amount>-30</Amount></Part>"
    "</Payment></EFileRequest>";

class EFileEngine : public testing::Test {
public:
    EFileEngine() {
        service.SubscribeToEFile(userId, "4KEY");
        service.SignIn(authorization);
    }

    // Posts the payment with these parts of it replaced.
    std::string Post(const std::vector<std::pair<std::string, std::string>>& changes) {
        HttpRequest request;
        request.method = "POST";
        request.url = service.Address(efexml::path);
        request.headers = "Content-Type: text/xml\r\n" + authorization + "\r\n";
        request.body = payment;
        for (const auto& [part, with] : changes) request.body.replace(request.body.find(part), part.size(), with);
        return HttpClient::Send(request).body;
    }

    const std::string userId = "300400500";
    std::string authorization = "Authorization: Bearer 4711";
    ServiceFolder folder;
    LocalService service{folder.path};
};

TEST_F(EFileEngine, RefusesWithTheReasonAndTakesNothing) {
    ASSERT_THAT(Post({}), HasSubstr("<Item>B</Item><Amount>-30</Amount>"));
    const struct {
        const char *part, *with, *reason;
    } cases[] = {
        {"4KEY", "", "service key"},
        {"heron", "guess", "refused the sign-in"},
        {"<Agency>US", "<Agency>XX", "no such tax"},
        {"-30", "-29", "do not add up"},
        {"<Token>0", "<Token>2", "is ahead"},
        {"02-01", "02-02", "the same ID"},
        {"<ClientId>7", "<ClientId>8", "already has a payment"},
    };
    for (const auto& one : cases) EXPECT_THAT(Post({{one.part, one.with}}), HasSubstr(one.reason));
    EXPECT_THAT(Post({}), HasSubstr("<LastToken>1<"));
    EXPECT_EQ(service.EFileSubmissions(userId).size(), 1u);
}

TEST_F(EFileEngine, TakesNothingFromAStrangerWhoKnowsTheServiceKey) {
    for (const char* const wrong : {"X-Nothing: 1", "Authorization: Bearer 4712"}) {
        authorization = wrong;
        EXPECT_EQ(Post({}), "");
    }
    EXPECT_TRUE(service.EFileSubmissions(userId).empty());
}

TEST_F(EFileEngine, TakesASecondPaymentOfAPeriodIfTheFirstIsKnownOrRejected) {
    Post({});
    service.DecideForAgency(userId, "", /*acknowledge=*/false);
    Post({{"<ClientId>7", "<ClientId>8"}});
    Post({{"<ClientId>7", "<ClientId>9"}, {"<Token>0", "<Token>3"}});
    EXPECT_EQ(service.EFileSubmissions(userId).size(), 3u);
}

} // namespace
