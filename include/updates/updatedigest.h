#pragma once
// The checksum of an update disk's description is the sum of this digest over the texts of all its channels. The
// reader and the maker of disks share it. It detects damage, not forgery: only the packages are signed.
#include <cstdint>
#include <string_view>

constexpr std::uint32_t ComputeUpdateTextDigest(std::string_view text) {
    constexpr std::uint32_t multiplier = 16777619;
    std::uint32_t digest = 0;
    for (const char byte : text) digest = (digest + static_cast<std::uint8_t>(byte)) * multiplier;
    return digest;
}
