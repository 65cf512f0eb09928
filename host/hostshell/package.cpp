#include "host/hostshell/package.h"

#include "host/windows/crypto.h"
#include "host/windows/paths.h"

#include <strings.h>
#include <charconv>
#include <fstream>
#include <string_view>

namespace {

constexpr std::string_view firstLine = "CHANNEL PACKAGE 1";
constexpr std::size_t signatureDigits = 128;

std::optional<std::string_view> TakeLine(std::string_view& text) {
    const auto end = text.find('\n');
    if (end == std::string_view::npos) return {};
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(end + 1);
    return line;
}

std::string FromHex(std::string_view digits) {
    std::string bytes;
    for (std::size_t at = 0; at + 1 < digits.size(); at += 2) {
        unsigned char value = 0;
        const auto end = digits.data() + at + 2;
        if (std::from_chars(digits.data() + at, end, value, 16).ptr != end) return {};
        bytes += static_cast<char>(value);
    }
    return bytes;
}

bool StaysInside(std::string_view path) {
    constexpr std::string_view folder = "Components\\";
    if (path.size() <= folder.size() || strncasecmp(path.data(), folder.data(), folder.size()) != 0) return false;
    if (path.find_first_of(std::string_view(":/\0", 3)) != std::string_view::npos) return false;
    while (!path.empty()) {
        const std::string_view part = path.substr(0, path.find('\\'));
        if (part.empty() || part == "..") return false;
        path.remove_prefix(std::min(part.size() + 1, path.size()));
    }
    return true;
}

std::optional<PackageFile> TakeFile(std::string_view& text) {
    const auto line = TakeLine(text);
    if (!line) return {};
    std::uint64_t size = 0;
    const auto [end, error] = std::from_chars(line->data(), line->data() + line->size(), size);
    const auto used = static_cast<std::size_t>(end - line->data());
    if (error != std::errc() || used >= line->size() || *end != ' ' || size > text.size()) return {};
    const std::string_view path = line->substr(used + 1);
    if (!StaysInside(path)) return {};
    PackageFile file{std::string(path), std::string(text.substr(0, size))};
    text.remove_prefix(size);
    return file;
}

// Parses the "name=value" lines up to the first empty line.
bool TakeHeader(std::string_view& text, ChannelPackage& package) {
    for (auto line = TakeLine(text); line; line = TakeLine(text)) {
        if (line->empty()) return true;
        const std::string value(line->substr(std::min(line->find('=') + 1, line->size())));
        if (line->starts_with("channel=")) package.channel = value;
        if (line->starts_with("edition=")) package.edition = value;
    }
    return false;
}

} // namespace

std::optional<ChannelPackage> ReadPackage(const std::string& bytes, const std::string& publicKey) {
    std::string_view text(bytes);
    const auto form = TakeLine(text);
    const auto signature = TakeLine(text);
    if (form != firstLine || !signature || signature->size() != signatureDigits) return {};
    if (!SignatureGood(publicKey, std::string(text), FromHex(*signature))) return {};
    ChannelPackage package;
    if (!TakeHeader(text, package)) return {};
    while (!text.empty()) {
        auto file = TakeFile(text);
        if (!file) return {};
        package.files.push_back(std::move(*file));
    }
    return package;
}

std::string ClaimedChannel(const std::string& path) {
    constexpr std::size_t maxHeaderSize = 4096;
    std::ifstream file(NativePath(path.c_str()), std::ios::binary);
    std::string head(maxHeaderSize, '\0');
    file.read(head.data(), static_cast<std::streamsize>(head.size()));
    std::string_view text(head.data(), static_cast<std::size_t>(file.gcount()));
    ChannelPackage package;
    return TakeLine(text) == firstLine && TakeLine(text) && TakeHeader(text, package) ? package.channel : "";
}
