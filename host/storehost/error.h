#pragma once
// A failure of the company file, such as damage, a full disk or a foreign file. Interfaces that report failure by a
// return value catch it.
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
