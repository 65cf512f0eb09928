#pragma once
// Codes and results of the OFX objects. All are plain numbers, so that unknown values pass through.
#include <cstdint>

using OETagID = std::uint32_t; // the number of an element; OE_ID_... in tags.h

using OEFederalTaxPaymentFrequency = std::uint16_t;
using OEFederalTax = std::uint16_t;
using OEPayrollItemSpecialType = std::uint16_t;
using OEStateTax = std::uint16_t;
using OETaxFormLine = std::uint16_t;

using OEPayrollTxType = std::uint16_t;
enum : OEPayrollTxType {
    OECarryOverTx = 0,
    OEPriorPaymentTx = 1,
    OELiabilityAdjustmentTx = 2,
    OELiabilityCheckTx = 3,
    OERefundTx = 4,
    OEDirectDepositTx = 5,      // the notice of a returned deposit
    OEOtherDirectDepositTx = 6, // the notice of a credit
    OETransferTx = 7,
};

enum OEPayCheckType : std::uint16_t { OERegularPayCheck = 0, OEOpeningBalancePayCheck = 1 };

// The state of a company's direct deposit or tax service.
enum OEServiceMode : std::uint16_t {
    OEModeNone = 0,
    OEModeApplied = 1,
    OEModeActive = 2,
    OEModeTerminated = 3,
    OEModeVerified = 4,
};

// The severity and the code of a response's status.
enum OESeverity : std::uint16_t { OESeverityInfo = 0, OESeverityWarning = 1, OESeverityError = 2 };
enum OEStatusCode : std::int32_t {
    OEStatusSuccess = 0,
    OEStatusEnrollmentRefused = 3,
    OEStatusSignOnRefused = 101,
    OEStatusGeneralError = 2000,
    OEStatusInvalidAccount = 2001,
    OEStatusAccountError = 2002,
    OEStatusAccountNotFound = 2003,
    OEStatusAccountClosed = 2004,
    OEStatusAccountNotAuthorized = 2005,
    OEStatusDateTooEarly = 2014,
    OEStatusDateTooLate = 2015,
    OEStatusAlreadyPaid = 2016,
    OEStatusAlreadyCancelled = 2017,
    OEStatusUnknownRecord = 2018,
    OEStatusInvalidDate = 2020,
    OEStatusVersionTooOld = 2021,
    OEStatusOutOfDate = 6501,
    OEStatusInvalidSignOn = 15500,
    OEStatusUserIDInUse = 15501,
    OEStatusPinLocked = 15502,
};

using OEBuildStatus = std::int32_t;
enum : OEBuildStatus {
    OEBuildGood = 0,
    OEBuildNoMemory = 1,
    OEBuildUnknownTag = 2, // an object without a known tag
    OEBuildForced = 3,     // only when a test forces it
};

using OEParseStatus = std::int32_t;
enum : OEParseStatus {
    OEParseGood = 0,
    OEParseNoOfx = 1,  // no OFX block
    OEParseCutOff = 2, // the text ends inside an aggregate
    OEParseNoMemory = 3,
    OEParseStrayEnd = 4,       // an end tag without its start tag
    OEParseBadValue = 5,       // a value that its kind cannot read
    OEParseForced = 6,         // only when a test forces it
    OEParseUnknownSkipped = 7, // success, but unknown elements were skipped
};

using OENetStatus = std::int32_t;
enum : OENetStatus {
    OENetGood = 0,
    OENetNoConnection = 8, // or certificate refused, or time-out
    OENetReplyBroken = 10, // truncated or too long
    OENetBadAddress = 16,  // or not https
    OENetAborted = 26,
    OENetRefused = 27, // the HTTP status was not 200
};

using OEOpCode = std::int32_t; // what the connection is doing
enum : OEOpCode {
    OEOpOpening = 0,
    OEOpConnecting = 1,
    OEOpSending = 2,   // comes with the bytes so far and the total
    OEOpReceiving = 3, // likewise; a total of 0 means unknown
    OEOpWaiting = 4,
    OEOpEnded = 5,
};

using OEBuildStringCrLfOpt = std::int32_t; // line ends of a built text
enum : OEBuildStringCrLfOpt { OENoLineEnds = 0, OELineEndCrLf = 1, OELineEndLf = 2 };
