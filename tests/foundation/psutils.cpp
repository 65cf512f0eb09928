/*
 * Checks the employee count and the reading of INI files, with the bakery fixture supplying the
 * data. The INI tests write a small file and compare both the returned length and the exact
 * buffer, because truncation and termination are part of the contract.
 */
#include "foundation/psutils.h"

#include "host/hostbase/query.h"
#include "tests/fixture/fixture.h"

#include <string>
#include <vector>

namespace {

using namespace std::string_literals;
using SharedOperations = BakeryTest;

TEST_F(SharedOperations, CountEmployees) {
    EXPECT_EQ(GetNumberEmployees(true), 8);
    EXPECT_EQ(GetNumberEmployees(false), 7);
    // A failed query counts as no employees.
    FailQuery(QueryFailure::Fails);
    EXPECT_EQ(GetNumberEmployees(true), 0);
}

TEST_F(SharedOperations, ReadIniValues) {
    WriteFile("a.ini", "top=1\r\n[PayrollService]\r\n\r\nKey=a=b;note\r\nblank =2\r\n[Payroll]\nlater=3\nlast=4");
    const struct {
        const char *section, *key;
        std::uint32_t size;
        std::string value;
    } cases[] = {
        {"payroll", "KEY", 9, "a=b"}, // the first section that begins with the name
        {"Payroll", "later", 9, "none"}, {"Payroll]", "last", 9, "4"}, {"Payroll", "blank", 9, "none"},
        {"Payroll", "top", 9, "none"},   {"Payroll", "Key", 3, "a="},  {"Other", "Key", 3, "no"},
    };
    // "Payroll" stops at [PayrollService], so "later" is not found there, while "Payroll]" reaches
    // the second section. A key keeps the space before its equals sign, which is why "blank" is
    // missing. A size of 3 leaves room for two characters, and the default is cut in the same way.
    for (const auto& one : cases) {
        std::vector<char> out(one.size, 'x');
        EXPECT_EQ(GetPrivateProfileStringVX(one.section, one.key, "none", out.data(), one.size, "C:\\a.ini"),
                  one.value.size());
        EXPECT_EQ(out.data(), one.value) << one.key;
    }
    char out[9] = "x";
    EXPECT_EQ(GetPrivateProfileStringVX("Payroll", "Key", "none", out, 0, "C:\\a.ini"), 0u);
    EXPECT_STREQ(out, "x");
    EXPECT_EQ(GetPrivateProfileStringVX("Payroll", "Key", "none", out, sizeof out, "C:\\missing.ini"), 4u);
}

TEST_F(SharedOperations, ReadIniSectionNames) {
    WriteFile("a.ini", "[One]\nk=v\n;[No]\n[Two];note\n");
    const struct {
        std::uint32_t length;
        std::string buffer;
    } cases[] = {{8, "One\0Two\0\0"s}, {6, "One\0Tw\0\0"s}, {0, "\0\0"s}, {0, "\0"s}, {0, ""}};
    // The capacity is the length of the expected buffer, and the extra x shows any write past it.
    // With 8 bytes, two go to the final zeros and 6 are reported.
    for (const auto& one : cases) {
        std::string out(one.buffer.size() + 1, 'x');
        const auto size = static_cast<std::uint32_t>(one.buffer.size());
        EXPECT_EQ(GetPrivateProfileSectionNamesVX(out.data(), size, "C:\\a.ini"), one.length);
        EXPECT_EQ(out, one.buffer + "x");
    }
}

} // namespace
