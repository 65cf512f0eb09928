#pragma once
// The requests that an exchange with the payroll service is made of: signing on, enrolling, asking for an update, and
// sending payroll data. Each builds its own request, knows the response to it, and applies that to the company file.
#include "api.h"
#include "exchange/ofxqueue.h"
#include "exchange/psstat.h"
#include "exchange/queueitemtype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <memory>

class COfxPayrollQueue;
class CPayrollDataRequestSummary;
class CPayrollDataResponseSummary;
class CPayrollUpdateResponseSummary;
class OEPayrollRq;
class OEPayrollRs;
class OEPayrollUpdateRs;
class OESignOnRs;
class OEStatus;
class OESyncRq;
class PayrollDataWarningResponseSummary;
struct applyWizardData;

class PAYROLL_API COfxPayrollQueueItem : public COfxQueueItem {
public:
    bool CheckResponseReceived() override;
    bool IsSyncRequest() override;
    bool AddRequestToMessageSet(OERequest* request) override;

    virtual void ReInitRequestSummary() {}
    virtual void ReInitResponseSummary() {}
    virtual OEDataObj* GetAuxiliaryObject() { return m_auxiliary.get(); }
    virtual void SetTesting(const OEString& /*value*/) {} // a developer's setting, for the company information

protected:
    COfxPayrollQueueItem(COfxPayrollQueue& queue, PayrollServiceQueueItemType kind);
    bool UserCancelled(); // sets PSStatCancelled

    COfxPayrollQueue& m_payrollQueue;
    std::unique_ptr<OEDataObj> m_auxiliary; // for derived items; none of the library's own has one
};

class PAYROLL_API CPayrollSignOnQueueItem : public COfxPayrollQueueItem {
public:
    explicit CPayrollSignOnQueueItem(COfxPayrollQueue& queue) : COfxPayrollQueueItem(queue, SignOnQueueItem) {}

    bool BuildRequest() override;
    bool ProcessResponse() override;
    bool MatchRequest(const OEDataObj* response) override;

private:
    PSStatErrCode CheckSignOn(const OESignOnRs& response, const OEStatus& status);
    PSStatErrCode SetClock(const OESignOnRs& response);
};

// How many days the service's date may lie away from today's when the clock has to be set; -1 = any number. The second
// value is kept and not used.
PAYROLL_API void SetSignOnDateTolerance(std::int16_t days, std::uint16_t other);
PAYROLL_API bool IsSignOnDateOutOfTolerance(); // in the last sign-on

class PAYROLL_API CPayrollEnrollQueueItem : public COfxPayrollQueueItem {
public:
    CPayrollEnrollQueueItem(COfxPayrollQueue& queue, applyWizardData* data) // must live as long as the item
        : COfxPayrollQueueItem(queue, EnrollQueueItem), m_data(data) {}

    bool BuildRequest() override;
    bool ProcessResponse() override;
    bool MatchRequest(const OEDataObj* response) override;
    void SetTesting(const OEString& value) override;

private:
    applyWizardData* m_data;
};

class PAYROLL_API CPayrollUpdateQueueItem : public COfxPayrollQueueItem {
public:
    explicit CPayrollUpdateQueueItem(COfxPayrollQueue& queue);
    ~CPayrollUpdateQueueItem() override;

    void SetDownloadOption(std::uint8_t option) { m_downloadOption = option; }

    bool BuildRequest() override;
    bool PrepareToSend() override;
    bool ProcessResponse() override;
    bool MatchRequest(const OEDataObj* response) override;
    std::shared_ptr<CWendraSummaryData> GetResponseSummary() override;

private:
    bool ValidateResponse() const;

    std::shared_ptr<CPayrollUpdateResponseSummary> m_summary;
    std::uint8_t m_downloadOption = 0;
};

class PAYROLL_API CPayrollDataQueueItem : public COfxPayrollQueueItem {
public:
    // The options go to the synchronisation manager, which builds the upload.
    CPayrollDataQueueItem(COfxPayrollQueue& queue, bool warnDates, bool warnTotals, bool taxReady, DateType32 asOf,
                          bool withSummaries);
    ~CPayrollDataQueueItem() override;

    void SetToken(const OEString& token); // of the sync request

    bool BuildRequest() override;
    bool PrepareRequestData() override;
    bool ProcessResponse() override;
    bool MatchRequest(const OEDataObj* response) override;
    std::shared_ptr<CWendraSummaryData> GetRequestSummary() override;
    std::shared_ptr<CWendraSummaryData> GetResponseSummary() override;
    void OnDataChanged(std::int32_t kind) override;
    void OnEdListElementChanged(const CNotifyDataEdListElement& change) override;
    bool RefreshRequestData() override;
    bool PrepareToSend() override;
    bool AddRequestToMessageSet(OERequest* request) override;
    void SetTesting(const OEString& value) override;
    virtual std::uint64_t PassThroughHook(std::uint64_t value) { return value; }

protected:
    virtual bool BuildWrapper(); // the sync and transaction requests around an empty payroll request
    // Checks the response and takes the payroll data out of it. `serverError` = the service refused the request.
    virtual bool ValidateResponse(bool& serverError);
    // Fills the request, a new one when the present one was filled before. False = it must not be sent.
    bool FillRequest();
    OEPayrollUpdateRs* GetUpdateResponse() const; // null when the response is of another type

    OEPayrollRq* m_pOfxPayrollRq = nullptr; // inside the request
    OEPayrollRs* m_pOfxPayrollRs = nullptr; // inside the response

private:
    OESyncRq* GetSyncRequest() const;

    enum class Filling : std::uint8_t { Empty, Complete, Failed };
    Filling m_filling = Filling::Empty;
    std::shared_ptr<CPayrollDataRequestSummary> m_requestSummary; // all three may be null
    std::shared_ptr<CPayrollDataResponseSummary> m_responseSummary;
    std::shared_ptr<PayrollDataWarningResponseSummary> m_warningSummary;
    bool m_hasWarning = false;
};
