/*
 * Keeps one process-wide list of components in the order of registration, and the field
 * descriptions of each. Registering stores the component and then calls its InitEntries, where a
 * derived class can describe its fields through InitEntry.
 */
#include "host/recordstore/component.h"

#include <algorithm>

namespace {
std::vector<std::unique_ptr<CElComponent>>& Registered() {
    // Never destroyed, because it must outlive the libraries that register components.
    static auto& components = *new std::vector<std::unique_ptr<CElComponent>>;
    return components;
}
} // namespace

bool CElComponent::InitEntry(std::int32_t entry, std::int32_t dataType, std::int32_t source, std::int16_t sourceField,
                             std::int32_t position, std::int32_t size, std::int32_t presentation,
                             std::int32_t dictionary, std::int16_t choiceList, std::int32_t, std::int32_t,
                             Util::TextView name, Util::TextView) {
    const bool described = std::ranges::find(m_entries, entry, &ElEntry::entry) != m_entries.end();
    // With m_count 3, the numbers 1 to 3 are accepted once each in any order; 0, 4 or a second 2
    // changes nothing.
    if (entry < 1 || entry > m_count || described) return false;
    m_entries.push_back({entry, dataType, source, sourceField, position, size, presentation, dictionary, choiceList,
                         std::string(name)});
    return true;
}

void ElDictRegisterComponent(CElComponent* component) {
    if (!component) return;
    Registered().emplace_back(component);
    component->InitEntries();
}

std::span<const std::unique_ptr<CElComponent>> ElDictComponents() { return Registered(); }
