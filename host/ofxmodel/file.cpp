/*
 * Defines the file objects' constructors and destructors, and a SetHeader that replaces a known
 * name's value in place or appends a pair, storing null as empty.
 */
#include "host/ofxmodel/file.h"

#include <algorithm>

OEFile::OEFile() = default;
OEFile::~OEFile() = default;
OEFileRq::OEFileRq() = default;
OEFileRq::~OEFileRq() = default;
OEFileRs::OEFileRs() = default;
OEFileRs::~OEFileRs() = default;

void OEFile::SetHeader(const char* name, const char* value) {
    const auto found = std::ranges::find(m_headers, name, &std::pair<std::string, std::string>::first);
    if (found != m_headers.end()) found->second = value ? value : "";
    else m_headers.emplace_back(name, value ? value : "");
}
