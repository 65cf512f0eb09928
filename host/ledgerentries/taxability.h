#pragma once
// Which taxes a payroll item affects: one relation, stored with the item as the list of its tax items.
#include "host/ledgerentries/payitem.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// W-2 tracking types.
inline constexpr std::int16_t noTracking = 0;
inline constexpr std::int16_t wagesTracking = 1; // such items affect every tax by default
inline constexpr std::int16_t otherTracking = 3;
inline constexpr std::int16_t earnedIncomeCreditTracking = 5;
inline constexpr std::int16_t localTaxTracking = 17;
inline constexpr std::int16_t otherTaxTracking = 19;
inline constexpr std::int16_t federalTaxTracking = 20;
inline constexpr std::int16_t socialSecurityEmployeeTracking = 22;
inline constexpr std::int16_t medicareEmployeeTracking = 23;
inline constexpr std::int16_t stateIncomeTaxTracking = 26;
inline constexpr std::int16_t disabilityEmployeeTracking = 27;
inline constexpr std::int16_t unemploymentEmployeeTracking = 28;
inline constexpr std::int16_t socialSecurityCompanyTracking = 40;
inline constexpr std::int16_t medicareCompanyTracking = 41;
inline constexpr std::int16_t disabilityCompanyTracking = 42;
inline constexpr std::int16_t unemploymentCompanyTracking = 43;
inline constexpr std::int16_t futaTracking = 44;
inline constexpr std::int16_t localTaxCompanyTracking = 49;
inline constexpr std::int16_t otherTaxCompanyTracking = 55;

// An item's tax list, read and written separately from the item's other fields.
class PayItemTaxListHdrType {
public:
    explicit PayItemTaxListHdrType(const CCPayItem& item) : m_record(item.IsValid() ? item.GetRecNum() : 0) {}

    bool Read(std::int32_t = 0);
    std::int32_t GetCount() const { return static_cast<std::int32_t>(m_taxes.size()); }
    CCPayItem GetItem(std::int32_t index) const; // in stored order; not valid past the end
    void Delete() { m_taxes.clear(); }           // clears the list in memory only
    void AddToList(const CCPayItem& tax);
    bool Write(); // also fails while another user has the item locked

private:
    std::int32_t m_record;
    std::vector<AffectedTax> m_taxes;
};

// Returns every tax item for wagesTracking, and none for other tracking types.
std::vector<AffectedTax> DefaultTaxability(std::int32_t w2Tracking);
bool IsTaxabilitySetToDefault(const CCPayItem* item, std::uint16_t = 0, std::uint8_t = 0);

// The same relation as one row for each tax item, for a check list that the user edits.
class CTaxabilityList {
public:
    struct Row {
        CCPayItem item;
        std::string name; // up to 42 characters
        std::uint8_t affectsTax = 0;
        std::uint8_t mayChange = 1; // while a tracking type is chosen
        std::uint8_t flag = 0;
    };

    void LoadFor(const CCPayItem& item);
    bool StoreFor(const CCPayItem& item) const;

    std::int32_t GetNumVisibleItems() const { return static_cast<std::int32_t>(m_rows.size()); }
    Row GetItem(std::int32_t index) const; // returns an empty row if the index is out of range
    void SetItem(std::int32_t index, const Row& row);
    std::uint8_t GetAffectsTax(std::int32_t index) const { return GetItem(index).affectsTax; }
    void SetAffectsTax(std::int32_t index, std::uint8_t flag);

protected:
    std::vector<Row> m_rows;
};

// The check list for items other than wages. The tracking type decides which taxes may be chosen.
class CNonGrossTaxabilityList : public CTaxabilityList {
public:
    // Sets which rows may be changed. A new item also gets the default taxability.
    void Initialize(std::int32_t w2Tracking, bool isNew);
    // Makes the rows match the tracking type and returns whether any changed. Their names are appended to `changes`.
    bool Fix(std::int32_t w2Tracking, Util::TString& changes);
    void ListDependencies(std::int32_t, std::int32_t, Util::TString& first, Util::TString& second) const;
    std::int32_t CheckConsistency() const; // returns a negative value if the list is invalid
};

#pragma GCC visibility pop
