#pragma once
// What the payroll service manages may not be changed freely by the user. Before each edit the host asks whether it is
// restricted; this is the gate that all those checks share, and the support agent's ways past it: a number is shown,
// and whoever knows its answer suspends the restrictions until the program ends.
#include "api.h"
#include "host/dialogkit/form.h"

#include <cstdint>

struct TEditTag;

// The gate: a company is open, no download is being applied, the restrictions are not suspended.
bool CanRestrict();

// The service states in which a restriction applies; bits that can be combined.
enum RestrictionMask : std::int16_t {
    RestrictIfActive = 0x01,         // the tax service is active
    RestrictIfPending = 0x02,        // the tax service is pending
    RestrictDirectDepositToo = 0x04, // extends the two above to direct deposit
    RestrictIfNoService = 0x08,      // neither service is in use
    RestrictIfDirectDepositOnly = 0x10,
    RestrictIfEitherActive = RestrictIfActive | RestrictDirectDepositToo,
};

// Whether the company is in one of the states of a RestrictionMask. With `orDirectDeposit` set to 1, RestrictIfActive
// also holds for active direct deposit.
PAYROLL_API std::uint8_t DoRestrictionsApply(std::int16_t mask, std::uint8_t orDirectDeposit);
PAYROLL_API std::uint8_t CanTransactionBeChangedWithoutRestrictions(TEditTag* edit);
PAYROLL_API std::uint8_t IsFederalEmployerIDRestricted();

class PAYROLL_API PSRestrictionsPasswordManager {
public:
    // Ask for the answer; anything but the right one ends a suspension that was on.
    static void AttemptSuspension();
    static void AttemptSuspensionLimitedRestrictions();

    static bool IsSuspended();
    static bool IsSuspendedLimitedRestrictions();
    static void Unsuspend();
    static void UnsuspendLimitedRestrictions();

    // The developers' switches count only while this is on. It stays on until the program ends.
    static bool IsQATest();
    static void SetQATest();

    static std::int64_t FormProc(FormWinTag* form, FormEventType event, FormObjTag* object, std::int16_t number,
                                 std::int64_t a, std::int64_t b);

private:
    static std::uint8_t SuspensionUI();

    static std::uint32_t m_challenge; // last shown
};

class PAYROLL_API PSAuditPasswordManager {
public:
    // A support agent leaves a name and a case, which the company file keeps.
    static void LoginToAuditReporting();

    static std::int64_t FormProc_Password(FormWinTag* form, FormEventType event, FormObjTag* object,
                                          std::int16_t number, std::int64_t a, std::int64_t b);
    static std::int64_t FormProc_CareInfo(FormWinTag* form, FormEventType event, FormObjTag* object,
                                          std::int16_t number, std::int64_t a, std::int64_t b);

private:
    static std::uint32_t m_challenge;
};
