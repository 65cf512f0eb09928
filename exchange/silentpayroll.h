#pragma once
// Sends that run without the Send Center: usage data, and the payroll data of companies without direct deposit. They
// hold the company's payroll lock while they are online, and give up if another process has it.
//
// Each returns the exchange's status code: PSStatNothing if there was nothing to send, and PSStatStarted if the send
// could not start.
#include "exchange/olsnonuimessagehandler.h"
#include "exchange/onlinesendmanager.h"
#include "host/filingbridge/payrolllock.h"

#include <cstdint>
#include <memory>

std::int32_t RunSilentPayrollSend(bool useUsageDataTimeouts, bool displaySendFailure);
std::int32_t RunSilentUsageDataSend(bool useUsageDataTimeouts, bool displaySendFailure);
std::int32_t RunSilentNonDDPayrollSend();

class CSilentPayroll {
public:
    CSilentPayroll(bool usageDataOnly, bool useUsageDataTimeouts, bool displaySendFailure);

    bool HasData() const { return m_hasData; } // determined at construction
    bool Init();
    bool GoOnline(PSStatusLog& log);

private:
    bool HasDataToSend() const;

    VXPLock m_lock;
    std::unique_ptr<COLSMessageHandler> m_handler; // outlives the manager
    COnlineSendManager m_manager;
    bool m_usageDataOnly;
    bool m_hasData;
};

class CSilentNonDDPayroll {
public:
    CSilentNonDDPayroll();

    bool Init();
    bool GoOnline(PSStatusLog& log);

private:
    VXPLock m_lock;
    COLSNonDDMessageHandler m_handler;
    COnlineSendManager m_manager;
};
