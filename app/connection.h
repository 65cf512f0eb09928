#pragma once
// The payroll service that the program uses: the local one, which runs as long as the connection exists, or the one at
// the address in PAYROLL_SERVICE. The address is stored in shared settings, so only one process connects at a time and
// the others wait.
#include "app/host/localservice.h"
#include "app/state.h"
#include "host/hostbase/dates.h"
#include "service/fsfeatures.h"

#include <optional>
#include <string>

class Connection {
public:
    Connection(); // the company is open; signs its user in
    ~Connection();

    static const Connection* Current(); // null if the running step has none

    // Return the local service's data for the open company; nothing if it has no account or another service is used.
    std::optional<host::VendorHoldings> VendorHoldings() const;
    // These are for display after an exchange. If the data cannot be read, they tell the user and return nothing: an
    // error would make the whole step look as if it had failed.
    std::optional<host::ServiceHoldings> HoldingsToShow() const;
    std::optional<host::VendorHoldings> VendorHoldingsToShow() const;

    // Sets the open company's status of a feature (DD, DD4V or TFP) at the local service. Returns false when another
    // service is used.
    bool SetStatus(FSFeature feature, std::int32_t status);
    // Gives the service the day on which the tax service starts, unless it has one. Restored backups ask for it.
    void SetTaxServiceStart(DateType32 day);

    // Has the agencies acknowledge or reject the open company's payments and filings that wait. Returns false when
    // another service is used.
    bool DecideForAgencies(bool acknowledge);

    // Has the local service write its newest package to state::UpdateDiskFolder. Another service writes none.
    void WriteUpdateDisk();

    static std::string PinPath();
    static std::string Pin();           // of the example companies; created once, in a file only its owner can read
    static std::string Authorization(); // the signed-in user's header line; created and kept like the PIN

private:
    state::PathLock m_turn;
    std::optional<host::LocalService> m_local;
};
