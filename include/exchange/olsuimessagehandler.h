#pragma once
// Handles the messages of an exchange by asking the user. If the Send Center started the exchange, the service's
// responses are forwarded to it.
#include "exchange/olsmessagehandler.h"

class COnlinePayroll;

class PAYROLL_API COLSUIMessageHandler : public COLSMessageHandler {
public:
    explicit COLSUIMessageHandler(COnlinePayroll* owner = nullptr) : m_owner(owner) {}
    void ForgetOwner(const COnlinePayroll* owner) { // for an owner that is destroyed before this handler
        if (m_owner == owner) m_owner = nullptr;
    }

    // Sends the message to `handler`, or to a COLSUIMessageHandler if `handler` is null.
    static void* DispatchToHandler(COLSMessage* message, COLSMessageHandler* handler, COnlinePayroll* owner);

    void* HandleWarnInsufficientFunds(COLSMessage* message) override;
    void* HandleCantCreatePayrollQueue(COLSMessage* message) override;
    void* HandleUpdatePayrollInstructMsg(COLSMessage* message) override;
    void* HandleWarnRestrictedPayments(COLSMessage* message) override;
    void* HandlePromptForLiability(COLSMessage* message) override;
    void* HandleWarnPrevQtrPayments(COLSMessage* message) override;
    void* HandleWarnLateVendorPayment(COLSMessage* message) override;
    void* HandleWarnLateVendorDDPayment(COLSMessage* message) override;
    void* HandleWarnLatePayroll(COLSMessage* message) override;
    void* HandleForceCloseSendCenter(COLSMessage* message) override;
    void* HandleRecordVendorResponse(COLSMessage* message) override;
    void* HandleLaunchForegroundDownload(COLSMessage* message) override;
    void* HandleResponseDataChanged(COLSMessage* message) override;
    void* HandleGetPin(COLSMessage* message) override;
    void* HandleGetProgressDialogSettings(COLSMessage* message) override;
    void* HandleTimeMismatch(COLSMessage* message) override;

private:
    COnlinePayroll* m_owner; // may be null
};
