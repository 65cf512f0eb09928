#pragma once
// Constrictors are named conditions behind menus and commands. A binding's sense is a ConstrictorSense.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum ConstrictorSense : std::int32_t { RefuseWhileFalse = 0, RefuseWhileTrue = 1 };

class VXConstrictorManager {
public:
    // Registers a constrictor by name; registering it again gives the same ID.
    void Register(const char* name, const char* textWhenTrue, const char* textWhenFalse, std::uint32_t* id);
    void SetStatus(const char* name, std::uint32_t id, bool status);
    bool FindId(const char* name, std::uint32_t* id) const;

    bool Status(const char* name) const;        // false for an unknown one
    std::string Text(const char* name) const;   // the text for its current status
    std::string NameOf(std::uint32_t id) const; // "" for an unknown one
    bool Refuses(const char* name, std::int32_t sense) const;
    void Forget(const char* name); // for tests

private:
    struct Constrictor {
        std::uint32_t id = 0;
        std::string name, textWhenTrue, textWhenFalse;
        bool status = false;
    };
    const Constrictor* Find(const char* name) const;

    std::vector<Constrictor> m_constrictors;
    std::uint32_t m_lastId = 0;
};
VXConstrictorManager* GetVXConstrictorManager();

// One binding of a command: a constrictor by name.
class AConstrictorList {
public:
    AConstrictorList(const char* name, std::int32_t sense, std::int32_t domain, VXConstrictorManager* = nullptr)
        : name(name ? name : ""), sense(sense), domain(domain) {}

    std::string name;
    std::int32_t sense = 0;
    std::int32_t domain = 0;
};

namespace MenuSectionId {
enum : std::int32_t { VendorDirectDeposit = 5563, WorkersCompMenu = 1917, WorkersCompSubmenu = 211 };
inline constexpr std::int32_t WorkersCompReports[] = {1969, 1971, 1973, 1975, 1967};
} // namespace MenuSectionId

// A part of the menus, identified by a MenuSectionId.
class VXMenuSection {
public:
    explicit VXMenuSection(std::int32_t id) : id(id) {}
    bool IsShown() const;

    std::int32_t id;
    std::vector<AConstrictorList> constrictors;
};
VXMenuSection* FindSectionByWellKnownID(std::int32_t id); // null for an unknown one

// Returns 1 on success, and 0 if the section is null or the constrictor was never registered.
std::uint8_t SetConstrictor(VXMenuSection* section, const char* name, std::int32_t domain);
std::uint8_t SetConstrictor(VXMenuSection* section, std::uint32_t id, std::int32_t sense, std::int32_t domain);

// For tests.
void ForgetMenuSection(std::int32_t id); // unknown until the next reset
void ResetMenuSections();

#pragma GCC visibility pop
