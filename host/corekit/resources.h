#pragma once
// The numbered texts of the application. They stand in a later folder, which hands over how to read them.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "host/desk/types.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#pragma GCC visibility push(default)

namespace Util {

class IResourceManager {
public:
    virtual ~IResourceManager() = default;
    // A missing entry fails and leaves `out`. The last argument is always 319.
    virtual Status LoadString(Status& status, Module module, std::int16_t list, std::int16_t entry, TString& out,
                              std::int32_t kind = 319) = 0;
};

IResourceManager* GetResourceManager();

using TextReader = std::function<std::optional<std::string>(Module module, std::int16_t list, std::int32_t entry)>;
void SetTextReader(TextReader reader);

} // namespace Util

#pragma GCC visibility pop
