#include "app/host/catalogue.h"

#include "app/host/wholefile.h"
#include "host/corekit/filemonitor.h"
#include "host/corekit/settingstext.h"
#include "service/signedfile.h"

#include <filesystem>
#include <optional>
#include <stdexcept>

namespace host {
namespace {

namespace fs = std::filesystem;

fs::path Place(const std::string& folder) { return fs::path(folder) / "Components/Payroll/DEROzurirav.dat"; }

std::string SignedBody(const std::string& folder) {
    const SettingsText file(ReadFile(Place(folder)));
    const std::string_view* const signature = file.Find("Control", "Value");
    const std::optional<std::string_view> body = signedfile::Body(file.Content());
    if (!signature || !body || *signature != std::to_string(signedfile::Checksum(*body))) {
        throw std::runtime_error("The services catalogue was changed or is damaged, so it is not used. Delete " +
                                 Place(folder).string() + " and try again: the program then restores the original.");
    }
    return std::string(*body);
}

} // namespace

void PlaceCatalogue(const std::string& folder, bool fresh) {
    const fs::path text = fs::path(SHIPPED_FILES) / "../catalogue.ini";
    if (fresh || !fs::exists(Place(folder))) WriteCatalogue(folder, ReadFile(text));
}

void WriteCatalogue(const std::string& folder, std::string_view text) {
    ReplaceFile(Place(folder), signedfile::Sign(text));
}

void CheckCatalogue(const std::string& folder) { SignedBody(folder); }

void SetCatalogueValue(const std::string& folder, std::string_view section, std::string_view key,
                       std::string_view value) {
    WriteCatalogue(folder, SettingsText(SignedBody(folder)).With(section, key, value));
    FileSystem::FileMonitor::Poll();
}

void RedirectCatalogue(const std::string& folder, std::string_view server) {
    constexpr std::string_view start = "=https://";
    std::string text = SignedBody(folder);
    for (std::size_t at = text.find(start); at != text.npos; at = text.find(start, at)) {
        at += start.size();
        text.replace(at, text.find_first_of("/?\r\n", at) - at, server);
    }
    WriteCatalogue(folder, text);
    FileSystem::FileMonitor::Poll();
}

} // namespace host
