#include "app/service/efilestore.h"

#include "host/filingbridge/eferecords.h"

using std::to_string;

namespace {

// Responses are never deleted, so their tokens have no gaps.
constexpr char schema[] = R"(
    CREATE TABLE IF NOT EXISTS submission (id INTEGER PRIMARY KEY, type INTEGER, clientId TEXT, agency TEXT,
                                           paid TEXT, filed TEXT, receipt TEXT, cents INTEGER, formData TEXT);
    CREATE TABLE IF NOT EXISTS response (token INTEGER PRIMARY KEY, submission INTEGER, status TEXT, time INTEGER);
    CREATE INDEX IF NOT EXISTS responseSubmission ON response (submission);
)";

const std::string isLatest = "token = (SELECT max(token) FROM response WHERE submission = id)";

} // namespace

EFileStore::EFileStore(const std::string& folder, const std::string& userId)
    : m_file(folder + "/" + userId + ".efile", schema, "tax payments and filings") {}

std::int64_t EFileStore::Add(const Submission& one) {
    m_file.Run("INSERT INTO submission VALUES ((SELECT coalesce(max(id), 700000) + 1 FROM submission), "
               "?, ?, ?, ?, ?, ?, ?, ?)",
               {to_string(one.type), one.clientId, one.agency, one.paid, one.filed, one.receipt, to_string(one.cents),
                one.formData});
    return std::stoll(m_file.Run("SELECT last_insert_rowid()").at(0).at(0));
}

void EFileStore::Respond(std::int64_t id, const std::string& status, std::int64_t time) {
    m_file.Run("INSERT INTO response VALUES (NULL, ?, ?, ?)", {to_string(id), status, to_string(time)});
}

std::vector<EFileStore::Submission> EFileStore::Select(const std::string& condition,
                                                       std::initializer_list<std::string> values) {
    const std::string sql =
        "SELECT id, type, clientId, agency, paid, filed, receipt, cents, formData, status, time, token "
        "FROM submission JOIN response ON submission = id WHERE " +
        condition;
    std::vector<Submission> found;
    for (const StoreFile::Row& row : m_file.Run(sql.c_str(), values)) {
        found.push_back(
            {std::stoll(row.at(0)), std::stoi(row.at(1)), row.at(2), row.at(3), row.at(4), row.at(5), row.at(6),
             std::stoll(row.at(7)), row.at(8), row.at(9), std::stoll(row.at(10)), std::stoll(row.at(11))});
    }
    return found;
}

std::optional<EFileStore::Submission> EFileStore::Find(const std::string& clientId, bool isW2) {
    const auto found =
        Select(std::string(isW2 ? "type = ?" : "type <> ?") + " AND clientId = ? ORDER BY token DESC LIMIT 1",
               {to_string(EfeW2), clientId});
    if (found.empty()) return {};
    return found.front();
}

std::vector<EFileStore::Submission> EFileStore::All() { return Select(isLatest + " ORDER BY id"); }

std::int64_t EFileStore::LastToken() {
    return std::stoll(m_file.Run("SELECT coalesce(max(token), 0) FROM response").at(0).at(0));
}

std::vector<EFileStore::Submission> EFileStore::ResponsesAfter(std::int64_t token) {
    return Select("token > ? ORDER BY token", {to_string(token)});
}
