#pragma once
// A channel's package: signed by the publisher, with the edition and the files that it contains.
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

// Returns nullopt for a bad signature, a malformed package, or a path that leads outside "Components\".
std::optional<ChannelPackage> ReadPackage(const std::string& bytes, const std::string& publicKey);
// Returns the channel that a file claims to be for, unverified; "" if the file is not a package.
std::string ClaimedChannel(const std::string& path);

#pragma GCC visibility pop
