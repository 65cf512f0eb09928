#pragma once
// The base of the payroll queue items, and the items for sign-on and enrolment. Each item builds its own request,
// recognizes the response to it, and applies that to the company file.
#include "exchange/ofxqueue.h"
#include "exchange/psstat.h"
#include "exchange/queueitemtype.h"
#include "host/hostbase/dates.h"
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <memory>

class COfxPayrollQueue;
class OESignOnRs;
class OEStatus;
struct applyWizardData;

class COfxPayrollQueueItem : public COfxQueueItem {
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

class CPayrollSignOnQueueItem : public COfxPayrollQueueItem {
public:
    explicit CPayrollSignOnQueueItem(COfxPayrollQueue& queue) : COfxPayrollQueueItem(queue, SignOnQueueItem) {}

    bool BuildRequest() override;
    bool ProcessResponse() override;
    bool MatchRequest(const OEDataObj* response) override;

private:
    PSStatErrCode CheckSignOn(const OESignOnRs& response, const OEStatus& status);
    PSStatErrCode SetClock(const OESignOnRs& response);
};

// Sets how many days the service's date may differ from today's when the clock has to be set; -1 means no limit. The
// second value is ignored.
void SetSignOnDateTolerance(std::int16_t days, std::uint16_t other);
bool IsSignOnDateOutOfTolerance(); // in the last sign-on

class CPayrollEnrollQueueItem : public COfxPayrollQueueItem {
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

// Returns the status if it has a severity. Otherwise reports a failed check and returns null.
const OEStatus* UsableStatus(const OEStatus* status);
OEString StatusMessage(const OEStatus* status); // for the user; "" when there is none

// Records the outcome in the current session's status log. Returns whether the code is a success.
bool RecordResponse(PSStatErrKind kind, PSStatErrCode code, const OEString& detail = {});
