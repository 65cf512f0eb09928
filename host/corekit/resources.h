#pragma once
// The application's numbered texts. They are defined in tools/texts.md, and host/wageassets installs their reader.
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
    static constexpr std::int32_t TextKind = 319; // the only `kind` that callers pass

    virtual ~IResourceManager() = default;
    // Fails and leaves `out` unchanged if the entry is missing.
    virtual Status LoadString(Status& status, Module module, std::int16_t list, std::int16_t entry, TString& out,
                              std::int32_t kind = TextKind) = 0;
};

IResourceManager* GetResourceManager();

using TextReader = std::function<std::optional<std::string>(Module module, std::int16_t list, std::int32_t entry)>;
void SetTextReader(TextReader reader);

} // namespace Util

#pragma GCC visibility pop
