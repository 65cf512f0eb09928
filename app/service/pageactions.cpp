#include "app/service/pageactions.h"

#include "app/service/account.h"
#include "app/service/billpayments.h"
#include "app/service/random.h"
#include "host/ofxmodel/codes.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <cstdio>
#include <map>
#include <stdexcept>

namespace {

constexpr char applyAction[] = "ACTDD", confirmAction[] = "VBANKDD", resetPinAction[] = "RESETPIN";
constexpr char keyDetail[] = "service key";

struct Service {
    const char* name; // in the account
    const char* code;
    const char* label;
};

constexpr Service deposits{directDepositMode, "DD", "Direct deposit"};
constexpr Service vendorDeposits{vendorDepositsMode, "DD4V", "Direct deposit for vendors"};
constexpr Service taxes{taxServiceMode, "TFP", "Tax service"};

// An action that advances the status of a service.
struct Step {
    std::string_view action;
    const Service& service;
    std::uint16_t mode;
    const Service& required; // must have come as far as `requiredMode`
    std::uint16_t requiredMode;
    const char* link;
};

// No page makes the tax service active: that takes an activation date and the year's payroll. It comes after direct
// deposit, because a company that uses it cannot ask to confirm the bank account for deposits.
constexpr Step steps[] = {
    {applyAction, deposits, OEModeApplied, deposits, OEModeNone, "Apply for direct deposit"},
    {confirmAction, deposits, OEModeActive, deposits, OEModeApplied, "Confirm the bank account"},
    {"ACTDD4V", vendorDeposits, OEModeActive, deposits, OEModeActive, "Activate direct deposit for vendors"},
    {"ACTTS", taxes, OEModeApplied, deposits, OEModeActive, "Apply for the tax service"},
    {"VBANKTS", taxes, OEModeVerified, taxes, OEModeApplied, "Confirm the bank account"},
};

const Step* FindStep(std::string_view action) {
    const auto found = std::ranges::find(steps, action, &Step::action);
    return found == std::end(steps) ? nullptr : found;
}

// How far an enrolment has come. One that has ended starts again.
std::int32_t Progress(std::uint16_t mode) {
    constexpr std::uint16_t order[] = {OEModeApplied, OEModeVerified, OEModeActive};
    const auto found = std::ranges::find(order, mode);
    return found == std::end(order) ? 0 : static_cast<std::int32_t>(found - std::begin(order)) + 1;
}

bool HasReached(Account& account, const Service& service, std::uint16_t mode) {
    return Progress(account.GetMode(service.name).mode) >= Progress(mode);
}

// A company that has applied for the tax service never asks to confirm the bank account for deposits, but applies
// again. So does one whose file still has the direct deposit that has ended. One without a subscription has missed the
// reply to its first application. A sign-up applies for both services and activates them together.
const Step* StepFor(Account& account, const PageWish& wish) {
    const bool isSubscribed = !wish.userId.empty() && wish.hasServiceKey;
    const bool beganSignUp = !account.Detail(enrolledEmployerId).empty(); // and may have given it up
    const bool confirms = wish.action == applyAction && HasReached(account, deposits, OEModeApplied) &&
                          (HasReached(account, taxes, OEModeApplied) ? !beganSignUp : isSubscribed);
    return FindStep(confirms ? confirmAction : wish.action);
}

// The bank account may have been confirmed already, also for the tax service.
std::uint16_t ModeAfter(Account& account, const Step& step) {
    const bool isConfirmed =
        step.action == applyAction &&
        (HasReached(account, deposits, OEModeVerified) || HasReached(account, taxes, OEModeVerified));
    return isConfirmed ? std::uint16_t{OEModeActive} : step.mode;
}

// Only an update may tell a company that its tax service is active, since only an update brings the activation date.
bool IsLeftToUpdate(Account& account, const Step& step) {
    return &step.service == &taxes && HasReached(account, taxes, OEModeActive);
}

std::string StatusOf(Account& account, const Service& service) {
    constexpr const char* names[] = {"NO", "APPLIED", "ACTIVE", "TERMINATED", "VERIFIED"};
    const std::uint16_t mode = account.GetMode(service.name).mode;
    if (mode >= std::size(names)) throw DamagedAccount();
    return names[mode];
}

// --- the account's page

struct Payroll {
    std::int64_t paychecks = 0;
    std::int64_t depositedCents = 0;
};

std::map<std::string, Payroll> PayrollsByDay(Account& account) {
    std::map<std::string, Payroll> payrolls;
    account.Each(Kind::Paycheck, [&](const KeptRecord& kept) {
        if (kept.deleted) return;
        const std::unique_ptr<OEDataObj> paycheck = ReadKept(kept);
        const bool isVoid = ValueOf(*paycheck, OE_ID_HALVPS_VOID) == "Y";
        const std::int64_t depositedCents = account.DepositWithdrawn(kept.uniqueId); // also if its void came too late
        if (isVoid && depositedCents == 0) return;
        Payroll& payroll = payrolls[DayOf(*paycheck, OE_ID_HALVPS_DTTX)];
        payroll.paychecks += isVoid ? 0 : 1;
        payroll.depositedCents += depositedCents;
    });
    return payrolls;
}

// "03/07/2025" for "2025-03-07".
std::string ShownDate(const std::string& day) {
    return day.size() < 10 ? day : day.substr(5, 2) + "/" + day.substr(8, 2) + "/" + day.substr(0, 4);
}

std::string PayrollLine(const std::string& day, const Payroll& payroll) {
    char dollars[32];
    std::snprintf(dollars, sizeof dollars, "%.2f", static_cast<double>(payroll.depositedCents) / 100);
    return "Payroll of " + ShownDate(day) + ": " + std::to_string(payroll.paychecks) +
           " paychecks, with direct deposits of " + dollars + " in all";
}

void AddPayrolls(Account& account, const std::string& payDate, std::vector<std::string>& paragraphs) {
    const std::size_t before = paragraphs.size();
    for (const auto& [day, payroll] : PayrollsByDay(account)) {
        if (payDate.empty() || payDate == ShownDate(day)) paragraphs.push_back(PayrollLine(day, payroll));
    }
    if (paragraphs.size() == before)
        paragraphs.push_back("No payroll" + (payDate.empty() ? "" : " of " + payDate) + " has been received.");
}

PageText DescribeAccount(Account& account, const PageWish& wish) {
    PageText page{"Account " + wish.userId, {}};
    for (const Service& service : {deposits, vendorDeposits, taxes})
        page.paragraphs.push_back(service.label + (": " + StatusOf(account, service)));
    if (const Step* const step = StepFor(account, wish)) {
        if (IsLeftToUpdate(account, *step)) {
            page.paragraphs.push_back(
                "The tax service is active. If the company file doesn't show that, update the file.");
            page.link = "Done";
        } else if (!HasReached(account, step->required, step->requiredMode)) {
            page.paragraphs.push_back(
                step->required.label + std::string(" comes first. If the company file shows another status for it, "
                                                   "update the file. Then apply for it again."));
        } else {
            page.link =
                HasReached(account, step->service, ModeAfter(account, *step)) ? "Take over this status" : step->link;
        }
    } else if (wish.action == resetPinAction) {
        page.paragraphs.push_back("After a reset, the PIN of the next sign-on becomes the account's new PIN. The next "
                                  "sign-in at each tax agency sets a new password there.");
        page.link = "Reset the PIN";
    } else {
        AddPayrolls(account, wish.payDate, page.paragraphs);
        page.link = "Done";
    }
    return page;
}

// --- new accounts

PageText DescribeNewAccount(const PageWish& wish) {
    constexpr std::size_t employerIdDigits = 9;
    if (wish.action != applyAction)
        return {"No account", {"The company has no account yet. Apply for direct deposit."}};
    const bool hasEmployerId = wish.employerId.size() == employerIdDigits &&
                               std::ranges::all_of(wish.employerId, [](unsigned char c) { return std::isdigit(c); });
    if (!hasEmployerId || wish.legalName.empty())
        return {"New account", {"Enter the company's legal name and its federal employer ID first."}};
    return {"New account",
            {wish.legalName + " gets an account at the payroll service, which then pays its employees by direct "
                              "deposit. The bank account is confirmed in a second step."},
            FindStep(applyAction)->link};
}

// Returns the user ID of the account that was opened for this employer, or an unused one.
std::string UserIdFor(const std::string& folder, const std::string& employerId) {
    for (const std::string& userId : Account::All(folder)) {
        if (Account(folder, userId).Detail(employerIdDetail) == employerId) return userId;
    }
    return Account::NewUserId(folder);
}

// The plans of the services catalogue.
constexpr char basicPlan[] = "1", taxServicePlan[] = "3";

// A company keeps the plan that it has, but the basic one lacks the tax service. One that files its own taxes goes on
// with that until the service is active.
std::string PlanFor(Account& account, const PageWish& wish) {
    constexpr std::size_t maxDigits = 2;
    const bool hasPlan = !wish.subtype.empty() && wish.subtype.size() <= maxDigits && wish.subtype != "0" &&
                         std::ranges::all_of(wish.subtype, [](unsigned char c) { return std::isdigit(c); });
    if (hasPlan && wish.subtype != basicPlan) return wish.subtype;
    return HasReached(account, taxes, OEModeVerified) ? taxServicePlan : basicPlan;
}

// Returns the pairs that give the company its subscription.
std::string Subscribe(Account& account, const std::string& userId, const PageWish& wish) {
    constexpr std::size_t keyDigits = 12;
    constexpr char serviceType[] = "4"; // the first character of a service key
    if (account.Detail(keyDetail).empty()) account.SetDetail(keyDetail, serviceType + RandomDigits(keyDigits));
    // A tax service whose status was never set would count as subscribed.
    if (account.GetMode(taxes.name).changed == 0) account.SetMode(taxes.name, OEModeNone);
    return "PSID=" + userId + "&ServiceKey=" + account.Detail(keyDetail) + "&Subtype=" + PlanFor(account, wish) + "&";
}

// Returns the pair that moves a company from the basic plan to that with the tax service. A restored backup may have
// missed this.
std::string ChangeOfPlan(Account& account, const PageWish& wish) {
    const std::string plan = PlanFor(account, wish);
    return wish.subtype == basicPlan && plan != basicPlan ? "Subtype=" + plan + "&" : "";
}

} // namespace

PageText Describe(const std::string& folder, const PageWish& wish) {
    if (wish.userId.empty()) return DescribeNewAccount(wish);
    if (!Account::Exists(folder, wish.userId))
        return {"No account", {"No account has the company's user ID. Contact payroll support."}};
    Account account(folder, wish.userId);
    return DescribeAccount(account, wish);
}

std::string CarryOut(const std::string& folder, const PageWish& wish) {
    if (!FindStep(wish.action)) {
        if (wish.action == resetPinAction) Account(folder, wish.userId).ForgetPinAndSignIns();
        return "";
    }
    const bool isNew = wish.userId.empty();
    const std::string userId = isNew ? UserIdFor(folder, wish.employerId) : wish.userId;
    Account account(folder, userId);
    Account::RollbackOnExit change(account);
    const Step* const step = StepFor(account, wish);
    if (IsLeftToUpdate(account, *step)) return ChangeOfPlan(account, wish);
    if (!HasReached(account, step->required, step->requiredMode))
        throw std::runtime_error("The account has changed since the page was shown. Open the page again.");
    if (isNew) {
        account.SetDetail(employerIdDetail, wish.employerId);
        account.SetDetail(enrolledEmployerId, ""); // an earlier sign-up no longer goes on
    }
    // A company that has left the service keeps its user ID, but not its key.
    const bool subscribes = wish.action == applyAction && (isNew || !wish.hasServiceKey);
    const std::string subscription = subscribes ? Subscribe(account, userId, wish) : "";
    const std::uint16_t mode = ModeAfter(account, *step);
    if (!HasReached(account, step->service, mode)) account.SetMode(step->service.name, mode);
    const std::string changes =
        ChangeOfPlan(account, wish) + "FeatureStatus" + step->service.code + "=" + StatusOf(account, step->service);
    change.Commit();
    return subscription + changes;
}
