#pragma once
// The application's side of direct deposit to vendors. Once written, a payment can be voided, but neither changed nor
// deleted: the service may have it whatever its status.
#include "host/hostbase/dates.h"
#include "host/journalengine/records.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace host {

struct NewVendorPayment {
    std::int32_t vendor = 0;  // record numbers
    std::int32_t account = 0; // the one that is charged
    DateType32 date;
    std::int64_t cents = 0;
    std::string memo;
    bool paysBill = false; // a bill-payment check
};

// Draws the payment on the payroll service's bank account. Returns its record number, or 0 if the vendor has no bank
// account or the payment could not be stored.
std::uint32_t WriteVendorPayment(const NewVendorPayment& payment);
bool WriteVendorPayments(const std::vector<NewVendorPayment>& payments); // all or none

enum class VendorVoid : std::uint8_t { Done, AlreadyVoid, NoPayment, InUse, Failed };
VendorVoid VoidVendorPayment(std::uint32_t record);

// A stored payment or fee check.
struct VendorCheck {
    std::uint32_t record = 0;
    DateType32 date;
    std::string payee;
    std::int64_t cents = 0; // positive
    std::string guid;       // of a fee check, the fee's reference
    std::string memo;
    std::int32_t status = VendorDepositToSend;
    bool atService = false; // the service has or may have it
    bool isVoid = false;
    bool paysBill = false;
};

// These throw std::runtime_error if the company file cannot be read.
std::optional<VendorCheck> FindVendorCheck(std::uint32_t record);
std::vector<VendorCheck> VendorChecks();
std::uint32_t NewestVendorPayment();              // without fees and void ones; 0 if there is none
std::vector<VendorCheck> WaitingVendorPayments(); // those whose payment or void is still to be sent
bool HasVendorDeposits();                         // whether direct deposit for vendors is active
bool VendorPaymentsWait();                        // whether the Send Center has a payment or a void to deal with

} // namespace host
