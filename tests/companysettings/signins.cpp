#include "host/companysettings/signins.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/windows/paths.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

namespace {
class SignIns : public testing::Test {
public:
    SignIns() {
        std::string pattern = (std::filesystem::temp_directory_path() / "signinsXXXXXX").string();
        folder = mkdtemp(pattern.data());
        SetAppFolder(folder);
        CompanyFile::Create(":memory:");
    }
    ~SignIns() override {
        ClearRefusals();
        CompanyFile::Close();
        SetAppFolder("");
        std::filesystem::remove_all(folder);
    }

    // Starts as real callers do: with empty texts and `remember` set.
    static std::string Read(const char* key) {
        IEFPAgencyCredentialsAdapter found;
        bool remember = true;
        GetCredentials(found, remember, key);
        return found.text[0].str() + "/" + found.text[9].str() + (remember ? "" : "/forget");
    }

    static IEFPAgencyCredentialsAdapter Texts(const char* first, const char* password) {
        IEFPAgencyCredentialsAdapter credentials;
        credentials.text[0] = first;
        credentials.text[9] = password;
        return credentials;
    }

    std::filesystem::path folder;
};
} // namespace

TEST_F(SignIns, EmptyTextsKeepWhatIsStored) {
    EXPECT_EQ(Read("OH-PAY"), "/");
    ASSERT_EQ(SaveCredentials(Texts("ann", "secret"), true, "OH-PAY"), 0);
    ASSERT_EQ(SaveCredentials(Texts("", "changed"), true, "OH-PAY"), 0);
    EXPECT_EQ(Read("OH-PAY"), "ann/changed");
    EXPECT_EQ(Read("IN-PAY"), "/");

    ASSERT_EQ(SaveCredentials(Texts("ann", "secret"), false, "OH-PAY"), 0);
    EXPECT_EQ(Read("OH-PAY"), "//forget");
    EXPECT_EQ(DeleteCredentials("OH-PAY"), 0);
    EXPECT_EQ(DeleteCredentials("OH-PAY"), 0);
    EXPECT_EQ(Read("OH-PAY"), "/");
}

TEST_F(SignIns, AreDecryptedOnlyWithTheKeyFile) {
    ASSERT_EQ(SaveCredentials(Texts("ann", "secret"), true, "OH-PAY"), 0);
    Statement stored("SELECT texts FROM agency_sign_in");
    ASSERT_TRUE(stored.Step());
    EXPECT_EQ(stored.Text(0).find("secret"), std::string_view::npos);
    stored.Reset();

    const std::filesystem::path keyFile = folder / "SignIns.key";
    EXPECT_EQ(std::filesystem::status(keyFile).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    std::filesystem::rename(keyFile, folder / "Other.key");
    EXPECT_EQ(Read("OH-PAY"), "/");
    std::ofstream(folder / "VXData.ini") << "[SignIns]\nKeyFile=" << HostPath(folder / "Other.key") << "\n";
    EXPECT_EQ(Read("OH-PAY"), "ann/secret");
}

TEST_F(SignIns, FailuresAreReported) {
    ASSERT_EQ(SaveCredentials(Texts("ann", "secret"), true, "OH-PAY"), 0);
    Refuse(StoreOperation::Write, {.table = "agency_sign_in"}, 2);
    EXPECT_LT(SaveCredentials(Texts("bob", ""), true, "OH-PAY"), 0);
    EXPECT_LT(DeleteCredentials("OH-PAY"), 0);
    EXPECT_EQ(Read("OH-PAY"), "ann/secret");
    CompanyFile::Close();
    EXPECT_LT(SaveCredentials(Texts("ann", "secret"), true, "OH-PAY"), 0);
}
