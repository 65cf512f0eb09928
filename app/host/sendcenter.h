#pragma once
// The Send Center without its window: sends the company's payroll to the payroll service and reports the requests and
// responses. Prompts, progress and the outcome are shown on the desk.
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace host {

// Why the payroll was not sent.
enum class HeldBack : std::uint8_t {
    No,
    OtherUser,   // holds the payroll lock
    TooLate,     // for the date of a paycheck
    Cancelled,   // by the user
    NotPrepared, // the Send Center could not open for another reason
};

// Paychecks that an update has brought or changed: their unique IDs, and whether the service has them as void.
using PaychecksAtService = std::map<std::string, bool>;

struct SendReport {
    struct Text {
        std::string summary; // a line
        std::string detail;  // the full text; may be empty
        // The confirmation of the payroll repeats the request.
        enum Kind : std::uint8_t { Other, Request, Confirmation, VendorConfirmation } kind = Other;
    };
    bool sent = false;         // the service has the payroll data
    bool updated = false;      // of GetUpdate: the company file has the service's changes
    bool lacksPayroll = false; // the service has paychecks or voids that only its report shows
    PaychecksAtService reported;
    HeldBack heldBack = HeldBack::No;
    bool vendorsEnded = false; // the service no longer pays the company's vendors
    std::int32_t status = 0;   // a PSStatErrCode; PSStatNothing = the exchange did not begin
    std::string message;       // the status text for the user
    std::vector<Text> requests;
    std::vector<Text> responses;
    std::vector<Text> warnings; // of the service; each is shown in a window of its own when the send has ended
    bool mustClose = false;     // the Send Center may not stay open
};

// Marks the data that each send takes along in batches, such as earlier paychecks, unless a batch still waits or
// another user is sending. SendPayroll does this too.
void MarkNextBatches();

// Whether any payroll data waits to be sent; for vendor payments see vendorpayments.h.
bool PayrollWaits();

// Calls `show` with each text of the report as soon as it is available. Vendor payments are sent without a payroll that
// is too late. Nothing is sent if `isCancelled` returns true after the questions about late dates.
SendReport SendPayroll(std::function<void(const SendReport::Text&)> show = {}, bool (*isCancelled)() = nullptr);

// Gets the service's changes and sends neither payroll nor vendor payments. `show` is called as for SendPayroll.
SendReport GetUpdate(std::function<void(const SendReport::Text&)> show = {});

} // namespace host
