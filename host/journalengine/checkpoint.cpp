#include "host/journalengine/checkpoint.h"

#include "host/recordstore/element.h"
#include "host/small/statereset.h"

#include <algorithm>

namespace {
constexpr std::size_t digitsShown = 4;

std::vector<ProblemCheckpoint::Finding>& AllFindings() {
    static std::vector<ProblemCheckpoint::Finding> findings;
    return findings;
}
} // namespace

ProblemCheckpoint::ProblemCheckpoint(const char* file, std::int32_t line, const char* function, const char* signature) {
    m_place.file = file ? file : "";
    m_place.line = line;
    m_place.function = function ? function : "";
    m_place.signature = signature ? signature : "";
}

void ProblemCheckpoint::Record(const CAbstractEdListElement& record) {
    Finding finding = m_place;
    finding.kind = Kind::Record;
    finding.list = record.GetListType();
    finding.record = static_cast<std::uint32_t>(record.GetRecNum());
    AllFindings().push_back(std::move(finding));
}

void ProblemCheckpoint::ProblemFixed(std::int32_t value, std::nullptr_t) {
    AddNumbered(Kind::Fixed, static_cast<std::uint32_t>(value), {});
}

void ProblemCheckpoint::ProblemNotFixable() { AddText(Kind::NotFixable, {}); }

void ProblemCheckpoint::AddText(Kind kind, std::string text) {
    Finding finding = m_place;
    finding.kind = kind;
    finding.text = std::move(text);
    AllFindings().push_back(std::move(finding));
}

void ProblemCheckpoint::AddNumbered(Kind kind, std::uint32_t number, std::vector<std::string> values) {
    Finding finding = m_place;
    finding.kind = kind;
    finding.number = number;
    finding.values = std::move(values);
    if (number == AccountNumberTooLong) { // findings are shown and kept, so account numbers are masked
        for (std::string& value : finding.values) value.erase(0, value.size() - std::min(value.size(), digitsShown));
    }
    AllFindings().push_back(std::move(finding));
}

const std::vector<ProblemCheckpoint::Finding>& ProblemCheckpoint::Findings() { return AllFindings(); }

void ProblemCheckpoint::ClearFindings() { AllFindings().clear(); }

const StateReset stateReset(ProblemCheckpoint::ClearFindings);
