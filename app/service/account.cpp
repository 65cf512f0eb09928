#include "app/service/account.h"

#include "app/service/random.h"
#include "host/ofxmodel/utility.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <sqlite3.h>
#include <algorithm>
#include <cctype>
#include <filesystem>
#include <stdexcept>

namespace {

namespace fs = std::filesystem;

constexpr std::string_view suffix = ".account";
constexpr const char* schema = R"(
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = NORMAL;
    CREATE TABLE IF NOT EXISTS setting (name TEXT PRIMARY KEY, value) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS record (kind INTEGER, id INTEGER, uniqueId TEXT, changed INTEGER, deleted INTEGER,
                                       text TEXT);
    CREATE UNIQUE INDEX IF NOT EXISTS recordId ON record (kind, id);
    CREATE INDEX IF NOT EXISTS recordUniqueId ON record (kind, uniqueId);
    CREATE INDEX IF NOT EXISTS recordChanged ON record (changed);
    CREATE TABLE IF NOT EXISTS withdrawal (id INTEGER PRIMARY KEY, told INTEGER, missing INTEGER);
    CREATE TABLE IF NOT EXISTS taxesWithdrawn (paycheck TEXT PRIMARY KEY) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS depositWithdrawn (paycheck TEXT PRIMARY KEY, cents INTEGER) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS warning (id INTEGER PRIMARY KEY, title TEXT, body TEXT, told INTEGER);
    CREATE TABLE IF NOT EXISTS withoutPin (kind INTEGER, id INTEGER, PRIMARY KEY (kind, id)) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS firstUse (kind INTEGER, id INTEGER, token INTEGER, PRIMARY KEY (kind, id)) WITHOUT ROWID;
)";

fs::path PathOf(const std::string& folder, const std::string& userId) {
    return fs::path(folder) / (userId + std::string(suffix));
}

[[noreturn]] void Fail(sqlite3* file) {
    throw std::runtime_error(std::string("The payroll service cannot read or write the company's account (") +
                             sqlite3_errmsg(file) + "). Check its folder and the free disk space, then try again.");
}

constexpr std::size_t saltSize = 16;
constexpr std::string_view pinSetting = "pin", realmSetting = "realm", tokenSetting = "token";
constexpr std::string_view taxStartSetting = "tax service start";

struct Bytes {
    std::string_view view;
};

// Returns the salt followed by the hash.
std::string Sealed(std::string_view pin, std::string salt) {
    constexpr int rounds = 20000;
    unsigned char hash[32];
    const int result =
        PKCS5_PBKDF2_HMAC(pin.data(), static_cast<int>(pin.size()), reinterpret_cast<const unsigned char*>(salt.data()),
                          static_cast<int>(salt.size()), rounds, EVP_sha256(), sizeof hash, hash);
    if (result != 1) throw std::runtime_error("The PIN or password could not be hashed. Try again.");
    return std::move(salt) + std::string(reinterpret_cast<const char*>(hash), sizeof hash);
}

} // namespace

std::unique_ptr<OEDataObj> ReadKept(const KeptRecord& kept) {
    const std::unique_ptr<OEPayrollUpdateData> data = ReadRecords(kept.text);
    if (!data || data->GetContent().children.size() != 1) throw DamagedAccount();
    std::unique_ptr<OEDataObj> record(data->GetContent().children.front().object);
    data->GetContent().children.clear();
    return record;
}

// A statement that is prepared once for each account object. It is looked up by the address of its SQL literal.
class Account::Query {
public:
    Query(sqlite3* file, const char* sql) : m_file(file), m_sql(sql) {
        if (sqlite3_prepare_v2(file, sql, -1, &m_handle, nullptr) != SQLITE_OK) Fail(file);
    }
    ~Query() { sqlite3_finalize(m_handle); }
    Query(const Query&) = delete;
    Query& operator=(const Query&) = delete;

    // One iteration over the rows; the statement can be reused afterwards.
    class Rows {
    public:
        template <class... Values>
        explicit Rows(Query& query, const Values&... values) : m_query(query) {
            query.m_busy = true;
            int place = 0;
            (Bind(++place, values), ...);
        }
        ~Rows() {
            sqlite3_reset(m_query.m_handle);
            m_query.m_busy = false;
        }
        Rows(const Rows&) = delete;
        Rows& operator=(const Rows&) = delete;

        bool Next() {
            const int result = sqlite3_step(m_query.m_handle);
            if (result != SQLITE_ROW && result != SQLITE_DONE) Fail(m_query.m_file);
            return result == SQLITE_ROW;
        }
        std::int64_t Int(int column) const { return sqlite3_column_int64(m_query.m_handle, column); }
        std::string Text(int column) const {
            const void* const bytes = sqlite3_column_blob(m_query.m_handle, column);
            const auto size = static_cast<std::size_t>(sqlite3_column_bytes(m_query.m_handle, column));
            return bytes ? std::string(static_cast<const char*>(bytes), size) : std::string();
        }

    private:
        void Bind(int place, std::int64_t value) { sqlite3_bind_int64(m_query.m_handle, place, value); }
        void Bind(int place, std::string_view text) {
            sqlite3_bind_text64(m_query.m_handle, place, text.data(), text.size(), SQLITE_STATIC, SQLITE_UTF8);
        }
        void Bind(int place, const Bytes& bytes) {
            sqlite3_bind_blob64(m_query.m_handle, place, bytes.view.data(), bytes.view.size(), SQLITE_STATIC);
        }
        Query& m_query;
    };

    static Query& Of(Account& account, const char* sql) {
        for (const auto& query : account.m_queries)
            if (query->m_sql == sql && !query->m_busy) return *query;
        return *account.m_queries.emplace_back(std::make_unique<Query>(account.m_file.get(), sql));
    }
    template <class... Values>
    static void Run(Account& account, const char* sql, const Values&... values) {
        Rows rows(Of(account, sql), values...);
        while (rows.Next()) {
        }
    }

private:
    sqlite3* m_file;
    const char* m_sql;
    sqlite3_stmt* m_handle = nullptr;
    bool m_busy = false;
};

using Text = std::string_view;

Account::Account(const std::string& folder, const std::string& userId) : m_file(nullptr, sqlite3_close) {
    constexpr int busyTimeout = 10000; // milliseconds
    sqlite3* file = nullptr;
    const int result = sqlite3_open(PathOf(folder, userId).c_str(), &file);
    m_file.reset(file);
    if (result != SQLITE_OK) Fail(file);
    sqlite3_busy_timeout(file, busyTimeout);
    if (sqlite3_exec(file, schema, nullptr, nullptr, nullptr) != SQLITE_OK) Fail(file);
}

Account::~Account() { m_queries.clear(); }

bool Account::Exists(const std::string& folder, const std::string& userId) {
    return IsUserId(userId) && fs::exists(PathOf(folder, userId));
}

std::vector<std::string> Account::All(const std::string& folder) {
    std::vector<std::string> found;
    for (const auto& entry : fs::directory_iterator(folder))
        if (entry.path().extension() == suffix) found.push_back(entry.path().stem().string());
    std::ranges::sort(found);
    return found;
}

bool Account::IsUserId(std::string_view text) {
    constexpr std::size_t longest = 31;
    const auto fits = [](unsigned char character) {
        return character < 0x80 && (std::isalnum(character) || character == '-');
    };
    return !text.empty() && text.size() <= longest && std::ranges::all_of(text, fits);
}

std::string Account::NewUserId(const std::string& folder) {
    constexpr std::size_t digits = 9;
    for (;;) {
        const std::string userId = RandomDigits(digits);
        if (userId.front() != '0' && !Exists(folder, userId)) return userId;
    }
}

std::int64_t Account::Number(std::string_view name, std::int64_t otherwise) {
    Query::Rows rows(Query::Of(*this, "SELECT value FROM setting WHERE name = ?"), name);
    return rows.Next() ? rows.Int(0) : otherwise;
}

void Account::SetNumber(std::string_view name, std::int64_t value) {
    Query::Run(*this, "REPLACE INTO setting VALUES (?, ?)", name, value);
}

bool Account::HasPin() { return HasSecret(pinSetting); }
bool Account::IsPin(std::string_view pin) { return IsSecret(pinSetting, pin); }
void Account::SetPin(std::string_view pin) { SetSecret(pinSetting, pin); }

bool Account::HasSecret(std::string_view name) { return !Detail(name).empty(); }

bool Account::IsSecret(std::string_view name, std::string_view secret) {
    const std::string kept = Detail(name);
    if (kept.empty()) return false;
    const std::string given = Sealed(secret, kept.substr(0, saltSize));
    return given.size() == kept.size() && CRYPTO_memcmp(given.data(), kept.data(), kept.size()) == 0;
}

void Account::SetSecret(std::string_view name, std::string_view secret) {
    const std::string sealed = Sealed(secret, RandomBytes(saltSize));
    Query::Run(*this, "REPLACE INTO setting VALUES (?, ?)", name, Bytes{sealed});
}

void Account::ForgetPinAndSignIns() {
    Query::Run(*this, "DELETE FROM setting WHERE name = ? OR name GLOB ? || '*'", pinSetting, Text(agencySignInSecret));
}

std::string Account::Detail(std::string_view name) {
    Query::Rows rows(Query::Of(*this, "SELECT value FROM setting WHERE name = ?"), name);
    return rows.Next() ? rows.Text(0) : "";
}

void Account::SetDetail(std::string_view name, std::string_view text) {
    Query::Run(*this, "REPLACE INTO setting VALUES (?, ?)", name, text);
}

std::string Account::Realm() { return Detail(realmSetting); }
bool Account::IsRealm(std::string_view realm) { return !realm.empty() && Realm() == realm; }
void Account::SetRealm(std::string_view realm) { SetDetail(realmSetting, realm); }

std::int64_t Account::Token() { return Number(tokenSetting, 1); }

std::int64_t Account::NextId(Kind kind) { return Number(Of(kind).name, 1); }

Account::RollbackOnExit::RollbackOnExit(Account& account) : m_account(account) {
    account.m_rising = 0;
    Query::Run(account, "BEGIN IMMEDIATE");
}

Account::RollbackOnExit::~RollbackOnExit() {
    if (!m_committed) sqlite3_exec(m_account.m_file.get(), "ROLLBACK", nullptr, nullptr, nullptr);
    m_account.m_rising = 0;
}

void Account::RollbackOnExit::Commit() {
    Query::Run(m_account, "COMMIT");
    m_committed = true;
}

std::string WithoutHyphen(std::string employerId) {
    std::erase(employerId, '-');
    return employerId;
}

std::int64_t Account::Rise() {
    if (m_rising == 0) SetNumber(tokenSetting, m_rising = Token() + 1);
    return m_rising;
}

std::optional<KeptRecord> Account::Find(Kind kind, std::int64_t id) {
    Query::Rows rows(Query::Of(*this, "SELECT uniqueId, text, deleted, withoutPin.id IS NOT NULL, changed FROM record "
                                      "LEFT JOIN withoutPin USING (kind, id) WHERE kind = ? AND id = ?"),
                     static_cast<std::int64_t>(kind), id);
    if (!rows.Next()) return {};
    return KeptRecord{kind, id, rows.Text(0), rows.Text(1), rows.Int(2) != 0, rows.Int(3) != 0, rows.Int(4)};
}

std::optional<std::int64_t> Account::FindUnique(Kind kind, std::string_view uniqueId) {
    if (uniqueId.empty()) return {};
    Query::Rows rows(Query::Of(*this, "SELECT id FROM record WHERE kind = ? AND uniqueId = ? AND NOT deleted"),
                     static_cast<std::int64_t>(kind), uniqueId);
    if (!rows.Next()) return {};
    return rows.Int(0);
}

void Account::Hold(const KeptRecord& record) {
    Query::Run(*this, "REPLACE INTO record (kind, id, uniqueId, changed, deleted, text) VALUES (?, ?, ?, ?, ?, ?)",
               static_cast<std::int64_t>(record.kind), record.id, Text(record.uniqueId), Rise(),
               std::int64_t{record.deleted}, Text(record.text));
    Query::Run(*this,
               record.withoutPin ? "REPLACE INTO withoutPin VALUES (?, ?)"
                                 : "DELETE FROM withoutPin WHERE kind = ? AND id = ?",
               static_cast<std::int64_t>(record.kind), record.id);
    if (record.id >= NextId(record.kind)) SetNumber(Of(record.kind).name, record.id + 1);
    if (record.kind == Kind::Transaction) Query::Run(*this, "DELETE FROM withdrawal WHERE id = ?", record.id);
    if (record.kind == Kind::Paycheck && !record.withoutPin) NoteFirstUses(record);
}

void Account::OwnItemsOf(const KeptRecord& record) {
    for (const std::int64_t id : IdsIn(record.text, Kind::Item))
        Query::Run(
            *this, "DELETE FROM withoutPin WHERE kind = ? AND id = ?", static_cast<std::int64_t>(Kind::Item), id);
}

void Account::NoteFirstUses(const KeptRecord& paycheck) {
    for (const Kind kind : {Kind::Person, Kind::Item}) {
        for (const std::int64_t id : IdsIn(paycheck.text, kind))
            Query::Run(
                *this, "INSERT OR IGNORE INTO firstUse VALUES (?, ?, ?)", static_cast<std::int64_t>(kind), id, Rise());
    }
}

void Account::Withdraw(const KeptRecord& transaction) {
    Hold(transaction);
    Query::Run(*this, "REPLACE INTO withdrawal VALUES (?, 0, 1)", transaction.id);
}

void Account::HearToken(std::int64_t token) {
    Query::Run(*this, "DELETE FROM withdrawal WHERE NOT missing AND told <= ?", token);
    Query::Run(*this, "UPDATE withdrawal SET missing = 1 WHERE NOT missing");
    Query::Run(*this, "DELETE FROM warning WHERE told <= ?", token);
    Query::Run(*this, "UPDATE warning SET told = NULL WHERE told IS NOT NULL");
}

std::vector<KeptRecord> Account::TakeWithdrawals() {
    std::vector<KeptRecord> taken;
    Query::Rows rows(Query::Of(*this, "SELECT id FROM withdrawal WHERE missing ORDER BY id"));
    while (rows.Next())
        if (auto record = Find(Kind::Transaction, rows.Int(0)); record && !record->deleted) taken.push_back(*record);
    if (!taken.empty()) Query::Run(*this, "UPDATE withdrawal SET told = ?, missing = 0", Rise());
    return taken;
}

void Account::NoteWithdrawalsInUpdate(std::int64_t token) {
    Query::Run(*this,
               "UPDATE withdrawal SET told = ?, missing = 0 "
               "WHERE (SELECT changed FROM record WHERE kind = ? AND id = withdrawal.id) > ?",
               Token(), static_cast<std::int64_t>(Kind::Transaction), token);
}

void Account::NoteTaxesWithdrawn(std::string_view paycheck) {
    Query::Run(*this, "REPLACE INTO taxesWithdrawn VALUES (?)", paycheck);
}

bool Account::WereTaxesWithdrawn(std::string_view paycheck) {
    return Query::Rows(Query::Of(*this, "SELECT 1 FROM taxesWithdrawn WHERE paycheck = ?"), paycheck).Next();
}

void Account::NoteDepositWithdrawn(std::string_view paycheck, std::int64_t cents) {
    Query::Run(*this,
               "INSERT INTO depositWithdrawn VALUES (?, ?) ON CONFLICT DO UPDATE SET cents = cents + excluded.cents",
               paycheck, cents);
}

std::int64_t Account::DepositWithdrawn(std::string_view paycheck) {
    Query::Rows rows(Query::Of(*this, "SELECT cents FROM depositWithdrawn WHERE paycheck = ?"), paycheck);
    return rows.Next() ? rows.Int(0) : 0;
}

std::int64_t Account::ReleaseDeposit(std::string_view paycheck) {
    Query::Rows rows(Query::Of(*this, "DELETE FROM depositWithdrawn WHERE paycheck = ? RETURNING cents"), paycheck);
    std::int64_t cents = 0;
    while (rows.Next()) cents += rows.Int(0);
    return cents;
}

void Account::Warn(const Warning& warning) {
    Query::Run(*this, "REPLACE INTO warning VALUES (1, ?, ?, NULL)", Text(warning.title), Text(warning.body));
}

std::optional<Account::Warning> Account::TakeWarning() {
    std::optional<Warning> warning;
    if (Query::Rows rows(Query::Of(*this, "SELECT title, body FROM warning WHERE told IS NULL")); rows.Next())
        warning = Warning{rows.Text(0), rows.Text(1)};
    if (warning) Query::Run(*this, "UPDATE warning SET told = ?", Rise());
    return warning;
}

void Account::Renumber(Kind kind, std::int64_t from, std::int64_t to) {
    Query::Run(*this, "DELETE FROM record WHERE kind = ? AND id = ?", static_cast<std::int64_t>(kind), from);
    if (kind != Kind::Person && kind != Kind::Item) return;
    // Every value is followed by another tag.
    const std::string element = std::string(OETagDictionary::GetName(Of(kind).id)) + ">";
    const std::string before = element + std::to_string(from) + "<", after = element + std::to_string(to) + "<";
    Query::Run(*this, "UPDATE record SET text = replace(text, ?1, ?2) WHERE instr(text, ?1)", before, after);
}

void Account::Each(Kind kind, const std::function<void(const KeptRecord&)>& call) {
    Query::Rows rows(Query::Of(*this, "SELECT id, uniqueId, text, deleted, withoutPin.id IS NOT NULL, changed "
                                      "FROM record LEFT JOIN withoutPin USING (kind, id) WHERE kind = ? ORDER BY id"),
                     static_cast<std::int64_t>(kind));
    while (rows.Next())
        call({kind, rows.Int(0), rows.Text(1), rows.Text(2), rows.Int(3) != 0, rows.Int(4) != 0, rows.Int(5)});
}

void Account::EachSince(std::int64_t token, const std::function<void(const KeptRecord&)>& call) {
    Query::Rows rows(Query::Of(*this, "SELECT kind, id, uniqueId, text, deleted FROM record "
                                      "LEFT JOIN withoutPin USING (kind, id) WHERE changed > ? "
                                      "AND (withoutPin.id IS NULL OR NOT ?) ORDER BY kind, id"),
                     token, std::int64_t{IsRestricted()});
    while (rows.Next())
        call({static_cast<Kind>(rows.Int(0)), rows.Int(1), rows.Text(2), rows.Text(3), rows.Int(4) != 0});
}

bool Account::AnySince(std::int64_t token) {
    Query::Rows rows(Query::Of(*this, "SELECT 1 FROM record LEFT JOIN withoutPin USING (kind, id) WHERE changed > ? "
                                      "AND (withoutPin.id IS NULL OR NOT ?)"),
                     token, std::int64_t{IsRestricted()});
    return rows.Next();
}

void Account::AppendRequired(std::string& texts, std::int64_t token) {
    for (const Kind kind : {Kind::Person, Kind::Item}) { // people mention items too
        for (const std::int64_t id : IdsIn(texts, kind)) {
            Query::Rows rows(Query::Of(*this, "SELECT text FROM record LEFT JOIN withoutPin USING (kind, id) "
                                              "LEFT JOIN firstUse USING (kind, id) WHERE kind = ?1 AND id = ?2 AND "
                                              "changed <= ?3 AND withoutPin.id IS NULL AND ifnull(token > ?3, TRUE)"),
                             static_cast<std::int64_t>(kind), id, token);
            if (rows.Next()) texts += rows.Text(0);
        }
    }
}

Account::Mode Account::GetMode(std::string_view service) {
    const std::string name(service);
    return {static_cast<std::uint16_t>(Number(name, 0)), Number(name + " changed", 0)};
}

void Account::SetMode(std::string_view service, std::uint16_t mode) {
    const std::string name(service);
    const std::string enrolled = Detail(enrolledEmployerId);
    if (service == taxServiceMode && mode == OEModeActive && !enrolled.empty()) { // the sign-up is complete
        SetDetail(employerIdDetail, WithoutHyphen(enrolled));
        SetDetail(enrolledEmployerId, "");
    }
    SetNumber(name, mode);
    SetNumber(name + " changed", Rise());
}

bool Account::Lacks(std::string_view service) {
    const auto [mode, changed] = GetMode(service);
    return changed != 0 && (mode == OEModeNone || mode == OEModeTerminated);
}

bool Account::IsRestricted() { return !Lacks(directDepositMode) || !Lacks(taxServiceMode); }

OEPayrollDateTime Account::TaxServiceStart() {
    const auto day = OEDateTimeBase::Read(Detail(taxStartSetting));
    if (!day) throw DamagedAccount();
    return OEPayrollDateTime(*day);
}

void Account::StartTaxService(const OEPayrollDateTime& day) {
    SetDetail(taxStartSetting, day.GetText().View());
    SetMode(taxServiceMode, OEModeActive);
}
