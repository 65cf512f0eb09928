#include "host/hostbase/logfile.h"

#include "host/windows/paths.h"

bool CLogFile::Open(Util::TextView name) {
    Close();
    path_ = AppFolder() + std::string(name);
    file_ = std::fopen(NativePath(path_.c_str()).c_str(), "a");
    return file_ != nullptr;
}

void CLogFile::Clear() {
    if (file_) file_ = std::freopen(NativePath(path_.c_str()).c_str(), "w", file_);
}

void CLogFile::Write(const std::string& text) {
    std::fwrite(text.data(), 1, text.size(), file_);
    std::fflush(file_);
}

void CLogFile::Close() {
    if (file_) std::fclose(file_);
    file_ = nullptr;
}
