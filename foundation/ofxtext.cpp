#include "foundation/ofxtext.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <string>
#include <string_view>

namespace {
constexpr std::string_view blankGuard = "[~";
}

OEString VXStringToOfxString(Util::TextView text) {
    std::string result(text);
    if (result.starts_with(' ')) result.insert(0, blankGuard);
    if (result.ends_with(' ')) result += blankGuard;
    return result;
}

OEString UnwrapOfxString(const OEString& text) {
    std::string_view rest = text.View();
    if (rest.starts_with(blankGuard)) rest.remove_prefix(blankGuard.size());
    return OEString(rest.substr(0, rest.find(blankGuard)));
}

OEString ReadOfxText(const OEString& text) { return IsOfxMarker(text) ? OEString() : UnwrapOfxString(text); }

OEString TextOrNoValue(Util::TextView text) {
    return text.empty() ? OEString(ofx::NoValue) : VXStringToOfxString(text);
}

std::int32_t OfxStringToLong(const OEString& text) {
    using Limits = std::numeric_limits<std::int32_t>;
    return static_cast<std::int32_t>(
        std::clamp<std::int64_t>(std::strtoll(text.GetText(), nullptr, 10), Limits::min(), Limits::max()));
}

std::uint32_t OfxTransactionID(const OEString& text) {
    const std::uint64_t id = std::strtoull(text.GetText(), nullptr, 10);
    return id > std::numeric_limits<std::uint32_t>::max() ? 0 : static_cast<std::uint32_t>(id);
}
