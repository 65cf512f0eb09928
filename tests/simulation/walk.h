#pragma once
// One company, whose steps of the program, days, copies of the company file and changes by the provider come in any
// order. What must always hold is checked on the way.
#include "app/host/localservice.h"
#include "host/hostbase/dates.h"
#include "tests/simulation/books.h"
#include "tests/simulation/clerk.h"

#include <cstdint>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <span>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

// One move of a walk. The seed decides its details, which also depend on what the company has by then.
struct Move {
    std::string name; // in Walk::Names()
    std::uint64_t seed = 0;
};

inline constexpr char endOfDeposits[] = "deposits end"; // a move that Names() leaves out, as it does the returns

inline constexpr char noService[] = "https://localhost:9"; // nothing listens there

// What must not happen.
class Finding : public std::runtime_error {
public:
    Finding(const std::string& kind, const std::string& text) : std::runtime_error(kind + ": " + text), m_kind(kind) {}
    const std::string& Kind() const { return m_kind; }

private:
    std::string m_kind;
};

class Walk {
public:
    // The seed decides the first day.
    Walk(const std::string& company, std::uint64_t seed);

    // The names of the moves that this company can make; a likely one is there more than once.
    static std::vector<std::string> Names(const std::string& company);

    void Play(const Move& move); // throws a Finding
    // A user who follows the messages can pay, and then the company file and the service hold the same. With
    // `needsConfirmation`, the service must also confirm what it pays of a new payroll.
    void PayAndCompare(bool needsConfirmation = false);

    const std::vector<std::string>& Commands() const { return m_commands; } // as they are typed

private:
    using Arguments = ProgramTest::Arguments;

    struct Kind {
        const char* name;
        std::int32_t weight;
        void (*play)(Walk&);
        const char* onlyFor = ""; // a company
    };
    static std::span<const Kind> Kinds();

    std::int64_t Pick(std::int64_t count) {
        return static_cast<std::int64_t>(m_random() % static_cast<std::uint64_t>(count));
    }
    template <class List>
    const auto& OneOf(const List& list) {
        return list[static_cast<std::size_t>(Pick(static_cast<std::int64_t>(std::size(list))))];
    }

    // Runs a step with the company's name.
    Outcome Do(Arguments step, const std::string& service = "");
    void Note(const std::string& command); // for Commands()
    void NoteConsequences(const Arguments& step, const Outcome& outcome);
    void TakeFirstUpload();
    void NoteUntold(const std::string& condition);
    void CheckThatNothingWaits();
    // Follows the commands that the message names. Returns false if there are none.
    bool FollowAdvice(const std::string& message);
    void VoidThoseThatWait(const std::string& message);
    bool RepeatVoid(const std::string& message);
    Outcome PayOrSend();
    bool IsWhole() const;
    Uploads WhatIsSent() const;
    std::string PaidTwice(const host::ServiceHoldings& held) const;
    std::string PaidThoughVoid(const host::ServiceHoldings& held) const;
    std::string NotAtService(const host::ServiceHoldings& held) const;
    std::string DifferencesTo(const host::ServiceHoldings& held) const;
    void Compare(bool isSent);

    void SignUp();
    void VoidOrDelete(const char* step, const std::string& condition);
    void Enrol();
    std::string Status() const { return m_clerk.Run({"status", m_company}).text; }
    bool HasBothServices() const;
    std::string IdsOfTaxService() const;
    void EndDeposits();
    void ChangeFeature();
    void SendBalance(const std::string& service = "");
    void FileForm();
    void DaysPass();
    void LoseResponse();
    void StaffWork();
    void StartTaxService();
    void ProviderChangesService();
    void AgenciesDecide();
    void UseOtherCopy(bool keepsBoth);
    void ForgetIds();
    void NoteServiceIds(); // of what can come back with other unique IDs

    // These are defined in returns.cpp.
    void Support(const std::string& work);
    void EditPayroll();
    void LeaveByFeature() { Do({"feature", "TFP", "TERMINATED"}); }
    void LeaveByUpdate();
    void EndTaxService();
    void CancelServices(const char* work);
    void TurnDown();
    void WithdrawPayroll();
    void FailFirstUpload();
    void VoidBeforeFirstUpload();
    Outcome EnrolByPages();
    void ReturnByPage();
    void ReturnByWizard();
    void PauseDeposits();
    bool CheckConfirmation(const std::string& paid) const;
    void CheckWithdrawnPeriods();
    void CheckYear() const;
    void CheckWithdrawals();

    void WithService(const std::function<void(host::LocalService&)>& use);
    void AsProvider(const std::function<std::string(host::LocalService&)>& act);
    void FollowAccount(const std::string& userId);
    void Observe();
    void CheckVoids(const host::ServiceHoldings& held);
    std::vector<std::string> Accounts() const;
    std::string UserId() const; // "" until the service has an account of the company
    std::string File() const { return m_clerk.state + "/" + m_company + ".company"; }
    void SetDay(DateType32 day);
    std::int64_t Now() const;

    const std::string m_company;
    std::mt19937_64 m_random;
    Clerk m_clerk;
    DateType32 m_day;
    std::string m_userId; // of the account at the last exchange
    std::vector<std::string> m_commands;
    bool m_restored = false;           // an older copy was used, or the services were cancelled
    bool m_lacksPayroll = false;       // and the service has not told the company yet what it lacks
    bool m_mayPayTwice = false;        // was never told, or has recreated paychecks that it was told to check
    bool m_hasLeft = false;            // its payroll service
    bool m_hasNewIds = false;          // a copy that has enrolled again has given the employees new ones
    bool m_keepsPaidPeriods = false;   // was told to delete unsent paychecks of paid periods, and has not
    bool m_repeatsPeriod = false;      // had such paychecks
    bool m_filesOnPaper = false;       // and pays its taxes by check
    bool m_corrected = false;          // taxes, so that more of them can be due
    bool m_uploadsToCloud = false;     // which leave out what was void before a send
    bool m_servicesChanged = false;    // so the service has only a part of the payroll
    std::vector<std::string> m_untold; // the unique IDs of voids that only the company file has, or only the service
    bool m_lacksVoids = false;         // the user was asked to make voids of the service, and may not do so
    std::set<std::string> m_whole;     // the unique IDs of the paychecks that the service had with their pay
    std::set<std::string> m_paidByCompany; // the unique IDs of checks that a first upload has only reported
    std::set<std::string> m_withdrawn;     // the ends of pay periods whose payroll was withdrawn
    StaffRecords m_ofStaff;
    StaffRecords m_notPaidByService; // those of the staff, and what the first upload of a year adds
    StaffRecords m_beforeRestore;    // these can come back with other unique IDs
    Deposits m_deposits;
    UserEdits m_edits;
    std::map<std::string, std::pair<Deposits, StaffRecords>> m_otherAccounts; // the last two, by user ID
    std::map<std::string, std::string> m_periods;                             // of paychecks, by unique ID
};
