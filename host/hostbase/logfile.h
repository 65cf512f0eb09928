#pragma once
// A text file of notes for the user, in the application's own folder.
#include "host/corekit/format.h"
#include "host/corekit/tstring.h"

#include <cstdio>
#include <string>

#pragma GCC visibility push(default)

class CLogFile {
public:
    CLogFile() = default;
    ~CLogFile() { Close(); }
    // A copy knows the file's name, but is closed.
    CLogFile(const CLogFile& other) : m_path(other.m_path), m_lostText(other.m_lostText) {}
    CLogFile& operator=(const CLogFile& other);

    bool Open(Util::TextView name); // appends to an existing file
    void Clear();
    // Does nothing while the file is closed.
    template <class... Arguments>
    void Print(const char* format, const Arguments&... arguments) {
        if (m_file) Write(Util::FormatText(format, arguments...));
    }
    void Close();
    Util::TString GetFileName() const { return m_path; }
    bool LostText() const { return m_lostText; } // since the file was opened, as on a full disk

private:
    void Write(const std::string& text);
    std::FILE* m_file = nullptr;
    std::string m_path;
    bool m_lostText = false;
};

#pragma GCC visibility pop
