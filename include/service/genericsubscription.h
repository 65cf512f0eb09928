#pragma once
// A request for one of the service's pages. DoSignup looks the page up in the catalogue, fills in its parameters, shows
// it modally and stores what it hands back:
//
//     const bool done = CSignupWithNewAction("ACTDD", service, RequestActivation).DoSignup() == SignupDone;
//
// Personal data is posted; the other parameters are in the address. Neither is ever logged.
#include "api.h"
#include "host/corekit/tstring.h"
#include "service/servicesguide.h"
#include "service/validate.h"

#include <cstdint>
#include <string>
#include <utility>

// DoSignup also returns the catalogue's results for a page that it cannot look up.
enum SignupResult : std::int32_t {
    SignupDone = 0,
    SignupNothingReturned = 1, // the page was closed or not shown, or what it handed back could not be stored
    SignupNotAllowed = 11,     // a sample company, or the host's refusal
    SignupNoService = 12,
    SignupNoRequest = 14,
    SignupExcluded = 16, // by a service that the company has
    SignupNoParam = 19,  // from ChangeParam and AddParam
    SignupOffline = 20,
    SignupForeignCurrency = 21,
};

class PAYROLL_API CGenericSubscription : public VexleyValidator {
public:
    CGenericSubscription() = default;
    CGenericSubscription(FSService service, FSRequest request) : m_service(service), m_request(request) {}
    static CGenericSubscription* GetGenericSubscription(); // the caller deletes it

    Util::TString GetVersionInfoSectionName() const override { return ""; }
    virtual std::int32_t SetService(FSService service); // both return 0
    virtual std::int32_t SetRequest(FSRequest request);
    virtual FSService GetService() const { return m_service; }
    virtual FSRequest GetRequest() const { return m_request; }

    virtual std::int32_t DoSignup();

    // Called for each pair of the catalogue's list; may change it. A result other than 0 drops the pair.
    virtual std::int32_t ChangeParam(FSService service, FSRequest request, std::string& name, std::string& value);
    // Supplies further pairs for the body, with indexes from 0, until it returns SignupNoParam.
    virtual std::int32_t AddParam(FSService service, FSRequest request, std::int32_t index, std::string& name,
                                  std::string& value);
    // A result other than 0 stops the request.
    virtual std::int32_t ExternalCheck();

private:
    struct PageRequest {
        std::string url;
        std::string body;
    };
    PageRequest BuildRequest(const EmployeeManagement::ServiceLevel& level, const std::string& url);
    std::int32_t ShowPage(const EmployeeManagement::ServiceLevel& level, const PageRequest& page);

    FSService m_service = 0;
    FSRequest m_request = RequestNone;
};

// A request with the caller's "DesiredAction". It also sends the pairs that have no value.
class PAYROLL_API CSignupWithNewAction : public CGenericSubscription {
public:
    CSignupWithNewAction(Util::TString desiredAction, FSService service, FSRequest request)
        : CGenericSubscription(service, request), m_desiredAction(std::move(desiredAction)) {}

    std::int32_t ChangeParam(FSService service, FSRequest request, std::string& name, std::string& value) override;
    std::int32_t ExternalCheck() override; // also refuses a home currency other than US dollars, with a message

private:
    Util::TString m_desiredAction;
};

// The company's service; online payroll if it has none yet.
FSService ServiceForPages();
