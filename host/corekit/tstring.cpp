#include "host/corekit/tstring.h"

#include "host/corekit/memory.h"
#include "host/corekit/resources.h"
#include "host/corekit/status.h"
#include "host/corekit/text.h"

#include <algorithm>
#include <cctype>
#include <new>
#include <ostream>
#include <utility>

namespace Util {

namespace {

struct Header {
    std::uint16_t references;
    std::uint8_t flags;
    std::uint8_t overhead;
    std::uint32_t unused;
    std::uint64_t length;
    std::uint64_t size;
    std::uint32_t guard;
    std::uint32_t unusedToo;
};
static_assert(sizeof(Header) == 32);

constexpr std::uint8_t alwaysSet = 0x01;
constexpr std::uint8_t isStatic = 0x08;
constexpr std::uint32_t guardWord = 0xfdfdfdfd;
constexpr std::uint64_t overhead = 36;
constexpr std::uint64_t minCapacity = 32;
constexpr std::uint64_t pageSize = 4096;
constexpr std::uint16_t maxReferences = 0xFFFF;

Header& Of(char* text) { return *reinterpret_cast<Header*>(text - sizeof(Header)); }

void CloseBlock(Header& block, std::uint64_t size) {
    block.size = size;
    std::memcpy(reinterpret_cast<char*>(&block) + size - sizeof guardWord, &guardWord, sizeof guardWord);
}

// Allocates a block with one reference and an empty text.
char* NewBlock(std::uint64_t size) {
    auto& block = *static_cast<Header*>(TStringAllocatorMemAllocate(size));
    block.references = 1;
    block.flags = alwaysSet;
    block.overhead = overhead;
    block.length = 1;
    block.guard = guardWord;
    CloseBlock(block, size);
    char* text = reinterpret_cast<char*>(&block + 1);
    *text = 0;
    return text;
}

constexpr std::uint64_t RoundUp(std::uint64_t number, std::uint64_t step) { return (number + step - 1) / step * step; }

// Copies the first `length` characters of the text into a new block with that capacity.
char* NewText(const char* text, std::uint64_t length, std::uint64_t capacity) {
    if (capacity > INT64_MAX) throw std::bad_alloc();
    char* copy = NewBlock(RoundUp(capacity + 1 + overhead, 2));
    std::memcpy(copy, text, length);
    copy[length] = 0;
    Of(copy).length = length + 1;
    return copy;
}

// The capacity doubles up to a page and then grows by whole pages, so that repeated appends are cheap.
std::uint64_t GrowTo(std::uint64_t need) {
    if (need > pageSize) return (need & ~(pageSize - 1)) + pageSize;
    std::uint64_t capacity = minCapacity;
    while (capacity < need) capacity *= 2;
    return capacity;
}

} // namespace

constinit char* TString::m_empty = nullptr;

char* TString::MakeEmptyRep() {
    m_empty = NewBlock(RoundUp(1 + overhead, 2));
    Of(m_empty).flags |= isStatic;
    return m_empty;
}

char* TString::Share(const TString& other) {
    if (!other.m_text) return GetEmptyRep();
    Header& block = Of(other.m_text);
    if (block.flags & isStatic) return other.m_text;
    if (block.references == maxReferences) return NewText(other.m_text, other.GetLength(), other.GetLength());
    ++block.references;
    return other.m_text;
}

void TString::Drop() noexcept {
    if (!m_text) return;
    Header& block = Of(m_text);
    if (block.flags & isStatic) return;
    if (block.references > 1) {
        --block.references;
    } else {
        TStringAllocatorMemRelease(&block, block.size);
    }
}

TString::TString(const char* text, std::uint64_t count) {
    const std::uint64_t length = !text ? 0 : count ? strnlen(text, count) : std::strlen(text);
    m_text = length ? NewText(text, length, count ? count : length) : GetEmptyRep();
}

TString::TString(std::string_view text) {
    const std::uint64_t length = std::min(text.find('\0'), text.size());
    m_text = length ? NewText(text.data(), length, length) : GetEmptyRep();
}

TString& TString::operator=(const TString& other) {
    if (m_text == other.m_text) return *this;
    char* shared = Share(other);
    Drop();
    m_text = shared;
    return *this;
}

TString& TString::operator=(TString&& other) noexcept {
    std::swap(m_text, other.m_text);
    return *this;
}

TString& TString::operator+=(const TString& other) {
    const std::uint64_t length = GetLength();
    const std::uint64_t added = other.GetLength();
    if (!added) return *this;
    if (!length) return *this = other;
    MakeWritable(false, length + added + 1);
    std::memcpy(m_text + length, other.m_text, added); // after MakeWritable, since `other` may be this string
    m_text[length + added] = 0;
    Of(m_text).length = length + added + 1;
    return *this;
}

TString& TString::operator+=(const char* text) {
    if (!text || !*text) return *this;
    const std::uint64_t length = GetLength();
    const std::uint64_t added = std::strlen(text);
    const auto place = reinterpret_cast<std::uintptr_t>(text) - reinterpret_cast<std::uintptr_t>(m_text);
    const bool inside = m_text && place < length;
    MakeWritable(length == 0, length + added + 1);
    std::memcpy(m_text + length, inside ? m_text + place : text, added);
    m_text[length + added] = 0;
    Of(m_text).length = length + added + 1;
    return *this;
}

void TString::MakeWritable(bool discard, std::uint64_t need) {
    if (!m_text) m_text = GetEmptyRep();
    Header& old = Of(m_text);
    const bool fixed = old.flags & isStatic;
    if (fixed || (discard && old.references > 1)) {
        char* fresh = NewBlock(RoundUp(std::max<std::uint64_t>(need, 1) + overhead, 2));
        Drop();
        m_text = fresh;
        return;
    }
    if (old.references > 1) {
        const std::uint64_t capacity = RoundUp(GrowTo(std::max(need, old.length)), 16);
        char* fresh = NewBlock(std::max(capacity + overhead, old.size));
        const std::uint64_t size = Of(fresh).size;
        std::memcpy(&Of(fresh), &old, old.size - sizeof guardWord);
        Of(fresh).references = 1;
        CloseBlock(Of(fresh), size);
        Drop();
        m_text = fresh;
        return;
    }
    if (need <= old.size - old.overhead) return;
    const std::uint64_t size = old.overhead + RoundUp(GrowTo(need), 16);
    void* block = &old;
    if (!GetMemoryManager()->Resize(block, size)) throw std::bad_alloc();
    m_text = static_cast<char*>(block) + sizeof(Header);
    CloseBlock(Of(m_text), size);
}

void TString::Release() {
    Drop();
    m_text = nullptr;
    m_text = GetEmptyRep();
}

void TString::Empty() {
    if (IsEmpty()) {
        if (!m_text) m_text = GetEmptyRep();
        return;
    }
    MakeWritable(true, 1);
    *m_text = 0;
    Of(m_text).length = 1;
}

void TString::TrimLeft() {
    if (!std::isspace(static_cast<unsigned char>(*c_str()))) return;
    MakeWritable(false, GetLength() + 1);
    Util::TrimLeft(m_text);
    Of(m_text).length = std::strlen(m_text) + 1;
}

void TString::TrimRight() {
    if (IsEmpty() || !std::isspace(static_cast<unsigned char>(m_text[GetLength() - 1]))) return;
    MakeWritable(false, GetLength() + 1);
    Util::TrimRight(m_text);
    Of(m_text).length = std::strlen(m_text) + 1;
}

void TString::Wipe() {
    if (m_text && !(Of(m_text).flags & isStatic)) {
        explicit_bzero(m_text, Of(m_text).size - overhead);
        Of(m_text).length = 1;
    }
    Release();
}

void TString::TakeFormatted(char* text) {
    if (!text) return;
    const std::uint64_t length = std::strlen(text);
    if (length) {
        MakeWritable(true, length + 1);
        std::memcpy(m_text, text, length + 1);
        Of(m_text).length = length + 1;
    } else {
        Release();
    }
    GetMemoryManager()->Free(text);
}

void TString::LoadStringA(Module module, std::int16_t list, std::int16_t entry) {
    const LocalOps ops{SourceContext(HERE)};
    Status status;
    TString loaded;
    status = GetResourceManager()->LoadString(status, module, list, entry, loaded);
    if (status.Succeeded()) *this = loaded;
    ops.ReportStatus(status);
}

std::int64_t TString::Tokenize(const char* delimiters, std::vector<TString>& tokens) const {
    const TString kept = *this; // `tokens` may contain this string
    const char* set = delimiters ? delimiters : "";
    tokens.clear();
    for (const char* at = kept.c_str() + std::strspn(kept.c_str(), set); *at; at += std::strspn(at, set)) {
        const std::uint64_t length = std::strcspn(at, set);
        tokens.emplace_back(at, length);
        at += length;
    }
    return static_cast<std::int64_t>(tokens.size());
}

TString Join(std::string_view a, std::string_view b) {
    std::string both;
    both.reserve(a.size() + b.size());
    return TString(both.append(a).append(b));
}

std::ostream& operator<<(std::ostream& out, const TString& text) { return out << std::string_view(text); }

} // namespace Util
