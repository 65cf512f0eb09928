#pragma once
// What goes wrong with a company file: damage, a full disk, a file that is none. Thrown where an operation
// cannot go on; interfaces with an answer of their own for a failure turn it into that answer.
#include <cstdint>
#include <stdexcept>
#include <string>

#pragma GCC visibility push(default)

class StoreError : public std::runtime_error {
public:
    enum class Kind : std::uint8_t { NoFile, NotOpened, Foreign, Newer, Damaged, Full, Busy, Refused, Failed };

    StoreError(Kind kind, const std::string& message) : std::runtime_error(message), m_kind(kind) {}
    Kind GetKind() const { return m_kind; }

private:
    Kind m_kind;
};

#pragma GCC visibility pop
