#include "exchange/payrollwarningmessagehandler.h"

#include "host/corekit/folders.h"
#include "host/webpane/browser.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "host/windows/screen.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

class WarningWindow : public PayrollTest {
public:
    void Show(const char* content, const std::function<void(PageDriver&)>& user) {
        desk.OnPage([&](PageDriver& page) {
            page.Ready("");
            if (user) user(page);
            page.Close();
        });
        PayrollWarningMessageHandler::ShowMessage(content);
        MessageQueue::RunWaiting();
    }
};

TEST_F(WarningWindow, ShowsTheDecodedContentAndKeepsItOutOfTheFile) {
    SetDesktopSize({1600, 900});
    for (const char* word : {"first", "second"}) {
        Show(("&lt;b&gt;" + std::string(word) + " 100%s").c_str(), [&](PageDriver& page) {
            EXPECT_EQ(page.Content(), "<b>" + std::string(word) + " 100%s");
            EXPECT_EQ(page.PageSize(), (Size{800, 450}));
            EXPECT_THAT(page.Address(), testing::EndsWith("Components\\Payroll\\WarningMsg.html"));
            EXPECT_EQ(ReadWholeFile(page.Address().c_str()), "");
        });
    }
    EXPECT_EQ(desk.pages.size(), 2u);
}

TEST_F(WarningWindow, LinksLeadOnlyToItsFileAndToTheWeb) {
    Show("warning", [](PageDriver& page) {
        const std::string own = page.Address();
        for (const char* link : {"vxw:update_service", "VXW:update_service?https://a.example", "javascript:run()",
                                 "file:///etc/passwd", "C:\\VXData.ini", "vxw:print_warning_html"})
            EXPECT_FALSE(page.GoTo(link)) << link;
        EXPECT_EQ(VXWebBrowser::OpenWindows().at(0)->Requests().timesPrinted, 1);
        for (const char* link : {"http://a.example/", "HTTPS://a.example/"}) {
            EXPECT_TRUE(page.GoTo(link));
            page.Ready("their page");
            EXPECT_EQ(page.Content(), "their page");
        }
        EXPECT_TRUE(page.GoTo(own));
        page.Ready("");
        EXPECT_EQ(page.Content(), "warning");
    });
    EXPECT_EQ(desk.pages.size(), 1u);
}

TEST_F(WarningWindow, TheUserIsToldWhenItCannotBeShown) {
    using Fault = VXWebBrowser::Fault;
    const auto expectTold = [&] {
        desk.boxes.clear();
        desk.AnswerText("cannot be shown");
        Show("warning", {});
        EXPECT_THAT(desk.Texts(), testing::ElementsAre(testing::EndsWith("Components\\Payroll\\")));
    };
    for (const Fault fault : {Fault::NotCreated, Fault::DocumentFails, Fault::NoDocument}) {
        VXWebBrowser::SetFault(fault);
        expectTold();
    }
    VXWebBrowser::SetFault(Fault::None);
    HtmlDocument::Fail(true);
    expectTold();
    desk.pages.clear();
    Util::SetFolder(Util::ReDirectFile::Components, "C:\\missing\\");
    expectTold();
    EXPECT_TRUE(desk.pages.empty());
}

} // namespace
