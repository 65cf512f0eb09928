#include "host/wagehistory/payhistory.h"

#include "host/storehost/recordtable.h"
#include "host/storehost/rows.h"

namespace {

const RecordTable<PayHistoryRow>& History() {
    static const RecordTable<PayHistoryRow> table(
        "pay_history",
        {
            FieldOf("type", &PayHistoryRow::type, 0x480),
            FieldOf("record", &PayHistoryRow::record, 0x4FA),
            FieldOf("confirmation_code", &PayHistoryRow::confirmationCode, 0x12F),
            FieldOf("status", &PayHistoryRow::status, 0x643),
            FieldOf("status_message", &PayHistoryRow::statusMessage, 0x645),
            FieldOf("server_timestamp", &PayHistoryRow::serverTimestamp, 0x5A4),
            FieldOf("submit_method", &PayHistoryRow::submitMethod, 0x660),
            FieldOf("error_code", &PayHistoryRow::errorCode, 0x218).NullWhenZero(),
            FieldOf("error_message", &PayHistoryRow::errorMessage, 0x21A),
            FieldOf("error_help_text", &PayHistoryRow::errorHelpText, 0x219),
            FieldOf("agency_ack_num", &PayHistoryRow::agencyAckNum, 0x5D),
            FieldOf("rules_ident", &PayHistoryRow::rulesIdent),
        },
        {"record"});
    return table;
}

[[maybe_unused]] const bool known = [] {
    RowSource rows{.from = "pay_history h", .record = "h.rec", .kinds = {{251, ""}}};
    rows.Add(History().Core(), "h");
    RegisterRows(std::move(rows));
    return true;
}();

} // namespace

Util::Status DMPayHistory::IDBPayHistory::Add(void*) const {
    return History().Insert(m_row) != 0 ? Util::Status::GetSucceeded() : Util::Status::GetFailed();
}
