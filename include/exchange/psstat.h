#pragma once
// The status log of one exchange with the payroll service. Each step records its outcome there: which step it was,
// what kind of error, a code, and texts for the user. At the end the session shows what was recorded last.
//
//     session->SetStatus(PSStepParseReply, PSKindReply, code, "", details);
//     return PSStatusLog::IsStatusOK(code); // not the result of SetStatus, which is true after a final code
#include "api.h"
#include "host/ofxmodel/codes.h"

#include <cstdint>
#include <string>

// The step of the exchange that a status belongs to.
enum PSStatDesc : std::int32_t {
    PSStepNone = 0,
    PSStepConnect = 1,
    PSStepConnected = 2,
    PSStepPostRequest = 3,
    PSStepReadReply = 4,
    PSStepBuildRequest = 5, // also the default of a pass
    PSStepParseReply = 6,
    PSStepProcessResponses = 7,
    PSStepAbort = 8,
};

// What an error concerns. The kind chooses the first sentence of the message; 13, 15 and 17 have only a
// general one, and no name.
enum PSStatErrKind : std::int32_t {
    PSKindNone = 0,
    PSKindNetwork = 1,
    PSKindReply = 2,
    PSKindRequest = 3,
    PSKindSignOn = 4,
    PSKindConfirmation = 5,
    PSKindPayrollData = 6, // the data that the company sent
    PSKindServiceData = 7, // the data that the service sent back
    PSKindEnrollment = 8,
    PSKindResponses = 9,
    PSKindServiceIDs = 10,
    PSKindServiceStatus = 11,
    PSKindExchange = 12, // the default of a pass
    PSKindGateway = 14,
    PSKindVendorPayments = 16,
};

// The outcome of a step. It is a plain number, because some codes have a text but no name.
using PSStatErrCode = std::int32_t;
enum : PSStatErrCode {
    PSStatNothing = 0,
    PSStatSuccess = 1,
    PSStatSuccessWithText = 2, // final: stays until the log is cleared
    PSStatStarted = 3,

    // Network. The other codes from 4 to 31 represent network statuses that the host layer does not report.
    PSStatBadAddress = 8,
    PSStatNoConnection = 9,
    PSStatReplyBroken = 13,
    PSStatServerRefused = 29,
    PSStatAborted = 32, // final: stays until the log is cleared
    PSStatUnknownNetError = 33,

    // Gateway
    PSStatGatewayRefusedRequest = 34,
    PSStatGatewayRejectedClient = 35,
    PSStatGatewayError = 36,

    // Parsing the reply
    PSStatReplyNotOfx = 37,
    PSStatReplyCutOff = 38,
    PSStatParseNoMemory = 39,
    PSStatReplyStrayEndTag = 40,
    PSStatReplyBadValue = 41,
    PSStatIncompleteReply = 43,
    PSStatUnknownParseError = 44,

    // Building the request
    PSStatBuildNoMemory = 45,
    PSStatBuildUnknownTag = 46,
    PSStatBuildFailed = 47,
    PSStatUnknownBuildError = 48,

    // The queue and its items
    PSStatNotProcessed = 49,
    PSStatFileNotChanged = 50,
    PSStatCancelled = 51,
    PSStatUnexpectedResponse = 52,
    PSStatNoResponse = 53,
    PSStatNotPrepared = 54,
    PSStatClockNotSet = 55,
    PSStatDateOutOfTolerance = 56,

    // Refusals by the service
    PSStatUserIDInUse = 57,
    PSStatPinLocked = 58,
    PSStatSignOnRefused = 59,
    PSStatRequestRefused = 60,
    PSStatInvalidAccount = 61,
    PSStatAccountError = 62,
    PSStatAccountNotFound = 63,
    PSStatAccountClosed = 64,
    PSStatAccountNotAuthorized = 65,
    PSStatDateTooEarly = 66,
    PSStatDateTooLate = 67,
    PSStatAlreadyPaid = 68,
    PSStatAlreadyCancelled = 69,
    PSStatUnknownRecord = 70,
    PSStatInvalidDate = 71,
    PSStatVersionTooOld = 72,
    PSStatTokenRefused = 73,
    PSStatRefusal3002 = 74, // named after the OFX status code, which is all that the user sees
    PSStatRefusal3003 = 75,
    PSStatRefusal3004 = 76,
    PSStatRefusal3005 = 77,
    PSStatRefusal3001 = 78,
    PSStatNoUserID = 79,
    PSStatEnrollmentRefused = 80,

    // Applying a download
    PSStatCompanyInfoNotApplied = 81,
    PSStatPayrollItemsNotApplied = 82,
    PSStatEmployeesNotApplied = 83,
    PSStatPaychecksNotApplied = 84,
    PSStatTimeOffNotApplied = 85,
    PSStatPayrollTxsNotApplied = 86,
    PSStatNamesNotResolved = 87,
    PSStatNeedsSingleUser = 88,
    PSStatRecordsLocked = 89,

    // Vendor payments
    PSStatVendorPaymentsSent = 93, // payments, voids of payments, or both
    PSStatVendorPaymentsRefused = 94,
    PSStatVendorPaymentsFailed = 95,
    PSStatVendorPaymentsNotSaved = 96,
    PSStatVendorRefusal292 = 97, // named after the number that the user sees
    PSStatVendorRefusal293 = 98,

    // Sign-on check
    PSStatPinAccepted = 99,
};

using PSStatDisplayLevel = std::int32_t;
enum : PSStatDisplayLevel { PSShowNothing = 0, PSShowErrors = 1, PSShowAll = 2 };

class PAYROLL_API PSStatusLog {
public:
    void Clear(); // keeps the logging setting

    // A null text clears the stored one and an empty text keeps it; details are appended. Returns whether `code` is a
    // success. If a final code is already recorded, changes nothing and returns true.
    bool SetStatus(PSStatDesc desc, PSStatErrKind kind, PSStatErrCode code, const char* info = "",
                   const char* detail = "", const char* param = "");
    void SetDD4VStatus(PSStatErrKind kind, PSStatErrCode code); // of the vendor payments

    PSStatDesc GetStatusDescription() const { return m_desc; }
    PSStatErrKind GetErrorKind() const { return m_kind; }
    PSStatErrCode GetErrorCode() const { return m_code; }
    PSStatErrCode GetVendorErrorCode() const { return m_vendorCode; } // of the vendor payments
    const std::string& GetInfoString() const { return m_info; }
    const std::string& GetServerString() const { return m_server; }

    bool GetEnableLogging() const { return m_logging; }
    void EnableLogging(bool on) { m_logging = on; }
    PSStatDisplayLevel GetMsgDisplayLevel() const { return m_display; }
    void SetMsgDisplayLevel(PSStatDisplayLevel level) { m_display = level; }

    std::string GetMessage() const; // for the user; "" if there is nothing to show
    void ShowStatusMessage() const;
    void ShowDD4VStatusMessage() const;

    static bool IsStatusOK(PSStatErrCode code) { return code == PSStatSuccess || code == PSStatSuccessWithText; }

    static PSStatErrCode MapOEBuildToPSStat(OEBuildStatus status);
    static PSStatErrCode MapOENetToPSStat(OENetStatus status);
    static PSStatErrCode MapOEParseToPSStat(OEParseStatus status);
    static PSStatErrCode MapOFXStatusToPSStat(std::int32_t code);   // of a response's status
    static PSStatErrCode MapVOZStatusToPSStat(std::int64_t number); // of the gateway's status header

private:
    std::string LogLine(const char* detail) const;

    PSStatDesc m_desc = PSStepNone;
    PSStatErrKind m_kind = PSKindNone;
    PSStatErrCode m_code = PSStatNothing;
    PSStatErrKind m_vendorKind = PSKindNone;
    PSStatErrCode m_vendorCode = PSStatNothing;
    std::string m_info;
    std::string m_server;
    std::string m_param;
    bool m_logging = false;
    PSStatDisplayLevel m_display = PSShowAll;
};
