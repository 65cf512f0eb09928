#pragma once
// The only JSON reader of the library. JSON comes from servers, and Boost's parser recurses once for each level of
// nesting, so size and depth are checked before it sees the text.
#include <boost/property_tree/ptree.hpp>

#include <cstddef>
#include <string_view>

namespace json {

inline constexpr std::size_t sizeLimit = 1u << 20; // bytes
inline constexpr std::size_t depthLimit = 64;      // nested objects and arrays

// Throws std::runtime_error for a text that is not JSON or exceeds a limit. The error never quotes the text.
boost::property_tree::ptree Read(std::string_view text);

} // namespace json
