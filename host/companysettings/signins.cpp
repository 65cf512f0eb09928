#include "host/companysettings/signins.h"

#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/recordtable.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/crypto.h"
#include "host/windows/paths.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <exception>
#include <filesystem>
#include <string>
#include <system_error>
#include <vector>

namespace {
constexpr std::size_t keySize = 32; // bytes

struct SealedText {
    std::string bytes; // "" = no text
};

struct SignInRecord {
    std::string key;
    bool remember = true;
    std::vector<SealedText> texts;
};

const RecordTable<SignInRecord>& SignIns() {
    using T = SignInRecord;
    static const RecordTable<T> table(
        "agency_sign_in",
        {FieldOf("key", &T::key), FieldOf("remember", &T::remember),
         ListFieldOf("texts", &T::texts, {FieldOf("bytes", &SealedText::bytes)})},
        {"key"});
    return table;
}

const bool known = (SignIns(), true);

std::string KeyFile() {
    const std::string settings = GetVXDataIniFileName();
    return ReadSetting(settings, "SignIns", "KeyFile").value_or(AppFolder() + "SignIns.key");
}

// Creates the key file atomically, because another process may be creating it too. The first one wins.
void CreateKeyFile(const std::filesystem::path& path) {
    const std::string fresh = path.string() + "." + std::to_string(getpid());
    const int file = open(fresh.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
    if (file < 0) return;
    const std::string key = RandomBytes(keySize);
    const bool written = write(file, key.data(), key.size()) == static_cast<ssize_t>(key.size()) && fsync(file) == 0;
    close(file);
    std::error_code alreadyExists;
    if (written) std::filesystem::create_hard_link(fresh, path, alreadyExists);
    unlink(fresh.c_str());
}

// Returns the key, creating its file first if `create` is set. Returns "" if there is no key.
std::string FileKey(bool create) {
    const std::string path = KeyFile();
    if (create && !IsFile(path.c_str())) CreateKeyFile(NativePath(path.c_str()));
    return ReadWholeFile(path.c_str()).value_or("");
}

// Each text has its own key, so that an encrypted text cannot be decrypted in another field or sign-in.
std::string TextKey(const std::string& fileKey, const std::string& signIn, std::size_t index) {
    return fileKey + std::to_string(index) + signIn;
}

std::uint32_t FindSignIn(std::string_view key) {
    Statement find("SELECT rec FROM agency_sign_in WHERE key = ?");
    return find.Bind(1, key).Step() ? static_cast<std::uint32_t>(find.Int(0)) : 0;
}

bool SealTexts(const IEFPAgencyCredentialsAdapter& credentials, SignInRecord& record) {
    const std::string fileKey = FileKey(true);
    if (fileKey.empty()) return false;
    record.texts.resize(credentials.text.size());
    for (std::size_t i = 0; i < record.texts.size(); ++i) {
        if (credentials.text[i].IsEmpty()) continue;
        record.texts[i].bytes = Seal(TextKey(fileKey, record.key, i), credentials.text[i]);
    }
    return true;
}

// Runs `work` on the company file. Returns a negative value if no file is open or the work fails.
template <class Work>
std::int32_t Attempt(Work work) {
    try {
        return CompanyFile::Active() && work() ? 0 : -1;
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return -1;
    } catch (const std::exception&) {
        return -1;
    }
}
} // namespace

std::int32_t GetCredentials(IEFPAgencyCredentialsAdapter& credentials, bool& remember, Util::TextView key) {
    return Attempt([&] {
        SignInRecord record;
        const std::uint32_t number = FindSignIn(key);
        if (number == 0 || !SignIns().Load(number, record)) return false;
        IEFPAgencyCredentialsAdapter found;
        const std::string fileKey = record.texts.empty() ? "" : FileKey(false);
        for (std::size_t i = 0; i < std::min(found.text.size(), record.texts.size()); ++i) {
            found.text[i] = Unseal(TextKey(fileKey, record.key, i), record.texts[i].bytes).value_or("");
        }
        credentials = found;
        remember = record.remember;
        return true;
    });
}

std::int32_t SaveCredentials(const IEFPAgencyCredentialsAdapter& credentials, bool remember, Util::TextView key) {
    return Attempt([&] {
        RollbackOnExit transaction;
        if (!transaction) return false;
        const std::uint32_t number = FindSignIn(key);
        SignInRecord before;
        if (number != 0 && !SignIns().Load(number, before)) return false;
        SignInRecord now = before;
        now.key = key;
        now.remember = remember;
        if (!remember) now.texts.clear();
        else if (!SealTexts(credentials, now)) return false;
        const bool stored = number != 0 ? SignIns().Update(number, before, now) : SignIns().Insert(now) != 0;
        return stored && transaction.Commit();
    });
}

std::int32_t DeleteCredentials(Util::TextView key) {
    return Attempt([&] {
        const std::uint32_t number = FindSignIn(key);
        return number == 0 || SignIns().Delete(number);
    });
}
