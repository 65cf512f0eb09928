#pragma once
// The status log of one exchange with the payroll service. Each step records there how it went: which step it was,
// what kind of error, a code, and texts for the user. At the end the session shows what was recorded last.
//
//     session->SetStatus(6, 2, code, "", details);
//     return PSStatusLog::IsStatusOK(code); // not the answer of SetStatus: that is true for a code that stays
#include "api.h"
#include "host/ofxmodel/codes.h"

#include <cstdint>
#include <string>

// The step: 1 opening the connection, 3 posting, 4 reading the reply, 5 building the request, 6 parsing the reply,
// 7 processing responses, 8 aborting.
using PSStatDesc = std::int32_t;

// The kind of error: 1 network, 2 reply, 3 request, 4 sign-on, 5 to 7 payroll data, 8 enrolment, 9 responses, 12 a
// whole pass, 14 gateway.
using PSStatErrKind = std::int32_t;

using PSStatErrCode = std::int32_t;
enum : PSStatErrCode {
    PSStatNothing = 0,
    PSStatSuccess = 1,
    PSStatSuccessWithText = 2, // stays until the log is cleared
    PSStatStarted = 3,
    PSStatAborted = 32, // stays likewise
    PSStatGatewayError = 36,
    PSStatIncompleteReply = 43,
    PSStatNotProcessed = 49,
    PSStatCancelled = 51,
    PSStatUnexpectedResponse = 52,
    PSStatNoResponse = 53,
    PSStatNotPrepared = 54,
};

using PSStatDisplayLevel = std::int32_t;
enum : PSStatDisplayLevel { PSShowNothing = 0, PSShowErrors = 1, PSShowAll = 2 };

class PAYROLL_API PSStatusLog {
public:
    void Clear(); // logging stays as it is

    // A null text empties what is there, an empty one keeps it; details are added to the earlier ones. Answers
    // whether the exchange is good so far, and true when a recorded code stays.
    bool SetStatus(PSStatDesc desc, PSStatErrKind kind, PSStatErrCode code, const char* info = "",
                   const char* detail = "", const char* param = "");
    void SetDD4VStatus(PSStatErrKind kind, PSStatErrCode code); // of the vendor payments

    PSStatDesc GetStatusDescription() const { return m_desc; }
    PSStatErrKind GetErrorKind() const { return m_kind; }
    PSStatErrCode GetErrorCode() const { return m_code; }
    const std::string& GetInfoString() const { return m_info; }
    const std::string& GetServerString() const { return m_server; }

    bool GetEnableLogging() const { return m_logging; }
    void EnableLogging(bool on) { m_logging = on; }
    PSStatDisplayLevel GetMsgDisplayLevel() const { return m_display; }
    void SetMsgDisplayLevel(PSStatDisplayLevel level) { m_display = level; }

    std::string GetMessage() const; // for the user; "" = there is nothing to say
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

    PSStatDesc m_desc = 0;
    PSStatErrKind m_kind = 0;
    PSStatErrCode m_code = PSStatNothing;
    PSStatErrKind m_vendorKind = 0;
    PSStatErrCode m_vendorCode = PSStatNothing;
    std::string m_info;
    std::string m_server;
    std::string m_param;
    bool m_logging = false;
    PSStatDisplayLevel m_display = PSShowAll;
};
