#include "host/corekit/resources.h"

#include <utility>

namespace Util {

namespace {

TextReader& Reader() {
    static TextReader& reader = *new TextReader;
    return reader;
}

class ResourceManager final : public IResourceManager {
public:
    Status LoadString(Status& status, Module module, std::int16_t list, std::int16_t entry, TString& out,
                      std::int32_t) override {
        const auto text = Reader() ? Reader()(module, list, entry) : std::nullopt;
        if (text) out = *text;
        status = text ? Status::GetSucceeded() : Status::GetFailed();
        if (!text) {
            status.SetMessage("There is no text %entry% in list %list%.");
            status.SetAttribute("list", list);
            status.SetAttribute("entry", entry);
        }
        return status;
    }
};

} // namespace

IResourceManager* GetResourceManager() {
    static ResourceManager& manager = *new ResourceManager;
    return &manager;
}

void SetTextReader(TextReader reader) { Reader() = std::move(reader); }

} // namespace Util
