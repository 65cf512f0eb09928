#include "host/hostbase/transactions.h"

#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

namespace {

std::string Stored() {
    std::string text;
    DBPreferences::GetCompanyDBPreference("Name", text);
    return text;
}

TEST(HostTransactions, KeepWhatWasWrittenUnlessAborted) {
    EXPECT_FALSE(HostTransaction()); // no company file is open
    CompanyFile::Create(":memory:");
    {
        HostTransaction outer;
        ASSERT_TRUE(outer);
        DBPreferences::SetCompanyDBPreference("Name", "outer");
        HostTransaction inner;
        DBPreferences::SetCompanyDBPreference("Name", "inner");
        inner.Abort();
        EXPECT_FALSE(inner.End());
        EXPECT_EQ(Stored(), "outer");
    }
    EXPECT_EQ(Stored(), "outer");
    EXPECT_FALSE(TransactionManager::EndTransaction()); // none is left open
    HostTransaction failing;
    DBPreferences::SetCompanyDBPreference("Name", "lost");
    Refuse(StoreOperation::End);
    EXPECT_FALSE(failing.End());
    ClearRefusals();
    CompanyFile::Close();
}

} // namespace
