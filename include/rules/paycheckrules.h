#pragma once
// Restrictions on paycheck dates and on transactions that the payroll service holds. The date checks return S_OK to
// allow the edit, or a negative code that gives the reason. The user may override some of the reasons.
#include "api.h"
#include "host/confirmkit/confirm.h"
#include "host/hostbase/dates.h"
#include "host/windows/results.h"

#include <cstdint>

class TransTag;
struct TEditTag;

// The paycheck would move into the tax service's years from an earlier year.
inline constexpr HRESULT DATE_MOVES_INTO_SERVICE = static_cast<HRESULT>(0x80041066u);
inline constexpr HRESULT DATE_MOVES_QUARTER = static_cast<HRESULT>(0x80041067u);
inline constexpr HRESULT DATE_LATER_QUARTER_SENT = static_cast<HRESULT>(0x80041068u);
inline constexpr HRESULT DATE_LATER_QUARTER_UNSENT = static_cast<HRESULT>(0x80041069u);
inline constexpr HRESULT DATE_QUARTER_UNACKNOWLEDGED = static_cast<HRESULT>(0x8004106Au); // the previous quarter
inline constexpr HRESULT DATE_FIRST_OF_QUARTER = static_cast<HRESULT>(0x8004106Bu);       // may be overridden
inline constexpr HRESULT DATE_LATE = static_cast<HRESULT>(0x8004106Cu);                   // may be overridden
inline constexpr HRESULT DATE_LATE_BEFORE_SERVICE = static_cast<HRESULT>(0x8004106Du);
inline constexpr HRESULT DATE_CONDENSED = static_cast<HRESULT>(0x800410BAu);
inline constexpr HRESULT DATE_CONDENSED_WITHOUT_SERVICE = static_cast<HRESULT>(0x800410BBu); // may be overridden

// --- dates
// `oldDate` is ignored for a new paycheck. `overridable` (may be null) is set when a rule that the user may override
// applied, even if it allowed the date. With `show`, this function shows the confirmations and messages itself.
PAYROLL_API std::int32_t PSRestrictPaycheckDate(const DateType32& oldDate, const DateType32& newDate,
                                                std::uint8_t* overridable, std::uint8_t show, std::uint8_t isNew,
                                                std::uint8_t limitIsToday, std::uint8_t orDirectDeposit);
PAYROLL_API std::uint8_t HandlePayrollServiceErrors(std::int32_t result); // returns true if it showed a message
// Returns S_OK if the refusal is overridden, else `result`.
PAYROLL_API std::int32_t PayrollServiceCheckForUserOverride(std::int32_t result, DateType32* = nullptr,
                                                            std::uint8_t = 0);
// The same for the reason of a transaction's confirmation. Returns S_FALSE for an unknown reason.
PAYROLL_API std::int32_t PayrollServiceCheckForUserOverrideConfirm(_BOTXNConfirmPayChkDateChangeType kind);

// --- these return true if the edit is restricted; most also show a message
PAYROLL_API std::uint8_t PSRestrictPaycheckDateCantChange(const DateType32& oldDate, const DateType32& newDate);
PAYROLL_API std::uint8_t PSRestrictPaycheckDateOnOK(const DateType32& date, std::int32_t);
PAYROLL_API std::uint8_t PSRestrictOnServicePayrollTx(TransTag* transaction, std::uint8_t show);
PAYROLL_API std::uint8_t PSRestrictVoidTx(TEditTag* edit);

// Returns the last day up to which data may be condensed, at most `date`; NullDate if a read failed.
PAYROLL_API DateType32 PSRestrictCondenseDate(DateType32 date);

// Returns the entry of textlist::Confirmations to warn with, or 0 for none, and sets the date that it mentions.
PAYROLL_API std::int32_t GetVoidRestrictionWarningString(TEditTag* edit, DateType32* date);
void ShowSendToHalvernDialog(TEditTag* edit); // reminds the user to send after a void
