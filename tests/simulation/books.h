#pragma once
// The data that the payroll service should have, read directly from the company file, and the data that it does
// have, both in the same format: a line for each person, payroll item, paycheck and payroll transaction.
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace host {
struct ServiceHoldings;
}

using Entries = std::vector<std::string>; // sorted

struct Books {
    Entries all = {};
    Entries optional = {}; // the entries of `all` that the service may lack
    // Without the tax service, a person or payroll item that is deleted after a lost response stays at the service.
    bool mayLackRecords = false;
};

// The IDs of what the provider's staff have added. The two sides have different unique IDs for these.
struct StaffRecords {
    std::set<std::int64_t> paychecks;
    std::set<std::int64_t> transactions;
    // The unique IDs of the paychecks that they have voided, whose deposit they returned, or whose void the service is
    // not told of.
    std::set<std::string> settled;
    std::set<std::int64_t> undated; // paychecks whose dates are not compared
    std::string firstPayday;        // earlier paychecks are not compared, since the service learns of no change
};

// What a company sends.
enum class Uploads : std::uint8_t {
    All,
    AllInUse, // without former employees, and paychecks voided before they were sent
    Deposits, // only the paychecks with a direct deposit, of which the service gets no other line
};

Books EntriesOfFile(const std::string& companyFile, Uploads uploads, const StaffRecords& ofStaff);
Entries EntriesOfService(const host::ServiceHoldings& holdings, Uploads uploads, const StaffRecords& ofStaff);
std::set<std::string> WithdrawalsOfService(const host::ServiceHoldings& holdings); // booked by the service itself

// Compares what the service has withdrawn for direct deposits with the deposits of the paychecks that it was sent,
// less those that the company has voided in time.
class Deposits {
public:
    // Must see each paycheck before a void erases its amounts, and each void on the service's day of its arrival.
    void Observe(const host::ServiceHoldings& holdings, const StaffRecords& ofStaff, DateType32 today);
    // Adds to `ofStaff` the paychecks of the first upload that were paid in other ways. Its voids stop no deposits.
    void TakeFirstUpload(const host::ServiceHoldings& holdings, StaffRecords& ofStaff);
    std::int64_t Ordered() const;
    std::int64_t Withdrawn() const;

private:
    struct Order {
        std::int64_t cents = 0;
        DateType32 payDate;
    };
    std::map<std::string, Order> m_ordered; // by unique ID, which a paycheck keeps when it is renumbered
    std::set<std::string> m_voided;
    std::map<std::int64_t, std::int64_t> m_withdrawn; // cents by ID; a first upload makes them payments of the company
};

// The newest value that the users have entered in each field. They enter numbers that rise with time, so a lower one is
// an older value.
class UserEdits {
public:
    static constexpr std::int64_t numbers = 10'000'000; // the last seven digits of a field count

    // Must see each edit before an update can undo it.
    void Observe(const std::string& companyFile);
    // Call it before a backup replaces the file. Of what the backup lacks, the next update brings back what was sent.
    // It can also replace what is edited before, so that does not count.
    void FileIsLost(const std::string& companyFile);
    // Call it after a successful send. Returns a line for each field with an older value, except in the records that
    // the provider has changed since the last call, such as "person 5".
    Entries Undone(const std::string& companyFile, const std::set<std::string>& changedByProvider);

private:
    std::map<std::string, std::int64_t> m_newest; // by record and field
    bool m_fileIsLost = false;                    // and no send has succeeded since
};

// Returns a line for each thing that must not remain after a successful send: marks, log entries, damaged data.
Entries LeftOvers(const std::string& companyFile, Uploads uploads = Uploads::All);

// Lists the entries that only one side has.
std::string Differences(const Books& file, const Entries& service);
