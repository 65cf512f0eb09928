#include "rules/latepayments.h"

#include "host/dialogkit/form.h"
#include "host/windows/alertstore.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;

class LatePayments : public BakeryTest {
public:
    const DateType32 date{3, 12, 2026};
};

std::string ShownText(const FormDriver& form) {
    std::string text;
    for (const std::int16_t object : form.Objects())
        if (form.IsShown(object)) text += form.Text(object) + "\n";
    return text;
}

TEST_F(LatePayments, TheFormSaysWhatIsLateAndWhatItCosts) {
    const struct {
        std::uint8_t taxes, deposit;
        std::vector<const char*> shown;
        const char* notShown;
    } cases[] = {
        {1, 0, {"2 federal banking<BR> day(s)", "charge: $100", "up to $500", "Send Late Payroll"}, "employees"},
        {0, 1, {"2 federal banking day(s)", "Tell your employees", "Send Late Direct Deposit"}, "$"},
        {1, 1, {"employees and your taxes", "charge $100", "up to $500", "Send Late Payroll"}, "write checks"},
    };
    for (const auto& one : cases) {
        std::string text;
        desk.OnForm(form::LatePayroll::Id, [&](FormDriver& form) {
            text = ShownText(form);
            form.Press(FormButton::Cancel);
        });
        EXPECT_EQ(WarnAboutLatePayroll(one.taxes, one.deposit, &date), E_FAIL);
        for (const char* part : one.shown) EXPECT_THAT(text, HasSubstr(part));
        EXPECT_THAT(text, HasSubstr("Paycheck date: " + DateToString(date, FourDigitYear).str()));
        EXPECT_THAT(text, Not(testing::AnyOf(HasSubstr(one.notShown), HasSubstr("%"))));
    }
}

TEST_F(LatePayments, OnlyOkWithTheBoxTickedConfirms) {
    std::int16_t button = FormButton::Ok;
    desk.OnForm(form::LatePayroll::Id, [&](FormDriver& form) {
        EXPECT_FALSE(form.Press(FormButton::Ok));
        form.Tick(form::LatePayroll::Understood, true);
        form.Tick(form::LatePayroll::Understood, false);
        EXPECT_FALSE(form.Press(FormButton::Ok));
        form.Tick(form::LatePayroll::Understood, true);
        EXPECT_TRUE(form.Press(button));
    });
    EXPECT_EQ(WarnAboutLatePayroll(1, 1, &date), S_OK);
    button = FormButton::Cancel;
    EXPECT_EQ(WarnAboutLatePayroll(0, 1, nullptr), E_FAIL);

    // With nothing late OK is enabled, but the box is still needed.
    desk.OnForm(form::LatePayroll::Id, [](FormDriver& form) { EXPECT_TRUE(form.Press(FormButton::Ok)); });
    EXPECT_EQ(WarnAboutLatePayroll(0, 0, &date), E_FAIL);
    RefuseForm(form::LatePayroll::Id);
    EXPECT_EQ(WarnAboutLatePayroll(1, 1, &date), E_FAIL);
}

TEST_F(LatePayments, ALateVendorPaymentNeedsTheWordYes) {
    const struct {
        const char* typed;
        std::int16_t button;
        HRESULT result;
    } cases[] = {
        {"YES", FormButton::Ok, S_OK},
        {"y", FormButton::Ok, E_FAIL},
        {"", FormButton::Ok, E_FAIL},
        {"yes", FormButton::Cancel, E_FAIL},
    };
    for (const auto& one : cases) {
        desk.OnForm(form::LateVendorPayment::Id, [&](FormDriver& form) {
            EXPECT_THAT(form.Text(form::LateVendorPayment::Message),
                        HasSubstr(DateToString(date, FourDigitYear).str() + ". The banks need 2 federal banking"));
            form.Type(form::LateVendorPayment::Answer, one.typed);
            EXPECT_TRUE(form.Press(one.button));
        });
        EXPECT_EQ(WarnAboutLateVendorPayment(&date, text::LateVendorDeposit.entry), one.result) << one.typed;
    }
}

TEST_F(LatePayments, PricesComeFromTheHostAndAFailedLookupChangesNothing) {
    const auto prices = [] {
        Util::TString charge = "old", fee = "old";
        GetPCLateCharge_And_AdditionalFee(charge, fee);
        return charge.str() + "/" + fee.str();
    };
    AlertStore::SetItems({R"(<item latecharge="75" AdditionalFee="250"/>)", R"(<item LateCharge="1"/>)"});
    EXPECT_EQ(prices(), "75/250");
    AlertStore::SetItems({R"(<item LateCharge="75"/>)"});
    EXPECT_EQ(prices(), "75/");
    AlertStore::SetConditionEvaluator(false);
    EXPECT_EQ(prices(), "old/old");
    AlertStore::SetConditionEvaluator(true);
    AlertStore::SetItems({"<item"});
    EXPECT_EQ(prices(), "old/old");
    AlertStore::Fail(E_NOINTERFACE);
    EXPECT_EQ(prices(), "old/old");
    EXPECT_TRUE(log.Has("ErrorCode:80004002"));
}

} // namespace
