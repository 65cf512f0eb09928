#pragma once
// Which taxes a payroll item affects: one relation, stored with the item as the list of its tax items.
#include "host/ledgerentries/payitem.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

inline constexpr std::int16_t wagesTracking = 1; // the W-2 tracking whose items affect every tax by default

// The list on its own, read and written beside the item's other fields.
class PayItemTaxListHdrType {
public:
    explicit PayItemTaxListHdrType(const CCPayItem& item) : m_record(item.IsValid() ? item.GetRecNum() : 0) {}

    bool Read(std::int32_t = 0);
    std::int32_t GetCount() const { return static_cast<std::int32_t>(m_taxes.size()); }
    CCPayItem GetItem(std::int32_t index) const; // in stored order; not valid past the end
    void Delete() { m_taxes.clear(); }           // in memory
    void AddToList(const CCPayItem& tax);
    bool Write(); // false also while another user has the item

private:
    std::int32_t m_record;
    std::vector<AffectedTax> m_taxes;
};

// Every tax item for wages, none for other tracking types.
std::vector<AffectedTax> DefaultTaxability(std::int32_t w2Tracking);
bool IsTaxabilitySetToDefault(const CCPayItem* item, std::uint16_t = 0, std::uint8_t = 0);

// The same relation as rows over all tax items, for a user who ticks them.
class CTaxabilityList {
public:
    struct Row {
        CCPayItem item;
        std::string name; // 42
        std::uint8_t affectsTax = 0;
        std::uint8_t mayChange = 1; // while a tracking type is chosen
        std::uint8_t flag = 0;
    };

    void LoadFor(const CCPayItem& item);
    bool StoreFor(const CCPayItem& item) const;

    std::int32_t GetNumVisibleItems() const { return static_cast<std::int32_t>(m_rows.size()); }
    Row GetItem(std::int32_t index) const; // an index outside is an empty row
    void SetItem(std::int32_t index, const Row& row);
    std::uint8_t GetAffectsTax(std::int32_t index) const { return GetItem(index).affectsTax; }
    void SetAffectsTax(std::int32_t index, std::uint8_t flag);

protected:
    std::vector<Row> m_rows;
};

// For items beside wages. The tracking type decides which taxes may be chosen.
class CNonGrossTaxabilityList : public CTaxabilityList {
public:
    // A new item gets the default taxability; on others only what may change is worked out.
    void Initialize(std::int32_t w2Tracking, bool isNew);
    // Brings the rows in line with the tracking type; whether it changed any. Their names go behind `changes`, which
    // is a format: a "%" in a name is doubled.
    bool Fix(std::int32_t w2Tracking, Util::TString& changes);
    void ListDependencies(std::int32_t, std::int32_t, Util::TString& first, Util::TString& second) const;
    std::int32_t CheckConsistency() const; // 0 or more = valid
};

#pragma GCC visibility pop
