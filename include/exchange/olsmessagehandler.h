#pragma once
// While an exchange runs it needs a PIN, decisions and displays from whoever started it: the Send Center, a wizard, or
// a send in the background. It asks through numbered messages, and the starter's handler answers.
//
// A parameter is the address of a variable of the sender, which the handler reads or writes its answer to:
//
//     const Util::TString server = ..., here = ...;
//     COLSMessage message(17);
//     message.AddParam(1, &server);
//     message.AddParam(2, &here);
//     const bool confirmed = handler->HandleMessage(&message) != nullptr;
//
//  1 the balance is too low         1 balance, 2 account, 3 needed: TString
//  2 payments are too old           1 CPayrollDataRequestSummary
//  4 paychecks of an earlier quarter
//  5 late vendor payments and more  1 cut-off: DateType32; the answer is not null when the user confirms, as in 6, 7
//  6 late vendor payments           1 cut-off: DateType32
//  7 late payroll                   1 taxes, 2 direct deposit: uint8; 3 earliest paycheck: DateType32
//  8 there is no queue
//  9 the download failed            1 low half of its result: int16
// 10 no liability account           1 CAccnt to fill, which is also the answer
// 11 the Send Center must close     1 uint8
// 12 vendor payments were answered  1 title, 2 report: TString
// 13 get payroll updates now        1 result: int32, written
// 14 a response has come in         1 group, 2 detail: uint32; 3 index: int16; 4 ask for the next index: uint8, written
// 15 the PIN                        1 buffer, 2 its length without the end: uint32; 3 given: uint8, written
// 16 settings of the progress form  1 hidden: uint8, 2 for how many seconds: int64; both written
// 17 the clock is wrong             1 the service's time, 2 this computer's: TString; not null = set it
#include "api.h"

#include <cstdint>
#include <map>

class PAYROLL_API COLSMessage {
public:
    explicit COLSMessage(std::uint32_t id) : m_id(id) {}
    virtual ~COLSMessage() = default;

    std::uint32_t GetID() const { return m_id; }
    // A number that is there already keeps its value.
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

// Answers every message with null, after logging it.
class PAYROLL_API COLSMessageHandler {
public:
    virtual ~COLSMessageHandler() = default;
    virtual void* HandleMessage(COLSMessage* message); // by the operation for its number; null when there is none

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

    void LogMessage(const COLSMessage* message) const; // never the PIN
    // Asks whether the clock may be set; null = no.
    void* DisplayTimeMisMatchDialogs(COLSMessage* message) const;

protected:
    void* LogOnly(const COLSMessage* message) const {
        LogMessage(message);
        return nullptr;
    }
};

// What the sender has there; nothing when it gave none.
template <class T>
T ValueOf(const COLSMessage& message, std::int32_t number) {
    const T* const value = message.GetParam<const T>(number);
    return value ? *value : T();
}

// Writes an answer where the sender wants it, if it does.
template <class T>
void SetAnswer(const COLSMessage& message, std::int32_t number, T value) {
    if (T* const answer = message.GetParam<T>(number)) *answer = value;
}
