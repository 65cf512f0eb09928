#include "app/host/catalogue.h"

#include "host/corekit/filemonitor.h"
#include "host/corekit/settingstext.h"
#include "include/internal/signedfile.h"

#include <filesystem>
#include <fstream>
#include <iterator>

namespace host {
namespace {

namespace fs = std::filesystem;

fs::path Place(const std::string& folder) {
    return fs::path(folder) / "Components/Payroll/DEROzurirav.dat";
}

std::string Read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}

void PlaceCatalogue(const std::string& folder, bool fresh) {
    const fs::path text = fs::path(SHIPPED_FILES) / "../catalogue.ini";
    if (fresh || !fs::exists(Place(folder))) WriteCatalogue(folder, Read(text));
}

void WriteCatalogue(const std::string& folder, std::string_view text) {
    const fs::path place = Place(folder);
    const fs::path draft = place.string() + ".new";
    std::ofstream(draft, std::ios::binary) << signedfile::Sign(text);
    fs::rename(draft, place); // nobody meets half of it
}

void SetCatalogueValue(const std::string& folder, std::string_view section, std::string_view key,
                       std::string_view value) {
    const std::string old = Read(Place(folder));
    WriteCatalogue(folder, SettingsText(std::string(signedfile::Body(old).value_or(""))).With(section, key, value));
    FileSystem::FileMonitor::Poll();
}

}
