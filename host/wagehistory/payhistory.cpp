#include "host/wagehistory/payhistory.h"

#include "host/storehost/recordtable.h"
#include "host/storehost/rows.h"

namespace {

const RecordTable<PayHistoryRow>& History() {
    static const RecordTable<PayHistoryRow> table(
        "pay_history",
        {
            FieldOf("type", &PayHistoryRow::type, Col::HistoryType),
            FieldOf("record", &PayHistoryRow::record, Col::HistoryRecord),
            FieldOf("confirmation_code", &PayHistoryRow::confirmationCode, Col::ConfirmationCode),
            FieldOf("status", &PayHistoryRow::status, Col::HistoryStatus),
            FieldOf("status_message", &PayHistoryRow::statusMessage, Col::HistoryStatusMessage),
            FieldOf("server_timestamp", &PayHistoryRow::serverTimestamp, Col::ServerTimestamp),
            FieldOf("submit_method", &PayHistoryRow::submitMethod, Col::SubmitMethod),
            FieldOf("error_code", &PayHistoryRow::errorCode, Col::ErrorCode).NullWhenZero(),
            FieldOf("error_message", &PayHistoryRow::errorMessage, Col::ErrorMessage),
            FieldOf("error_help_text", &PayHistoryRow::errorHelpText, Col::ErrorHelpText),
            FieldOf("agency_ack_num", &PayHistoryRow::agencyAckNum, Col::AgencyAckNumber),
            FieldOf("rules_ident", &PayHistoryRow::rulesIdent),
        },
        {"record"});
    return table;
}

[[maybe_unused]] const bool known = [] {
    RowSource rows{.from = "pay_history h", .record = "h.rec", .kinds = {{RowKind::PayHistory, ""}}};
    rows.Add(History().Core(), "h");
    RegisterRows(std::move(rows));
    return true;
}();

} // namespace

Util::Status DMPayHistory::IDBPayHistory::Add(void*) const {
    return History().Insert(m_row) != 0 ? Util::Status::GetSucceeded() : Util::Status::GetFailed();
}
