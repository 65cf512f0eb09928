/*
 * Appends text to a file and remembers whether some was lost. Open closes the previous file and
 * resets that flag, which Clear and Write only ever set.
 */
#include "host/hostbase/logfile.h"

#include "host/windows/paths.h"

CLogFile& CLogFile::operator=(const CLogFile& other) {
    if (this == &other) return *this;
    Close();
    m_path = other.m_path;
    m_lostText = other.m_lostText;
    return *this;
}

bool CLogFile::Open(Util::TextView name) {
    Close();
    m_lostText = false;
    m_path = AppFolder() + std::string(name);
    m_file = std::fopen(NativePath(m_path.c_str()).c_str(), "a");
    return m_file != nullptr;
}

void CLogFile::Clear() {
    // freopen closes the old stream even when it fails, so m_file must take its result, null
    // included.
    if (m_file) m_file = std::freopen(NativePath(m_path.c_str()).c_str(), "w", m_file);
    if (!m_file) m_lostText = true;
}

void CLogFile::Write(const std::string& text) {
    // Flushing after each text makes a full disk show up here rather than at closing.
    if (std::fwrite(text.data(), 1, text.size(), m_file) != text.size() || std::fflush(m_file) != 0) m_lostText = true;
}

void CLogFile::Close() {
    if (m_file) std::fclose(m_file);
    m_file = nullptr;
}
