// What each handler returns for the messages of an exchange, and what it logs.
#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/olsnonuimessagehandler.h"
#include "exchange/olsuimessagehandler.h"
#include "exchange/onlinepayroll.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/psqueue.h"
#include "host/ledgerentries/account.h"
#include "host/small/remotesession.h"
#include "resources/forms.h"
#include "tests/fixture/fixture.h"

#include <cstring>
#include <string>

namespace {

class OnlineMessages : public PayrollTest {};

struct SendCenter final : COnlinePayroll {
    using COnlinePayroll::COnlinePayroll;
    bool OnResponseDataChanged(ItemType group, ItemType detail, std::int16_t index) override {
        received += std::to_string(group) + "/" + std::to_string(detail) + "/" + std::to_string(index) + " ";
        return index < 1;
    }
    void OnVendorResponse(const Util::TString& title, const Util::TString& report) override {
        received += title.str() + ": " + report.str();
    }
    std::string received;
};

TEST_F(OnlineMessages, TheFirstValueOfAParameterStays) {
    COLSMessage message(3);
    message.AddParam(1, std::int64_t{0xAB});
    message.AddParam(1, std::int64_t{7});
    message.AddParam(0, std::int64_t{2});
    EXPECT_EQ(message.GetParam(1), reinterpret_cast<void*>(0xAB));
    EXPECT_EQ(message.GetParam(2), nullptr);

    COLSMessageHandler handler;
    EXPECT_EQ(handler.HandleMessage(&message), nullptr);
    EXPECT_EQ(handler.HandleMessage(nullptr), nullptr);
    for (const std::uint32_t unknown : {0u, 18u, 0xFFFFFFFFu}) {
        COLSMessage other(unknown);
        EXPECT_EQ(handler.HandleMessage(&other), nullptr);
    }
    EXPECT_TRUE(log.lines.empty());
    handler.LogMessage(&message);
    handler.LogMessage(nullptr);
    ASSERT_EQ(log.lines.size(), 2u);
    EXPECT_EQ(log.lines[0].text, "Message ID: 3\nParameter[0] = 2\nParameter[1] = ab\n");
    EXPECT_EQ(log.lines[1].text, "NULL message");
}

TEST_F(OnlineMessages, EachMessageIsLogged) {
    const Util::TString money = "10.00%s", name = "Checking", needed = "20.00", empty;
    const DateType32 date(2, 29, 2024);
    const std::uint8_t yes = 1, no = 0;
    const std::uint32_t group = 2;
    struct Case {
        std::uint32_t id; // as a number, because handlers of the host rely on the values
        std::vector<const void*> parameters;
        const char* line;
    };
    const Case cases[] = {
        {1,
         {&money, &name, &needed},
         "Insufficient Funds: Account: Checking; Ending Balance: 10.00%s; Amount Required: 20.00"},
        {5, {&date}, "Vendor payment submitted too late: 2/29/2024"},
        {6, {&date}, "Vendor DD payment submitted too late: 2/29/2024"},
        {7, {&yes, &no, &date}, "Payroll submitted too late: 2/29/2024; Tax: yes; DD: no"},
        {11, {&yes}, "Force Close send center: yes"},
        {12, {&name, &empty}, "Record vendor response: Summary: Checking; Detail: NULL"},
        {12, {}, "Record vendor response: Summary: NULL; Detail: NULL"},
        {14, {&group}, "Response data changed: Item type: 2; Item subtype: 0, Item index: 0"},
        {15, {}, "Prompt for PIN"},
    };
    COLSMessageHandler handler;
    for (const Case& one : cases) {
        COLSMessage message(one.id);
        for (std::size_t i = 0; i < one.parameters.size(); ++i)
            message.AddParam(static_cast<std::int32_t>(i + 1), one.parameters[i]);
        EXPECT_EQ(handler.HandleMessage(&message), nullptr);
        ASSERT_FALSE(log.lines.empty());
        EXPECT_EQ(log.lines.back().text, one.line);
    }
}

TEST_F(OnlineMessages, BackgroundHandlersAskOnlyAboutTheClock) {
    COLSNonDDMessageHandler nonDD;
    COLSDataUsageMessageHandler usage;
    COLSDataUsageErrorMessageHandler usageWithErrors;
    struct Case {
        COLSMessageHandler& handler;
        bool hidden;
        std::int64_t delay;
        bool maySetClock;
    };
    for (const auto& [handler, hidden, delay, maySetClock] :
         {Case{nonDD, false, 0, true}, Case{usage, true, 5, false}, Case{usageWithErrors, true, 5, true}}) {
        for (const std::uint32_t id :
             {OLSMessage::WarnInsufficientFunds, OLSMessage::WarnRestrictedPayments, OLSMessage::WarnPrevQtrPayments,
              OLSMessage::WarnLateVendorPayment, OLSMessage::WarnLateVendorDDPayment, OLSMessage::WarnLatePayroll,
              OLSMessage::CantCreatePayrollQueue, OLSMessage::UpdatePayrollInstructMsg, OLSMessage::PromptForLiability,
              OLSMessage::ForceCloseSendCenter, OLSMessage::RecordVendorResponse}) {
            COLSMessage message(id);
            EXPECT_EQ(handler.HandleMessage(&message) != nullptr,
                      id >= OLSMessage::WarnLateVendorPayment && id <= OLSMessage::WarnLatePayroll)
                << id;
        }
        std::uint32_t limit = 25;
        std::string pin(limit + 2, '7');
        std::uint8_t flag = 0;
        COLSMessage askPin(OLSMessage::GetPin);
        askPin.AddParam(OLSParam::PinBuffer, pin.data());
        askPin.AddParam(OLSParam::PinLimit, &limit);
        askPin.AddParam(OLSParam::PinGiven, &flag);
        handler.HandleMessage(&askPin);
        EXPECT_EQ(pin, std::string(limit + 1, '\0') + '7');
        EXPECT_EQ(flag, 1);

        std::int64_t seconds = 99;
        COLSMessage settings(OLSMessage::GetProgressDialogSettings);
        settings.AddParam(OLSParam::ProgressHidden, &flag);
        settings.AddParam(OLSParam::HiddenSeconds, &seconds);
        handler.HandleMessage(&settings);
        EXPECT_EQ(flag, hidden);
        EXPECT_EQ(seconds, delay);

        std::int32_t result = 99;
        COLSMessage download(OLSMessage::LaunchForegroundDownload), response(OLSMessage::ResponseDataChanged);
        download.AddParam(OLSParam::DownloadResult, &result);
        flag = 1;
        response.AddParam(OLSParam::WantsNextIndex, &flag);
        handler.HandleMessage(&download);
        handler.HandleMessage(&response);
        EXPECT_EQ(result, 0);
        EXPECT_EQ(flag, 0);
        EXPECT_TRUE(desk.boxes.empty());

        const Util::TString serverTime = "noon", localTime = "midnight";
        COLSMessage clock(OLSMessage::TimeMismatch);
        clock.AddParam(OLSParam::ServerTime, &serverTime);
        clock.AddParam(OLSParam::LocalTime, &localTime);
        if (maySetClock) desk.AnswerText("service: noon\nTime of this computer: midnight", "Yes");
        EXPECT_EQ(handler.HandleMessage(&clock) != nullptr, maySetClock);
        desk.boxes.clear();
    }
}

TEST_F(OnlineMessages, ATimeThatIsTooLongIsRefused) {
    const Util::TString serverTime = std::string(1024, 'x'), localTime = "midnight";
    COLSMessage message(OLSMessage::TimeMismatch);
    message.AddParam(OLSParam::ServerTime, &serverTime);
    message.AddParam(OLSParam::LocalTime, &localTime);
    EXPECT_EQ(COLSUIMessageHandler().HandleMessage(&message), nullptr);
    EXPECT_EQ(log.checks, std::vector<std::string>{"_tcslen(message) < sizeof(message)"});
}

TEST_F(OnlineMessages, ThePinIsTruncatedToItsBuffer) {
    std::string typed = std::string(25, '7');
    bool confirmed = true;
    desk.OnDialog("pin", [&](Values& values) {
        values["pin"] = typed;
        return confirmed;
    });
    const auto ask = [](std::uint32_t limit, char(&pin)[27]) {
        std::memset(pin, '#', sizeof pin);
        return COnlineSendManager::GetPinFromHandler(nullptr, pin, limit);
    };
    char pin[27];
    EXPECT_TRUE(ask(25, pin));
    EXPECT_EQ(std::string(pin, 27), typed + std::string("\0#", 2));
    EXPECT_TRUE(ask(4, pin));
    EXPECT_EQ(std::string(pin, 6), std::string("7777\0#", 6));
    typed = "";
    EXPECT_FALSE(ask(25, pin));
    typed = "4711";
    confirmed = false;
    EXPECT_FALSE(ask(25, pin));
    EXPECT_STREQ(pin, "");
    EXPECT_FALSE(log.Has("4711"));
    EXPECT_FALSE(log.Has("7777"));
}

TEST_F(OnlineMessages, AFailedDownloadIsExplained) {
    const std::int16_t code = 12029;
    COLSMessage message(OLSMessage::UpdatePayrollInstructMsg);
    message.AddParam(OLSParam::DownloadError, &code);
    desk.AnswerText("Vexley could not get the payroll update (error 12029).");
    EXPECT_EQ(COLSUIMessageHandler().HandleMessage(&message), nullptr);
}

class OnlineMessagesOfABakery : public BakeryTest {
public:
    OnlineMessagesOfABakery() { example::GiveServices(); }
};

TEST_F(OnlineMessagesOfABakery, TheSendCenterIsNotifiedOfResponses) {
    SendCenter center;
    COLSUIMessageHandler handler(&center);
    const std::uint32_t group = 2, detail = 7;
    const std::uint8_t yes = 1;
    std::int16_t index = 0;
    std::uint8_t more = 0;
    COLSMessage response(OLSMessage::ResponseDataChanged);
    response.AddParam(OLSParam::ResponseGroup, &group);
    response.AddParam(OLSParam::ResponseDetail, &detail);
    response.AddParam(OLSParam::ResponseIndex, &index);
    response.AddParam(OLSParam::WantsNextIndex, &more);
    handler.HandleMessage(&response);
    EXPECT_EQ(more, 1);
    index = 1;
    handler.HandleMessage(&response);
    EXPECT_EQ(more, 0);

    const Util::TString title = "Confirmation", report = "3 payments";
    COLSMessage vendors(OLSMessage::RecordVendorResponse), close(OLSMessage::ForceCloseSendCenter);
    vendors.AddParam(OLSParam::VendorTitle, &title);
    vendors.AddParam(OLSParam::VendorReport, &report);
    close.AddParam(OLSParam::MustClose, &yes);
    handler.HandleMessage(&vendors);
    handler.HandleMessage(&close);
    EXPECT_EQ(center.received, "2/7/0 2/7/1 Confirmation: 3 payments");
    EXPECT_TRUE(center.GetForcefullyCloseSendCenter());

    more = 1;
    COLSUIMessageHandler().HandleMessage(&response); // this handler has no owner to notify
    EXPECT_EQ(more, 1);
}

// The bakery's payroll of three weeks ago, none of it sent yet.
TEST_F(OnlineMessagesOfABakery, PaymentsThatAreTooOldAreListed) {
    StopClockAt(DateAdd(GetSystemDate(), 30));
    SendCenter center;
    ASSERT_NE(COfxPayrollQueue::GetQueue(), nullptr);
    CPayrollDataRequestSummary summary;
    summary.Calculate();
    ASSERT_TRUE(summary.HasLateDirectDeposit());

    std::vector<std::string> cells;
    desk.OnForm(form::PaymentsTooOld::Id, [&](FormDriver& form) {
        EXPECT_TRUE(
            form.Text(form::PaymentsTooOld::Title)
                .find(DateToString(summary.GetDirectDepositCutoffDate(), FourDigitYear).str()) != std::string::npos);
        EXPECT_EQ(form.Rows(form::PaymentsTooOld::Table), std::ssize(summary.GetLateDirectDepositLines()));
        for (std::int32_t column = 0; column < form.Columns(form::PaymentsTooOld::Table); ++column)
            cells.push_back(form.Cell(form::PaymentsTooOld::Table, 0, column));
        form.Press(FormButton::Ok);
    });
    COLSMessage message(OLSMessage::WarnRestrictedPayments);
    message.AddParam(OLSParam::RequestSummary, &summary);
    EXPECT_EQ(COLSUIMessageHandler().HandleMessage(&message), nullptr);
    const SummaryLine& line = summary.GetLateDirectDepositLines().front();
    EXPECT_EQ(cells, (std::vector<std::string>{line.date, "Employee", line.name, line.amount}));
}

} // namespace
