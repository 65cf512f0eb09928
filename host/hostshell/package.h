#pragma once
// A channel's package: signed by the publisher, with the edition and the files that it brings.
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

struct PackageFile {
    std::string path; // below the application's own folder, with backslashes
    std::string content;
};

struct ChannelPackage {
    std::string channel;
    std::string edition;
    std::vector<PackageFile> files;
};

// Nothing for a bad signature, a broken form, or a path that leads outside "Components\".
std::optional<ChannelPackage> ReadPackage(const std::string& bytes, const std::string& publicKey);
// The channel that a file claims to be for, unchecked; "" when it is no package.
std::string ClaimedChannel(const std::string& path);

#pragma GCC visibility pop
