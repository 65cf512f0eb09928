// The program's Send Center, end to end.
#include "app/host/sendcenter.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/psqueue.h"
#include "exchange/reporttext.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/text.h"
#include "host/journalengine/views.h"
#include "host/small/remotesession.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/windows/machine.h"
#include "resources/forms.h"
#include "service/payrollstatus.h"
#include "service/sessionpin.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace {

class SendCenterTest : public BakeryTest {
public:
    SendCenterTest() {
        example::GiveServices();
        GetPPayrollDynPrefs()->SetWendraToken("17");
        SetConnected(true);
        SetDownloadResult(0);
        desk.AllowBoxes();
        desk.OnDialog("pin", [this](Values& values) {
            values["pin"] = pin;
            return !pin.empty();
        });
    }

    FakeService service;
    std::string pin = "4711";
};

using testing::HasSubstr;

TEST_F(SendCenterTest, SendsThePayroll) {
    EXPECT_TRUE(host::PayrollWaits());
    const host::SendReport report = host::SendPayroll();
    EXPECT_TRUE(report.sent);
    EXPECT_FALSE(host::PayrollWaits());
    EXPECT_EQ(report.status, PSStatSuccess);
    EXPECT_EQ(report.message, "The exchange with the payroll service is complete.");
    EXPECT_EQ(std::ranges::count(desk.Texts(), report.message), 1); // shown once
    EXPECT_FALSE(report.mustClose);
    ASSERT_EQ(report.requests.size(), 1u);
    EXPECT_THAT(report.requests[0].summary, HasSubstr("6 Paychecks"));
    EXPECT_THAT(report.requests[0].detail, HasSubstr("Rosa Albers"));
    ASSERT_FALSE(report.responses.empty());
    EXPECT_EQ(report.responses.back().summary, "Payroll Confirmation Report...");
    EXPECT_THAT(report.responses.back().detail, HasSubstr("Total payment"));
    EXPECT_THAT(report.responses.back().detail, HasSubstr("Rosa Albers")); // what was sent, again

    EXPECT_EQ(service.Posts().size(), 2u);
    EXPECT_EQ(RequestedDownloads().size(), 1u);
    EXPECT_EQ(COfxPayrollQueue::GetQueue(), nullptr);
    EXPECT_TRUE(HeldLocks().empty());
    EXPECT_FALSE(log.Has("4711"));
}

TEST_F(SendCenterTest, TheHeadingCountsNoCheckAsADirectDeposit) {
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    const host::SendReport report = host::SendPayroll();
    ASSERT_EQ(report.requests.size(), 1u);
    EXPECT_EQ(report.requests[0].summary, "6 paychecks; Direct Deposit for 4 paychecks: 4,986.74...");
}

TEST_F(SendCenterTest, AFailedSendKeepsEveryMarkAndDeletion) {
    CWendraDeletedItemsLog().AppendPaycheck(40000);
    const auto waiting = [] {
        Statement count("SELECT (SELECT count(*) FROM trans WHERE onlineState = 1), (SELECT count(*) FROM employee "
                        "WHERE toSend), (SELECT count(*) FROM pay_item WHERE to_send)");
        count.Step();
        return std::vector<std::int64_t>{
            count.Int(0), count.Int(1), count.Int(2), CWendraDeletedItemsLog().FirstPaycheck()};
    };
    const auto breakReply = [](OETestReply& reply, std::size_t post) {
        if (post == 2) reply.body.front().resize(reply.body.front().size() / 2);
    };
    const auto cancel = [this](FormDriver& form) {
        if (service.Posts().size() == 1 && form.Text(form::ExchangeProgress::Description).starts_with("Applying"))
            form.Press(FormButton::Cancel);
    };
    const struct {
        const char* what;
        std::size_t posts;
        std::function<void()> cause;
    } cases[] = {
        {"a broken reply", 2, [&] { service.tamper = breakReply; }},
        {"a cancel between the passes", 1, [&] { desk.OnChanged(cancel); }},
        {"a refused lock", 0, [] { Refuse(StoreOperation::Lock, {.lock = LockKind::Transaction}, -1); }},
    };
    const auto before = waiting();
    const std::int32_t objects = OETestHooks::LiveObjects();
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        OETestHooks::Get().posts.clear();
        one.cause();
        const host::SendReport report = host::SendPayroll();
        service.tamper = nullptr;
        desk.OnChanged([](FormDriver&) {});
        ClearRefusals();
        EXPECT_FALSE(report.sent);
        EXPECT_GT(report.status, PSStatSuccessWithText);
        EXPECT_EQ(service.Posts().size(), one.posts);
        EXPECT_EQ(waiting(), before);
        EXPECT_TRUE(GetSessionPin().IsEmpty());
        EXPECT_EQ(OETestHooks::LiveObjects(), objects);
    }
    EXPECT_TRUE(host::SendPayroll().sent);
    EXPECT_THAT(waiting(), testing::Each(0));
}

TEST_F(SendCenterTest, TheServicesWarningIsShownInItsWindow) {
    const struct {
        const char *warning, *title, *body;
    } cases[] = {
        {"<MSGTITLE>Funds &amp;amp; fees<MSGBODY>Pay &amp;lt;today&amp;gt;", "Funds &amp; fees", "Pay <today>"},
        {"<MSGTITLE>__OFX_EMPTY_STRING__<MSGBODY>^@~*", "Message from the Payroll Service", "has a question about it"},
    };
    std::string html;
    desk.OnPage([&](PageDriver& page) {
        page.Ready("");
        html = page.Content();
        page.Close();
    });
    for (const auto& one : cases) {
        RunSql("UPDATE employee SET toSend = 1");
        service.warning = std::string("<WARNING>") + one.warning + "</WARNING>";
        const host::SendReport report = host::SendPayroll();
        EXPECT_TRUE(report.sent);
        ASSERT_EQ(report.warnings.size(), 1u);
        EXPECT_EQ(report.warnings[0].summary, one.title);
        EXPECT_THAT(html, HasSubstr("<h3>" + Util::XMLEncode(one.title).str() + "</h3>"));
        EXPECT_THAT(html, HasSubstr(one.body));
    }
}

TEST_F(SendCenterTest, ALatePayrollGoesOutOnlyAfterItsConfirmation) {
    StopClockAt(example::PayDates({}).back());
    std::int16_t button = FormButton::Cancel;
    desk.OnForm(form::LatePayroll::Id, [&](FormDriver& form) {
        form.Tick(form::LatePayroll::Understood, true);
        form.Press(button);
    });
    EXPECT_EQ(host::SendPayroll().heldBack, host::HeldBack::TooLate);
    EXPECT_TRUE(service.Posts().empty());
    button = FormButton::Ok;
    EXPECT_TRUE(host::SendPayroll().sent);
    EXPECT_FALSE(host::PayrollWaits());
}

TEST_F(SendCenterTest, ADepositOlderThanAWeekGoesOutOnlyIfTheServiceMayHaveIt) {
    StopClockAt(DateAdd(example::PayDates({}).back(), 8));
    desk.OnForm(form::PaymentsTooOld::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    desk.OnForm(form::LatePayroll::Id, [](FormDriver& form) {
        form.Tick(form::LatePayroll::Understood, true);
        form.Press(FormButton::Ok);
    });
    EXPECT_EQ(host::SendPayroll().heldBack, host::HeldBack::TooLate);
    EXPECT_THAT(desk.forms, testing::ElementsAre(form::PaymentsTooOld::Id));
    EXPECT_TRUE(service.Posts().empty());

    RunSql("UPDATE trans SET payrollEverSent = ? WHERE onlineState = 1", SentUnanswered);
    EXPECT_TRUE(host::SendPayroll().sent);
    EXPECT_EQ(desk.forms.back(), form::LatePayroll::Id);
}

TEST_F(SendCenterTest, AReportThatReachesItsLimitIsConfirmedToo) {
    RunSql("UPDATE name SET name = name || printf('%.9000c', 'x') WHERE type = 2"); // as long as a thousand paychecks
    const host::SendReport report = host::SendPayroll();
    ASSERT_TRUE(report.sent);
    for (const std::string& text : {report.requests.at(0).detail, report.responses.at(0).detail}) {
        EXPECT_LE(text.size(), ReportText::defaultLimit);
        EXPECT_THAT(text, testing::AllOf(HasSubstr("Payroll Run Summary"), testing::EndsWith(" more lines\n")));
    }
}

TEST_F(SendCenterTest, ARetrySucceedsAfterAFailedSend) {
    pin = "";
    EXPECT_FALSE(host::SendPayroll().sent); // the user gave no PIN
    EXPECT_TRUE(service.Posts().empty());
    pin = "4711";
    service.dataStatus = "<CODE>2000<SEVERITY>2";
    const host::SendReport refused = host::SendPayroll();
    EXPECT_FALSE(refused.sent);
    EXPECT_EQ(refused.status, PSStatRequestRefused);
    EXPECT_FALSE(refused.message.empty());
    EXPECT_GT(PayrollStatus::GetPaychecksMarkedToSend(), 0);
    service.dataStatus = "<CODE>0<SEVERITY>0";
    EXPECT_TRUE(host::SendPayroll().sent);
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(SendCenterTest, OneUserAtATime) {
    Refuse(StoreOperation::Lock, {.lock = LockKind::Payroll});
    EXPECT_FALSE(host::SendPayroll().sent);
    ClearRefusals();
    EXPECT_EQ(desk.boxes.size(), 1u);
    EXPECT_TRUE(service.Posts().empty());
}

} // namespace
