#pragma once
// A service level names one offering of the payroll service: a type and, for types 4 and 8, a subtype, which is the
// company's agreement subtype. It is the key into the services catalogue. Elsewhere it is passed as one number,
// FSService: 100 and up for type 4 with subtype 1 and up, 300 and up for type 8, else the bare type.
#include "api.h"
#include "host/hostbase/enums.h"

#include <compare>
#include <cstdint>
#include <set>
#include <vector>

using FSService = std::int32_t;

namespace EmployeeManagement {

using ServiceType = CWendraAppNum::ServiceType;
using ServiceSubType = std::int32_t;

class PAYROLL_API ServiceLevel {
public:
    constexpr ServiceLevel() = default;
    constexpr ServiceLevel(ServiceType type, ServiceSubType subtype) : m_type(type) { SetSubType(subtype); }
    // These three use the company's agreement subtype if the type has one and the argument gives none.
    explicit ServiceLevel(ServiceType type);
    explicit ServiceLevel(FSService service);
    explicit ServiceLevel(char key); // "4", "7", "8", "D" or "E" of the catalogue's lists

    constexpr ServiceType GetType() const { return m_type; }
    constexpr void SetType(ServiceType type) { m_type = type; } // the subtype stays
    constexpr ServiceSubType GetSubType() const { return m_subtype; }
    constexpr void SetSubType(ServiceSubType subtype) { m_subtype = HasSubType(m_type) ? subtype : 0; }

    constexpr bool IsValid() const { return m_type != CWendraAppNum::SERVICE_NONE; }
    constexpr bool HasValidServiceType() const { return IsValid(); }

    constexpr bool operator==(const ServiceLevel&) const = default;
    constexpr bool operator<(const ServiceLevel& other) const { return Rank() < other.Rank(); }

private:
    static constexpr bool HasSubType(ServiceType type) {
        return type == CWendraAppNum::SERVICE_4 || type == CWendraAppNum::SERVICE_8;
    }
    constexpr std::int64_t Rank() const { return std::int64_t{m_type} * 100 + m_subtype; }
    void InitFromKeyChar(char key);
    static ServiceSubType FetchSubtypeFromServiceRecord();

    ServiceType m_type = CWendraAppNum::SERVICE_NONE;
    ServiceSubType m_subtype = 0;
};

PAYROLL_API FSService GetServiceFromServiceLevel(const ServiceLevel& level);
PAYROLL_API std::set<CWendraAppNum::ServiceType> SupportedServiceLevels(); // 4, 7 and 8

} // namespace EmployeeManagement

// The company's own level, from its service record.
PAYROLL_API bool IsSupportedServiceLevel();
PAYROLL_API bool IsOnlineServiceLevel();
PAYROLL_API bool IsDiskServiceLevel();
PAYROLL_API FSService WhatClassicService(); // -1 without a service

// The levels that an update processes, with a result for each and one action for all.
class PAYROLL_API ServiceLevelList {
public:
    using ServiceLevel = EmployeeManagement::ServiceLevel;

    void Add(const ServiceLevel& level) { m_entries.push_back({level}); }
    void AddUnique(const ServiceLevel& level);
    std::int32_t Find(const ServiceLevel& level) const; // -1 also for a level without a type
    std::int32_t GetCount() const { return static_cast<std::int32_t>(m_entries.size()); }
    ServiceLevel GetAt(std::int32_t index) const { return At(index).level; }
    void SetAt(std::int32_t index, const ServiceLevel& level) { At(index).level = level; }
    void SetStatus(std::int32_t index, std::int32_t status) { At(index).status = status; }
    std::int32_t GetResult(std::int32_t index) const { return At(index).result; }
    void SetResult(std::int32_t index, std::int32_t result) { At(index).result = result; }
    std::int32_t GetAction() const { return m_action; }
    void SetAction(std::int32_t action) { m_action = action; }

private:
    struct Entry {
        ServiceLevel level;
        std::int32_t status = 0;
        std::int32_t result = 0;
    };
    Entry& At(std::int32_t index) { return m_entries.at(static_cast<std::size_t>(index)); }
    const Entry& At(std::int32_t index) const { return m_entries.at(static_cast<std::size_t>(index)); }

    std::vector<Entry> m_entries;
    std::int32_t m_action = 0;
};
using ServiceList = ServiceLevelList;
