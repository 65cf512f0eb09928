#pragma once
// Lets the host drive the payroll setup interview step by step. The proxy loads the interview's library on first use
// and forwards each operation to the interview's object. Numeric results are 0 for success; its own failures are 1.
#include "api.h"
#include "host/small/onboarder.h"

#include <cstdint>
#include <string>

struct Library;

enum PayrollSetupReturnState : std::int32_t {
    PSReturnNone = 0,
    PSReturnError = 1,
    PSReturnCommand = 2,
    PSReturnOther = 3
};

class PAYROLL_API PayrollSetupVX : public PayrollSetupIface {
public:
    PayrollSetupVX() = default;
    // A copy obtains a library and an interview object of its own when it needs them.
    PayrollSetupVX(const PayrollSetupVX& other);
    PayrollSetupVX& operator=(const PayrollSetupVX& other);

    // The first two show no message if the interview is missing.
    bool IsSessionSupported(eSessionType kind) override;
    std::int32_t GetCurrentSessionType(eSessionType* kind) override;
    std::int32_t Initialize(eSessionType kind) override;
    std::int32_t GetAvailablePanelFlows(BSTR* flows) override;
    // If the flow ends with a command, the interview is released, the command is posted, and `result` (may be null)
    // receives the result text.
    std::int32_t RunPanelFlow(BSTR flow, BSTR* result) override;
    std::int32_t ForceSessionType(eSessionType kind, std::int32_t value) override;
    bool IsSessionForced() override;
    virtual ~PayrollSetupVX();

    std::int32_t RunPanelFlow(const Util::TString& flow);
    std::string GetPanelList();
    void RequireAdmin(bool required) { m_adminMode = required; }
    bool IsAdminRequired() const { return m_adminMode; }

    // These return null on failure.
    Library* GetOnboarderDLL(bool showMessages);
    PayrollSetupIface* GetPSProxy(bool showMessages);
    void Deactivate(bool showMessages); // releases the object and the library; the proxy stays initialised

    // Frees `result`. For an error or a command, `text` receives what follows the prefix.
    static PayrollSetupReturnState GetPSReturnInfo(BSTR result, std::string& text);
    static void ShowPSError(const std::string& text);
    static std::string GetErrorMsgTitle();
    static std::string GetErrorMsgBody(const std::string& detail);

private:
    std::int32_t RunFlowModally(BSTR flow, BSTR* result);

    bool m_initialised = false;
    Library* m_library = nullptr;
    PayrollSetupIface* m_interview = nullptr;
    std::string m_panelList;
    bool m_adminMode = false;
};
