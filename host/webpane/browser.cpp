#include "host/webpane/browser.h"

#include "host/corekit/scopedvalue.h"
#include "host/desk/desk.h"
#include "host/small/statereset.h"
#include "host/windows/messagequeue.h"

#include <memory>
#include <new>
#include <optional>
#include <utility>

namespace {
constinit VXWebBrowser::Fault fault = VXWebBrowser::Fault::None;
}

// The state of a window, and the desk's view of it.
class VXWebBrowser::Page final : public PageDriver, public std::enable_shared_from_this<Page> {
public:
    Page(VXWebBrowser* browser, BrowserCallback callback) : m_browser(browser), m_callback(std::move(callback)) {}

    static std::vector<std::shared_ptr<Page>>& All() {
        static std::vector<std::shared_ptr<Page>> pages;
        static const StateReset reset([] { pages.clear(); }, StateReset::DestroyObjects);
        return pages;
    }

    std::string Address() const override { return requests.address; }
    std::string Headers() const override { return requests.headers; }
    std::string Body() const override { return requests.body; }
    std::string Title() const override { return requests.title; }
    Size PageSize() const override { return requests.size; }
    std::map<std::string, std::string> Arguments() const override { return requests.arguments; }
    std::string Content() const override { return document ? document->Source() : std::string(); }
    bool IsOpen() const override { return !m_closing; }

    bool GoTo(const std::string& url) override {
        if (!IsOpen() || Send(BrowserEvent::Navigate, url) == BrowserReply::Refuse) return false;
        Load(url, "", "");
        return true;
    }
    void Ready(const std::string& html) override {
        if (!IsOpen()) return;
        document.emplace().write(html.c_str());
        Send(BrowserEvent::DocumentReady, "");
    }
    void Close() override {
        if (std::exchange(m_closing, true)) return;
        if (m_runningEvents == 0) Finish();
    }

    void Load(const std::string& url, const std::string& headers, const std::string& body) {
        requests.address = url;
        requests.headers = headers;
        requests.body = body;
        document.reset();
    }
    void ShowOnce() {
        if (IsOpen() && !std::exchange(m_shown, true)) GetDesk().Page(*this);
    }
    VXWebBrowser* Browser() const { return m_browser.get(); }

    BrowserRequests requests;
    std::optional<HtmlDocument> document;

private:
    std::int32_t Send(std::int32_t event, const std::string& text) {
        std::int32_t reply = BrowserReply::Continue;
        if (m_callback) {
            const ScopedValue running(m_runningEvents, m_runningEvents + 1);
            reply = m_callback(event, text, m_browser.get());
        }
        if (m_closing && m_runningEvents == 0) Finish();
        return reply;
    }

    // The window is deleted by a later message, since the code that closed it may still use it.
    void Finish() {
        const std::shared_ptr<Page> self = shared_from_this();
        std::erase(All(), self);
        if (m_callback) m_callback(BrowserEvent::Closing, "", m_browser.get());
        MessageQueue::Post([self] {});
    }

    std::unique_ptr<VXWebBrowser> m_browser;
    BrowserCallback m_callback;
    std::int32_t m_runningEvents = 0;
    bool m_shown = false;
    bool m_closing = false;
};

void* VXWebBrowser::operator new(std::size_t size) noexcept {
    return fault == Fault::NotCreated ? nullptr : ::operator new(size, std::nothrow);
}

void VXWebBrowser::operator delete(void* memory) noexcept { ::operator delete(memory); }

VXWebBrowser::VXWebBrowser(Module module, std::uint32_t style, BrowserCallback callback, Window parent,
                           std::int32_t position, bool, std::int32_t)
    : m_page(Page::All().emplace_back(std::make_shared<Page>(this, std::move(callback))).get()) {
    m_page->requests.module = module;
    m_page->requests.style = style;
    m_page->requests.parent = parent;
    m_page->requests.position = position;
}

std::int32_t VXWebBrowser::StartBrowsing(const std::string& url, std::int32_t width, std::int32_t height, std::int32_t,
                                         std::int32_t, std::int32_t) {
    if (!m_page->IsOpen()) return E_FAIL;
    m_page->requests.size = {width, height};
    m_page->Load(url, "", "");
    MessageQueue::Post([page = m_page->shared_from_this()] { page->ShowOnce(); });
    return S_OK;
}

void VXWebBrowser::SetTitle(const std::string& title) { m_page->requests.title = title; }

std::int32_t VXWebBrowser::NavigateEx(const std::string& url, const std::string& headers, const std::string& body) {
    constexpr char webForm[] = "Content-Type: application/x-www-form-urlencoded\r\n";
    if (!m_page->IsOpen()) return E_FAIL;
    m_page->Load(url, headers.empty() && !body.empty() ? webForm : headers, body);
    return S_OK;
}

void VXWebBrowser::SetStartingScreenOffset(std::int32_t x, std::int32_t y) {
    m_page->requests.offsetX = x;
    m_page->requests.offsetY = y;
}

void VXWebBrowser::SetTarget(const std::string& target) { m_page->requests.target = target; }

void VXWebBrowser::SetArgument(const std::string& name, const std::string& value) {
    m_page->requests.arguments[name] = value;
}

std::string VXWebBrowser::GetAddress() const { return m_page->Address(); }

std::int32_t VXWebBrowser::GetHTMLDocument(HtmlDocument*& out) {
    out =
        m_page->document && fault != Fault::DocumentFails && fault != Fault::NoDocument ? &*m_page->document : nullptr;
    return fault == Fault::DocumentFails ? E_NOINTERFACE : S_OK;
}

std::int64_t VXWebBrowser::HandleWndMsg(std::int32_t message, std::int32_t command, std::int64_t) {
    if (message == CommandMessage && command == PrintCommand) ++m_page->requests.timesPrinted;
    return 0;
}

void VXWebBrowser::ModalLoop() {
    const std::shared_ptr<Page> page = m_page->shared_from_this(); // the desk may run the message that deletes it
    page->ShowOnce();
    page->Close();
    MessageQueue::Post([page] {});
}

void VXWebBrowser::Close() { m_page->Close(); }

void VXWebBrowser::SetFault(Fault newFault) { fault = newFault; }

std::vector<VXWebBrowser*> VXWebBrowser::OpenWindows() {
    std::vector<VXWebBrowser*> windows;
    for (const auto& page : Page::All()) windows.push_back(page->Browser());
    return windows;
}

const BrowserRequests& VXWebBrowser::Requests() const { return m_page->requests; }

const StateReset stateReset([] { fault = VXWebBrowser::Fault::None; });
