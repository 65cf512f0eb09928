#pragma once
// The service's data for one company, in its own file: the PIN, the sync token, the next IDs and every record that was
// received or changed at the service.
#include "app/service/records.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

struct sqlite3;

// The names under which an account stores the modes of its services.
inline constexpr char directDepositMode[] = "direct deposit";
inline constexpr char vendorDepositsMode[] = "vendor deposits";
inline constexpr char taxServiceMode[] = "tax service";
// Begins the name of a secret; the name of the agency follows.
inline constexpr char agencySignInSecret[] = "sign-in at ";
// The detail by which the service's pages find an account.
inline constexpr char employerIdDetail[] = "employer ID"; // without its hyphen
// The detail of an account that a sign-up has opened. The pages find no account by it, because anybody can enrol under
// any employer ID. Once the tax service is active, the company is known, and the detail above takes its place.
inline constexpr char enrolledEmployerId[] = "enrolled employer ID";
std::string WithoutHyphen(std::string employerId);

// A stored record. Its text has the form of a modification; a deleted record has no text.
struct KeptRecord {
    Kind kind = Kind::Person;
    std::int64_t id = 0;
    std::string uniqueId;
    std::string text;
    bool deleted = false;
    bool withoutPin = false;  // only requests without a PIN have written it
    std::int64_t changed = 0; // the token of its last change; set by Find and Each
};

struct DamagedAccount : std::runtime_error {
    DamagedAccount()
        : std::runtime_error("A record in the company's account at the payroll service is damaged. Restore the "
                             "service's folder from a backup.") {}
};

// Parses a record that is not deleted. Throws DamagedAccount.
std::unique_ptr<OEDataObj> ReadKept(const KeptRecord& kept);

class Account {
public:
    // Creates the account if it is missing. Throws std::runtime_error.
    Account(const std::string& folder, const std::string& userId);
    ~Account();
    Account(const Account&) = delete;
    Account& operator=(const Account&) = delete;

    static bool Exists(const std::string& folder, const std::string& userId);
    static std::vector<std::string> All(const std::string& folder);
    // User IDs become file names.
    static bool IsUserId(std::string_view text);
    static std::string NewUserId(const std::string& folder); // a random one that no account has

    bool HasPin();
    bool IsPin(std::string_view pin);
    void SetPin(std::string_view pin);
    // The next sign-on sets a new PIN, and the next sign-in at each agency a new user and password.
    void ForgetPinAndSignIns();
    // Other secrets, by name. Like the PIN they are stored as salted hashes.
    bool HasSecret(std::string_view name);
    bool IsSecret(std::string_view name, std::string_view secret);
    void SetSecret(std::string_view name, std::string_view secret);

    // What the company gave or got at its enrolment, such as its "service key"; "" if there is none.
    std::string Detail(std::string_view name);
    void SetDetail(std::string_view name, std::string_view text);

    // The realm is the company's ID in the provider's cloud. An account without one matches no realm.
    std::string Realm();
    bool IsRealm(std::string_view realm);
    void SetRealm(std::string_view realm);

    // The token increases with every change.
    std::int64_t Token();
    std::int64_t NextId(Kind kind); // one above the highest that was ever held

    // A transaction on the account's file; it is rolled back unless Commit is called.
    class RollbackOnExit {
    public:
        explicit RollbackOnExit(Account& account);
        ~RollbackOnExit();
        RollbackOnExit(const RollbackOnExit&) = delete;
        RollbackOnExit& operator=(const RollbackOnExit&) = delete;
        void Commit();

    private:
        Account& m_account;
        bool m_committed = false;
    };

    std::optional<KeptRecord> Find(Kind kind, std::int64_t id);
    std::optional<std::int64_t> FindUnique(Kind kind, std::string_view uniqueId);
    void Hold(const KeptRecord& record); // replaces the record with the same ID
    // From now on, the items that this record names count as written with the PIN. An update that has the record has
    // them too, and requests without a PIN cannot change them.
    void OwnItemsOf(const KeptRecord& record);
    // Removes a record whose ID the company has changed. Others that refer to it get the new ID.
    void Renumber(Kind kind, std::int64_t from, std::int64_t to);
    void Each(Kind kind, const std::function<void(const KeptRecord&)>& call);

    // Visits the changes made after `token`. A restricted account's records that came without a PIN are left out, since
    // anybody may have sent them.
    void EachSince(std::int64_t token, const std::function<void(const KeptRecord&)>& call);
    bool AnySince(std::int64_t token);
    // Appends the older people and items that these records mention and that no paycheck used until `token`. The
    // company may lack them, and could then never apply the records.
    void AppendRequired(std::string& texts, std::int64_t token);

    // Withdrawals are transactions that the service creates for the company. They are sent in the response to the
    // company's data. If its token shows that the response was lost, the next update or response carries them.
    void Withdraw(const KeptRecord& transaction);
    void HearToken(std::int64_t token);
    std::vector<KeptRecord> TakeWithdrawals();
    void NoteWithdrawalsInUpdate(std::int64_t token); // an update has carried those that were made after this token
    // These take a paycheck's unique ID.
    void NoteTaxesWithdrawn(std::string_view paycheck);
    bool WereTaxesWithdrawn(std::string_view paycheck);
    void NoteDepositWithdrawn(std::string_view paycheck, std::int64_t cents); // adds to what is noted
    std::int64_t DepositWithdrawn(std::string_view paycheck);                 // returns the noted cents
    std::int64_t ReleaseDeposit(std::string_view paycheck);                   // the same, only once, for a refund

    // A warning is sent like a withdrawal, and replaces one that still waits.
    struct Warning {
        std::string title;
        std::string body;
    };
    void Warn(const Warning& warning);
    std::optional<Warning> TakeWarning();

    // Mode of a service, and the token with which it last changed.
    struct Mode {
        std::uint16_t mode = 0;
        std::int64_t changed = 0;
    };
    Mode GetMode(std::string_view service);
    void SetMode(std::string_view service, std::uint16_t mode);
    // Whether the company is known not to have the service. A mode that was never set counts as subscribed.
    bool Lacks(std::string_view service);
    // Whether it may have direct deposit or the tax service, which limits what requests without a PIN can do.
    bool IsRestricted();

    // The day from which the tax service is active; empty when it is not known.
    OEPayrollDateTime TaxServiceStart();
    void StartTaxService(const OEPayrollDateTime& day);

private:
    class Query;
    std::int64_t Number(std::string_view name, std::int64_t otherwise);
    void SetNumber(std::string_view name, std::int64_t value);
    void NoteFirstUses(const KeptRecord& paycheck);
    std::int64_t Rise(); // the token of the change under way

    std::unique_ptr<sqlite3, int (*)(sqlite3*)> m_file;
    std::vector<std::unique_ptr<Query>> m_queries;
    std::int64_t m_rising = 0;
};
