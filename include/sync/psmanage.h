#pragma once
// The synchronisation with the payroll service during one exchange: what the upload carries, what the service has
// taken of it, and what comes back into the company file. Lives as long as the payroll queue that owns it.
#include "host/hostbase/dates.h"
#include "host/ofxmodel/string.h"
#include "host/wagecalc/compliance.h"
#include "include/api.h"
#include "include/exchange/psstat.h"

#include <cstdint>
#include <vector>

class COfxPayrollQueue;
class CPayrollEmployee;
class OEDirectDepositStatus;
class OEPayrollRq;
class OEPayrollRs;
class OEPayrollUpdateRs;
class OETaxServiceStatus;

class PAYROLL_API CPayrollServiceManager {
public:
    explicit CPayrollServiceManager(COfxPayrollQueue* queue) : m_pQueue(queue) {}
    CPayrollServiceManager(const CPayrollServiceManager&) = delete;
    CPayrollServiceManager& operator=(const CPayrollServiceManager&) = delete;

    // Fills the request and locks what it sends. False = a record could not be had, and nothing may be sent.
    bool AddOfxUploadData(OEPayrollRq* request);
    void MarkUploadDataPending(); // just before the post
    // What the service has taken; 1 and 2 are good.
    PSStatErrCode ConfirmUploadData(OEPayrollRq* sent, OEPayrollUpdateRs* response, OEPayrollRs* payroll,
                                    bool responseValid, bool serverError);
    // Applies what the service sends back; 1 and 2 are good. `noService` = neither service is in use.
    PSStatErrCode UpdateVXData(OEPayrollUpdateRs* response, std::uint8_t downloadOption, bool& noService);

    PSStatErrCode UpdateDirectDepositStatus(const OEDirectDepositStatus* status, OEString& message);
    PSStatErrCode UpdateTaxServiceStatus(const OETaxServiceStatus* status, OEString& message);
    bool UpdateTokenAndIds(OEPayrollUpdateRs* response, bool raiseLocalIds);

    // Validated before the upload; null = none.
    const std::vector<VXComplianceItemSettingGroup>*
    FindEmployeeComplianceSettings(const CPayrollEmployee& employee) const;

    // Options of the upload, set by the payroll data item.
    std::uint8_t m_bDataItemFlag1 = 0;
    std::uint8_t m_bDataItemFlag2 = 0;
    std::uint8_t m_bSendTaxReady = 0;
    DateType32 m_dtFileQuarterStart;
    // Options of the send.
    std::uint8_t m_bUpdateFlag1 = 0;
    std::uint8_t m_bUpdateFlag2 = 0;
    std::uint8_t m_bDisasterRecovery = 0;
    std::int32_t m_hrStatus = 0; // negative = the upload could not be built
    std::uint8_t m_bDownloading = 0; // the service's data is being applied to the company file
    // What a download leaves alone.
    std::uint8_t m_bSkipPayrollTxs = 0;
    std::uint8_t m_bSkipPaycheckMods = 0;
    std::uint8_t m_bSkipCompanyInfo = 0;
    std::uint8_t m_bSkipEmployees = 0;
    std::uint8_t m_bSkipPayrollItems = 0;

private:
    PSStatErrCode UpdateServiceStatuses(const OEPayrollUpdateRs& response, OEString& message);

    COfxPayrollQueue* m_pQueue;
};

PAYROLL_API CPayrollServiceManager* GetActivePayrollServiceManager(); // null while there is no exchange
