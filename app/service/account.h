#pragma once
// What the service keeps of one company, in a file of its own: its PIN, the sync token, the next IDs and every record
// that it was sent or that was changed at the service.
#include "app/service/records.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

struct sqlite3;

// A record as it is kept; its text is in the form of a changed one. A deleted one has no text.
struct KeptRecord {
    Kind kind = Kind::Person;
    std::int64_t id = 0;
    std::string uniqueId;
    std::string text;
    bool deleted = false;
    bool withoutPin = false; // only requests without a PIN have written it
};

struct DamagedAccount : std::runtime_error {
    DamagedAccount()
        : std::runtime_error("A record in the company's account at the payroll service is damaged. Restore the "
                             "service's folder from a backup.") {}
};

enum class Source : std::uint8_t { Company, Service };

class Account {
public:
    // Made when missing. Throws std::runtime_error.
    Account(const std::string& folder, const std::string& userId);
    ~Account();
    Account(const Account&) = delete;
    Account& operator=(const Account&) = delete;

    static bool Exists(const std::string& folder, const std::string& userId);
    static std::vector<std::string> All(const std::string& folder);
    // User IDs become file names.
    static bool IsUserId(std::string_view text);

    bool HasPin();
    bool IsPin(std::string_view pin);
    void SetPin(std::string_view pin);

    // Rises with every change.
    std::int64_t Token();
    std::int64_t NextId(Kind kind); // one above the highest that was ever held

    // A transaction on the account's file; it is rolled back unless Commit is called.
    class RollbackOnExit {
    public:
        explicit RollbackOnExit(Account& account);
        ~RollbackOnExit();
        RollbackOnExit(const RollbackOnExit&) = delete;
        RollbackOnExit& operator=(const RollbackOnExit&) = delete;
        void Commit();

    private:
        Account& m_account;
        bool m_committed = false;
    };

    std::optional<KeptRecord> Find(Kind kind, std::int64_t id);
    std::optional<std::int64_t> FindUnique(Kind kind, std::string_view uniqueId);
    void Hold(const KeptRecord& record, Source source); // in place of the one with its number
    void Forget(Kind kind, std::int64_t id);            // it has moved to another number
    void Each(Kind kind, const std::function<void(const KeptRecord&)>& call);

    // Changes that the company has not got yet, as its token tells; its own ones only when asked for.
    void EachSince(std::int64_t token, bool ownToo, const std::function<void(const KeptRecord&)>& call);
    bool AnySince(std::int64_t token, bool ownToo);

    // Transactions that the service makes in the company's name. They come with the answer to the company's data, and
    // again with the next one when that got lost, as the company's token tells.
    void Withdraw(const KeptRecord& transaction);
    void HearToken(std::int64_t token);
    std::vector<KeptRecord> TakeWithdrawals();
    bool AnyWithdrawalSince(std::int64_t token); // one was in an answer that a company with this token has not got

    // Mode of a service, and the token with which it last changed.
    struct Mode {
        std::uint16_t mode = 0;
        std::int64_t changed = 0;
    };
    Mode GetMode(std::string_view service);
    void SetMode(std::string_view service, std::uint16_t mode);

private:
    class Query;
    std::int64_t Number(std::string_view name, std::int64_t otherwise);
    void SetNumber(std::string_view name, std::int64_t value);
    std::int64_t Rise(); // the token of the change under way

    std::unique_ptr<sqlite3, int (*)(sqlite3*)> m_file;
    std::vector<std::unique_ptr<Query>> m_queries;
    std::int64_t m_rising = 0;
};
