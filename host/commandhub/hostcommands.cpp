// The commands that the application itself serves. The program adds those that need its own windows.
#include "host/commandhub/page.h"
#include "host/commandhub/runner.h"
#include "host/desk/desk.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/windows/alertstore.h"
#include "host/windows/results.h"

#include <strings.h>
#include <map>
#include <string>
#include <utility>

namespace {

constexpr std::int32_t pageShown = 1, sendContinues = 1; // results of commands

bool IsYes(const std::string& text) {
    return strcasecmp(text.c_str(), "y") == 0 || strcasecmp(text.c_str(), "yes") == 0;
}

std::int32_t Browse(const CArguments& arguments, const VXCommandMap*) {
    CommandPageSetup page;
    page.address = arguments.FindAnyCase("url");
    page.title = arguments.FindAnyCase("title");
    if (page.title.empty()) page.title = arguments.FindAnyCase("WindowTitle");
    page.modal = IsYes(arguments.FindAnyCase("modal"));
    page.arguments = arguments;
    if (page.address.empty()) return E_FAIL;
    ShowCommandPage(page);
    return pageShown;
}

// Help topics are pages of the help's own address.
std::int32_t Help(const CArguments& arguments, const VXCommandMap*) {
    const std::string topic = arguments.FindAnyCase("hapid");
    if (strcasecmp(arguments.FindAnyCase("action").c_str(), "close") == 0) {
        CloseCommandPages("help:" + topic);
        return S_OK;
    }
    if (topic.empty() || topic == "HAP_NO_HAP_ID") return S_OK;
    ShowCommandPage({"help:" + topic, "Help", false, arguments});
    return S_OK;
}

// Returns S_OK if the user completed the plug-in's steps.
std::int32_t RunPlugin(const CArguments& arguments, const VXCommandMap*) {
    Values values{
        {"pluginid", arguments.FindAnyCase("pluginid")}, {"plugincontext", arguments.FindAnyCase("plugincontext")}};
    return GetDesk().Dialog("plugin", values) ? S_OK : E_FAIL;
}

// The plug-in that moves a company to another platform is not installed, so the send continues.
std::int32_t ContinueSend(const CArguments&, const VXCommandMap*) { return sendContinues; }

// Records that a provider's assignment has ended, so that this is not requested again.
std::int32_t RememberUnassigned(const CArguments& arguments, const VXCommandMap*) {
    const Util::TString key = arguments.GetString("key");
    return !key.IsEmpty() && DBPreferences::SetCompanyDBPreference(key, "T").Succeeded() ? S_OK : E_FAIL;
}

std::int32_t StoreAlert(const CArguments& arguments, const VXCommandMap*) {
    const Util::TString alert = arguments.GetString("name");
    if (alert.IsEmpty()) return E_FAIL;
    std::map<std::string, std::string> values;
    Util::TString name, value;
    for (std::int32_t i = 0; arguments.GetArgument(i, &name, &value); ++i) values[name] = value.str();
    AlertStore::AddAlert(arguments.GetString("profile").c_str(), alert.c_str(), std::move(values));
    return S_OK;
}

const bool registered = [] {
    SetHostCommand("vxw:vxbrowser", Browse);
    SetHostCommand("vxw:browser", Browse);
    SetHostCommand("vxw:launchBrowser", Browse);
    SetHostCommand("vxw:vxhelp", Help);
    SetHostCommand("vxw:launch_appshell_plugin", RunPlugin);
    SetHostCommand("vxw:ltooplugin", ContinueSend);
    SetHostCommand("vxw:new_alert", StoreAlert);
    SetHostCommand("vxw:HCM401KUnassignCommand", RememberUnassigned);
    return true;
}();

} // namespace
