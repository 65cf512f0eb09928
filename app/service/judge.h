#pragma once
// Validation of requests. A request is accepted completely or not at all.
#include "app/service/account.h"
#include "host/ofxmodel/codes.h"

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <unordered_map>

// Codes of the exchange's statuses.
enum class Code : std::int32_t {
    Good = OEStatusSuccess,
    General = OEStatusGeneralError,
    BadAccount = OEStatusInvalidAccount,
    UnknownRecord = OEStatusUnknownRecord,
    BadDate = OEStatusInvalidDate,
    OutOfDate = OEStatusOutOfDate,
    BadSignOn = OEStatusInvalidSignOn,
};

// What the user can do about a refusal, where several refusals have the same remedy.
namespace advice {
inline constexpr const char* correctRecord = "Correct it and send again.";
inline constexpr const char* programFault = "This is a fault of the program; report it to payroll support.";
inline constexpr const char* wrongFile =
    "The company file may be an older copy or a restored backup. Send from the "
    "copy that was last used for payroll, or contact payroll support.";
} // namespace advice

// Its text is shown to the user: what happened, then what to do.
struct Refusal : std::runtime_error {
    Refusal(Code why, const std::string& reason, const char* remedy)
        : std::runtime_error(reason + " " + remedy), code(why) {}
    Code code;
};

// Throws a Refusal if the object or one of its descendants lacks a required element.
void DemandRequired(const OEDataObj& object);
// The same if one of their amounts is too large for CentsOf, which would make it count as missing.
void DemandAmountsInRange(const OEDataObj& object);

// Throws a Refusal for an invalid record. Records are checked as they will be stored, people and items first.
class Judge {
public:
    // A company without direct deposit does not send the deposits of its earlier paychecks.
    Judge(Account& account, bool depositsMayLack) : m_account(account), m_depositsMayLack(depositsMayLack) {}

    // `depositsMayLack` is true for a modification without an amount, and if the stored paycheck lacks them too.
    void Look(Kind kind, const OEDataObj& record, bool depositsMayLack);
    void LookAtDeposits(const OEDataObj& run, bool mayPay); // checks the deposit advice of one payroll run

    enum class Payer : std::uint8_t { Unknown, Employee, Company };
    Payer PayerOf(const OEDataObj& line);
    // A deposit that has become a check. Otherwise a paycheck without its deposits only leaves them out.
    bool IsWholeWithoutDeposits(const OEDataObj& paycheck);
    bool LacksDeposits(const OEDataObj& paycheck); // they would make up for the difference to its net pay

private:
    void LookAtPaycheck(const OEDataObj& paycheck, bool depositsMayLack);
    std::optional<std::int64_t> PayBeforeDeposits(const OEDataObj& paycheck); // none if it cannot be known
    void LookAtSum(const OEDataObj& paycheck, bool depositsMayLack);
    void LookAtTransaction(const OEDataObj& transaction);
    void DemandPerson(const OEDataObj& record);

    Account& m_account;
    bool m_depositsMayLack;
    std::unordered_map<std::int64_t, Payer> m_items; // all payroll items, loaded on first use
};
