#include "webservices/json.h"

#define BOOST_BIND_GLOBAL_PLACEHOLDERS // the parser uses them
#include <boost/property_tree/json_parser.hpp>

#include <sstream>
#include <stdexcept>
#include <string>

namespace {

// Brackets inside strings don't count. Whether the brackets match is left to the parser.
bool IsTooDeep(std::string_view text) {
    std::size_t depth = 0;
    bool inString = false;
    for (std::size_t at = 0; at < text.size() && depth <= json::depthLimit; ++at) {
        const char character = text[at];
        if (character == '"') inString = !inString;
        else if (inString && character == '\\') ++at;
        else if (inString) continue;
        else if (character == '[' || character == '{') ++depth;
        else if ((character == ']' || character == '}') && depth > 0) --depth;
    }
    return depth > json::depthLimit;
}

} // namespace

boost::property_tree::ptree json::Read(std::string_view text) {
    if (text.size() > sizeLimit) throw std::runtime_error("The JSON text is too long.");
    if (IsTooDeep(text)) throw std::runtime_error("The JSON text is nested too deeply.");
    std::istringstream stream{std::string(text)};
    boost::property_tree::ptree tree;
    boost::property_tree::read_json(stream, tree);
    return tree;
}
