/*
 * Tests which elements reach an upload object at a given payroll level. An UploadLevel sets the
 * level while it is in scope, and a FieldWriter then writes an element, writes it as empty or
 * leaves it out, depending on whether the level lists it and the object requires it. The first
 * tests write to small objects by hand, while the last one converts stored employees and payroll
 * items at smaller levels and compares them with the complete conversion.
 */
#include "mapping/fieldwriter.h"

#include "exchange/payrolllevelhandler.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/ofxmodel/testhooks.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscpemp.h"
#include "mapping/pscpitem.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/sent.h"

namespace {

using Levels = CPayrollLevelHandler;

class FieldWriting : public PayrollTest {
protected:
    // Writes one element of each kind.
    static std::unique_ptr<OETxLine> Written() {
        // No level is passed in, so the result depends on the UploadLevel that the caller holds at
        // this moment.
        auto line = NEW_OFX(TxLine);
        const FieldWriter write(*line);
        write.Text<&OETxLine::SetMemo>("paid");
        write.Text<&OETxLine::SetPayrollItemID>(17);
        write.Name<&OETxLine::SetClass>(CClass());
        write.Amount<&OETxLine::SetAmount>(BalFromCents(100));
        // The 2 shows that a nonzero value other than 1 is also sent as true.
        write.Flag<&OETxLine::SetIsDirectDeposit>(2);
        return line;
    }
};

TEST_F(FieldWriting, OnlyListedOrRequiredElementsAreWritten) {
    {
        const UploadLevel whole{Levels(Levels::OstrelLevel)};
        const auto line = Written();
        EXPECT_EQ(line->GetMemo(), "paid");
        EXPECT_EQ(line->GetPayrollItemID(), "17");
        EXPECT_EQ(line->GetClass(), "^@~*");
        EXPECT_EQ(line->GetAmount().GetText(), "1.00");
        EXPECT_TRUE(line->GetIsDirectDeposit());
    }
    const UploadLevel little{Levels(Levels::CloudLevel)};
    EXPECT_FALSE(Written()->AnyValidPresent());
    // None of these is listed at this level, so being required is the sole reason for them to
    // appear. The item ID is left out of the loop and must stay absent.
    for (const OETagID element : {OE_ID_HALVPS_MEMO, OE_ID_HALVPS_AMT, OE_ID_HALVPS_ISDIRDEP})
        OETestHooks::Get().required[{OE_ID_HALVPS_TXLINE, element}] = true;
    const auto line = Written();
    EXPECT_EQ(line->GetMemo(), "^@~*");
    EXPECT_TRUE(line->ValidateTag(OE_ID_HALVPS_AMT) && line->GetAmount().IsEmpty());
    EXPECT_TRUE(line->GetIsDirectDeposit()); // a flag has no other way to say "none"
    EXPECT_FALSE(line->ValidateTag(OE_ID_HALVPS_PITEMID));
}

TEST_F(FieldWriting, OnlyWhatIsNeededIsFetchedAndCreated) {
    const UploadLevel little{Levels(Levels::CloudLevel)};
    OEPayrollTx trans;
    const FieldWriter write(trans);
    const std::int32_t objects = OETestHooks::LiveObjects();
    // The throwing functions would end the test if the writer called them for an element it does
    // not send.
    write.Name<&OEPayrollTx::SetName>([]() -> CClass { throw std::logic_error("fetched"); });
    EXPECT_TRUE(write.Child<&OEPayrollTx::AppendTxLine>([]() -> std::unique_ptr<OETxLine> {
        throw std::logic_error("created");
    }));
    EXPECT_TRUE(write.Child<&OEPayrollTx::AppendTxLine>(std::make_unique<OETxLine>()));
    // The line handed over on the line above must be destroyed, although it was not appended.
    EXPECT_EQ(OETestHooks::LiveObjects(), objects);
    EXPECT_FALSE(trans.AnyValidPresent());
}

// The level of an upload is looked up once, and its results match the tables.
TEST_F(FieldWriting, AnUploadLooksUpItsLevelOnce) {
    const UploadLevel upload;
    const auto logLines = log.lines.size();
    Written();
    Written();
    EXPECT_EQ(log.lines.size(), logLines);
    const Levels tables(Levels::OstrelLevel);
    // The second round repeats the same pairs, so an answer that changes once it has been asked
    // for would be found.
    for (std::int32_t round = 0; round < 2; ++round) {
        for (OETagID aggregate = 930; aggregate < 1260; ++aggregate) {
            for (OETagID element = 930; element < 1260; ++element)
                ASSERT_EQ(
                    upload.Lists(aggregate, element), tables.FindPayrollField(aggregate, element, true) != nullptr)
                    << aggregate << " " << element;
        }
    }
}

// At every level the listed elements equal those of the complete object. Any other element that is present must be
// a required one.
class SmallerLevels : public BakeryTest {
protected:
    template <class Make>
    static void Expect(Make make) {
        // The lambda ends the scope of the complete level before the loop sets a smaller one.
        const auto whole = [&] {
            const UploadLevel level{Levels(Levels::OstrelLevel)};
            return make();
        }();
        for (const Levels::PayrollLevel level :
             {Levels::DirectDepositLevel, Levels::BalanceFileLevel, Levels::UsageDataLevel, Levels::CloudLevel}) {
            const Levels tables(level);
            const UploadLevel upload(tables);
            const auto object = make();
            const auto isListed = [&](const OEDataObj& parent, OETagID element) {
                return tables.FindPayrollField(parent.GetType(), element, true) != nullptr;
            };
            // The same filter is applied to both objects, so elements that the smaller level does
            // not list drop out of the comparison.
            EXPECT_THAT(sent::Of(object, isListed), testing::ContainerEq(sent::Of(whole, isListed)));
            // This call serves just to visit the elements that are present; its result is not
            // used.
            sent::Of(object, [&](const OEDataObj& parent, OETagID element) {
                EXPECT_TRUE(isListed(parent, element) || parent.IsTagRequired(element)) << element;
                return true;
            });
        }
    }
};

TEST_F(SmallerLevels, SendWhatTheyList) {
    NameRecord name;
    // LoadNext continues after the record number it is given and returns 0 at the end.
    for (std::uint32_t at = 0; (at = NameRecord::Table().LoadNext(at, name, "type = 2")) != 0;)
        Expect([&] { return VXEmployeeToOfxEmployee(CPayrollEmployee(static_cast<std::int32_t>(at))); });
    PayItemRecord item;
    for (std::uint32_t at = 0; (at = PayItemRecord::Table().LoadNext(at, item)) != 0;)
        Expect([&] { return VXPayrollItemToOfxPayrollItem(CCPayItem(static_cast<std::int32_t>(at))); });
}

} // namespace
