#pragma once
// A browser window of the application. It draws, fetches and runs nothing: it records what it is asked to show and
// hands the page to the desk, which acts as the page.
//
// Create a window with `new` and check the result for null. The application owns it from then on and deletes it after
// it has closed.
#include "host/desk/types.h"
#include "host/windows/html.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class VXWebBrowser;

namespace BrowserEvent {
enum : std::int32_t {
    Closing = 500,
    Navigate = 501, // to the address in the text
    DocumentReady = 506,
};
}

namespace BrowserReply {
enum : std::int32_t {
    Refuse = 0, // to Navigate
    Continue = 1,
    GaveUp = 4, // to DocumentReady; the window stays open
};
}

using BrowserCallback = std::function<std::int32_t(std::int32_t event, const std::string& text, VXWebBrowser* window)>;

// What a window was asked to do. Address, headers and body can hold secrets: never log them.
struct BrowserRequests {
    Module module{};
    std::uint32_t style = 0;
    Window parent = 0;
    std::int32_t position = 0;
    Size size{};
    std::int32_t offsetX = 0, offsetY = 0;
    std::string title, target, address, headers, body;
    std::map<std::string, std::string> arguments;
    std::int32_t timesPrinted = 0;
};

class VXWebBrowser {
public:
    static constexpr std::int32_t CommandMessage = 273, PrintCommand = 954; // for HandleWndMsg
    static constexpr std::int32_t AnySize = -1, AnyOffset = INT32_MIN;      // the application chooses

    static void* operator new(std::size_t size) noexcept;
    static void operator delete(void* memory) noexcept;
    // The callback may be empty, and the parent 0.
    VXWebBrowser(Module module, std::uint32_t style, BrowserCallback callback, Window parent, std::int32_t position,
                 bool, std::int32_t = 0);
    virtual ~VXWebBrowser() = default;
    VXWebBrowser(const VXWebBrowser&) = delete;
    VXWebBrowser& operator=(const VXWebBrowser&) = delete;

    // Opens the window and returns at once; the desk gets the page from the message queue. The address may be empty,
    // and a size of -1 leaves the choice to the application. Returns 0 on success.
    virtual std::int32_t StartBrowsing(const std::string& url, std::int32_t width, std::int32_t height, std::int32_t,
                                       std::int32_t, std::int32_t);
    virtual void SetTitle(const std::string& title);
    // Posts the body if there is one, as a web form unless there are headers. Returns 0 on success.
    virtual std::int32_t NavigateEx(const std::string& url, const std::string& headers, const std::string& body);

    void SetStartingScreenOffset(std::int32_t x, std::int32_t y);
    void SetTarget(const std::string& target);
    void SetArgument(const std::string& name, const std::string& value); // for the page to read
    std::string GetAddress() const;                                      // of the page that is shown now
    std::int32_t GetHTMLDocument(HtmlDocument*& out);                    // `out` is null until a page has loaded
    std::int64_t HandleWndMsg(std::int32_t message, std::int32_t command, std::int64_t);

    void ModalLoop(); // shows the page and returns when the window has closed
    void Close();     // at once, or when the running event has returned

    void SetRefCon(void* reference) { m_reference = reference; }
    void* RefCon() const { return m_reference; }

    // For tests.
    enum class Fault : std::uint8_t { None, NotCreated, DocumentFails, NoDocument };
    static void SetFault(Fault fault);
    static std::vector<VXWebBrowser*> OpenWindows();
    const BrowserRequests& Requests() const;

private:
    class Page;
    Page* m_page; // owns this object
    void* m_reference = nullptr;
};

#pragma GCC visibility pop
