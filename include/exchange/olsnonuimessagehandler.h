#pragma once
// Message handlers for background sends, which run without the Send Center.
#include "exchange/olsmessagehandler.h"

// Confirms late payments, downloads and shows nothing, and signs on without a PIN.
class PAYROLL_API BackgroundMessageHandler : public COLSMessageHandler {
public:
    void* HandleWarnLateVendorPayment(COLSMessage* message) override;
    void* HandleWarnLateVendorDDPayment(COLSMessage* message) override;
    void* HandleWarnLatePayroll(COLSMessage* message) override;
    void* HandleLaunchForegroundDownload(COLSMessage* message) override;
    void* HandleResponseDataChanged(COLSMessage* message) override;
    void* HandleGetPin(COLSMessage* message) override;
};

// For companies without direct deposit. The progress form is shown.
class PAYROLL_API COLSNonDDMessageHandler : public BackgroundMessageHandler {
public:
    void* HandleGetProgressDialogSettings(COLSMessage* message) override;
    void* HandleTimeMismatch(COLSMessage* message) override { return DisplayTimeMisMatchDialogs(message); }
};

// For usage data. The progress form is hidden unless the send takes long. A wrong clock ends the send.
class PAYROLL_API COLSDataUsageMessageHandler : public BackgroundMessageHandler {
public:
    void* HandleCantCreatePayrollQueue(COLSMessage* message) override;
    void* HandleGetProgressDialogSettings(COLSMessage* message) override;
};

// For usage data sends that show errors to the user, who may also correct the clock.
class PAYROLL_API COLSDataUsageErrorMessageHandler : public COLSDataUsageMessageHandler {
public:
    void* HandleTimeMismatch(COLSMessage* message) override { return DisplayTimeMisMatchDialogs(message); }
};
