/*
 * Checks the text that the payroll dumps write to the log. The fixture runs both dumps and joins
 * their lines without the trace prefix, and the tests then search that text for whole lines. One
 * test looks for masked secrets, the other for the deleted items, voided paychecks and tax rows.
 */
#include "app/example/services.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "service/dumppayrollsubscription.h"
#include "service/servicerecordchange.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;

class Dumps : public BakeryTest {
public:
    Dumps() { example::GiveServices(); }

    std::string Dumped() {
        log.lines.clear();
        DumpPayrollSubscription();
        // The percent sign must arrive unchanged, which shows that the text is not used as a
        // format.
        DumpOnlinePayrollData("100%s sure");
        std::string all;
        for (const Util::LogLine& line : log.lines) {
            EXPECT_TRUE(line.text.starts_with("MORRO_TRACE: ")) << line.text;
            // Cuts after the first space, which removes the prefix checked above and keeps any
            // indentation of the line itself.
            all += line.text.substr(line.text.find(' ') + 1) + "\n";
        }
        return all;
    }
};

TEST_F(Dumps, MaskTheTokenTheKeysAndTheCardNumber) {
    ASSERT_TRUE(GetPPayrollDynPrefs()->SetWendraToken("987654321012"));
    ASSERT_TRUE(ChangeServiceRecord([](ClassicPayrollService& record) {
        // The array has a fixed size, and the bytes after the text are zero.
        const char key[15] = "DELIVER-ME";
        record.SetCpWendraDeliverKey(key);
        return record.SetCpCcNumber("4111");
    }));
    const std::string dump = Dumped();
    for (const char* secret : {"987654321012", example::bakerySubscription.key, "DELIVER-ME", "4111"})
        EXPECT_THAT(dump, Not(HasSubstr(secret)));
    // A mask has one star per character: twelve for the token, ten for the delivery key and four
    // for the card number.
    for (const char* line :
         {"\nToken                   -> ************\n", "\nService key                  : *************\n",
          "\n  PR service delivery key    : **********\n", "\n  CC Number                  : ****\n",
          "\nPayroll User ID              : 100200301\n", "\n   feature                   : DD  feature status 2\n",
          "\n100%s sure\n"})
        EXPECT_THAT(dump, HasSubstr(line));
}

TEST_F(Dumps, ListTheLogsAndThePaychecksThatHaveAnID) {
    CWendraDeletedItemsLog deleted;
    // The ID 7 is printed with five digits as 00007, and the amounts 1250 and 100000 are cents,
    // printed as 12.50 and 1,000.00.
    WendraPaycheckTaxLineTag voided{7, 0, 0, BalFromCents(1250), BalFromCents(100000), BalFromCents(0), {3, 4, 2025}};
    ASSERT_TRUE(deleted.AppendEmp(41) && deleted.AppendPayItem(42) && deleted.AppendPayrollTx(43) &&
                CWendraVoidPaycheckLog().Append(&voided));
    const std::string dump = Dumped();
    for (const char* line :
         {"=\n00041\n\n", "=\n00042\n\n", "=\n00043\n\n", "Trans-Date\n1\t\t\t\t\t1\t\t\t0\t\t\t\t",
          "\n00007                      03/04/2025           12.50        1,000.00            0.00\n"})
        EXPECT_THAT(dump, HasSubstr(line));
    // A paycheck without an ID would give a row that begins with 0.
    EXPECT_THAT(dump, Not(HasSubstr("\n0\t")));
}

} // namespace
