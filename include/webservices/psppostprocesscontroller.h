#pragma once
// The steps after a payroll send. The host reports the send's result while the send runs; once the progress form has
// closed, the user gets a message and, for one result, a web page.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

class CArguments;
class VXCommandMap;

class PAYROLL_API PspPostprocessController {
public:
    enum Result : std::int32_t { NoResult = 0, Received = 1, OneMoreStep = 2, NotUsable = 3 };

    static PspPostprocessController* Instance();

    // Takes the arguments "ResultCode" and "TargetUrl". Returns IsReady().
    bool SetDataSendResult(const CArguments& arguments, const VXCommandMap* map);
    bool IsReady() const { return m_ready; }  // a result waits to be acted on
    bool ExecutePostprocessWorkflowIfReady(); // returns false if none did

protected:
    void Reset() { m_ready = false; }

private:
    PspPostprocessController() = default;

    std::int32_t m_resultCode = NoResult;
    Util::TString m_targetUrl;
    bool m_ready = false;
};
