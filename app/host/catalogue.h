#pragma once
// The services catalogue in the application's own folder: made from the text that people edit, and signed, since the
// library believes no other.
#include <string>
#include <string_view>

namespace host {

void PlaceCatalogue(const std::string& folder, bool fresh); // one that is there already stays, unless `fresh`
void WriteCatalogue(const std::string& folder, std::string_view text);

// Throws std::runtime_error when the catalogue that is there doesn't match its signature.
void CheckCatalogue(const std::string& folder);

// One value of the catalogue that is there, such as an address; the library hears of it. Throws as CheckCatalogue does:
// signing a changed or cut catalogue again would make the library believe it.
void SetCatalogueValue(const std::string& folder, std::string_view section, std::string_view key,
                       std::string_view value);

} // namespace host
