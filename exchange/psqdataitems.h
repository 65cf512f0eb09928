#pragma once
// The queue items that carry the company's data: the update request, and the requests with payroll or usage data.
#include "exchange/psqitems.h"

#include <cstdint>
#include <memory>

class CPayrollDataRequestSummary;
class CPayrollDataResponseSummary;
class CPayrollUpdateResponseSummary;
class OEPayrollRq;
class OEPayrollRs;
class OEPayrollUpdateRs;
class OESyncRq;
class PayrollDataWarningResponseSummary;

class CPayrollUpdateQueueItem : public COfxPayrollQueueItem {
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

class CPayrollDataQueueItem : public COfxPayrollQueueItem {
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
    // Checks the response and extracts its payroll data. Sets `serverError` if the service refused the request.
    virtual bool ValidateResponse(bool& serverError);
    // Fills the request, after recreating it if it was filled before. Returns false if it must not be sent.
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
    bool m_summaryFailed = false;
};

// Usage data is payroll data of a lower level. Its reply only confirms it, and there is no report.
class CPayrollUsageDataQueueItem : public CPayrollDataQueueItem {
public:
    explicit CPayrollUsageDataQueueItem(COfxPayrollQueue& queue);

    bool ProcessResponse() override;
    bool MatchRequest(const OEDataObj* response) override;

protected:
    bool ValidateResponse(bool& serverError) override;
};
