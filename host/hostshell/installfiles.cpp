#include "host/hostshell/installfiles.h"

#include "host/windows/descriptor.h"
#include "host/windows/paths.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>
#include <cerrno>
#include <fstream>
#include <list>

namespace fs = std::filesystem;

namespace {

// Flushes a file, or the entries of a folder, to the disk.
std::uint32_t Flush(const fs::path& path) {
    const Descriptor file(path.c_str(), O_RDONLY);
    return file && fsync(file.Number()) == 0 ? 0 : FileError(path, errno);
}

// One file on its way into place. The new and the old content wait beside it, so that both steps are renames.
class Replacement {
public:
    explicit Replacement(const fs::path& target)
        : m_target(target), m_new(target.string() + ".installing"), m_old(target.string() + ".replaced") {
        RemoveDrafts(); // of a process that died
    }
    ~Replacement() { RemoveDrafts(); }
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;

    std::uint32_t Prepare(const std::string& content) {
        std::error_code error;
        fs::create_directories(m_target.parent_path(), error);
        if (!error) m_existed = fs::exists(m_target, error);
        if (m_existed && link(m_target.c_str(), m_old.c_str()) != 0) fs::copy_file(m_target, m_old, error);
        if (error) return FileError(m_target, error.value());
        std::ofstream out(m_new, std::ios::binary);
        out.write(content.data(), static_cast<std::streamsize>(content.size()));
        out.close();
        return out ? Flush(m_new) : FileError(m_target, errno);
    }

    std::uint32_t Apply() {
        m_applied = rename(m_new.c_str(), m_target.c_str()) == 0;
        return m_applied ? Flush(m_target.parent_path()) : FileError(m_target, errno);
    }

    void RollBack() const {
        std::error_code ignored; // the first failure is the one that is reported
        if (m_applied && m_existed) fs::rename(m_old, m_target, ignored);
        else if (m_applied) fs::remove(m_target, ignored);
    }

private:
    void RemoveDrafts() const {
        unlink(m_new.c_str());
        unlink(m_old.c_str());
    }

    fs::path m_target;
    fs::path m_new;
    fs::path m_old;
    bool m_existed = false;
    bool m_applied = false;
};

fs::path LockFile() { return NativePath((AppFolder() + "Install.lock").c_str()); }

} // namespace

InstallLock::InstallLock()
    : m_file(AppFolder().empty() ? -1 : open(LockFile().c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    if (m_file < 0) m_error = AppFolder().empty() ? ErrorPathNotFound : FileError(LockFile(), errno);
    while (m_error == 0 && flock(m_file, LOCK_EX) != 0) {
        if (errno != EINTR) m_error = FileError(LockFile(), errno);
    }
}

InstallLock::~InstallLock() {
    if (m_file >= 0) close(m_file);
}

std::uint32_t PutInPlace(const InstallLock& lock, const std::vector<PackageFile>& files) {
    if (lock.Error() != 0) return lock.Error();
    std::list<Replacement> replacements;
    for (const PackageFile& file : files) {
        Replacement& one = replacements.emplace_back(NativePath((AppFolder() + file.path).c_str()));
        if (const std::uint32_t error = one.Prepare(file.content)) return error;
    }
    for (Replacement& one : replacements) {
        if (const std::uint32_t error = one.Apply()) {
            for (const Replacement& done : replacements) done.RollBack();
            return error;
        }
    }
    return 0;
}
