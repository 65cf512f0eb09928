#include "host/wagecalc/hrdata.h"

#include "host/recordstore/element.h"

#include <cstring>

const RecordTable<HrData>& HrData::Table() {
    static const RecordTable<HrData> table("employee_hr", {FieldOf("bytes", &HrData::bytes)});
    return table;
}

namespace {
const bool known = (HrData::Table(), true);
}

const HrData& HrPart::Get() const {
    if (now_.empty()) {
        HrData data;
        if (record_ != 0) HrData::Table().Load(record_, data);
        now_.push_back(data);
    }
    return now_.front();
}

HrData& HrPart::Edit() {
    Get();
    if (read_.empty()) read_ = now_;
    return now_.front();
}

std::string_view HrPart::Text(HrText field) const {
    const char* text = Get().bytes.data() + field.position;
    return {text, strnlen(text, field.size)};
}

void HrPart::SetText(HrText field, std::string_view text) {
    std::string cut = CutToWidth(text, field.size - 1);
    for (std::int32_t width = field.size - 1; cut.size() >= field.size;) cut = CutToWidth(text, --width);
    char* at = Edit().bytes.data() + field.position;
    std::memset(at, 0, field.size);
    std::memcpy(at, cut.data(), cut.size());
}

std::int32_t HrPart::Number(std::uint16_t position) const {
    std::int32_t number;
    std::memcpy(&number, Get().bytes.data() + position, sizeof number);
    return number;
}

bool HrPart::Read(std::uint32_t record) {
    record_ = record;
    now_.clear();
    read_.clear();
    return true;
}

std::uint32_t HrPart::ReadNext(std::uint32_t, const char*) {
    return 0;   // nobody walks this table
}

bool HrPart::Refresh(std::uint32_t record) {
    if (read_.empty()) return Read(record);
    HrData fresh;
    HrData::Table().Load(record, fresh);
    std::array<char, sizeof(HrData)>& mine = now_.front().bytes;
    for (std::size_t i = 0; i < mine.size(); ++i) {
        if (mine[i] == read_.front().bytes[i]) mine[i] = fresh.bytes[i];
    }
    read_.front() = fresh;
    return true;
}

std::uint32_t HrPart::Insert(std::uint32_t record) {
    Get();   // blank, and never read from a number that a rollback may give to another employee
    record_ = record;
    return IsChanged() ? HrData::Table().Insert(now_.front(), record) : record;
}

bool HrPart::Update(std::uint32_t record) {
    if (!IsChanged()) return true;
    if (!HrData::Table().Exists(record)) return HrData::Table().Insert(now_.front(), record) != 0;
    return HrData::Table().Update(record, read_.front(), now_.front());
}

void HrPart::Settle(RollbackActions& onRollback) {
    if (IsChanged()) {
        onRollback.Add([this, before = read_, written = now_] {
            if (now_.empty()) now_ = written;
            read_ = before;
        });
    }
    read_.clear();
}

bool HrPart::IsChanged() const {
    return !read_.empty() && read_.front().bytes != now_.front().bytes;
}

void HrPart::Undo() {
    if (read_.empty()) return;
    now_ = read_;
    read_.clear();
}
