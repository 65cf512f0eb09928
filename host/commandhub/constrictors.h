#pragma once
// Constrictors are named conditions behind menus and commands. Sense 0 refuses while the condition is false, sense 1
// while it is true.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class VXConstrictorManager {
public:
    // Known by its name from now on; registering it again gives the same identifier.
    void Register(const char* name, const char* textWhenTrue, const char* textWhenFalse, std::uint32_t* id);
    void SetStatus(const char* name, std::uint32_t id, bool status);
    bool FindId(const char* name, std::uint32_t* id) const;

    bool Status(const char* name) const;        // false for an unknown one
    std::string Text(const char* name) const;   // the text of its state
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

// A part of the menus, found by a number that everybody knows.
class VXMenuSection {
public:
    explicit VXMenuSection(std::int32_t id) : id(id) {}
    bool IsShown() const;

    std::int32_t id;
    std::vector<AConstrictorList> constrictors;
};
VXMenuSection* FindSectionByWellKnownID(std::int32_t id); // null for an unknown one

// 1 = bound. A section that is missing or a name that was never registered cannot be bound.
std::uint8_t SetConstrictor(VXMenuSection* section, const char* name, std::int32_t domain);
std::uint8_t SetConstrictor(VXMenuSection* section, std::uint32_t id, std::int32_t sense, std::int32_t domain);

// For tests.
void ForgetMenuSection(std::int32_t id); // unknown until the next reset
void RefuseConstrictorBindings(bool refuse);
void ResetMenuSections();

#pragma GCC visibility pop
