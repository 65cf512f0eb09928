// Small members that only a host calls.
#include "efile/efpexpenses.h"
#include "exchange/ofxtransport.h"
#include "exchange/onlinepayroll.h"
#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"
#include "host/hostbase/money.h"
#include "service/psmsg.h"
#include "service/putils.h"
#include "service/statetaxes.h"
#include "service/statusnotification.h"
#include "sync/employeenotification.h"
#include "sync/userdirectedmarking.h"
#include "wizards/paydiag.h"

#include <gtest/gtest.h>

#include <concepts>

namespace {

// The fold joins the checks with &&, so one class that can't be copied makes the whole value
// false. std::copyable asks for assignment as well as construction.
template <class... Classes>
constexpr bool allCopyable = (std::copyable<Classes> && ...);

// The implicit copy operations of this class work only if those of COnlinePayroll do, so checking
// it checks the base too.
struct SendCenter final : COnlinePayroll {
    void OnVendorResponse(const Util::TString&, const Util::TString&) override {}
};

// Nothing is copied at run time. A class that loses its copy constructor or assignment stops the
// compilation here.
static_assert(allCopyable<SendCenter, COfxPayrollQueue, COfxPayrollHttpRequestManager, PSStatusLog,
                          CPayrollLevelHandler, CVfyWizBase, CWizPayDiag, CWageAndTaxAdjsLog, EFPTogetherExpensesData,
                          URPStoreCIndex, CNotifyEmployeeUpdatedByTxn, CNotifyPayrollSvcStatusChange, CMessageList,
                          PrepCMessageList, EmployeeManagement::PaystubUploadThreshold>);

// Puts all nine values into one string, so that a single comparison also shows a setter that
// writes into the wrong group. Penalties of 100 cents described as "late" give "yes 1.00 late;".
std::string Describe(const EFPTogetherExpensesData& data) {
    const auto group = [](bool exists, BalType value, const Util::TString& description) {
        // An empty amount is kept distinct from zero and never reaches Money2Str.
        return (exists ? "yes " : "no ") + (value.IsEmpty() ? "empty" : Money2Str(value).str()) + " " +
               description.str() + ";";
    };
    return group(data.GetPenaltiesExists(), data.GetPenaltiesValue(), data.GetPenaltiesDesc()) +
           group(data.GetInterestExists(), data.GetInterestValue(), data.GetInterestDesc()) +
           group(data.GetOtherExists(), data.GetOtherValue(), data.GetOtherDesc());
}

} // namespace

TEST(Members, ExpensesAreKeptApartAndCleared) {
    // The space before each semicolon stays because the description after it is empty.
    const std::string none = "no empty ;no empty ;no empty ;";
    EFPTogetherExpensesData data;
    EXPECT_EQ(Describe(data), none);

    data.SetPenaltiesExists(true);
    data.SetPenaltiesValue(BalFromCents(100));
    data.SetPenaltiesDesc("late");
    data.SetInterestExists(true);
    data.SetInterestValue(BalFromCents(200));
    data.SetInterestDesc("May");
    data.SetOtherExists(true);
    data.SetOtherValue(BalFromCents(300));
    data.SetOtherDesc("fee");
    // Taken before ClearData, so the copy must keep its values while the source loses them.
    const EFPTogetherExpensesData copy = data;
    data.ClearData();
    EXPECT_EQ(Describe(copy), "yes 1.00 late;yes 2.00 May;yes 3.00 fee;");
    EXPECT_EQ(Describe(data), none);
}

TEST(Members, OneLocalityIsUserDefined) {
    // The neighbours 176 and 178 show that the match is exact and not a range.
    EXPECT_TRUE(IsLocalityUserDefined(177));
    EXPECT_FALSE(IsLocalityUserDefined(176));
    EXPECT_FALSE(IsLocalityUserDefined(178));
}
