#pragma once
// The services catalogue in the application folder. It is generated from the editable text and signed, because the
// library accepts only a signed catalogue.
#include <string>
#include <string_view>

namespace host {

void PlaceCatalogue(const std::string& folder, bool fresh); // keeps an existing one unless `fresh`
void WriteCatalogue(const std::string& folder, std::string_view text);

// Throws std::runtime_error when the catalogue that is there doesn't match its signature.
void CheckCatalogue(const std::string& folder);

// Sets one value, such as an address, and notifies the library. Throws as CheckCatalogue does: signing a modified or
// truncated catalogue again would make the library trust it.
void SetCatalogueValue(const std::string& folder, std::string_view section, std::string_view key,
                       std::string_view value);

// Points every https address to this server, such as "localhost:40123". Notifies and throws like SetCatalogueValue.
void RedirectCatalogue(const std::string& folder, std::string_view server);

} // namespace host
