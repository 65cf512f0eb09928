#include "host/webpane/browserbuilder.h"

#include <strings.h>
#include <cstdlib>

void AppShellBrowserBuilder::LaunchBrowser() {
    auto* const window = new VXWebBrowser(Module::Main, 0, m_callback, 0, 0, false);
    if (!window) return;
    window->SetRefCon(m_reference);
    Util::TString name, value;
    for (std::int32_t i = 0; m_arguments.GetArgument(i, &name, &value); ++i) window->SetArgument(name, value);

    const auto measure = [this](const char* side) {
        const std::string text = m_arguments.FindAnyCase(side);
        return text.empty() ? VXWebBrowser::AnySize : std::atoi(text.c_str());
    };
    window->StartBrowsing("", measure("width"), measure("height"), 0, 0, 0);
    window->NavigateEx(m_arguments.FindAnyCase("url"), "", m_arguments.FindAnyCase("postData"));
    if (strcasecmp(m_arguments.FindAnyCase("modal").c_str(), "y") == 0) window->ModalLoop();
}
