/*
 * Checks names, accounts, sales representatives and custom field definitions mostly by saving a
 * record and then reading it again by its number or searching for it, so that the result comes
 * from the file and not from the object that was edited. The tests of stored records run on the
 * Ledger fixture under the name Names and begin with a new file; merging and splitting names needs
 * no file. Validation reports errors as negative numbers.
 */
#include "tests/ledgerentries/fixture.h"

#include "host/ledgerentries/customfields.h"
#include "host/ledgerentries/smallrecords.h"

#include <cstring>

namespace {
using Names = Ledger;
}

TEST(FullNames, MergeAndSplitBothWays) {
    struct Case {
        const char *first, *mi, *last, *plain, *byLastName;
    };
    // Both written forms have to split into the same three parts. In these cases a word in the
    // middle counts as the middle name only if it fits that field's five characters: "Ann" does,
    // while "Alexander" stays with the first name.
    for (const Case& c : {
             Case{"Ada", "", "Marsh", "Ada Marsh", "Marsh, Ada"},
             {"Ada", "B", "Marsh", "Ada B Marsh", "Marsh, Ada B"},
             {"Mary", "Ann", "Marsh", "Mary Ann Marsh", "Marsh, Mary Ann"},
             {"Christopher Alexander", "", "Ng", "Christopher Alexander Ng", "Ng, Christopher Alexander"},
             {"Zoë", "É.", "Ångström", "Zoë É. Ångström", "Ångström, Zoë É."},
             {"Cher", "", "", "Cher", "Cher"},
             {"", "", "", "", ""},
         }) {
        EXPECT_EQ(NameMerge(c.first, c.mi, c.last, false), c.plain);
        EXPECT_EQ(NameMerge(c.first, c.mi, c.last, true), c.byLastName);
        for (const char* whole : {c.plain, c.byLastName}) {
            Util::TString first, mi, last;
            NameSplit(whole, first, mi, last);
            EXPECT_EQ(first, c.first) << whole;
            EXPECT_EQ(mi, c.mi) << whole;
            EXPECT_EQ(last, c.last) << whole;
        }
    }
    // The comma appears only between two parts, so a name with just one of them has none in either
    // form.
    EXPECT_EQ(NameMerge("Ada", "", "", true), "Ada");
    EXPECT_EQ(NameMerge("", "", "Marsh", true), "Marsh");
}

// Lengths count characters, not bytes: "Zoë-Éva" is cut to the five characters "Zoë-É" and no
// letter is split. The first name keeps 25 characters and the full name 57. Initials take one
// whole character from each part, accented ones included.
TEST_F(Names, TextsAreCutToTheirFields) {
    CName name(CName::newRecord);
    name.SetFirst("ABCDEFGHIJKLMNOPQRSTUVWXYZ");
    name.SetMi("Zoë-Éva");
    name.SetLast("Ångström");
    name.SplitNameFillInitials();
    EXPECT_EQ(name.GetFirst(), "ABCDEFGHIJKLMNOPQRSTUVWXY");
    EXPECT_EQ(name.GetMi(), "Zoë-É");
    EXPECT_EQ(name.GetInitials(), "AZÅ");
    name.SetName(std::string(70, 'x'));
    EXPECT_EQ(name.GetName().GetLength(), 57u);
}

TEST_F(Names, AllFieldsAreReadBackAsSaved) {
    CName name = MakeName("Marsh", VendorName);
    name.EditFields().state = 1;
    name.EditFields().address3 = "Juneau, AK 99801";
    // The fields are set out of order and 7 is set twice; the later value replaces the earlier
    // one.
    name.SetCustomFieldValue(7, "seven");
    name.SetCustomFieldValue(2, "two");
    name.SetCustomFieldValue(7, "7");
    name.EditFields().directDeposit = {{.payeeReference = "ref", .accountNumber = "123"}};
    ASSERT_TRUE(name.Save());
    const CName stored(name.GetRecNum());
    EXPECT_EQ(stored.GetState(), "AK");
    EXPECT_EQ(stored.GetAddr(3), "Juneau, AK 99801");
    EXPECT_EQ(stored.GetAddr(5), "");
    EXPECT_EQ(stored.GetCustomFieldValue(7), "7");
    EXPECT_EQ(stored.GetCustomFieldValue(2), "two");
    EXPECT_EQ(stored.GetCustomFieldValue(3), "");
    ASSERT_NE(stored.GetDirectDepositAccount(), nullptr);
    EXPECT_EQ(stored.GetDirectDepositAccount()->accountNumber, "123");
    // Only employees have employee data. For a vendor the pointer is null and has to be tested
    // before use.
    EXPECT_EQ(stored.GetEmpDataPtr(), nullptr);
    EXPECT_NE(MakeName("Ada", EmployeeName).GetEmpDataPtr(), nullptr);
}

TEST_F(Names, EmployeesAreAViewOfTheNames) {
    MakeName("Vendor");
    MakeName("Ada", EmployeeName);
    CName gone = MakeName("Bob", EmployeeName);
    gone.SetIsHidden(true);
    gone.Save();
    // Ada and Bob are employees, and ShowInactive includes the hidden Bob. The total for
    // AllRecordsView is also 2, but there it means the vendor and Ada: EdListGetTot leaves hidden
    // records out.
    EXPECT_EQ(EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).GetTotal(), 2);
    EXPECT_EQ(EdListViewIter(GetNameListPtr(), EmployeeView, HideInactive).GetTotal(), 1);
    EXPECT_EQ(EdListGetTot(GetNameListPtr(), AllRecordsView), 2);
}

TEST_F(Names, NamesAreUniqueAcrossNameTypes) {
    const CName vendor = MakeName("Marsh", VendorName);
    CName employee(CName::newRecord);
    employee.SetName("Marsh");
    EXPECT_LT(employee.Validate(), 0);
    const CName found = FindDuplicateName(employee);
    EXPECT_TRUE(found == vendor);
    EXPECT_EQ(found.GetType(), VendorName);
    // A saved record isn't its own duplicate, or no name could be saved a second time.
    EXPECT_FALSE(FindDuplicateName(vendor).IsValid());
}

TEST_F(Names, TaxIdsAreUniqueAmongEmployees) {
    CName ada = MakeName("Ada", EmployeeName);
    ada.SetTaxID("123-45-6789");
    ada.Save();
    CName vendor = MakeName("Shop", VendorName);
    vendor.SetTaxID("234-56-7890");
    vendor.Save();
    const CName bob = MakeName("Bob", EmployeeName);
    struct Case {
        const char* id;
        std::int32_t code;
        const char* detail;
    };
    // Bob tries these numbers. Hyphens don't matter in the comparison, so "123456789" is Ada's,
    // and detail names her as the holder. The vendor's number is free for him because only
    // employees are compared, and an empty one is accepted.
    for (const Case& c : {Case{"", 0, ""},
                          {"123456789", CName::taxIdTaken, "Ada"},
                          {"234-56-7890", 0, ""},
                          {"12", CName::taxIdNotValid, ""}}) {
        std::int32_t code = 0;
        Util::TString detail;
        EXPECT_EQ(bob.IsTaxIDValidAndUnique(c.id, code, detail) < 0, c.code != 0) << c.id;
        EXPECT_EQ(code, c.code);
        EXPECT_EQ(detail, c.detail);
    }
    std::int32_t code = 0;
    Util::TString detail;
    // Ada may keep her own number when she is checked again.
    EXPECT_EQ(ada.IsTaxIDValidAndUnique("123456789", code, detail), 0);
    const DateType32 today = GetSystemDate();
    // Today is the latest birth date allowed.
    EXPECT_EQ(bob.ValidateDobAndCheckIfInFuture(today, code), 0);
    EXPECT_LT(bob.ValidateDobAndCheckIfInFuture(DateAdd(today, 30), code), 0);
}

TEST_F(Names, CustomFieldDefinitionsAreSavedImmediately) {
    CustomNameFields fields;
    ASSERT_TRUE(GetCustomNameFields(&fields));
    EXPECT_EQ(fields.fields[29].label[0], '\0');
    std::strcpy(fields.fields[4].label, "Shirt size");
    fields.fields[4].forEmployees = 1;
    std::strcpy(fields.fields[5].label, "Discount");
    fields.fields[5].forCustomers = 1;
    // Fills the whole array, so the length has to be limited by its size and can't be found from a
    // terminator. The label reads back with 31 characters.
    std::memset(fields.fields[6].label, 'x', sizeof fields.fields[6].label); // no terminator
    ASSERT_TRUE(SaveCustomNameFields(&fields));
    const CCustomFieldDefs stored;
    // The result is the index itself when the field is in use for employees, and negative
    // otherwise: 5 is for customers only, and 30 lies past the last field.
    EXPECT_EQ(stored.CustomDictIndexInUse(4, CCustomFieldDefs::EmployeeFields), 4);
    EXPECT_EQ(stored.GetNameCustomDictLabel(4), "Shirt size");
    EXPECT_LT(stored.CustomDictIndexInUse(5, CCustomFieldDefs::EmployeeFields), 0);
    EXPECT_LT(stored.CustomDictIndexInUse(30, CCustomFieldDefs::EmployeeFields), 0);
    EXPECT_EQ(stored.GetNameCustomDictLabel(6).GetLength(), 31u);
    // The label stays, but without the flag the field is no longer in use for employees.
    fields.fields[4].forEmployees = 0;
    ASSERT_TRUE(SaveCustomNameFields(&fields));
    EXPECT_LT(CCustomFieldDefs().CustomDictIndexInUse(4, CCustomFieldDefs::EmployeeFields), 0);
}

// Initials don't identify a representative; the record number does. Two with the same initials,
// even for the same name, are both valid.
TEST_F(Names, SalesRepsMayShareInitials) {
    const CName ada = MakeName("Ada", EmployeeName);
    for (int i = 0; i < 2; ++i) {
        CSalesRep rep(CSalesRep::newRecord);
        rep.SetInitials("AM");
        rep.SetAssociatedName(ada);
        EXPECT_EQ(rep.Validate(), 0);
        ASSERT_TRUE(rep.Save());
        EXPECT_TRUE(CSalesRep(rep.GetRecNum()).GetAssociatedName() == ada);
    }
}

TEST_F(Names, EveryCompanyHasItsSpecialAccounts) {
    for (const std::int16_t kind : {1, 11, 12, 18, 21}) {
        const CAccnt account = CAccnt::FindSpecial(kind, 1, 0, nullptr);
        EXPECT_TRUE(account.IsValid()) << kind;
        EXPECT_TRUE(account.IsSpecial(kind));
        EXPECT_FALSE(account.DoAccntTypesMatch(BankAccount));
    }
    // Kinds without an account give an invalid record, which callers can test with IsValid.
    EXPECT_FALSE(CAccnt::FindSpecial(0).IsValid());
    EXPECT_FALSE(CAccnt::FindSpecial(2).IsValid());
    EXPECT_EQ(CAccnt(PayrollExpenses, 0, false, 1).GetQualifiedNameNoANum(), "Payroll Expenses");
}

TEST_F(Names, AccountReturnsItsStoredVersionAndANameWithoutItsNumber) {
    CAccnt account(CAccnt::newRecord);
    ASSERT_TRUE(account.SaveQualifiedName("Banks:Checking", BankAccount));
    account.EditFields().number = "1010";
    account.Save();
    // Not saved on purpose: the stored version must still have the old name. SetName replaces only
    // the last part, so the account stays under "Banks".
    account.SetName("Savings");
    EXPECT_EQ(account.GetStoredVersion().GetQualifiedNameNoANum(), "Banks:Checking");
    EXPECT_EQ(account.GetQualifiedName(), "Banks:Savings");
    EXPECT_TRUE(CAccnt().StringToItem("Banks:Checking"));
}
