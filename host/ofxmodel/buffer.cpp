#include "host/ofxmodel/buffer.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

void OEBuffer::Free::operator()(char* data) const {
    std::free(data);
}

OEBuffer::OEBuffer(std::uint32_t initial, std::uint32_t growth) : growth_(growth) {
    if (initial) Enlarge(initial);
}

void OEBuffer::Enlarge(std::uint32_t more) {
    const std::uint64_t needed = std::uint64_t{length_} + more;
    if (needed > UINT32_MAX) throw std::bad_alloc();
    const std::uint64_t wanted = std::max({needed, std::uint64_t{size_} + growth_, std::uint64_t{size_} * 3 / 2});
    const auto size = static_cast<std::uint32_t>(std::min<std::uint64_t>(wanted, UINT32_MAX));
    char* const data = static_cast<char*>(std::realloc(data_.get(), size));
    if (!data) throw std::bad_alloc();
    static_cast<void>(data_.release());
    data_.reset(data);
    size_ = size;
}

void OEBuffer::Append(const void* data, std::uint32_t size) {
    if (!size) return;
    std::memcpy(Room(size), data, size);
    length_ += size;
}

std::uint32_t OEBuffer::Read(std::uint32_t offset, void* out, std::uint32_t size) const {
    if (offset >= length_) return 0;
    const std::uint32_t given = std::min(size, length_ - offset);
    std::memcpy(out, data_.get() + offset, given);
    return given;
}

void OEBuffer::RemoveFront(std::uint32_t size) {
    const std::uint32_t removed = std::min(size, length_);
    if (!removed) return;
    length_ -= removed;
    std::memmove(data_.get(), data_.get() + removed, length_);
}

void OEBuffer::Replace(const void* data, std::uint32_t size) {
    const std::string copy(static_cast<const char*>(data), size);
    length_ = 0;
    Append(copy.data(), size);
}
