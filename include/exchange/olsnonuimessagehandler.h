#pragma once
// Answer the questions of sends in the background, where nobody sits before the Send Center.
#include "exchange/olsmessagehandler.h"

// Late payments go, nothing is downloaded or shown, and the service is asked without a PIN.
class PAYROLL_API BackgroundMessageHandler : public COLSMessageHandler {
public:
    void* HandleWarnLateVendorPayment(COLSMessage* message) override;
    void* HandleWarnLateVendorDDPayment(COLSMessage* message) override;
    void* HandleWarnLatePayroll(COLSMessage* message) override;
    void* HandleLaunchForegroundDownload(COLSMessage* message) override;
    void* HandleResponseDataChanged(COLSMessage* message) override;
    void* HandleGetPin(COLSMessage* message) override;
};

// Of companies without direct deposit: the progress form is shown.
class PAYROLL_API COLSNonDDMessageHandler : public BackgroundMessageHandler {
public:
    void* HandleGetProgressDialogSettings(COLSMessage* message) override;
    void* HandleTimeMismatch(COLSMessage* message) override { return DisplayTimeMisMatchDialogs(message); }
};

// Of usage data: hidden unless it takes long. A wrong clock ends the send.
class PAYROLL_API COLSDataUsageMessageHandler : public BackgroundMessageHandler {
public:
    void* HandleCantCreatePayrollQueue(COLSMessage* message) override;
    void* HandleGetProgressDialogSettings(COLSMessage* message) override;
};

// The same where the user is to hear of errors, and may mend the clock.
class PAYROLL_API COLSDataUsageErrorMessageHandler : public COLSDataUsageMessageHandler {
public:
    void* HandleTimeMismatch(COLSMessage* message) override { return DisplayTimeMisMatchDialogs(message); }
};
