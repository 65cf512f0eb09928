#include "app/service/vendorstore.h"

#include "app/service/random.h"

#include <sqlite3.h>
#include <stdexcept>

namespace {

constexpr std::int64_t centsPerDeposit = 175;
constexpr std::int64_t salesTaxPercent = 8;
constexpr int busyMilliseconds = 5000;

constexpr char opening[] = R"(
    BEGIN IMMEDIATE;
    CREATE TABLE IF NOT EXISTS payment (guid TEXT PRIMARY KEY, payee TEXT, date TEXT, cents INTEGER, state INTEGER,
                                        fee TEXT);
    CREATE INDEX IF NOT EXISTS paymentFee ON payment (fee);
    CREATE TABLE IF NOT EXISTS fee (reference TEXT PRIMARY KEY, date TEXT);
)";

[[noreturn]] void Fail(sqlite3* file) {
    throw std::runtime_error(std::string("The payroll service cannot read or write the company's vendor payments (") +
                             sqlite3_errmsg(file) + "). Check its folder and the free disk space, then try again.");
}

std::string Stored(VendorStore::State state) { return std::to_string(static_cast<std::int32_t>(state)); }

} // namespace

std::int64_t VendorStore::Fee::Cents() const { return deposits * centsPerDeposit; }
std::int64_t VendorStore::Fee::SalesTax() const { return Cents() * salesTaxPercent / 100; }

VendorStore::VendorStore(const std::string& folder, const std::string& userId) : m_file(nullptr, sqlite3_close) {
    sqlite3* file = nullptr;
    const int opened = sqlite3_open((folder + "/" + userId + ".vendors").c_str(), &file);
    m_file.reset(file);
    if (opened != SQLITE_OK) Fail(file);
    sqlite3_busy_timeout(file, busyMilliseconds);
    if (sqlite3_exec(file, opening, nullptr, nullptr, nullptr) != SQLITE_OK) Fail(file);
}

void VendorStore::Commit() { Run("COMMIT"); }

std::vector<VendorStore::Row> VendorStore::Run(const char* sql, std::initializer_list<std::string> values) {
    sqlite3_stmt* handle = nullptr;
    if (sqlite3_prepare_v2(m_file.get(), sql, -1, &handle, nullptr) != SQLITE_OK) Fail(m_file.get());
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement(handle, sqlite3_finalize);
    int place = 0;
    for (const std::string& value : values) sqlite3_bind_text(handle, ++place, value.c_str(), -1, SQLITE_STATIC);
    std::vector<Row> rows;
    for (int step = sqlite3_step(handle); step != SQLITE_DONE; step = sqlite3_step(handle)) {
        if (step != SQLITE_ROW) Fail(m_file.get());
        Row& row = rows.emplace_back();
        for (int column = 0; column < sqlite3_column_count(handle); ++column) {
            const unsigned char* const text = sqlite3_column_text(handle, column);
            row.emplace_back(text ? reinterpret_cast<const char*>(text) : "");
        }
    }
    return rows;
}

VendorStore::Payment VendorStore::PaymentIn(const Row& row) {
    return {
        row.at(0), row.at(1), row.at(2), std::stoll(row.at(3)), static_cast<State>(std::stoi(row.at(4))), row.at(5)};
}

std::optional<VendorStore::Payment> VendorStore::Find(const std::string& guid) {
    const std::vector<Row> rows = Run("SELECT * FROM payment WHERE guid = ?", {guid});
    if (rows.empty()) return {};
    return PaymentIn(rows.front());
}

void VendorStore::Hold(const Payment& payment) {
    Run("INSERT INTO payment VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT (guid) DO UPDATE SET state = excluded.state",
        {payment.guid, payment.payee, payment.date, std::to_string(payment.cents), Stored(payment.state), payment.fee});
}

std::vector<VendorStore::Payment> VendorStore::Payments() {
    std::vector<Payment> payments;
    for (const Row& row : Run("SELECT * FROM payment ORDER BY rowid")) payments.push_back(PaymentIn(row));
    return payments;
}

std::string VendorStore::AddFee(const std::string& date) {
    constexpr std::size_t digits = 20; // random, so that a new store repeats no reference that a company has booked
    std::string reference = "FEE-" + RandomDigits(digits);
    Run("INSERT INTO fee VALUES (?, ?)", {reference, date});
    return reference;
}

VendorStore::Fee VendorStore::FeeOf(const std::string& reference) {
    const Row row = Run("SELECT date, (SELECT count(*) FROM payment WHERE fee = reference AND state <> ?) "
                        "FROM fee WHERE reference = ?",
                        {Stored(State::Cancelled), reference})
                        .at(0);
    return {reference, row.at(0), std::stoll(row.at(1))};
}

std::vector<VendorStore::Fee> VendorStore::Fees() {
    std::vector<Fee> fees;
    for (const Row& row : Run("SELECT reference FROM fee ORDER BY rowid")) fees.push_back(FeeOf(row.at(0)));
    return fees;
}
