#include "host/windows/libraries.h"

#include "host/small/statereset.h"
#include "host/windows/characters.h"
#include "host/windows/paths.h"

#include <dlfcn.h>
#include <algorithm>
#include <map>
#include <memory>
#include <utility>

struct Library {
    std::string name;
    bool inTable = false;
    std::map<std::string, std::any> entries;
    void* object = nullptr; // of a shared object, while it is loaded
    std::int32_t open = 0;
    std::int32_t loads = 0;
    std::int32_t releases = 0;
};

namespace {

// Libraries are never removed from the map, since a caller may still have a pointer to one.
std::map<std::string, std::unique_ptr<Library>>& All() {
    static auto& libraries = *new std::map<std::string, std::unique_ptr<Library>>;
    return libraries;
}

// The file's name alone, in lower case and without its extension.
std::string Key(const char* name) {
    std::string key = LowerCase(name ? name : "");
    key.erase(0, key.find_last_of("\\/") + 1);
    if (key.ends_with(".dll")) key.resize(key.size() - 4);
    if (key.ends_with(".so")) key.resize(key.size() - 3);
    return key;
}

Library& Find(const char* name) {
    auto& library = All()[Key(name)];
    if (!library) {
        library = std::make_unique<Library>();
        library->name = Key(name);
    }
    return *library;
}

// Only files in or below the application's folder may be loaded.
bool StaysInside(const std::string& name) {
    const bool absolute = name.empty() || name[0] == '\\' || name[0] == '/' || name.find(':') != std::string::npos;
    if (absolute) return false;
    for (std::size_t at = 0; (at = name.find("..", at)) != std::string::npos; at += 2) {
        const bool begins = at == 0 || name[at - 1] == '\\' || name[at - 1] == '/';
        const bool ends = at + 2 == name.size() || name[at + 2] == '\\' || name[at + 2] == '/';
        if (begins && ends) return false;
    }
    return true;
}

void* OpenObject(std::string name) {
    if (AppFolder().empty()) return nullptr;
    if (LowerCase(name).ends_with(".dll")) name.replace(name.size() - 4, 4, ".so");
    const auto path = NativePath((AppFolder() + name).c_str());
    return path.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
}

std::int32_t Sum(const char* name, std::int32_t Library::*count) {
    std::int32_t sum = 0;
    for (const auto& [key, library] : All())
        if (!*name || key == Key(name)) sum += (*library).*count;
    return sum;
}

} // namespace

Library* LoadLibraryA(const char* name) {
    const std::string file = name ? name : "";
    if (!StaysInside(file)) return nullptr;
    Library& library = Find(name);
    if (!library.inTable && !library.object) library.object = OpenObject(file);
    if (!library.inTable && !library.object) return nullptr;
    ++library.open;
    ++library.loads;
    return &library;
}

void FreeLibrary(Library* library) {
    if (!library || library->open == 0) return;
    ++library->releases;
    if (--library->open == 0 && library->object) dlclose(std::exchange(library->object, nullptr));
}

LibraryEntry FindEntry(Library* library, const char* entry) {
    if (!library || !entry) return {};
    const auto found = library->entries.find(entry);
    if (found != library->entries.end()) return {&found->second, nullptr};
    return {nullptr, library->object ? dlsym(library->object, entry) : nullptr};
}

void LibraryTable::Put(const char* name, const char* entry, std::any function) {
    Add(name);
    Find(name).entries[entry] = std::move(function);
}

void LibraryTable::Add(const char* name) { Find(name).inTable = true; }

void LibraryTable::Remove(const char* name) {
    Find(name).inTable = false;
    Find(name).entries.clear();
}

void LibraryTable::Remove(const char* name, const char* entry) { Find(name).entries.erase(entry); }

void LibraryTable::Reset() {
    for (const auto& [key, library] : All()) {
        library->inTable = false;
        library->entries.clear();
        library->loads = library->releases = 0;
    }
}

std::int32_t LibraryTable::Loads(const char* name) { return Sum(name, &Library::loads); }

std::int32_t LibraryTable::Releases(const char* name) { return Sum(name, &Library::releases); }

const StateReset stateReset(LibraryTable::Reset);
