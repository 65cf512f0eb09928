#pragma once
// The local payroll service: a process of its own that answers the exchange as the provider would. This is the side
// that starts it, asks what it holds, makes changes there and tells it to misbehave:
//
//     host::LocalService service(folder);
//     host::SetCatalogueValue(appFolder, "DirectDeposit", "DDEmpPayUrl", service.Address());
//     service.Misbehave("gateway", 1);
//
// All of this goes through a line that only the starter has, never through the network. What the service holds stays
// in its folder and is there again at the next start.
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class OEDataObj;

namespace host {

// What the service holds of one company. Amounts are in cents, as booked: what was withheld or deposited is negative.
struct ServiceHoldings {
    struct Person {
        std::int64_t id = 0;
        std::string uniqueId;
        std::string name;
        bool inactive = false;
    };
    struct Item {
        std::int64_t id = 0;
        std::string uniqueId;
        std::string name;
        std::string kind; // "SALARYITEM", "TAXITEM" ...
    };
    struct Line {
        std::string kind; // "SALARYLINE", "TAXLINE", "DIRDEPLINE" ..., of a payroll transaction "TXLINE"
        std::int64_t item = 0;
        std::int64_t cents = 0;
    };
    // A paycheck, or another payroll transaction.
    struct Entry {
        std::int64_t id = 0;
        std::string uniqueId;
        std::int64_t person = 0; // 0 = somebody else, such as an agency
        std::string date;        // "2026-01-31"
        std::int64_t cents = 0;  // of a paycheck the net pay
        std::uint16_t type = 0;
        bool voided = false;
        std::vector<Line> lines;
    };
    // One above the highest that was ever held.
    struct NextIds {
        std::int64_t person = 1;
        std::int64_t item = 1;
        std::int64_t paycheck = 1;
        std::int64_t transaction = 1;
    };
    struct Deleted {
        std::vector<std::int64_t> people, items, paychecks, transactions;
    };

    std::string userId;
    std::string legalName;
    std::int64_t token = 0;
    NextIds next;
    std::vector<Person> people;
    std::vector<Item> items;
    std::vector<Entry> paychecks;
    std::vector<Entry> transactions;
    Deleted deleted;

    std::int64_t NetPay() const;    // of all paychecks
    std::int64_t Deposited() const; // of it, what the service pays into bank accounts; positive
    const Entry* Paycheck(std::int64_t id) const;
};

class LocalService {
public:
    // A send has two passes: sign-on with the update, then sign-on with the payroll data.
    enum class Pass : std::uint8_t { Any = 0, Update = 1, Data = 2 };
    enum class Status : std::uint8_t { No = 0, Applied = 1, Active = 2, Terminated = 3, Verified = 4 };

    // Waits until it answers, and trusts its authority from now on. Throws std::runtime_error when it does not start.
    explicit LocalService(const std::string& folder);
    ~LocalService(); // ends the process
    LocalService(const LocalService&) = delete;
    LocalService& operator=(const LocalService&) = delete;

    std::uint16_t Port() const;
    std::string Address(const std::string& path = "/payroll/payrollwebexchange.dll") const;
    std::string AuthorityPath() const; // a PEM file
    void TrustAuthority() const;       // again, after HttpClient::Reset

    // For the next so many requests of that kind. Names are those of Misbehaviours().
    void Misbehave(const std::string& name, std::int32_t times = 1, Pass pass = Pass::Any);
    std::vector<std::string> Misbehaviours() const;
    void Behave(); // forgets all that it was told

    // A company that comes for the first time gets the PIN that it brings. This gives it another one.
    void SetPin(const std::string& userId, const std::string& pin);
    void SetClock(std::int64_t secondsSince1970);

    // Changes made at the service; the company gets them with its next update. An EMPMOD, PITEMMOD, PAYROLLTX,
    // PAYROLLTXMOD, PAYCHKMOD or COINFOMOD with its ID; what it doesn't carry stays as it was.
    void Change(const std::string& userId, const OEDataObj& record);
    // Also for a company that hasn't come yet. What is as before is no change; a status that isn't given stays.
    void SetServices(const std::string& userId, std::optional<Status> directDeposit, std::optional<Status> taxService);
    // An update also names what the service has from the company itself, for one that has lost a confirmation.
    void NameOwnRecords(bool on);

    std::vector<std::string> Companies() const;                // their user IDs
    ServiceHoldings Holdings(const std::string& userId) const; // throws std::runtime_error for one it doesn't know

private:
    class Process;
    std::unique_ptr<Process> m_process;
};

} // namespace host
