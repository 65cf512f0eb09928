#pragma once
// Growable bytes: a request on its way out, a reply on its way in.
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
    std::uint32_t Read(std::uint32_t offset, void* out, std::uint32_t size) const; // bytes there were
    void RemoveFront(std::uint32_t size);
    void Replace(const void* data, std::uint32_t size); // the whole content; data may lie in it

    char* GetData() { return data_.get(); }
    const char* GetData() const { return data_.get(); }
    std::uint32_t GetLength() const { return length_; }
    std::string_view View() const { return {data_.get(), length_}; }

    // Room for so many more bytes at the end; Grow takes over those that were written there.
    char* Room(std::uint32_t size) {
        if (size > size_ - length_) Enlarge(size);
        return data_.get() + length_;
    }
    void Grow(std::uint32_t size) { length_ += size; }

private:
    void Enlarge(std::uint32_t more);

    struct Free {
        void operator()(char* data) const;
    };
    std::unique_ptr<char, Free> data_;
    std::uint32_t size_ = 0;
    std::uint32_t length_ = 0;
    std::uint32_t growth_;
};

#pragma GCC visibility pop
