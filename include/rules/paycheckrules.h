#pragma once
// What may be done with a paycheck's date, and with transactions that the payroll service holds. The answers are codes:
// 0 allows the edit, a negative one names the reason; some of those the user may override.
#include "api.h"
#include "host/confirmkit/confirm.h"
#include "host/hostbase/dates.h"
#include "host/windows/results.h"

#include <cstdint>

class TransTag;
struct TEditTag;

inline constexpr HRESULT DATE_MOVES_INTO_SERVICE =
    static_cast<HRESULT>(0x80041066u); // from a year before the tax service
inline constexpr HRESULT DATE_MOVES_QUARTER = static_cast<HRESULT>(0x80041067u);
inline constexpr HRESULT DATE_LATER_QUARTER_SENT = static_cast<HRESULT>(0x80041068u);
inline constexpr HRESULT DATE_LATER_QUARTER_UNSENT = static_cast<HRESULT>(0x80041069u);
inline constexpr HRESULT DATE_QUARTER_UNACKNOWLEDGED = static_cast<HRESULT>(0x8004106Au); // the one before
inline constexpr HRESULT DATE_FIRST_OF_QUARTER = static_cast<HRESULT>(0x8004106Bu);       // may be overridden
inline constexpr HRESULT DATE_LATE = static_cast<HRESULT>(0x8004106Cu);                   // may be overridden
inline constexpr HRESULT DATE_LATE_BEFORE_SERVICE = static_cast<HRESULT>(0x8004106Du);
inline constexpr HRESULT DATE_CONDENSED = static_cast<HRESULT>(0x800410BAu);
inline constexpr HRESULT DATE_CONDENSED_WITHOUT_SERVICE = static_cast<HRESULT>(0x800410BBu); // may be overridden

// --- dates
// For a new paycheck `oldDate` doesn't count. `overridable` (may be null) is set when a rule that the user may override
// applied, even if it allowed the date. With `show` the confirmations and messages are shown here.
PAYROLL_API std::int32_t PSRestrictPaycheckDate(const DateType32& oldDate, const DateType32& newDate,
                                                std::uint8_t* overridable, std::uint8_t show, std::uint8_t isNew,
                                                std::uint8_t limitIsToday, std::uint8_t orDirectDeposit);
PAYROLL_API std::uint8_t HandlePayrollServiceErrors(std::int32_t result); // 1 = there was a message
// 0 = overridden, else the same code.
PAYROLL_API std::int32_t PayrollServiceCheckForUserOverride(std::int32_t result, DateType32* = nullptr,
                                                            std::uint8_t = 0);
// The same by the reasons of a transaction's own confirmation; 1 for one that there is not.
PAYROLL_API std::int32_t PayrollServiceCheckForUserOverrideConfirm(_BOTXNConfirmPayChkDateChangeType kind);

// --- 1 = restricted; most tell the user
PAYROLL_API std::uint8_t PSRestrictPaycheckDateCantChange(const DateType32& oldDate, const DateType32& newDate);
PAYROLL_API std::uint8_t PSRestrictPaycheckDateOnOK(const DateType32& date, std::int32_t);
PAYROLL_API std::uint8_t PSRestrictOnServicePayrollTx(TransTag* transaction, std::uint8_t show);
PAYROLL_API std::uint8_t PSRestrictVoidTx(TEditTag* edit);

// The last day up to which data may be condensed.
PAYROLL_API DateType32 PSRestrictCondenseDate(DateType32 date);

// An entry of textlist::Confirmations to warn with, 0 = none, and the date in it.
PAYROLL_API std::int32_t GetVoidRestrictionWarningString(TEditTag* edit, DateType32* date);
PAYROLL_API void ShowSendToHalvernDialog(TEditTag* edit); // reminds of the send after a void
