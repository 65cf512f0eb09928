#pragma once
// A running exchange needs a PIN, decisions and displays from its caller: the Send Center, a wizard, or a background
// send. It requests them with numbered messages, which go to the caller's handler.
//
// A parameter is the address of a variable of the sender, which the handler reads or writes its result to:
//
//     const Util::TString server = ..., here = ...;
//     COLSMessage message(OLSMessage::TimeMismatch);
//     message.AddParam(OLSParam::ServerTime, &server);
//     message.AddParam(OLSParam::LocalTime, &here);
//     const bool confirmed = handler->HandleMessage(&message) != nullptr;
#include "api.h"

#include <cstdint>
#include <map>

// Message IDs. Each is named after the operation of COLSMessageHandler that handles it.
namespace OLSMessage {
enum : std::uint32_t {
    WarnInsufficientFunds = 1,
    WarnRestrictedPayments = 2, // some payments are too old to be sent
    WarnPrevQtrPayments = 4,
    WarnLateVendorPayment = 5,   // payroll is late too; the handler returns non-null if the user confirms
    WarnLateVendorDDPayment = 6, // the handler returns non-null if the user confirms
    WarnLatePayroll = 7,         // the handler returns non-null if the user confirms
    CantCreatePayrollQueue = 8,
    UpdatePayrollInstructMsg = 9, // the download of payroll updates failed
    PromptForLiability = 10,      // the handler returns the account if the user chose one
    ForceCloseSendCenter = 11,
    RecordVendorResponse = 12,
    LaunchForegroundDownload = 13,
    ResponseDataChanged = 14,
    GetPin = 15,
    GetProgressDialogSettings = 16,
    TimeMismatch = 17, // the handler returns non-null if the clock may be set
};
} // namespace OLSMessage

// Parameter numbers by message, with the type of the sender's variable. The handler writes those marked "out".
namespace OLSParam {
enum : std::int32_t {
    // WarnInsufficientFunds
    Balance = 1,      // TString
    AccountName = 2,  // TString
    AmountNeeded = 3, // TString

    // WarnRestrictedPayments
    RequestSummary = 1, // CPayrollDataRequestSummary

    // WarnLateVendorPayment, WarnLateVendorDDPayment
    CutoffDate = 1, // DateType32

    // WarnLatePayroll
    TaxesLate = 1,         // uint8
    DirectDepositLate = 2, // uint8
    EarliestLateDate = 3,  // DateType32

    // UpdatePayrollInstructMsg
    DownloadError = 1, // int16, the low half of the result

    // PromptForLiability
    LiabilityAccount = 1, // CAccnt, out

    // ForceCloseSendCenter
    MustClose = 1, // uint8

    // RecordVendorResponse
    VendorTitle = 1,  // TString
    VendorReport = 2, // TString

    // LaunchForegroundDownload
    DownloadResult = 1, // int32, out

    // ResponseDataChanged
    ResponseGroup = 1,  // uint32
    ResponseDetail = 2, // uint32
    ResponseIndex = 3,  // int16
    WantsNextIndex = 4, // uint8, out

    // GetPin
    PinBuffer = 1, // char array, out
    PinLimit = 2,  // uint32, the length without the terminator
    PinGiven = 3,  // uint8, out

    // GetProgressDialogSettings
    ProgressHidden = 1, // uint8, out
    HiddenSeconds = 2,  // int64, out

    // TimeMismatch
    ServerTime = 1, // TString
    LocalTime = 2,  // TString
};
} // namespace OLSParam

class PAYROLL_API COLSMessage {
public:
    explicit COLSMessage(std::uint32_t id) : m_id(id) {}
    virtual ~COLSMessage() = default;

    std::uint32_t GetID() const { return m_id; }
    // A parameter that is already set keeps its value.
    void AddParam(std::int32_t number, std::int64_t value) { m_params.emplace(number, value); }
    template <class T>
    void AddParam(std::int32_t number, T* variable) {
        AddParam(number, reinterpret_cast<std::int64_t>(variable));
    }
    void* GetParam(std::int32_t number) const; // null when absent
    template <class T>
    T* GetParam(std::int32_t number) const {
        return static_cast<T*>(GetParam(number));
    }
    const std::map<std::int32_t, std::int64_t>& GetParams() const { return m_params; }

private:
    std::uint32_t m_id;
    std::map<std::int32_t, std::int64_t> m_params;
};

// The base handler logs every message and returns null.
class PAYROLL_API COLSMessageHandler {
public:
    virtual ~COLSMessageHandler() = default;
    virtual void* HandleMessage(COLSMessage* message); // dispatches by ID; returns null for an unknown ID

    virtual void* HandleWarnInsufficientFunds(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleCantCreatePayrollQueue(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleUpdatePayrollInstructMsg(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleWarnRestrictedPayments(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandlePromptForLiability(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleWarnPrevQtrPayments(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleWarnLateVendorPayment(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleWarnLateVendorDDPayment(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleWarnLatePayroll(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleForceCloseSendCenter(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleRecordVendorResponse(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleLaunchForegroundDownload(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleResponseDataChanged(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleGetPin(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleGetProgressDialogSettings(COLSMessage* message) { return LogOnly(message); }
    virtual void* HandleTimeMismatch(COLSMessage* message) { return LogOnly(message); }

    void LogMessage(const COLSMessage* message) const; // never logs the PIN
    // Asks the user whether the clock may be set. Returns null for no.
    void* DisplayTimeMisMatchDialogs(COLSMessage* message) const;

protected:
    void* LogOnly(const COLSMessage* message) const {
        LogMessage(message);
        return nullptr;
    }
};

// Returns the value of a parameter, or a default value if the sender did not pass it.
template <class T>
T ValueOf(const COLSMessage& message, std::int32_t number) {
    const T* const value = message.GetParam<const T>(number);
    return value ? *value : T();
}

// Writes to an output parameter, if the sender passed it.
template <class T>
void SetOutParam(const COLSMessage& message, std::int32_t number, T value) {
    if (T* const out = message.GetParam<T>(number)) *out = value;
}
