#pragma once
// The provider's staff, who make random changes in the company's account.
#include "app/host/staff.h"
#include "tests/simulation/books.h"

#include <cstdint>
#include <random>
#include <set>
#include <string>
#include <utility>

inline constexpr char warningTitle[] = "Low funds"; // the company reads it in place of a confirmation

class Provider {
public:
    Provider(host::LocalService& service, const std::string& userId)
        : m_service(service), m_userId(userId), m_staff(service, userId) {}

    // Makes one change, which the seed selects, and returns what it was.
    std::string Work(std::uint64_t seed, std::int64_t now);
    const StaffRecords& Added() const { return m_added; }
    // Returns the people, payroll items and transactions that were changed since the last call, such as "person 5", and
    // the unique IDs of those that were deleted: a company file that still has them sends them under other IDs.
    std::set<std::string> TakeChanged() { return std::exchange(m_changed, {}); }

private:
    std::size_t Pick(std::size_t count) { return m_random() % count; }
    std::string NewName() { return "Staff-" + std::to_string(Pick(1'000'000)); }
    std::string ChangePerson(const host::ServiceHoldings& held);
    std::string ChangeItem(const host::ServiceHoldings& held);
    std::string ChangePaycheck(const host::ServiceHoldings& held, const std::string& day);
    std::string ChangeTransaction(const host::ServiceHoldings& held, const std::string& day);
    std::string ChangeAccount();

    host::LocalService& m_service;
    std::string m_userId;
    host::Staff m_staff;
    std::mt19937_64 m_random;
    StaffRecords m_added;
    std::set<std::string> m_changed;
};
