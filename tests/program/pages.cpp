// The terminal as a browser: what it fetches, what it sends along, and what it refuses.
#include "host/commandhub/runner.h"
#include "host/windows/http.h"
#include "host/windows/paths.h"
#include "host/windows/webaddress.h"
#include "service/enrolment.h"
#include "service/validate.h"
#include "tests/fixture/fixture.h"
#include "tests/program/typeddesk.h"
#include "tests/windows/httpsserver.h"

#include <gmock/gmock.h>

#include <map>

namespace {

using terminal::PageEnd;
using testing::HasSubstr;
using testing::Not;

constexpr char result[] = "vxw:payroll_page_result?PSID=1";

std::string Redirect(const std::string& to) { return HttpsServer::Response(303, "", "Location: " + to + "\r\n"); }

// Responds by path; fill `responses` before the first request.
struct Site {
    std::map<std::string, std::string> responses;
    HttpsServer server{[this](const HttpsServer::Request& request, HttpsServer::Wire& wire) {
        const std::size_t start = request.head.find('/');
        const auto found = responses.find(request.head.substr(start, request.head.find_first_of("? ", start) - start));
        wire.Send(found == responses.end() ? HttpsServer::Response(404, "No such page") : found->second);
    }};
};

class TerminalBrowser : public GarageTest {
public:
    TerminalBrowser() { HttpClient::TrustAuthority(HttpsServer::AuthorityFile()); }

    // Opens the page to enrol at this path of the service, and returns whether it handed data back.
    bool Open(const std::string& path, const std::string& lines = "") {
        SetCatalogue("ServiceType4", "ActivationURL", service.server.Url(path));
        TypedDesk typed(TypedDesk::Piped, lines);
        typed.desk.SignIn({HttpsServerOf(service.server.Url()), "Authorization: Bearer secret"});
        const bool handedBack = DoDDActivate();
        shown = typed.Shown();
        end = typed.desk.LastPageEnd();
        failure = typed.Failure();
        return handedBack;
    }
    static std::string ShowByCommand(const std::string& arguments, const std::string& lines = "") {
        const TypedDesk typed(TypedDesk::Piped, lines);
        ExecuteCommand(CCommandAndArgs("vxw:vxbrowser?modal=y&" + arguments));
        return typed.Shown();
    }

    Site service, other;
    std::string shown, failure;
    PageEnd end = PageEnd::NotOpened;
};

TEST_F(TerminalBrowser, PostsPersonalDataOnceAndFollowsLinks) {
    service.responses = {
        {"/a/first", HttpsServer::Response(200, "<h1>Hello</h1><p>See <a href='second?x=1&amp;y'>the\nterms</a>.")},
        {"/a/second", HttpsServer::Response(200, std::string("<a href='") + result + "'>Accept</a>")},
    };
    EXPECT_TRUE(Open("/a/first", "page\nfollow the terms\naccept\n"));
    EXPECT_THAT(shown, HasSubstr("at localhost]\nHello\nSee the terms.\n  1 the terms\n"));
    EXPECT_THAT(shown, Not(HasSubstr("DesiredAction")));
    const auto requests = service.server.Requests();
    ASSERT_EQ(requests.size(), 2u);
    EXPECT_THAT(requests[0].body, HasSubstr("EIN=13-7654302"));
    EXPECT_THAT(requests[0].head, Not(testing::ContainsRegex("7654302|Garage|Canal|Checking")));
    EXPECT_EQ(requests[1].Line(), "GET /a/second?x=1&y HTTP/1.1");
    EXPECT_THAT(requests[1].head, HasSubstr("Authorization: Bearer secret"));
}

TEST_F(TerminalBrowser, AnotherPortGetsNoAuthorizationAndHandsNothingBack) {
    service.responses = {{"/away", Redirect(other.server.Url("/result"))}};
    other.responses = {{"/result", Redirect(result)}};
    EXPECT_FALSE(Open("/away"));
    EXPECT_EQ(end, PageEnd::Failed);
    EXPECT_FALSE(HasPSUserID());
    EXPECT_THAT(other.server.Requests().at(0).head, Not(HasSubstr("Authorization")));
    EXPECT_EQ(other.server.Requests().at(0).body, "");
}

TEST_F(TerminalBrowser, APageThatCannotBeShownIsToldAndClosed) {
    service.responses = {
        {"/loop", Redirect("/loop")},
        {"/plain", Redirect(service.server.Url("/", "http"))},
        {"/command", Redirect("vxw:update_service")},
        {"/link", HttpsServer::Response(200, "<a href='vxw:update_service'>Go</a>")},
    };
    const std::pair<const char*, const char*> cases[] = {
        {"/loop", "without end"}, {"/plain", "not allowed"}, {"/command", "not allowed"}, {"/gone", "404. No such"}};
    for (const auto& [path, why] : cases) {
        EXPECT_FALSE(Open(path));
        EXPECT_EQ(end, PageEnd::Failed);
        EXPECT_THAT(shown, HasSubstr(why));
    }
    EXPECT_EQ(service.server.Requests().size(), 6u + 3u);
    EXPECT_FALSE(Open("/link", "page\n1\n"));
    EXPECT_THAT(failure, HasSubstr("cannot be followed"));
}

TEST_F(TerminalBrowser, ReadsFilesBelowTheApplicationsFolderOnly) {
    WriteFile("Components/a.htm", "<a href='b.htm'>Next</a>");
    WriteFile("Components/b.htm", "Second");
    std::filesystem::create_symlink("/etc/passwd", Folder() / "link.htm");
    EXPECT_THAT(ShowByCommand("relativeURL=y&url=components\\a.htm?x=1", "page\n1\n"), HasSubstr("Second"));
    EXPECT_THAT(ShowByCommand("relativeURL=yes&url=" + AppFolder() + "Components\\b.htm"), HasSubstr("Second"));
    for (const char* arguments : {"url=/etc/passwd", "relativeURL=y&url=../../../../etc/passwd",
                                  "relativeURL=y&url=link.htm", "url=file:///etc/passwd"}) {
        const std::string text = ShowByCommand(arguments);
        EXPECT_THAT(text, HasSubstr("cannot be shown")) << arguments;
        EXPECT_THAT(text, Not(HasSubstr("root")));
    }
}

} // namespace
