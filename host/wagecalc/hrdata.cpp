#include "host/wagecalc/hrdata.h"

#include "host/hostbase/texts.h"

#include <cstring>
#include <iterator>

const RecordTable<HrData>& HrData::Table() {
    static const RecordTable<HrData> table("employee_hr", {FieldOf("bytes", &HrData::bytes)});
    return table;
}

namespace {
const bool known = (HrData::Table(), true);

// Where the fields of the block begin, in the order of the data dictionary's positions, and the end of the last one.
constexpr std::size_t fieldStarts[] = {
    0,   8,   12,  16,  20,  24,  28,  36,  78,  120, 142, 164, 196, 228, 270, 367, 399,  431,
    473, 548, 552, 556, 560, 564, 568, 572, 576, 580, 584, 588, 592, 596, 600, 624, 2504, sizeof(HrData)};
} // namespace

const HrData& HrPart::Get() const {
    if (m_now.empty()) {
        HrData data;
        if (m_record != 0) HrData::Table().Load(m_record, data);
        m_now.push_back(data);
    }
    return m_now.front();
}

HrData& HrPart::Edit() {
    Get();
    if (m_read.empty()) m_read = m_now;
    return m_now.front();
}

std::string_view HrPart::Text(HrText field) const {
    const char* text = Get().bytes.data() + field.position;
    return {text, strnlen(text, field.size)};
}

void HrPart::SetText(HrText field, std::string_view text) {
    char* at = Edit().bytes.data() + field.position;
    std::memset(at, 0, field.size);
    CopyText(at, field.size, text);
}

std::int32_t HrPart::Number(std::uint16_t position) const {
    std::int32_t number;
    std::memcpy(&number, Get().bytes.data() + position, sizeof number);
    return number;
}

bool HrPart::Read(std::uint32_t record) {
    m_record = record;
    m_now.clear();
    m_read.clear();
    return true;
}

std::uint32_t HrPart::ReadNext(std::uint32_t, const char*) {
    return 0; // this table is never iterated
}

// Merges whole fields: a text must not mix the letters of two users.
bool HrPart::Refresh(std::uint32_t record) {
    if (m_read.empty()) return Read(record);
    HrData fresh;
    HrData::Table().Load(record, fresh);
    for (std::size_t i = 1; i < std::size(fieldStarts); ++i) {
        const std::size_t start = fieldStarts[i - 1], size = fieldStarts[i] - start;
        char* const mine = m_now.front().bytes.data() + start;
        if (std::memcmp(mine, m_read.front().bytes.data() + start, size) == 0)
            std::memcpy(mine, fresh.bytes.data() + start, size);
    }
    m_read.front() = fresh;
    return true;
}

std::uint32_t HrPart::Insert(std::uint32_t record) {
    // Loads a blank block now, so that it is never read under a number that a rollback may give to another employee.
    Get();
    m_record = record;
    return IsChanged() ? HrData::Table().Insert(m_now.front(), record) : record;
}

bool HrPart::Update(std::uint32_t record) {
    if (!IsChanged()) return true;
    if (!HrData::Table().Exists(record)) return HrData::Table().Insert(m_now.front(), record) != 0;
    return HrData::Table().Update(record, m_read.front(), m_now.front());
}

void HrPart::MarkStored(RollbackActions& onRollback) {
    if (IsChanged()) {
        onRollback.Add([this, before = m_read, written = m_now] {
            if (m_now.empty()) m_now = written;
            m_read = before;
        });
    }
    m_read.clear();
}

bool HrPart::IsChanged() const { return !m_read.empty() && m_read.front().bytes != m_now.front().bytes; }

void HrPart::Undo() {
    if (m_read.empty()) return;
    m_now = m_read;
    m_read.clear();
}
