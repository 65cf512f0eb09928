#include "foundation/accesslock.h"

#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"

#include <charconv>
#include <limits>
#include <optional>
#include <string>

namespace {

constexpr std::uint32_t noValidResponse = std::numeric_limits<std::uint32_t>::max();
constexpr std::uint32_t largestModulus = 10'000'000; // a response has at most seven digits

std::optional<std::uint32_t> ReadNumber(const char* key) {
    const std::string text = ReadSetting(GetVXDataIniFileName(), "AccessLock", key).value_or("");
    std::uint32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool isNumber = error == std::errc() && end == text.data() + text.size();
    return isNumber ? std::optional(number) : std::nullopt;
}

} // namespace

std::uint32_t PSComputeAccessResponse(std::uint32_t challenge) {
    const auto multiplier = ReadNumber("Multiplier");
    const auto addend = ReadNumber("Addend");
    const auto modulus = ReadNumber("Modulus");
    if (!multiplier || !addend || !modulus || *modulus == 0 || *modulus > largestModulus) return noValidResponse;
    return static_cast<std::uint32_t>((std::uint64_t{challenge} * *multiplier + *addend) % *modulus);
}
