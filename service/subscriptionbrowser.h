#pragma once
// The host's built-in browser window with a page of the service. A page hands data back by going to
// "vxw:payroll_page_result?" with name=value pairs, which are stored in the service record.
#include "host/webpane/browser.h"
#include "service/servicesguide.h"

#include <cstdint>
#include <string>
#include <vector>

class CGenericSubscription;

// The state of one request while its page is open.
struct SubscriptionTag {
    CGenericSubscription* owner = nullptr;
    std::string returnedText;
    std::int32_t nextAction = 0;
    bool returned = false; // the page has handed data back, and that was stored
    ServiceLevelList levels;
    EmployeeManagement::ServiceLevel level;
    FSRequest request = RequestNone;
    std::vector<std::string> servers; // whose pages may hand data back, as HttpsServerOf names them
};

class SubscriptionBrowser : public VXWebBrowser {
public:
    // Returns when the page has closed, or at once if no window can be created.
    static void ShowModal(SubscriptionTag& record, const std::string& url, const std::string& postData);

private:
    SubscriptionBrowser();
};

// The callback of both browsers. The window's reference value is its SubscriptionTag.
std::int32_t OnServicePageEvent(std::int32_t event, const std::string& text, VXWebBrowser* window);
