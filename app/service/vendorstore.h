#pragma once
// What the bill-payment service holds of one company, in a file of its own: every payment GUID that it has seen, and
// one fee for each send that brought new payments. It holds no bank numbers.
#include "app/service/storefile.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// An object is one transaction on the file, which is rolled back unless Commit is called. Everything throws
// std::runtime_error if the file cannot be read or written.
class VendorStore {
public:
    enum class State : std::uint8_t { Paid, Cancelled, NotRecovered }; // the last: voided after the money had left

    struct Payment {
        std::string guid;
        std::string payee;
        std::string date; // on which the money leaves, "2026-01-31"
        std::int64_t cents = 0;
        State state = State::Paid;
        std::string fee; // its reference; "" if the void came and the payment never did
    };
    struct Fee {
        std::string reference;
        std::string date;
        std::int64_t deposits = 0; // its payments that are not cancelled

        std::int64_t Cents() const;
        std::int64_t SalesTax() const;
    };

    VendorStore(const std::string& folder, const std::string& userId); // the user ID must be valid
    void Commit();

    std::optional<Payment> Find(const std::string& guid);
    void Hold(const Payment& payment); // of a known payment only the state changes
    std::vector<Payment> Payments();

    std::string AddFee(const std::string& date); // returns its reference
    Fee FeeOf(const std::string& reference);
    std::vector<Fee> Fees();

private:
    using Row = StoreFile::Row;
    static Payment PaymentIn(const Row& row);

    StoreFile m_file;
};
