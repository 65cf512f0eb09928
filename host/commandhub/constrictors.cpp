#include "host/commandhub/constrictors.h"

#include "host/small/statereset.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>

namespace {

struct Sections {
    std::map<std::int32_t, VXMenuSection> known;

    Sections() {
        using namespace MenuSectionId;
        for (const std::int32_t id : {VendorDirectDeposit, WorkersCompMenu, WorkersCompSubmenu}) known.emplace(id, id);
        for (const std::int32_t id : WorkersCompReports) known.emplace(id, id);
    }
};

Sections& AllSections() {
    static Sections sections;
    return sections;
}

std::uint8_t Bind(VXMenuSection* section, const std::string& name, std::int32_t sense, std::int32_t domain) {
    if (!section) return 0;
    section->constrictors.emplace_back(name.c_str(), sense, domain);
    return 1;
}

} // namespace

const VXConstrictorManager::Constrictor* VXConstrictorManager::Find(const char* name) const {
    const auto found = std::ranges::find(m_constrictors, std::string(name ? name : ""), &Constrictor::name);
    return found == m_constrictors.end() ? nullptr : &*found;
}

void VXConstrictorManager::Register(const char* name, const char* textWhenTrue, const char* textWhenFalse,
                                    std::uint32_t* id) {
    auto known = std::ranges::find(m_constrictors, std::string(name ? name : ""), &Constrictor::name);
    if (known == m_constrictors.end())
        known = m_constrictors.insert(known, Constrictor{++m_lastId, name ? name : "", {}, {}, false});
    known->textWhenTrue = textWhenTrue ? textWhenTrue : "";
    known->textWhenFalse = textWhenFalse ? textWhenFalse : "";
    if (id) *id = known->id;
}

void VXConstrictorManager::SetStatus(const char* name, std::uint32_t id, bool status) {
    for (Constrictor& one : m_constrictors)
        if (one.id == id && one.name == (name ? name : "")) one.status = status;
}

bool VXConstrictorManager::FindId(const char* name, std::uint32_t* id) const {
    const Constrictor* known = Find(name);
    if (known && id) *id = known->id;
    return known != nullptr;
}

bool VXConstrictorManager::Status(const char* name) const {
    const Constrictor* known = Find(name);
    return known && known->status;
}

std::string VXConstrictorManager::Text(const char* name) const {
    const Constrictor* known = Find(name);
    return !known ? std::string() : known->status ? known->textWhenTrue : known->textWhenFalse;
}

std::string VXConstrictorManager::NameOf(std::uint32_t id) const {
    const auto found = std::ranges::find(m_constrictors, id, &Constrictor::id);
    return found == m_constrictors.end() ? std::string() : found->name;
}

bool VXConstrictorManager::Refuses(const char* name, std::int32_t sense) const {
    return Status(name) == (sense == RefuseWhileTrue);
}

void VXConstrictorManager::Forget(const char* name) {
    std::erase_if(m_constrictors, [&](const Constrictor& one) { return one.name == name; });
}

VXConstrictorManager* GetVXConstrictorManager() {
    static VXConstrictorManager manager;
    return &manager;
}

bool VXMenuSection::IsShown() const {
    return std::ranges::none_of(constrictors, [](const AConstrictorList& one) {
        return GetVXConstrictorManager()->Refuses(one.name.c_str(), one.sense);
    });
}

VXMenuSection* FindSectionByWellKnownID(std::int32_t id) {
    const auto found = AllSections().known.find(id);
    return found == AllSections().known.end() ? nullptr : &found->second;
}

std::uint8_t SetConstrictor(VXMenuSection* section, const char* name, std::int32_t domain) {
    if (!GetVXConstrictorManager()->FindId(name, nullptr)) return 0;
    return Bind(section, name, RefuseWhileFalse, domain);
}

std::uint8_t SetConstrictor(VXMenuSection* section, std::uint32_t id, std::int32_t sense, std::int32_t domain) {
    const std::string name = GetVXConstrictorManager()->NameOf(id);
    return name.empty() ? 0 : Bind(section, name, sense, domain);
}

void ForgetMenuSection(std::int32_t id) { AllSections().known.erase(id); }

void ResetMenuSections() { AllSections() = {}; }

const StateReset constrictorsReset = StateReset::ToLoadTimeValue(*GetVXConstrictorManager());
const StateReset sectionsReset(ResetMenuSections);
