#pragma once
// An open file of the system, closed at the end of its scope.
#include <cstdint>
#include <fcntl.h>
#include <unistd.h>

class Descriptor {
public:
    Descriptor(const char* path, std::int32_t flags) : number_(open(path, flags | O_CLOEXEC, 0666)) {}
    ~Descriptor() {
        if (number_ >= 0) close(number_);
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    explicit operator bool() const { return number_ >= 0; }   // else errno tells why
    std::int32_t Number() const { return number_; }

private:
    std::int32_t number_;
};
