#include "host/dialogkit/fields.h"

#include <gtest/gtest.h>

namespace {

TEST(Fields, ParsesTypedAmounts) {
    const BalType dollars = BalFromCents(1), hours{BalType::Quantity, 100000};
    const BalType percent = QntyCreate(true, 5, 50000, true);
    const struct {
        const char* text;
        bool percentage;
        BalType target;
        bool read;
        BalType amount;
    } cases[] = {
        {"1,234.56", false, dollars, true, BalFromCents(123456)},
        {"-$0.07", false, dollars, true, BalFromCents(-7)},
        {"$ 12", false, dollars, true, BalFromCents(1200)},
        {"1.234", false, dollars, false, {}}, // no half cents
        {"1.375", false, hours, true, {BalType::Quantity, 137500}},
        {"5.5%", false, dollars, true, percent},
        {"5.5", true, dollars, true, percent},
        {"", false, dollars, true, refBalEmptyDollar},
        {"", true, dollars, true, {0x39, 0}},
        {"$", false, dollars, false, {}},
        {"-", false, dollars, false, {}},
        {"1.2.3", false, dollars, false, {}},
        {"1-2", false, dollars, false, {}},
        {"5%5", false, dollars, false, {}},
        {"12,50", false, dollars, false, {}}, // a decimal comma, not 1250
        {"0,125", false, hours, false, {}},
        {"1.2,5", false, dollars, false, {}},
        {"12 50", false, dollars, false, {}},
        {"-+5", false, dollars, false, {}},
        {" $-1,234,567. ", false, dollars, true, BalFromCents(-123456700)},
        {".5", false, dollars, true, BalFromCents(50)},
        {"12x", false, dollars, false, {}},
        {"99999999999999999999", false, dollars, false, {}},
    };
    for (const auto& one : cases) {
        BalType amount = one.target;
        EXPECT_EQ(ReadAmount(one.text, one.percentage, amount), one.read) << one.text;
        if (!one.read) continue;
        EXPECT_EQ(amount.value, one.amount.value) << one.text;
        EXPECT_EQ(amount.flags, one.amount.flags) << one.text;
    }
}

TEST(Fields, TextIsTruncatedBetweenCharacters) {
    char buffer[4] = "";
    std::string text;
    for (const FormBind& field : {FormBind(1, buffer, sizeof buffer), FormBind(1, &text, 3)}) {
        for (const auto& [typed, kept] : {std::pair{"Zoë", "Zo"}, {"Léa", "Lé"}, {"€1", "€"}, {"a€", "a"}}) {
            ASSERT_TRUE(field.value->Prepare(typed, false) && field.value->Store());
            EXPECT_EQ(field.value->Text(), kept);
        }
    }
}

TEST(Fields, ATextBufferKeepsItsTerminator) {
    char name[6] = "abcde";
    BoundBuffer field(name, sizeof name);
    EXPECT_TRUE(field.Prepare("123456789", false));
    EXPECT_STREQ(static_cast<const char*>(field.Prepared()), "12345");
    EXPECT_STREQ(name, "abcde");
    EXPECT_TRUE(field.Store());
    EXPECT_STREQ(name, "12345");
}

TEST(Fields, BindersValidateStoreAndNotify) {
    CSimpleAdvisorSite site;
    BalType rate = BalFromCents(100);
    FOBinder<BalType> binder(
        [&](const BalType& value, CBFunctor0 changed) {
            rate = value;
            site.AdviseAllExcept(changed);
            return 0;
        },
        [&]() -> BalType& { return rate; }, [](const BalType& value) { return !value.IsNegative(); },
        [&](CBFunctor0 listener) { site.Advise(listener); }, [&](CBFunctor0 listener) { site.Unadvise(listener); });
    std::int32_t notified = 0, otherNotified = 0;
    BinderValue<BalType> field(&binder);
    field.Listen([&] { ++notified; });
    {
        BinderValue<BalType> other(&binder);
        other.Listen([&] { ++otherNotified; });
        EXPECT_FALSE(field.Prepare("-1", false));
        EXPECT_TRUE(field.Prepare("2.50", false) && field.Store());
        EXPECT_EQ(other.Text(), "2.50");
    }
    site.AdviseAll();       // the other field no longer exists
    EXPECT_EQ(notified, 1); // a field is not notified of its own change
    EXPECT_EQ(otherNotified, 1);
}

} // namespace
