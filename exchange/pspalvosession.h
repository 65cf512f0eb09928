#pragma once
// The session of a send, from the Send Center or in the background: sends the payroll queue, then the payments to
// vendors. While it exists, the queue and its items report into its status log.
#include "exchange/payprogd.h"

class COfxPayrollQueue;

class PSPalvoSession : public PSSessionBase {
public:
    explicit PSPalvoSession(COfxPayrollQueue* queue);
    ~PSPalvoSession() override;
    PSPalvoSession(const PSPalvoSession&) = delete;
    PSPalvoSession& operator=(const PSPalvoSession&) = delete;

    void SetStartTransDesc() override;
    void SetEndTransDesc() override;
    void SetWindowTitle() override;
    bool RunSession() override;
    void ShowStatusMessage() override;

    static PSPalvoSession* _pPaySession; // the current one, or null

private:
    struct VendorPayments;

    bool SendEverything();
    bool SendPayroll();
    VendorPayments CollectVendorPayments();
    bool MaySendVendorPayments();
    // Both record the vendor status, and return false if the Send Center must close.
    bool SendVendorPayments(const VendorPayments& waiting);
    bool MapVendorPaymentError(std::int32_t result);

    COfxPayrollQueue* m_queue; // not owned
    bool m_vendorPaymentsPending = false;
};
