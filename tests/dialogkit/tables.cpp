/*
 * Tests tables on forms, both those fed by a table procedure and those drawn by a CTabList. In the
 * first kind the table sends messages to Rows, which copies a row into a buffer, lets the table
 * edit that buffer and copies it back on StoreRow. The user's side is a script registered with
 * desk.OnForm before FormWinCreate, which runs it while the form is open. In the second kind a
 * list is attached to a form object during the Build event and supplies row count and cell texts
 * itself.
 */
#include "host/dialogkit/table.h"
#include "host/windows/messagequeue.h"
#include "resources/forms.h"
#include "tests/fixture/scripteddesk.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

// Layout of the row buffer. The columns refer to these members directly, and sizeof(Row) is passed
// along with the procedure, so a changed member also changes what the table works on. A name has
// room for seven characters and the terminator.
struct Row {
    char name[8] = {};
    BalType amount;
    std::uint8_t marked = 0;
};

// A table procedure with three rows that records the order of messages.
struct Rows {
    std::vector<Row> rows = {
        {"Pat", BalFromCents(100), 0}, {"Kim", BalFromCents(200), 0}, {"Lee", BalFromCents(300), 1}};
    std::vector<std::int32_t> messages;
    // Buffers made minus buffers freed; Run expects 0 once the form is closed.
    std::int32_t buffers = 0;

    // The meaning of value depends on the message: a row index for ReadRow, IsReadOnly and
    // StoreRow, a pointer to a CellEdit for CheckEdit, and the buffer itself for FreeBuffer.
    std::int64_t operator()(TableTag* table, std::int16_t message, std::int64_t value, void* buffer) {
        messages.push_back(message);
        auto* row = static_cast<Row*>(buffer);
        // This array lives for a single call and is rebuilt for each message.
        const Column columns[] = {
            Column(&Row::name, Column::ReadOnly), Column(&Row::amount), Column(&Row::marked, Column::CheckBox)};
        switch (message) {
        case TableMessage::MakeBuffer: ++buffers; return reinterpret_cast<std::int64_t>(new Row);
        case TableMessage::ClearBuffer: *row = {}; return 1;
        case TableMessage::Columns: return TableSetOffsets(table, columns);
        case TableMessage::RowCount: return static_cast<std::int64_t>(rows.size());
        case TableMessage::ReadRow: *row = rows[static_cast<std::size_t>(value)]; return 0;
        // Refuses the third row by its index; its marked flag plays no part in this.
        case TableMessage::IsReadOnly: return value == 2;
        // A nonzero result refuses the edit. The column is tested first because value points to a
        // BalType for the amount column only; the cast would be wrong for the name or the check
        // box.
        case TableMessage::CheckEdit: {
            const auto* edit = reinterpret_cast<const CellEdit*>(value);
            return edit->column == 1 && static_cast<const BalType*>(edit->value)->IsNegative();
        }
        case TableMessage::StoreRow: rows[static_cast<std::size_t>(value)] = *row; return 0;
        // The change is made in the buffer, so it reaches rows only if a StoreRow follows.
        case TableMessage::Clicked: // a marked row gets its amount cleared
            if (row->marked) row->amount = BalFromCents(0);
            return 0;
        // The address arrives in value as a number and must be cast back to Row, the type
        // MakeBuffer allocated, before it is deleted.
        case TableMessage::FreeBuffer:
            --buffers;
            delete reinterpret_cast<Row*>(value);
            return 1;
        default: return 0;
        }
    }
};

class Tables : public ::testing::Test {
public:
    // Opens the form, lets the test act on it and then presses Ok. The test's checks therefore run
    // inside FormWinCreate, while the table and its buffer still exist.
    void Run(std::function<void(FormDriver&)> user) {
        desk.OnForm(form::PaymentsTooOld::Id, [&](FormDriver& form) {
            user(form);
            form.Press(FormButton::Ok);
        });
        // Forwards to the fixture's own rows, so the message log and the stored values are the
        // ones the tests look at.
        const TableProc procedure = [this](TableTag* table, std::int16_t message, std::int64_t value, void* row) {
            return rows(table, message, value, row);
        };
        const auto nothing = [](auto...) { return std::int64_t{0}; };
        EXPECT_TRUE(FormWinCreate(Module::Payroll, form::PaymentsTooOld::Id, nothing, nullptr, 0, nullptr, true,
                                  nullptr, {{form::PaymentsTooOld::Table, procedure, sizeof(Row)}}));
        EXPECT_EQ(rows.buffers, 0);
    }
    ScriptedDesk desk;
    Rows rows;
};

TEST_F(Tables, RowsAreReadThroughTheBuffer) {
    Run([&](FormDriver& form) {
        // The complete exchange up to the moment the user can act; the order counts as well as the
        // set of messages.
        EXPECT_EQ(rows.messages, (std::vector<std::int32_t>{98, 99, 46, 10}));
        EXPECT_EQ(form.Rows(form::PaymentsTooOld::Table), 3);
        EXPECT_EQ(form.Columns(form::PaymentsTooOld::Table), 3);
        EXPECT_EQ(form.Heading(form::PaymentsTooOld::Table, 1), "Kind");
        std::int32_t column = 0;
        using enum TableColumnKind;
        // Walks columns 0 to 3. The table has three, so the last step asks for one past the end
        // and expects Hidden.
        for (const TableColumnKind kind : {ReadOnly, Text, CheckBox, Hidden})
            EXPECT_EQ(form.ColumnKind(form::PaymentsTooOld::Table, column++), kind);
        // Row 1, column 0 gives "Kim", and row 2, column 1 gives 300 cents as "3.00".
        EXPECT_EQ(
            form.Cell(form::PaymentsTooOld::Table, 1, 0) + form.Cell(form::PaymentsTooOld::Table, 2, 1), "Kim3.00");
        // Row 3, column 3 and row -1 lie outside the table and must give empty text instead of
        // failing.
        EXPECT_EQ(form.Cell(form::PaymentsTooOld::Table, 3, 0) + form.Cell(form::PaymentsTooOld::Table, 0, 3) +
                      form.Cell(form::PaymentsTooOld::Table, -1, 0),
                  "");
    });
}

TEST_F(Tables, EditsAreCheckedStoredAndStoredAgain) {
    Run([&](FormDriver& form) {
        // Drops the messages from opening the form, so that the next comparison covers the edit
        // alone.
        rows.messages.clear();
        EXPECT_TRUE(form.EditCell(form::PaymentsTooOld::Table, 0, 1, "4.50"));
        EXPECT_EQ(rows.messages, (std::vector<std::int32_t>{95, 13, 21, 22, 38, 22}));
        // The typed "4.50" was converted to 450 cents and copied back by StoreRow.
        EXPECT_EQ(rows.rows[0].amount.value, 450);
        EXPECT_EQ(form.CurrentRow(form::PaymentsTooOld::Table), 0);
        EXPECT_FALSE(form.EditCell(form::PaymentsTooOld::Table, 0, 1, "-1")); // refused: the old value comes back
        EXPECT_EQ(form.Cell(form::PaymentsTooOld::Table, 0, 1), "4.50");
        EXPECT_FALSE(form.EditCell(form::PaymentsTooOld::Table, 0, 0, "Sam")); // column read only
        EXPECT_FALSE(form.EditCell(form::PaymentsTooOld::Table, 2, 1, "1"));   // row read only
        // The tick sets marked in the buffer, Clicked then sees it and clears the amount, and a
        // store carries both to rows: the amount goes from 450 to 0.
        EXPECT_TRUE(form.ClickRow(form::PaymentsTooOld::Table, 0, 2));         // a click ticks the box
        EXPECT_EQ(rows.rows[0].marked, 1);
        EXPECT_EQ(rows.rows[0].amount.value, 0); // what Clicked changed was stored
    });
}

TEST_F(Tables, ADrawnListSuppliesItsRowsAndCells) {
    struct Names : CTabList {
        // Returns a new array that the list does not keep, so the caller has to release it. Eight
        // bytes suffice for "1/2"; snprintf would cut anything longer.
        char* GetCellText(std::int32_t row, std::int32_t column) override {
            char* text = new char[8];
            std::snprintf(text, 8, "%d/%d", row, column);
            return text;
        }
    } names;
    desk.OnForm(form::Unanswered::Id, [&](FormDriver& form) {
        EXPECT_EQ(form.Rows(form::Unanswered::Payments), 2);
        EXPECT_EQ(form.Cell(form::Unanswered::Payments, 1, 2), "1/2");
        EXPECT_EQ(form.Columns(form::Unanswered::Payments), 3);
        // No list was attached to this object, so it has no rows.
        EXPECT_EQ(form.Rows(form::Unanswered::Filings), 0);
        form.Press(FormButton::Ok);
    });
    FormWinCreate(
        Module::Payroll, form::Unanswered::Id,
        [&](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t, std::int64_t, std::int64_t) {
            // Attaching happens in Build, where the form's objects can already be looked up and
            // the user's script has not started.
            if (event == FormEvent::Build) {
                names.SetFormObj(FormWinGetObjHandle(form, form::Unanswered::Payments), Module::Payroll, 30833);
                names.SetRowCount(2);
            }
            return std::int64_t{0};
        },
        nullptr, 0, nullptr, true, nullptr);
}

// The sanitizers would report a write to whichever object was destroyed first.
TEST_F(Tables, ADrawnListAndItsFormMayBeDestroyedInAnyOrder) {
    // Declared outside the form procedure, so it lives until the end of the test, after its form
    // has been freed.
    CTabList outlives;
    const auto build = [&](FormWinTag* form, FormEventType event, auto...) {
        if (event != FormEvent::Build) return std::int64_t{0};
        // Both lists are destroyed when Build returns, while the form is still open.
        CTabList replaced, moved;
        moved.SetFormObj(FormWinGetObjHandle(form, form::Unanswered::Filings), Module::Payroll, 30834);
        // Attaching a list a second time moves it: Filings must lose it, which the script checks
        // by expecting 0 rows there.
        moved.SetFormObj(FormWinGetObjHandle(form, form::Unanswered::Payments), Module::Payroll, 30833);
        replaced.SetFormObj(FormWinGetObjHandle(form, form::Unanswered::Payments), Module::Payroll, 30833);
        // The third list to take over Payments. The destructors of the two earlier ones run
        // afterwards and must leave this attachment alone, or the script would not find 2 rows.
        outlives.SetFormObj(FormWinGetObjHandle(form, form::Unanswered::Payments), Module::Payroll, 30833);
        outlives.SetRowCount(2);
        return std::int64_t{0};
    };
    desk.OnForm(form::Unanswered::Id, [](FormDriver& form) {
        EXPECT_EQ(form.Rows(form::Unanswered::Payments), 2);
        EXPECT_EQ(form.Rows(form::Unanswered::Filings), 0);
        form.Press(FormButton::Ok);
    });
    FormWinCreate(Module::Payroll, form::Unanswered::Id, build, nullptr, 0, nullptr, true, nullptr);
    desk.OnForm(form::ServiceAccounts::Id,
                [](FormDriver& form) { form.Press(FormButton::Cancel); }); // the closed form is freed with the next one
    // Opening another form frees the previous one, so outlives is now left without its form before
    // its own destructor runs.
    FormWinCreate(Module::Payroll, form::ServiceAccounts::Id, {}, nullptr, 0, nullptr, true, nullptr);
}

} // namespace
