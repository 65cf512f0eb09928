#pragma once
// Libraries loaded at run time by name. A name is looked up first in a table filled by the program or a test, then as a
// shared object in or below the application's folder. A missing library is not an error.
#include <any>
#include <cstdint>
#include <functional>
#include <string>
#include <typeinfo>

#pragma GCC visibility push(default)

struct Library;

// The name is case-insensitive, and ".dll" means ".so". Returns null if the library is missing.
Library* LoadLibraryA(const char* name);
void FreeLibrary(Library* library);

// An entry point: a function from the table, or an address in a shared object, whose signature cannot be checked.
struct LibraryEntry {
    const std::any* function = nullptr;
    void* address = nullptr;
};
LibraryEntry FindEntry(Library* library, const char* entry);

// Empty when the entry is missing or has another signature.
template <typename Signature>
std::function<Signature> GetProcAddress(Library* library, const char* entry) {
    const LibraryEntry found = FindEntry(library, entry);
    if (found.address) return reinterpret_cast<Signature*>(found.address);
    const auto* function = std::any_cast<std::function<Signature>>(found.function);
    return function ? *function : std::function<Signature>();
}

class LibraryTable {
public:
    template <typename Signature>
    static void Set(const char* name, const char* entry, std::function<Signature> function) {
        Put(name, entry, std::any(std::move(function)));
    }
    static void Add(const char* name);    // adds a library without entries
    static void Remove(const char* name); // the whole library
    static void Remove(const char* name, const char* entry);
    static void Reset();

    // Loads and releases so far, by name; "" = of all libraries.
    static std::int32_t Loads(const char* name = "");
    static std::int32_t Releases(const char* name = "");

private:
    static void Put(const char* name, const char* entry, std::any function);
};

// Keeps a library loaded for a scope.
class LoadedLibrary {
public:
    explicit LoadedLibrary(const char* name) : m_library(LoadLibraryA(name)) {}
    ~LoadedLibrary() { FreeLibrary(m_library); }
    LoadedLibrary(const LoadedLibrary&) = delete;
    LoadedLibrary& operator=(const LoadedLibrary&) = delete;

    explicit operator bool() const { return m_library != nullptr; }
    template <typename Signature>
    std::function<Signature> Entry(const char* entry) const {
        return GetProcAddress<Signature>(m_library, entry);
    }

private:
    Library* m_library;
};

#pragma GCC visibility pop
