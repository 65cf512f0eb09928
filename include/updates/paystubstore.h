#pragma once
// The paystub messages that wait for the workflow: one blob in the company file for each paycheck, which every event
// replaces. A paycheck is named by the record number of its transaction; 0 is ignored.
//
// The functions that store or delete always return false, which does not mean that they failed.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/wagecalc/paycheckevent.h"

#include <cstdint>
#include <vector>

class FOTxlTag;

// Call these after the paycheck was written, in the same host transaction. If it cannot be read, its message stays.
PAYROLL_API std::uint8_t SvcMsgSaveMaster(PAYCHECK_EVENT_TYPE event, std::int32_t paycheck);
PAYROLL_API std::uint8_t SvcMsgSaveForExport(PAYCHECK_EVENT_TYPE event, std::int32_t paycheck);
// Replaces the message with a short one whose status is "deleted". The event is not used.
PAYROLL_API std::uint8_t SvcMsgDeleteThisMessage(PAYCHECK_EVENT_TYPE event, std::int32_t paycheck,
                                                 std::int32_t createTime, std::int32_t modTime);
// Stores an "updated" message for each checked row. Shows the working dialog.
PAYROLL_API std::uint8_t SvcMsgRebuildPaystubs(FOTxlTag* list);

PAYROLL_API std::uint8_t SvcMsgIsPaystubToSend();
PAYROLL_API Util::TString SvcMsgGetPaystubIDList(); // "12,15,40"
// Returns false if there is no message or it cannot be read. Then, and for an empty message, `message` is unchanged.
PAYROLL_API std::uint8_t SvcMsgReadThisMessage(std::int32_t paycheck, Util::TString& message);
// Leaves the messages that another user has stored since this process's last list, or has changed since it read them.
// Without a list in this company, or after an empty one, it deletes all.
PAYROLL_API std::uint8_t SvcMsgDeleteAllPaystubIDList();

// For those who look at the messages without collecting them: these two have no effect on a later deletion.
std::vector<std::int32_t> WaitingPaystubs();
bool ReadWaitingPaystub(std::int32_t paycheck, Util::TString& message);
