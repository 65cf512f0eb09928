#pragma once
// What the marking handlers do alike. They differ in what they mark paychecks for, which their lines say.
#include "foundation/deletedlogs.h"
#include "host/corekit/log.h"
#include "host/corekit/status.h"
#include "sync/markingrules.h"

#include <cstdint>
#include <functional>
#include <optional>

// An answer whose message says why.
Util::Status Answer(std::int32_t code, const char* message);
Util::Status AnswerAndLog(std::int32_t code, const char* message, Log::Place place = {},
                          Util::LogLevel level = Util::LogDetail);

// What keeps a transaction from being marked or unmarked at all; none = go on.
std::optional<Util::Status> WhyNotMarkable(const EmployeeManagement::IPayrollTransaction& transaction);
Util::Status NoDeletedPaycheck(const EmployeeManagement::IPayrollTransaction& transaction);

struct MarkingPurpose {
    const char* ofMarks; // "marked to be sent for ..."
    const char* inShort;
};

// One saved paycheck in the hands of a handler.
class PaycheckMarking {
public:
    PaycheckMarking(EmployeeManagement::IPayrollTransaction& paycheck,
                    EmployeeManagement::IPayrollServerPreferences& preferences, const MarkingPurpose& purpose,
                    Log::Place place = {})
        : m_paycheck(paycheck), m_preferences(preferences), m_purpose(purpose), m_place(place) {}

    // Writes a line about the paycheck. Its first "%s" is the payee, the second the date, the third the purpose.
    void LogPaycheck(Util::LogLevel level, const char* line) const;

    // It is to be sent, with an ID. The lines say so.
    Util::Status Mark(const char* marked, const char* numbered);
    // A void that the service must hear of is sent; a paycheck that never left the house no longer needs to.
    Util::Status MarkVoided(const std::function<bool()>& dateConforms);

    // The service is told that the paycheck is gone. `onFailure` is the level of that line.
    Util::Status RecordDeleted(EmployeeManagement::IDeletedItemsLog& deletedItems, Util::LogLevel onFailure) const;

private:
    Util::Status MarkVoidedByOldState();
    void LogNumbered(const char* line) const;

    EmployeeManagement::IPayrollTransaction& m_paycheck;
    EmployeeManagement::IPayrollServerPreferences& m_preferences;
    const MarkingPurpose& m_purpose;
    Log::Place m_place;
};
