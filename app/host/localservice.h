#pragma once
// The local payroll service is a separate process that responds to requests as the provider would. This class starts
// it, queries its data, and makes it simulate faults; Staff (staff.h) changes a company's records:
//
//     host::LocalService service(folder);
//     host::SetCatalogueValue(appFolder, "DirectDeposit", "DDEmpPayUrl", service.Address());
//     service.Misbehave("gateway", 1);
//
// These commands use a socket that only the parent process has, never the network. The service's data is stored in its
// folder and survives a restart.
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace host {

// What the service holds of one company. Amounts are in cents, as booked: what was withheld or deposited is negative.
// `withoutPin` marks what anybody may have added to the account of a company that has to send its PIN.
struct ServiceHoldings {
    struct Person {
        std::int64_t id = 0;
        std::string uniqueId;
        std::string name;
        bool inactive = false;
        bool withoutPin = false;
    };
    struct Item {
        std::int64_t id = 0;
        std::string uniqueId;
        std::string name;
        std::string kind; // "SALARYITEM", "TAXITEM" ...
        bool withoutPin = false;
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
        std::int64_t person = 0; // 0 for another payee, such as an agency
        std::string date;        // "2026-01-31"
        std::int64_t cents = 0;  // of a paycheck the net pay
        std::uint16_t type = 0;
        bool voided = false;
        std::vector<Line> lines;
        std::int64_t deposited = 0; // withdrawn for the paycheck's deposits, and not credited since; positive
        bool withoutPin = false;
    };
    // Each is one above the highest ID ever stored.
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
    std::int64_t Deposited() const; // what the service pays into bank accounts; positive
    const Entry* Paycheck(std::int64_t id) const;
};

// What the bill-payment service holds of one company. Amounts are in cents and positive.
struct VendorHoldings {
    enum class State : std::uint8_t { Paid = 0, Cancelled = 1, NotRecovered = 2 }; // the last: voided too late
    struct Payment {
        std::string guid;
        std::string payee; // "" if only its void has arrived
        std::int64_t cents = 0;
        State state = State::Paid;
        std::string date; // on which the money leaves
    };
    struct Fee {
        std::string reference;
        std::int64_t cents = 0; // with sales tax
    };
    std::vector<Payment> payments;
    std::vector<Fee> fees;

    std::int64_t Paid() const; // all that is not cancelled
    std::int64_t Fees() const;
};

// A payment, a filing or both, as the e-file engine holds it.
struct EFileSubmission {
    std::int32_t type = 0; // an EfeTransactionType
    std::uint32_t clientId = 0;
    std::string agency; // "" for W-2 forms
    std::int64_t cents = 0;
    std::string status;
};

class LocalService {
public:
    // A send has two passes: sign-on with the update, then sign-on with the payroll data. The confirming link of a page
    // counts as a pass too; its response can only be cut. So does each request to the bill-payment service, and
    // each one to the e-file engine.
    enum class Pass : std::uint8_t { Any = 0, Update = 1, Data = 2, Page = 3, Vendors = 4, EFile = 5 };
    enum class Status : std::uint8_t { No = 0, Applied = 1, Active = 2, Terminated = 3, Verified = 4 };

    // Starts the service with the time of this process's clock, waits until it is ready and trusts its certificate
    // authority. Throws std::runtime_error if it does not start.
    explicit LocalService(const std::string& folder);
    ~LocalService(); // ends the process
    LocalService(const LocalService&) = delete;
    LocalService& operator=(const LocalService&) = delete;

    std::uint16_t Port() const;
    std::string Address(const std::string& path = "/payroll/payrollwebexchange.dll") const;
    std::string AuthorityPath() const; // a PEM file
    void TrustAuthority() const;       // again, after HttpClient::Reset

    // Simulates a fault for the next `times` requests of that pass. Misbehaviours() lists the names.
    void Misbehave(const std::string& name, std::int32_t times = 1, Pass pass = Pass::Any);
    std::vector<std::string> Misbehaviours() const;
    void Behave(); // cancels all planned faults

    // What the provider knows of a company that has subscribed. The status is that of direct deposit and the tax
    // service.
    struct Subscription {
        std::string userId, employerId, pin;
        Status services = Status::No;
        bool paysVendors = false; // by direct deposit
        std::string eFileKey;     // "" without e-file
    };
    // Creates the account, or completes one whose creation was interrupted. Leaves alone whatever was set before.
    void Subscribe(const Subscription& company);

    // A new account takes the PIN of its first sign-on. This sets a different one.
    void SetPin(const std::string& userId, const std::string& pin);
    // A sync without direct deposit must bring the account's realm and the signed-in user's header, such as
    // "Authorization: Bearer 1f". The service forgets the user when it ends.
    void SetRealm(const std::string& userId, const std::string& realm);
    void SignIn(const std::string& header);
    void SetClock(std::int64_t secondsSince1970);

    // Creates the account if needed. A status that is omitted or unchanged does not count as a change. An active tax
    // service without a start gets `taxStart`, in the form 20260131.
    void SetServices(const std::string& userId, std::optional<Status> directDeposit, std::optional<Status> taxService,
                     const std::string& taxStart = {});
    void SetVendorDeposits(const std::string& userId, Status status);
    VendorHoldings VendorPayments(const std::string& userId) const; // throws like Holdings

    void SubscribeToEFile(const std::string& userId, const std::string& serviceKey); // creates the account if needed
    // Has an agency ("US", "NY"), or each one for "", acknowledge or reject the submissions that wait.
    void DecideForAgency(const std::string& userId, const std::string& agency, bool acknowledge);
    std::vector<EFileSubmission> EFileSubmissions(const std::string& userId) const; // throws like Holdings

    std::vector<std::string> Companies() const;                // their user IDs
    ServiceHoldings Holdings(const std::string& userId) const; // throws std::runtime_error for one it doesn't know

    // The last command of Staff, Channels, SetServices or SetVendorDeposits.
    const std::string& LastCommand() const { return m_lastCommand; }

private:
    friend class Channels;
    friend class Staff;
    std::vector<std::string> RunCommand(const std::string& line);

    class Process;
    std::unique_ptr<Process> m_process;
    std::string m_lastCommand;
};

} // namespace host
