#include "host/webpane/browser.h"

#include "host/windows/messagequeue.h"
#include "tests/fixture/scripteddesk.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class Browser : public testing::Test {
public:
    // Records its events and its deletion, and closes itself when the page wants to go to "done".
    struct Window : VXWebBrowser {
        explicit Window(std::vector<std::int32_t>& events)
            : VXWebBrowser(
                  {}, 0, [this](auto event, auto& text, auto*) { return OnEvent(event, text); }, 0, 0, false),
              events(events) {}
        ~Window() override { events.push_back(deleted); }

        std::int32_t OnEvent(std::int32_t event, const std::string& text) {
            if (text == "done") Close();
            events.push_back(event);
            return text == "done" ? BrowserReply::Refuse : BrowserReply::Continue;
        }

        std::vector<std::int32_t>& events;
    };
    static constexpr std::int32_t deleted = -1;

    ScriptedDesk desk;
    std::vector<std::int32_t> events;
};

TEST_F(Browser, APageIsShownLaterAndStaysUntilItCloses) {
    PageDriver* shown = nullptr;
    desk.OnPage([&](PageDriver& page) { shown = &page; });
    ASSERT_EQ((new Window(events))->StartBrowsing("https://a.example/", -1, -1, 0, 0, 0), S_OK);
    EXPECT_EQ(shown, nullptr);
    MessageQueue::RunWaiting();
    ASSERT_NE(shown, nullptr);

    shown->Ready("<p>first");
    EXPECT_EQ(shown->Content(), "<p>first");
    EXPECT_TRUE(shown->GoTo("https://b.example/"));
    EXPECT_EQ(shown->Content(), "");
    EXPECT_FALSE(shown->GoTo("done"));
    EXPECT_EQ(shown->Address(), "https://b.example/");
    EXPECT_FALSE(shown->IsOpen());
    shown->Close();
    MessageQueue::RunWaiting();
    EXPECT_THAT(events, ElementsAre(BrowserEvent::DocumentReady, BrowserEvent::Navigate, BrowserEvent::Navigate,
                                    BrowserEvent::Closing, deleted));
    EXPECT_TRUE(VXWebBrowser::OpenWindows().empty());
}

TEST_F(Browser, AModalPageIsShownOnceAndClosed) {
    desk.OnPage([](PageDriver& page) {
        EXPECT_THAT(page.Headers(), testing::HasSubstr("x-www-form-urlencoded"));
        EXPECT_EQ(page.Body(), "a=1");
        MessageQueue::RunWaiting();
    });
    Window* const window = new Window(events);
    window->StartBrowsing("", -1, -1, 0, 0, 0);
    window->NavigateEx("https://a.example/", "", "a=1");
    window->ModalLoop();
    EXPECT_THAT(events, ElementsAre(BrowserEvent::Closing));
    EXPECT_NE(window->NavigateEx("https://b.example/", "", ""), S_OK);
    MessageQueue::RunWaiting();
    EXPECT_THAT(desk.pages, ElementsAre("https://a.example/"));
    EXPECT_EQ(events.back(), deleted);
}

} // namespace
