// The terminal desk: its lines, its display, and how it follows a script.
#include "app/terminal/input.h"
#include "exchange/payrollwarningmessagehandler.h"
#include "host/corekit/memory.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/picklists.h"
#include "host/dialogkit/table.h"
#include "host/dialogkit/wizard.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/wageassets/resources.h"
#include "host/webpane/browser.h"
#include "host/windows/messagequeue.h"
#include "resources/forms.h"
#include "resources/picklists.h"
#include "resources/texts/formquestions.h"
#include "tests/fixture/fixture.h"
#include "tests/program/typeddesk.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;
namespace wc = form::WorkersCompWizard;

std::int16_t ShowForm(std::int16_t number, const FormProc& procedure = {}, const FormBinds& binds = {}) {
    std::int16_t button = 0;
    FormWinCreate(Module::Payroll, number, procedure, nullptr, 0, nullptr, true, &button, binds);
    return button;
}

bool Ask() {
    return MessageContextContainer(Util::SourceContext(HERE)).YesNoMsgO("", text::SaveChangesQuestion, true) != 0;
}

const std::string question =
    "box " + std::to_string(text::SaveChangesQuestion.list) + "/" + std::to_string(text::SaveChangesQuestion.entry);

struct WizardFrom : CWizardIF {
    explicit WizardFrom(std::int16_t first) : first(first) {}
    std::int16_t GetFirstPane(std::int16_t) override { return first; }
    bool OnFinish(std::int16_t) override { return finished = true; }
    std::int16_t first;
    bool finished = false;
};

// Forty rows of a name that cannot be changed, an amount, a check box, a payee, a hidden column and a short note.
struct Rows {
    struct Row {
        std::string name;
        BalType amount = BalFromCents(0);
        std::uint8_t ticked = 0;
        CName payee;
        char note[5] = "";
    };
    Rows() : rows(40) {
        for (std::size_t i = 0; i < rows.size(); ++i) rows[i].name = "Person" + std::to_string(i + 1);
    }
    TableProc Procedure() {
        return [this](TableTag* table, std::int16_t message, std::int64_t value, void*) -> std::int64_t {
            const Column columns[] = {
                Column(&Row::name, Column::ReadOnly),
                Column(&Row::amount),
                Column(&Row::ticked, Column::CheckBox),
                Column(&Row::payee),
                Column(&Row::name),
                Column(&Row::note)};
            if (message == TableMessage::MakeBuffer) return reinterpret_cast<std::int64_t>(&buffer);
            if (message == TableMessage::RowCount) return std::ssize(rows);
            if (message == TableMessage::ReadRow) buffer = rows.at(static_cast<std::size_t>(value));
            if (message == TableMessage::StoreRow) rows.at(static_cast<std::size_t>(value)) = buffer;
            if (message == TableMessage::Columns) {
                TableSetOffsets(table, columns);
                TableHideColumn(table, 4);
            }
            return 0;
        };
    }
    std::vector<Row> rows;
    Row buffer;
};

class TerminalLines : public BakeryTest {
public:
    TerminalLines() {
        CName fund(CAbstractEdListElement::newRecord);
        EXPECT_TRUE(fund.SaveQualifiedName("State Fund", VendorName));
    }
};

TEST_F(TerminalLines, AScriptWalksAWizard) {
    TypedDesk user(TypedDesk::Piped, R"(
        # the payee
        pane 200
        pick 201 state fund
        type 202  WC 17
        next
        pane 300
        cell 301 2 2 12.50
        cell 301 17 3 yes
        cell 301 40 4 State Fund
        next
        pane 400
        choose 402
        back
        pane 300
        next
        pane 400
        finish)");
    struct : WizardFrom {
        using WizardFrom::WizardFrom;
        bool ShouldEnableFinishBtn(std::int16_t pane) override { return pane == wc::FactorPane; }
    } wizard(wc::AuthorityPane);
    CName payee;
    char stateId[20] = "";
    bool usesFactor = true;
    Rows table;
    Wizard(Module::Payroll, wc::Id, 0, &wizard,
           {{wc::Authority, WizardField::Edit, &payee, ListFilter::Payees},
            {wc::State, WizardField::Edit, stateId, sizeof stateId},
            {wc::Codes, WizardField::Table, table.Procedure()},
            {wc::UseFactor, WizardField::Radio, &usesFactor},
            {wc::UseNoFactor, WizardField::Radio, &usesFactor}});
    EXPECT_EQ(user.Failure(), "") << user.Shown();
    EXPECT_TRUE(wizard.finished);
    EXPECT_EQ(payee.GetName().str(), "State Fund");
    EXPECT_STREQ(stateId, "WC 17");
    EXPECT_FALSE(usesFactor);
    EXPECT_EQ(table.rows[1].amount.value, 1250);
    EXPECT_EQ(table.rows[16].ticked, 1);
    EXPECT_EQ(table.rows[39].payee, payee);
    for (const char* part : {"== Workers Compensation: Tax Authority ==", "202  Your account number there: [WC 17]",
                             "402  (*) I have no factor", "Go on with: back, next, finish, cancel"})
        EXPECT_THAT(user.Shown(), HasSubstr(part));
}

TEST_F(TerminalLines, APaneThatFollowsItselfIsNamedAgain) {
    TypedDesk user(TypedDesk::Piped, "pane 19953\nchoose 18286 1\nnext\npane 19953\npick 18286 Divorced\nesc\n");
    struct : WizardFrom {
        using WizardFrom::WizardFrom;
        bool OnNext(std::int16_t pane, std::int16_t& next) override { return (next = pane) != 0; }
    } wizard(form::Checkup::TrackingPane);
    std::int32_t status = pick::MaritalStatus::Married;
    PickListTag* list = PickListIDLoadResource(pick::MaritalStatus::Id, Module::Lists);
    Wizard(Module::Payroll, form::Checkup::Id, 0, &wizard,
           {{form::Checkup::TrackingType, WizardField::PickList, &status, list}});
    Util::GetMemoryManager()->Free(list);
    EXPECT_EQ(user.Failure(), "");
    EXPECT_THAT(user.Shown(), HasSubstr("[Single]"));
    EXPECT_EQ(status, pick::MaritalStatus::Divorced);
}

TEST_F(TerminalLines, APersonIsToldWhyALineIsRefusedAndGoesOn) {
    const std::pair<std::string, std::string> cases[] = {
        {"dance", "\"dance\" is not a command."},
        {"next", "\"next\" works only in a wizard."},
        {"type", "Use: type N [TEXT]"},
        {"type 98050 x", "Nothing in this window has the number 98050."}, // 32514 in 16 bits
        {"type 51 x", "51 \"OK\" is a button. Use: press 51"},
        {"cancel", "This window has no Cancel."},
        {"cell 32514 41 2 1", "32514 \"Payments\" has no row 41."},
        {"cell 32514 1 1 Sam", "Column 1 cannot be changed."},
        {"cell 32514 1 5 Sam", "Column 5 cannot be changed."},
        {"cell 32514 1 2 much", "32514 \"Payments\" does not take \"much\" there."},
        {"cell 32514 1 3 maybe", "Column 3 takes yes or no."},
        {"cell 32514 1 4 fund", "Column 4 has no choice \"fund\". Similar: State Fund."},
        {"cell 32514 1 6 later", "Column 6 holds at most 4 characters."},
        {"show 32514 4", "32514 \"Payments\" has no page 4."},
    };
    for (const auto& [line, why] : cases) {
        const TypedDesk user(TypedDesk::Typed, line + "\nok\n");
        Rows table;
        EXPECT_EQ(
            ShowForm(form::PaymentsTooOld::Id, {}, {{form::PaymentsTooOld::Table, table.Procedure()}}), FormButton::Ok);
        EXPECT_THAT(user.Shown(), HasSubstr("Refused: " + why));
    }
}

TEST_F(TerminalLines, OnlyWhoWritesNoDateIsToldHowToWriteOne) {
    constexpr std::int16_t field = form::TokenReset::NewToken;
    DateType32 date;
    FOBinder<DateType32> refusesAll([](const DateType32&, const CBFunctor0&) { return 0; },
                                    [&]() -> DateType32& { return date; }, [](const DateType32&) { return false; });
    for (const auto& [text, hint] : {std::pair{"tomorrow", " Write a date as MM/DD/YYYY."}, {"01/02/2003", ""}}) {
        const TypedDesk user(TypedDesk::Typed, "type " + std::to_string(field) + " " + text + "\nok\n");
        ShowForm(form::TokenReset::Id, {}, {{field, &refusesAll}});
        EXPECT_THAT(user.Shown(), HasSubstr("does not take \"" + std::string(text) + "\"." + hint + "\n"));
    }
}

TEST_F(TerminalLines, ALongTableComesInPages) {
    const TypedDesk user(TypedDesk::Typed, "show 32514 3\nhelp\n51\n");
    Rows table;
    ShowForm(form::PaymentsTooOld::Id, {}, {{form::PaymentsTooOld::Table, table.Procedure()}});
    for (const char* part : {"Person15", "Page 1 of 3; the next: show 32514 2", "Person31", "Person40", "2 Kind"})
        EXPECT_THAT(user.Shown(), HasSubstr(part));
    EXPECT_THAT(user.Shown(), Not(HasSubstr("Person16")));
}

TEST_F(TerminalLines, AScriptThatDoesNotFitFailsAndNothingIsAccepted) {
    const std::string start = "form 32510\ntick 29747\n" + question + "\n";
    const struct {
        std::string lines, failure;
        bool accepted;
    } cases[] = {
        {start + "yes\npress 51\n", "", true},
        {start + "press 1\r\nform 32510\r\nOK", "", true},
        {start + "yes\npress 51\nform 32510\n", "Line 6 of the input, \"form 32510\", was left over", true},
        {"form 32511\npress 51\n", "Line 1 of the input, \"form 32511\", does not fit: form 32510 has opened.", false},
        {"press 51\n", "does not fit: form 32510 has opened.", false},
        {"form 32510\npress 51\n", "Refused: 51 \"OK\" is not available now.", false},
        {"form 32510\nform 32510\n", "does not fit: form 32510 is still open.", false},
        {"form 32510\ntick 29747\npress 51\n", "does not fit: " + question + " has opened.", false},
        {"form 32510\ntick 29747\n", "The input has no lines for " + question + ".", false},
        {start + "3\npress 51\n", "Refused: Answer with the number or the name of a button.", false},
        {start + "\n", "The input ended while " + question + " was still open.", false},
        {start + "yes\n", "The input ended while form 32510 was still open.", false},
    };
    const auto procedure = [](FormWinTag* window, FormEventType event, auto...) {
        if (event == FormEvent::Build) ObjDisable({window, FormButton::Ok});
        if (event == FormEvent::FieldChanged && Ask()) ObjEnable({window, FormButton::Ok});
        return std::int64_t{0};
    };
    for (const auto& [lines, failure, accepted] : cases) {
        SCOPED_TRACE(lines);
        TypedDesk user(TypedDesk::Piped, lines);
        EXPECT_EQ(ShowForm(form::ConfirmVoid::Id, procedure) == FormButton::Ok, accepted);
        EXPECT_THAT(user.Failure(), HasSubstr(failure));
        EXPECT_EQ(user.Failure().empty(), failure.empty());
    }
}

TEST_F(TerminalLines, AfterAFailedScriptNoDefaultAndNoPinIsGiven) {
    TypedDesk user(TypedDesk::Piped, question + "\nyes\n");
    user.desk.SupplyPin("1234");
    VXWarnMsgO(Util::SourceContext(HERE), "Not expected.");
    EXPECT_FALSE(Ask());
    Values values;
    EXPECT_FALSE(user.desk.Dialog("pin", values));
    EXPECT_THROW(user.desk.CheckScript(), std::runtime_error);
}

TEST_F(TerminalLines, ATextThatWouldBeCutIsRefused) {
    TypedDesk user(TypedDesk::Piped, "form 32400\ntype 32402 12345678\nok\n");
    EXPECT_EQ(ShowForm(form::SuspendRestrictions::Id), FormButton::Cancel);
    EXPECT_THAT(user.Failure(), HasSubstr("holds at most 7 characters"));
}

TEST_F(TerminalLines, OnlyAnEmptyInputTakesDefaults) {
    TypedDesk user(TypedDesk::Piped, "\n");
    EXPECT_FALSE(user.desk.IsAnybodyThere());
    EXPECT_TRUE(Ask());
    EXPECT_EQ(user.Failure(), "");
}

TEST_F(TerminalLines, MarkupIsShownAsPlainText) {
    const TypedDesk user(TypedDesk::Piped, "");
    MessageContextContainer(Util::SourceContext(HERE))
        .InfoMsgOHTML(Module::Payroll, 0, "A &amp; B", "<p>Pay  <b>now</b>\n&lt;1&gt;</p><ul><li>one<br>two</ul>");
    ShowForm(form::ChooseName::Id, [](FormWinTag* window, FormEventType event, auto...) {
        if (event == FormEvent::Build) ObjSetText({window, form::ChooseName::Label}, "<Salt> && Pepper<BR>Inc.");
        return std::int64_t{0};
    });
    EXPECT_THAT(user.Shown(), HasSubstr("[A & B] Pay now <1>\none\ntwo\n"));
    EXPECT_THAT(user.Shown(), HasSubstr("  <Salt> & Pepper\n  Inc.\n"));
}

TEST_F(TerminalLines, AModelessFormIsWorkedLaterAndCanBeClosedFromOutside) {
    TypedDesk user(TypedDesk::Piped, "form 5000\ntype 220 95\nok\n");
    std::int32_t factor = 0, accepted = 0, closed = 0;
    const auto open = [&] {
        const auto procedure = [&](FormWinTag*, FormEventType event, auto...) {
            accepted += event == FormEvent::Accepted;
            closed += event == FormEvent::Closing;
            return std::int64_t{0};
        };
        FormWinCreate(Module::Payroll, form::NewRate::Id, procedure, nullptr, 0, nullptr, false, nullptr,
                      {{form::NewRate::NextFactor, &factor}});
    };
    open();
    ASSERT_EQ(user.desk.OpenWindows().size(), 1u);
    EXPECT_TRUE(user.desk.CloseWindows({form::NewRate::Id + 1}));
    EXPECT_EQ(closed, 0);
    EXPECT_TRUE(user.desk.CloseWindows({user.desk.OpenWindows().front().kind}));
    open();
    EXPECT_EQ(user.Shown(), "");
    MessageQueue::RunWaiting();
    EXPECT_EQ(user.Failure(), "");
    EXPECT_EQ(std::tuple(factor, accepted, closed), std::tuple(95, 1, 2));
    EXPECT_TRUE(user.desk.OpenWindows().empty());
}

class Leaving : public PayrollTest {
public:
    Leaving() { terminal::CatchInterrupts(); }
    ~Leaving() override {
        for (const int signalNumber : {SIGINT, SIGHUP}) signal(signalNumber, SIG_DFL);
        terminal::ClearInterrupt();
    }

    // Shows the window once for each way of leaving it. `name` is how a script names it.
    static void InEveryWay(const std::string& name, const std::function<void()>& show) {
        SCOPED_TRACE(name);
        for (const bool ctrlC : {true, false}) {
            const TypedDesk person(TypedDesk::Typed, std::string(ctrlC ? "" : TypedDesk::endOfInput) + "yes\n");
            if (ctrlC) raise(SIGINT);
            show();
            EXPECT_TRUE(Ask()); // nothing was asked meanwhile, and only one window was cancelled
        }
        for (const std::string& lines : {name, std::string()}) {
            TypedDesk script(TypedDesk::Piped, lines);
            show();
            EXPECT_EQ(script.Failure(), lines.empty() ? "" : "The input ended while " + name + " was still open.");
        }
    }
};

// The forms claim to hold changes, and the wizards ask before they let the user go.
TEST_F(Leaving, CtrlCAndEndOfInputLeaveEveryFormAndPane) {
    struct Asking : WizardFrom {
        using WizardFrom::WizardFrom;
        bool OnCancel(std::int16_t) override { return Ask(); }
    };
    const auto procedure = [](FormWinTag*, FormEventType event, auto...) {
        EXPECT_NE(event, FormEvent::Accepted);
        return std::int64_t{event == FormEvent::CloseBox};
    };
    for (std::int16_t number = 0; number < INT16_MAX; ++number) {
        const FormDef& def = ResourceForm(Module::Payroll, number);
        if (def && def.panes.empty())
            InEveryWay(
                "form " + std::to_string(number), [&] { EXPECT_EQ(ShowForm(number, procedure), FormButton::Cancel); });
        for (const PaneDef& pane : def.panes) {
            InEveryWay("pane " + std::to_string(pane.number), [&] {
                Asking wizard(pane.number);
                Wizard(Module::Payroll, number, 0, &wizard, {});
                EXPECT_FALSE(wizard.finished);
            });
        }
    }
}

// Otherwise the next questions would be answered as if nobody had ever been there, and a half typed line would count.
TEST(ClosedTerminal, IsStillOneAndGivesNoLine) {
    int keyboard = -1, line = -1;
    ASSERT_EQ(openpty(&keyboard, &line, nullptr, nullptr, nullptr), 0);
    const terminal::Input input(line);
    EXPECT_EQ(write(keyboard, "yes", 3), 3);
    close(keyboard);
    EXPECT_FALSE(input.ReadLine());
    EXPECT_TRUE(input.IsTerminal());
    close(line);
}

using TerminalPages = PayrollTest;

TEST_F(TerminalPages, AWarningIsShownAsTextAndItsMarkupDoesNothing) {
    TypedDesk typed(TypedDesk::Piped, "");
    PayrollWarningMessageHandler::ShowMessage(
        "<h3>Low funds</h3><script>run()</script>Pay <a href='vxw:update_service'>in</a><br>today");
    MessageQueue::RunWaiting();
    EXPECT_EQ(typed.Shown(), "Low funds\nPay in\ntoday\n\n");
    EXPECT_TRUE(VXWebBrowser::OpenWindows().empty());
}

using PipedLines = ProgramTest;

TEST_F(PipedLines, ThatDoNotFitEndTheRunWithAFailure) {
    for (const char* step : {"show", "send"}) {
        const Outcome outcome = Pipe({step}, "form 32510\npress 51\n");
        EXPECT_EQ(outcome.code, 1) << outcome.text;
        EXPECT_TRUE(outcome.Has("Line 1 of the input, \"form 32510\",")) << outcome.text;
    }
    EXPECT_EQ(Pipe({"send"}, "").code, 0);
}

} // namespace
