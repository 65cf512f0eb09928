#pragma once
// A company file in memory with one employee and the payroll items that a paycheck needs.
#include "host/journalengine/faults.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/locks.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <string>

class Company : public ::testing::Test {
public:
    explicit Company(const std::string& path = ":memory:") {
        CompanyFile::Create(path);
        employee = AddName("Ann Example", EmployeeName);
        agency = AddName("Revenue Office", VendorName);
        bank = AddAccount("Checking", BankAccount);
        salary = AddItem("Salary", SalaryItem, true);
        federalTax = AddItem("Federal Withholding", FederalTaxItem, true);
        companyTax = AddItem("Medicare Company", FederalTaxItem, false);
        pension = AddItem("Pension Company", ContributionItem, false);
        deposit = AddItem("Direct Deposit", DirectDepositItem, true);
    }
    ~Company() override {
        SetLastCheckCall(nullptr);
        SetPayYearCall(nullptr);
        ClearRefusals();
        ClearRefusedNext();
        EXPECT_EQ(OpenBuffers(), 0);
        EXPECT_TRUE(HeldLocks().empty());
        CompanyFile::Close();
    }

    static std::uint32_t AddName(const char* text, std::int16_t type) {
        CName name(CName::newRecord);
        name.SetName(text);
        name.SetType(type);
        return Store(name);
    }
    static std::uint32_t AddAccount(const char* text, std::int16_t type) {
        CAccnt account(CAccnt::newRecord);
        account.SetName(text);
        account.SetType(type);
        return Store(account);
    }
    static std::uint32_t AddItem(const char* text, std::int16_t type, bool employeePaid) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetName(text);
        item.SetPayItemType(type);
        item.SetIsEmployeeRec(employeePaid);
        item.SetExpenseAccount(CAccnt::FindSpecial(PayrollExpenses));
        if (type != SalaryItem) item.SetLiabilityAccount(CAccnt::FindSpecial(PayrollLiabilities));
        return Store(item);
    }

    // A paycheck of 1000.00 with 150.00 tax, plus 14.50 of company-paid tax.
    TransTag Paycheck(DateType32 date, std::int64_t wages = 100'000) const {
        TransTag trans;
        TransRecord& head = trans.GetMaster()->Fields();
        head.view = TVIEW_PAYCHECK;
        head.date = date;
        const std::int64_t tax = wages * 15 / 100, company = wages * 145 / 10'000;
        Line(trans, 0, tax - wages).account = bank;
        Line(trans, salary, wages).account = Special(PayrollExpenses);
        Line(trans, federalTax, -tax).account = Special(PayrollLiabilities);
        LineRecord& major = Line(trans, companyTax, company);
        major.major = 1;
        major.account = Special(PayrollExpenses);
        LineRecord& minor = Line(trans, companyTax, -company);
        minor.minor = 1;
        minor.account = Special(PayrollLiabilities);
        major.wageBase = minor.wageBase = BalFromCents(wages);
        return trans;
    }

    static std::uint32_t Special(std::int16_t kind) {
        return static_cast<std::uint32_t>(CAccnt::FindSpecial(kind).GetRecNum());
    }

    std::uint32_t employee, agency, bank, salary, federalTax, companyTax, pension, deposit;

private:
    void TestBody() override {}

    LineRecord& Line(TransTag& trans, std::uint32_t item, std::int64_t amount) const {
        LineRecord& line = trans.AddTarget().Fields();
        line.name = employee;
        line.payItem = item;
        line.amount = BalFromCents(amount);
        return line;
    }
    template <class Element>
    static std::uint32_t Store(Element& element) {
        EXPECT_TRUE(element.WriteToDisk(WriteNew));
        return static_cast<std::uint32_t>(element.GetRecNum());
    }
};

inline TransTag ReadStored(std::uint32_t trans) {
    TransTag stored;
    EXPECT_TRUE(TransTag::ReadTrans(trans, &stored));
    return stored;
}

inline std::int64_t SumOf(const TransTag& trans) {
    std::int64_t sum = 0;
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) sum += trans.GetTarget(i)->GetAmount().value;
    return sum;
}
