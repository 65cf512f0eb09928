#include "app/host/wholefile.h"

#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <memory>

namespace host {
namespace {

namespace fs = std::filesystem;

using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

[[noreturn]] void Fail(const fs::path& path, int error) {
    throw fs::filesystem_error("The file cannot be read or written", path, {error, std::generic_category()});
}

} // namespace

std::string ReadFile(const fs::path& path) {
    const File file(std::fopen(path.c_str(), "rbe"), std::fclose);
    if (!file) Fail(path, errno);
    std::string content;
    char buffer[BUFSIZ];
    while (const std::size_t count = std::fread(buffer, 1, sizeof buffer, file.get())) content.append(buffer, count);
    if (std::ferror(file.get()) != 0) Fail(path, errno);
    return content;
}

void ReplaceFile(const fs::path& path, std::string_view content) {
    const std::string draft = path.string() + ".new" + std::to_string(getpid());
    const File file(std::fopen(draft.c_str(), "wbe"), std::fclose);
    if (file && std::fwrite(content.data(), 1, content.size(), file.get()) == content.size() &&
        std::fflush(file.get()) == 0 && fsync(fileno(file.get())) == 0 &&
        std::rename(draft.c_str(), path.c_str()) == 0) {
        return;
    }
    const int error = errno;
    unlink(draft.c_str());
    Fail(path, error);
}

} // namespace host
