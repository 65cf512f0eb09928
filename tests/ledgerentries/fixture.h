/*
 * Gives each test a new company file and clears the refusals, lists and ledger state when it ends,
 * so that tests don't affect one another. The helpers return records already saved, with a number
 * that other records can refer to.
 */
#pragma once
#include "host/ledgerentries/calcpayitem.h"
#include "host/ledgerentries/hooks.h"
#include "host/ledgerentries/testing.h"
#include "host/recordstore/lists.h"
#include "host/recordstore/testing.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

// An empty company file for each test.
class Ledger : public testing::Test {
protected:
    Ledger() { CompanyFile::Create(":memory:"); }
    ~Ledger() override {
        // Checked before anything is reset, so a lock left behind counts against the test that
        // took it.
        EXPECT_TRUE(HeldLocks().empty());
        ClearRefusals();
        ListTests::Reset();
        LedgerTests::Reset();
        CompanyFile::Close();
    }

    static CName MakeName(const char* text, std::int16_t type = VendorName) {
        CName name(CName::newRecord);
        name.SetName(text);
        name.SetType(type);
        EXPECT_TRUE(name.Save());
        return name;
    }
    static CCPayItem MakeItem(const char* text, std::int16_t type, std::int16_t special = 0) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetName(text);
        item.SetPayItemType(type);
        item.SetSpecial(special);
        EXPECT_TRUE(item.Save());
        return item;
    }
};
