#include "host/commandhub/page.h"

#include "host/commandhub/runner.h"
#include "host/desk/desk.h"
#include "host/small/statereset.h"
#include "host/windows/messagequeue.h"

#include <cstdlib>
#include <memory>
#include <vector>

namespace {

class CommandPage final : public PageDriver {
public:
    explicit CommandPage(const CommandPageSetup& setup) : m_setup(setup) {}

    std::string Address() const override { return m_setup.address; }
    std::string Headers() const override { return {}; }
    std::string Body() const override { return {}; }
    std::string Title() const override { return m_setup.title; }
    Size PageSize() const override { return {Measure("width", "MinWidth"), Measure("height", "MinHeight")}; }
    std::map<std::string, std::string> Arguments() const override {
        std::map<std::string, std::string> all;
        Util::TString name, value;
        for (std::int32_t i = 0; m_setup.arguments.GetArgument(i, &name, &value); ++i) all[name] = value.str();
        return all;
    }
    bool IsOpen() const override { return m_open; }

    // A link to a command runs it; the page stays where it is.
    bool GoTo(const std::string& url) override {
        const bool isCommand = url.starts_with("vxw:");
        if (!m_open || (isCommand && !m_setup.runsCommands)) return false;
        if (isCommand) ExecuteUserCommand(CCommandAndArgs(Util::TString(url)));
        else m_setup.address = url;
        return true;
    }
    void Ready(const std::string&) override {}
    void Close() override { m_open = false; }

private:
    std::int32_t Measure(const char* name, const char* otherName) const {
        const std::string text = m_setup.arguments.FindAnyCase(name);
        return std::atoi((text.empty() ? m_setup.arguments.FindAnyCase(otherName) : text).c_str());
    }

    CommandPageSetup m_setup;
    bool m_open = true;
};

std::vector<std::shared_ptr<CommandPage>>& OpenPages() {
    static std::vector<std::shared_ptr<CommandPage>> pages;
    return pages;
}

} // namespace

void ShowCommandPage(const CommandPageSetup& setup) {
    const auto page = std::make_shared<CommandPage>(setup);
    if (setup.modal) {
        GetDesk().Page(*page);
        return page->Close();
    }
    std::erase_if(OpenPages(), [](const auto& one) { return !one->IsOpen(); });
    OpenPages().push_back(page);
    MessageQueue::Post([page] {
        if (page->IsOpen()) GetDesk().Page(*page);
    });
}

void CloseCommandPages(const std::string& addressStart) {
    for (const auto& page : OpenPages())
        if (page->Address().starts_with(addressStart)) page->Close();
}

const StateReset stateReset([] { OpenPages().clear(); }, StateReset::DestroyObjects);
