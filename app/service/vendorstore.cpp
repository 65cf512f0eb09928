#include "app/service/vendorstore.h"

#include "app/service/random.h"

namespace {

constexpr std::int64_t centsPerDeposit = 175;
constexpr std::int64_t salesTaxPercent = 8;

constexpr char schema[] = R"(
    CREATE TABLE IF NOT EXISTS payment (guid TEXT PRIMARY KEY, payee TEXT, date TEXT, cents INTEGER, state INTEGER,
                                        fee TEXT);
    CREATE INDEX IF NOT EXISTS paymentFee ON payment (fee);
    CREATE TABLE IF NOT EXISTS fee (reference TEXT PRIMARY KEY, date TEXT);
)";

std::string Stored(VendorStore::State state) { return std::to_string(static_cast<std::int32_t>(state)); }

} // namespace

std::int64_t VendorStore::Fee::Cents() const { return deposits * centsPerDeposit; }
std::int64_t VendorStore::Fee::SalesTax() const { return Cents() * salesTaxPercent / 100; }

VendorStore::VendorStore(const std::string& folder, const std::string& userId)
    : m_file(folder + "/" + userId + ".vendors", schema, "vendor payments") {}

void VendorStore::Commit() { m_file.Commit(); }

VendorStore::Payment VendorStore::PaymentIn(const Row& row) {
    return {
        row.at(0), row.at(1), row.at(2), std::stoll(row.at(3)), static_cast<State>(std::stoi(row.at(4))), row.at(5)};
}

std::optional<VendorStore::Payment> VendorStore::Find(const std::string& guid) {
    const std::vector<Row> rows = m_file.Run("SELECT * FROM payment WHERE guid = ?", {guid});
    if (rows.empty()) return {};
    return PaymentIn(rows.front());
}

void VendorStore::Hold(const Payment& payment) {
    m_file.Run(
        "INSERT INTO payment VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT (guid) DO UPDATE SET state = excluded.state",
        {payment.guid, payment.payee, payment.date, std::to_string(payment.cents), Stored(payment.state), payment.fee});
}

std::vector<VendorStore::Payment> VendorStore::Payments() {
    std::vector<Payment> payments;
    for (const Row& row : m_file.Run("SELECT * FROM payment ORDER BY rowid")) payments.push_back(PaymentIn(row));
    return payments;
}

std::string VendorStore::AddFee(const std::string& date) {
    constexpr std::size_t digits = 20; // random, so that a new store repeats no reference that a company has booked
    std::string reference = "FEE-" + RandomDigits(digits);
    m_file.Run("INSERT INTO fee VALUES (?, ?)", {reference, date});
    return reference;
}

VendorStore::Fee VendorStore::FeeOf(const std::string& reference) {
    const Row row =
        m_file
            .Run("SELECT date, (SELECT count(*) FROM payment WHERE fee = reference AND state <> ?) "
                 "FROM fee WHERE reference = ?",
                 {Stored(State::Cancelled), reference})
            .at(0);
    return {reference, row.at(0), std::stoll(row.at(1))};
}

std::vector<VendorStore::Fee> VendorStore::Fees() {
    std::vector<Fee> fees;
    for (const Row& row : m_file.Run("SELECT reference FROM fee ORDER BY rowid")) fees.push_back(FeeOf(row.at(0)));
    return fees;
}
