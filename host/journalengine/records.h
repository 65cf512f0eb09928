#pragma once
// A transaction as it is stored: one header row and its lines. Every other representation of a transaction (stored
// lines, edit buffers, transaction objects, queries) is built on these two structs.
#include "host/corekit/baltype.h"
#include "host/corekit/timetype.h"
#include "host/hostbase/storeddate.h"
#include "host/journalengine/views.h"
#include "host/storehost/recordtable.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

// The status of a vendor payment by direct deposit.
enum VendorDepositStatus : std::int32_t {
    VendorDepositToSend = 0,
    VendorDepositSent = 1,
    VendorDepositCountedOnly = 2,
    VendorDepositVoidToSend = 3,
    VendorDepositFeeCheck = 4,
};

struct TransRecord {
    TViewType view = TVIEW_NONE;
    std::int32_t recordKind = 0;
    DateType32 date;
    DateType32 payPeriodBegin, payPeriodEnd;
    DateType32 thruDate;
    DateType32 payrollDate;      // the date that decides the period; computed when the header is stored
    std::uint32_t payee = 0;     // line 0's name, kept here too so that it can be searched
    std::uint32_t timeStamp = 0; // creation, host seconds
    std::uint32_t modTime = 0;
    std::string document; // check, reference or document number
    bool toBePrinted = false;
    std::uint32_t payrollServiceID = 0;
    bool onService = false;
    OnlineStateType onlineState = 0;
    std::uint8_t payrollEverSent = 0;
    bool isVoid = false;
    bool isDraft = false;
    bool cancelledRun = false;
    TimeType sickAccrued, vacationAccrued;
    bool markingExempt = false;
    bool accountNotFound = false;

    bool vendorDirectDeposit = false;
    std::int32_t directDepositStatus = VendorDepositToSend;
    std::string directDepositGuid;
    std::int32_t bankAccountId = 0;

    std::uint32_t efpServerId = 0;
    std::string ePayStatus;
    BalType ePayAmount, ePayOtherAmount;
    std::string paymentReasonCode;
    bool ePaySubmit = false;
    std::uint32_t ePayRules = 0;
};

struct LineRecord {
    std::uint32_t trans = 0;
    std::int32_t position = 0; // 0 = the transaction's own line
    std::uint32_t name = 0;
    std::uint32_t employee = 0; // computed when stored: the name if it is an employee, else line 0's
    std::uint32_t account = 0;
    std::uint32_t payItem = 0;
    std::uint8_t major = 0, minor = 0;
    std::uint8_t hasPayItem = 0;
    std::uint8_t isBeginBal = 0;
    std::int8_t cleared = 0;
    DateType32 reconcileDate;
    LiabAdjustTypeType liabAdjustType = 0;
    BalType amount;
    BalType wageBase, incomeSubjectToTax, tipsWageBase;
    BalType quantity;
    TimeType hours;
    BalType rate;
    std::uint32_t payClass = 0;
    std::string memo;
    std::uint32_t customerJob = 0, serviceItem = 0, workersCompCode = 0;
    std::uint8_t expensesByJob = 0;
    BalType ytdBefore; // year to date before this paycheck

    std::string ddAccountName, ddRoutingNumber, ddAccountNumber;
    std::int16_t ddAccountKind = 0;
};

const RecordTable<TransRecord>& TransTable();
const RecordTable<LineRecord>& LineTable();

// Returns the date that decides a transaction's period: the through date if the view has one and it is set, otherwise
// the transaction date.
DateType32 PayrollDateOf(const TransRecord& record);

#pragma GCC visibility pop
