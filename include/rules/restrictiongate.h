#pragma once
// The user may not freely change data that the payroll service manages, so the host checks each edit first. This file
// has the conditions that all those checks share, and the support agent's override: a challenge number is shown, and
// the correct response suspends the restrictions until the host ends that, as it must when it closes the company.
#include "api.h"
#include "host/dialogkit/form.h"

#include <cstdint>

struct TEditTag;

// Returns true if a company is open, no download is being applied and the restrictions are not suspended.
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
    // These prompt for the response to a challenge. Anything but the correct response ends a current suspension.
    static void AttemptSuspension();
    static void AttemptSuspensionLimitedRestrictions();

    static bool IsSuspended();
    static bool IsSuspendedLimitedRestrictions();
    static void Unsuspend();
    static void UnsuspendLimitedRestrictions();

    // The developer switches apply only in this mode. It stays on until the program ends.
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
    // Prompts a support agent for a name and a case, and stores them in the company file.
    static void LoginToAuditReporting();

    static std::int64_t FormProc_Password(FormWinTag* form, FormEventType event, FormObjTag* object,
                                          std::int16_t number, std::int64_t a, std::int64_t b);
    static std::int64_t FormProc_CareInfo(FormWinTag* form, FormEventType event, FormObjTag* object,
                                          std::int16_t number, std::int64_t a, std::int64_t b);

private:
    static std::uint32_t m_challenge;
};
