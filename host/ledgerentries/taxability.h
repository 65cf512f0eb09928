#pragma once
// Which taxes a payroll item affects: one relation, stored with the item as the list of its tax items.
#include "host/ledgerentries/payitem.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

inline constexpr std::int16_t wagesTracking = 1;   // the W-2 tracking whose items affect every tax by default

// The list on its own, read and written beside the item's other fields.
class PayItemTaxListHdrType {
public:
    explicit PayItemTaxListHdrType(const CCPayItem& item) : record_(item.IsValid() ? item.GetRecNum() : 0) {}

    bool Read(std::int32_t = 0);
    std::int32_t GetCount() const { return static_cast<std::int32_t>(taxes_.size()); }
    CCPayItem GetItem(std::int32_t index) const;   // in stored order; not valid past the end
    void Delete() { taxes_.clear(); }              // in memory
    void AddToList(const CCPayItem& tax);
    bool Write();

private:
    std::int32_t record_;
    std::vector<AffectedTax> taxes_;
};

// Every tax item for wages, none for other tracking types.
std::vector<AffectedTax> DefaultTaxability(std::int32_t w2Tracking);
bool IsTaxabilitySetToDefault(const CCPayItem* item, std::uint16_t = 0, std::uint8_t = 0);

#pragma GCC visibility pop
