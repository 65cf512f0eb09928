#pragma once
// Opens a page in the application's embedded browser, described by named arguments: "url", "postData", "modal",
// "WIDTH", "HEIGHT" and others that only the page's window reads. Names are compared without regard to case.
#include "host/commandhub/arguments.h"
#include "host/webpane/browser.h"

#include <string>
#include <utility>

#pragma GCC visibility push(default)

class AppShellBrowserBuilder {
public:
    void SetStringArgument(const std::string& name, const std::string& value) { m_arguments.PutString(name, value); }
    void RegisterBrowserCallback(BrowserCallback callback) { m_callback = std::move(callback); }
    void SetRefCon(void* reference) { m_reference = reference; } // the callback gets it from its window

    // With "modal" = "y", returns when the page has closed. Does nothing if the window cannot be created.
    void LaunchBrowser();

private:
    CArguments m_arguments;
    BrowserCallback m_callback;
    void* m_reference = nullptr;
};

#pragma GCC visibility pop
