#include "host/ofxmodel/file.h"

#include <algorithm>

OEFile::OEFile() = default;
OEFile::~OEFile() = default;
OEFileRq::OEFileRq() = default;
OEFileRq::~OEFileRq() = default;
OEFileRs::OEFileRs() = default;
OEFileRs::~OEFileRs() = default;

void OEFile::SetHeader(const char* name, const char* value) {
    const auto found = std::ranges::find(headers_, name, &std::pair<std::string, std::string>::first);
    if (found != headers_.end()) found->second = value ? value : "";
    else headers_.emplace_back(name, value ? value : "");
}
