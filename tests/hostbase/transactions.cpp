#include "host/hostbase/transactions.h"

#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/transactionguards.h"

#include <gtest/gtest.h>

namespace {

std::string Stored() {
    std::string text;
    DBPreferences::GetCompanyDBPreference("Name", text);
    return text;
}

TEST(TransactionGuards, CommitOnExitKeepsWhatWasNotRolledBack) {
    EXPECT_FALSE(CommitOnExit()); // no company file is open
    EXPECT_FALSE(RollbackOnExit());
    CompanyFile::Create(":memory:");
    {
        const CommitOnExit outer;
        ASSERT_TRUE(outer);
        DBPreferences::SetCompanyDBPreference("Name", "outer");
        RollbackOnExit inner;
        DBPreferences::SetCompanyDBPreference("Name", "inner");
        inner.Rollback();
        EXPECT_FALSE(inner.Commit());
        EXPECT_EQ(Stored(), "outer");
    }
    EXPECT_EQ(Stored(), "outer");
    EXPECT_FALSE(TransactionManager::EndTransaction()); // none is left open
    CommitOnExit failing;
    DBPreferences::SetCompanyDBPreference("Name", "lost");
    Refuse(StoreOperation::End);
    EXPECT_FALSE(failing.Commit());
    ClearRefusals();
    CompanyFile::Close();
}

} // namespace
