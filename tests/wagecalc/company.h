#pragma once
// A company with one employee, the payroll items of a paycheck, and a tax table that tests fill.
#include "host/companysettings/prefs.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/locks.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/testing.h"

#include <gtest/gtest.h>

#include <cstdint>

class WageTest : public testing::Test {
public:
    WageTest() {
        CompanyFile::Create(":memory:");
        ann = AddEmployee("Ann Example");
    }
    ~WageTest() override {
        ClearRefusals();
        WageTests::Reset();
        CTaxTable::Remove();
        EXPECT_TRUE(HeldLocks().empty());
        CompanyFile::Close();
    }

    static std::int32_t AddEmployee(const char* name) {
        CPayrollEmployee employee(CPayrollEmployee::newRecord);
        employee.SetName(name);
        EXPECT_TRUE(employee.Save());
        return employee.GetRecNum();
    }

    static CCPayItem AddItem(const char* name, std::int16_t type, std::uint8_t employeePaid = 1) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetName(name);
        item.SetPayItemType(type);
        item.SetIsEmployeeRec(employeePaid);
        item.SetExpenseAccount(CAccnt::FindSpecial(PayrollExpenses));
        item.SetLiabilityAccount(CAccnt::FindSpecial(PayrollLiabilities));
        EXPECT_TRUE(item.Save());
        return item;
    }

    std::int32_t ann = 0;
};
