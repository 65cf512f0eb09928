#pragma once
// The steps that all marking handlers share. The handlers differ in the purpose that their log lines name.
#include "foundation/deletedlogs.h"
#include "host/corekit/log.h"
#include "host/corekit/status.h"
#include "sync/markingrules.h"

#include <cstdint>
#include <functional>
#include <optional>

// Returns a status whose message gives the reason.
Util::Status StatusWithReason(std::int32_t code, const char* message);
Util::Status LoggedStatus(std::int32_t code, const char* message, Log::Place place = {},
                          Util::LogLevel level = Util::LogDetail);

// Returns the status that prevents marking or unmarking the transaction, or no value if nothing does.
std::optional<Util::Status> WhyNotMarkable(const EmployeeManagement::IPayrollTransaction& transaction);
Util::Status NoDeletedPaycheck(const EmployeeManagement::IPayrollTransaction& transaction);
Util::Status NoUsageDataRequired(Log::Place place = {});
Util::Status PaycheckNotLoaded(std::uint32_t record);
Util::Status PaycheckNotSaved(std::uint32_t record);

struct MarkingPurpose {
    const char* ofMarks; // "marked to be sent for ..."
    const char* inShort;
};

// One saved paycheck that a handler is working on.
class PaycheckMarking {
public:
    PaycheckMarking(EmployeeManagement::IPayrollTransaction& paycheck,
                    EmployeeManagement::IPayrollServerPreferences& preferences, const MarkingPurpose& purpose,
                    Log::Place place = {})
        : m_paycheck(paycheck), m_preferences(preferences), m_purpose(purpose), m_place(place) {}

    // Writes a line about the paycheck. Its first "%s" is the payee, the second the date, the third the purpose.
    void LogPaycheck(Util::LogLevel level, const char* line) const;

    // Marks the paycheck to be sent, gives it an ID, and logs that.
    Util::Status Mark(const char* marked, const char* numbered);
    // Marks a void that the service must receive; a voided paycheck that was never sent loses its mark.
    Util::Status MarkVoided(const std::function<bool()>& dateConforms);

    // Records the deletion for the next upload. `onFailure` is the log level of a failure.
    Util::Status RecordDeleted(EmployeeManagement::IDeletedItemsLog& deletedItems, Util::LogLevel onFailure) const;

private:
    Util::Status MarkVoidedByOldState();
    void LogNumbered(const char* line) const;

    EmployeeManagement::IPayrollTransaction& m_paycheck;
    EmployeeManagement::IPayrollServerPreferences& m_preferences;
    const MarkingPurpose& m_purpose;
    Log::Place m_place;
};
