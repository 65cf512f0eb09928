#include "host/windows/webaddress.h"

#include <gtest/gtest.h>

#include <utility>

TEST(WebAddress, TheServerIsTheOneThatARequestWouldReach) {
    const std::pair<const char*, const char*> cases[] = {
        {"HTTPS://Pay.Example/a?b=c", "pay.example:443"},
        {"https://pay.example:8443?x=@other.example", "pay.example:8443"},
        {"https://pay.example:443@other.example/", "other.example:443"},
        {"https://other.example#@pay.example", "other.example:443"},
        {"http://pay.example/", ""},
        {"pay.example/a", ""},
        {"https://", ""},
        {"vxw:payroll_page_result?a=https://pay.example", ""},
    };
    for (const auto& [address, server] : cases) EXPECT_EQ(HttpsServerOf(address), server) << address;
}

TEST(WebAddress, ALinkIsResolvedAgainstItsPage) {
    const std::pair<const char*, const char*> cases[] = {
        {"/go?a=1%262&b=c", "https://pay.example:8443/go?a=1%262&b=c"},
        {"next", "https://pay.example:8443/pages/next"},
        {"//other.example/", "https://other.example/"},
        {"vxw:payroll_page_result?a=b", "vxw:payroll_page_result?a=b"},
    };
    for (const auto& [link, address] : cases)
        EXPECT_EQ(ResolveLink("https://pay.example:8443/pages/first?secret=1", link), address);
}
