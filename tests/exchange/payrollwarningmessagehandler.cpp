#include "exchange/payrollwarningmessagehandler.h"

#include "exchange/onlinesendmanager.h"
#include "exchange/payrolldatawarningformatter.h"
#include "exchange/payrolldatawarningsummary.h"
#include "host/corekit/folders.h"
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/objects.h"
#include "host/wageassets/resources.h"
#include "host/webpane/browser.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "host/windows/screen.h"
#include "resources/texts/service.h"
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

class WarningText : public PayrollTest {};

TEST_F(WarningText, HasATitleAndABody) {
    const std::string noTitle = ResourceText(text::DefaultWarningTitle).str(),
                      noBody = ResourceText(text::DefaultWarningBody).str();
    const struct {
        const char *title, *body;
        std::string shownTitle, shownBody;
    } cases[] = {{"A &amp; B", "A &amp; B", "A &amp; B", "A & B"}, // only the body is decoded
                 {"[~ Late", "", " Late", noBody},
                 {ofx::EmptyText, ofx::NoValue, noTitle, noBody}};
    for (const auto& one : cases) {
        OEWarning warning;
        warning.SetMsgTitle(one.title);
        warning.SetMsgBody(one.body);
        const auto summary = std::make_shared<PayrollDataWarningResponseSummary>();
        summary->SetWarningData(nullptr, &warning);
        PayrollDataWarningResponseFormatter formatter(summary);
        EXPECT_EQ(formatter.GetResponseSummary(COnlineSendManager::ServerWarning, 0), one.shownTitle);
        EXPECT_EQ(formatter.GetResponseDetail(COnlineSendManager::ServerWarning, 0), one.shownBody);
        EXPECT_EQ(formatter.GetResponseDetail(COnlineSendManager::ServerWarning, 1), "");
    }
}

} // namespace
