#pragma once
// The HR data of an employee: one block of bytes whose fields the data dictionary finds by their position. Most
// employees have none and most callers don't need it, so the block is read on first use and stored only once it has
// been changed.
#include "host/recordstore/recordpart.h"

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#pragma GCC visibility push(default)

struct HrData {
    std::array<char, 2513> bytes{};

    static const RecordTable<HrData>& Table();
};

// A text of the block: its position, and its size with the terminator.
struct HrText {
    std::uint16_t position;
    std::uint16_t size;
};

class HrPart final : public RecordPart {
public:
    std::string_view Text(HrText field) const;
    void SetText(HrText field, std::string_view text); // cut to the field
    std::int32_t Number(std::uint16_t position) const;
    HrData& Edit();

    const TableCore& Table() const override { return HrData::Table().Core(); }
    bool Read(std::uint32_t record) override;
    std::uint32_t ReadNext(std::uint32_t after, const char* where) override;
    bool Refresh(std::uint32_t record) override;
    std::uint32_t Insert(std::uint32_t record) override;
    bool Update(std::uint32_t record) override;
    void MarkStored(RollbackActions& onRollback) override;
    bool IsChanged() const override;
    void Undo() override;
    void Clear() override { Read(0); }
    const ListRecord* Common() const override { return nullptr; }
    ListRecord* EditCommon() override { return nullptr; }

private:
    const HrData& Get() const;

    std::uint32_t m_record = 0;
    mutable std::vector<HrData> m_now; // empty until first used, then one element
    std::vector<HrData> m_read;        // empty while nothing was changed
};

#pragma GCC visibility pop
