#pragma once
// A file descriptor that is closed at the end of its scope.
#include <fcntl.h>
#include <unistd.h>
#include <cstdint>

class Descriptor {
public:
    Descriptor(const char* path, std::int32_t flags) : m_number(open(path, flags | O_CLOEXEC, 0666)) {}
    ~Descriptor() {
        if (m_number >= 0) close(m_number);
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    explicit operator bool() const { return m_number >= 0; } // if false, errno has the reason
    std::int32_t Number() const { return m_number; }

private:
    std::int32_t m_number;
};
