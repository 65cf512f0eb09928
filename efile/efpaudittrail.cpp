#include "efile/efpaudittrail.h"

#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/select.h"

#include <algorithm>
#include <optional>
#include <string>

namespace EFP {
namespace {

using Data = EFPAuditTrail::Data;
using LiabilityPayment::EFPHistoryType;

struct TextColumn {
    ColumnId column;
    Util::TString Data::*member;
};
constexpr TextColumn textColumns[] = {
    {Col::ConfirmationCode, &Data::confirmationCode},
    {Col::HistoryStatus, &Data::status},
    {Col::HistoryStatusMessage, &Data::statusMessage},
    {Col::SubmitMethod, &Data::submitMethod},
    {Col::ErrorCode, &Data::errorCode},
    {Col::ErrorMessage, &Data::errorMessage},
    {Col::ErrorHelpText, &Data::errorHelpText},
    {Col::AgencyAckNumber, &Data::agencyAckNumber},
};

std::string FormatServerTimestamp(std::uint32_t seconds) {
    constexpr std::int32_t firstYear = 1900;
    const std::tm time = SystemTimeAndTimeTConverter::gmtime(seconds);
    return Util::FormatText("%4.4d%2.2d%2.2d%2.2d%2.2d%2.2d.000", time.tm_year + firstYear, time.tm_mon + 1,
                            time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec);
}

// Starts a query whose first two columns are the record number and the timestamp.
DQEWrapper HistoryQuery(EFPHistoryType type) {
    DQEWrapper query = DQE::Select({RowKind::PayHistory}, {Col::HistoryRecord, Col::ServerTimestamp}, true);
    query.SetStatement(Col::HistoryType, SelectOp::Equal, type);
    query.SetSorting(Col::ServerTimestamp, DQE::Ascending);
    return query;
}

// Returns nullopt if the query fails.
std::optional<std::list<Data>> GetAuditTrailQuery(EFPHistoryType type, std::uint32_t record,
                                                  EFPAuditTrail::ResultSet set) {
    DQEWrapper query = HistoryQuery(type);
    for (const TextColumn& text : textColumns) query.SetSelect(text.column);
    query.SetStatement(Col::HistoryRecord, SelectOp::Equal, record);
    if (set == EFPAuditTrail::ErrorEntries) query.SetStatement(Col::ErrorCode, SelectOp::IsNot, "NULL");
    if (!query.DoQuery().Succeeded()) return std::nullopt;

    std::list<Data> entries;
    for (bool row = query.First(); row; row = query.Next()) {
        Data& entry = entries.emplace_back();
        std::int32_t column = 0;
        entry.historyType = type;
        entry.recordId = query.GetUnsignedLong(column++);
        entry.serverTimestamp = SystemTimeAndTimeTConverter::timestamp(query.GetText(column++));
        for (const TextColumn& text : textColumns) entry.*text.member = query.GetText(column++);
    }
    return entries;
}

bool SameContent(const Data& a, const Data& b) {
    return a.serverTimestamp == b.serverTimestamp &&
           std::ranges::all_of(textColumns, [&](const TextColumn& text) { return a.*text.member == b.*text.member; });
}

} // namespace

Util::Status EFPAuditTrail::WriteAuditTrailToDb(const Data& entry) {
    m_history.SetPayrollHistoryTypeId(static_cast<std::int16_t>(entry.historyType));
    m_history.SetConfirmationCode(entry.confirmationCode);
    m_history.SetStatus(entry.status);
    m_history.SetStatusMessage(entry.statusMessage);
    m_history.SetServerTimestamp(FormatServerTimestamp(entry.serverTimestamp));
    m_history.SetSubmitMethod(entry.submitMethod);
    m_history.SetVxRecordNumberId(entry.recordNumber);
    m_history.SetRulesIdent(entry.rulesIdentifier);
    m_history.SetErrorCode(entry.errorCode);
    m_history.SetErrorMessage(entry.errorMessage);
    m_history.SetErrorHelpText(entry.errorHelpText);
    m_history.SetAgencyAckNum(entry.agencyAckNumber);
    return m_history.Add();
}

HRESULT EFPAuditTrail::CreateAuditTrailEntry(Data entry) {
    return WriteAuditTrailToDb(entry).Succeeded() ? S_OK : E_FAIL;
}

HRESULT EFPAuditTrail::CreateResponseEntries(const Data& entry, const IEFPTransactionErrorListAdapter& errors) {
    std::optional<std::list<Data>> stored = GetAuditTrailQuery(entry.historyType, entry.recordNumber, AllEntries);
    if (!stored) return E_FAIL;
    for (std::int32_t i = 0; i < std::max(errors.GetCount(), 1); ++i) {
        IEFPTransactionErrorAdapter error; // stays empty if there is none or it cannot be fetched
        errors.Item(i, error);
        Data row = entry;
        row.errorCode = error.code;
        row.errorMessage = error.message;
        row.errorHelpText = error.helpText;
        const auto same = std::ranges::find_if(*stored, [&](const Data& old) { return SameContent(old, row); });
        if (same != stored->end()) {
            stored->erase(same); // a response may hold the same error twice
        } else if (const HRESULT result = CreateAuditTrailEntry(row); FAILED(result)) {
            Log::Information("Error creating audit trail entry");
            return result;
        }
    }
    return S_OK;
}

std::list<Data> EFPAuditTrail::GetAuditTrail(EFPHistoryType type, std::uint32_t record) const {
    return GetAuditTrailQuery(type, record, AllEntries).value_or(std::list<Data>());
}

std::list<Data> EFPAuditTrail::GetAuditTrailErrors(EFPHistoryType type, std::uint32_t record) const {
    return GetAuditTrailQuery(type, record, ErrorEntries).value_or(std::list<Data>());
}

std::int32_t EFPAuditTrail::GetAuditTrailTimestamps(std::vector<AuditTimestampRec>& records, EFPHistoryType type) {
    if (records.empty()) return 0;
    std::string ids;
    for (AuditTimestampRec& record : records) {
        ids += (ids.empty() ? "(" : ",") + std::to_string(record.taxFormId);
        record.timestamp = 0;
    }
    DQEWrapper query = HistoryQuery(type);
    query.SetStatement(Col::HistoryRecord, SelectOp::In, ids + ")");
    if (!query.DoQuery().Succeeded()) return 0;

    std::int32_t count = 0;
    for (bool row = query.First(); row; row = query.Next()) { // oldest first
        const auto record = std::ranges::find(records, query.GetInt(0), &AuditTimestampRec::taxFormId);
        if (record == records.end()) {
            Log::Severe(
                "GetAuditTrailTimestamps query returned a taxFormId that was not requested: %d", query.GetInt(0));
        } else if (record->timestamp == 0) {
            record->timestamp = SystemTimeAndTimeTConverter::timestamp(query.GetText(1));
            if (record->timestamp != 0) ++count;
        }
    }
    if (count != std::ssize(records))
        Log::Severe("GetAuditTrailTimestamps query did not return some requested taxFormIds.");
    return count;
}

} // namespace EFP
