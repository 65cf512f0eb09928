#pragma once
// A growable byte buffer for requests and replies.
#include <cstdint>
#include <memory>
#include <string_view>

#pragma GCC visibility push(default)

class OEBuffer {
public:
    explicit OEBuffer(std::uint32_t initial = 0, std::uint32_t growth = 0); // grows by at least that much
    OEBuffer(const OEBuffer&) = delete;
    OEBuffer& operator=(const OEBuffer&) = delete;

    void Append(const void* data, std::uint32_t size);
    std::uint32_t Read(std::uint32_t offset, void* out, std::uint32_t size) const; // returns the bytes copied
    void RemoveFront(std::uint32_t size);
    void Replace(const void* data, std::uint32_t size); // replaces everything; `data` may point into the buffer

    char* GetData() { return m_data.get() + m_start; }
    const char* GetData() const { return m_data.get() + m_start; }
    std::uint32_t GetLength() const { return m_length; }
    std::string_view View() const { return {GetData(), m_length}; }

    // Reserve returns space for `size` more bytes at the end; Grow then adds the bytes written there to the content.
    char* Reserve(std::uint32_t size) {
        if (size > m_size - m_start - m_length) Enlarge(size);
        return GetData() + m_length;
    }
    void Grow(std::uint32_t size) { m_length += size; }

private:
    void Enlarge(std::uint32_t more);

    struct Free {
        void operator()(char* data) const;
    };
    std::unique_ptr<char, Free> m_data;
    std::uint32_t m_size = 0;
    std::uint32_t m_start = 0; // of the content; the bytes before it were removed
    std::uint32_t m_length = 0;
    std::uint32_t m_growth;
};

#pragma GCC visibility pop
