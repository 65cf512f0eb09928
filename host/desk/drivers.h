#pragma once
// The desk's view of an open form, wizard or web page: everything a user could see or do there. An action returns false
// if it has no effect, because the object is missing, hidden or disabled, or refuses it.
#include "host/desk/types.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum class ObjectKind : std::uint8_t {
    Label,
    Edit,
    Button,
    CheckBox,
    RadioButton,
    List,
    PickList,
    Choice,
    Table,
    Progress,
    Picture,
    Area,
    Group,
    Value, // a caption with a text that the user cannot change
};

enum class TableColumnKind : std::uint8_t { Text, CheckBox, ReadOnly, Hidden };

class FormDriver {
public:
    virtual ~FormDriver() = default;

    virtual std::int16_t Number() const = 0;
    virtual std::string Title() const = 0;
    virtual bool IsOpen() const = 0;
    virtual bool IsVisible() const = 0;

    // The objects of the form, or of the pane that is shown, in their order.
    virtual std::vector<std::int16_t> Objects() const = 0;
    virtual ObjectKind Kind(std::int16_t object) const = 0;
    // What an object is called; a binding never changes it. Buttons, check boxes and radio buttons are called by their
    // current text.
    virtual std::string Caption(std::int16_t object) const = 0;
    // The text of a label or button, or the value of a field, which is empty until it is bound or typed.
    virtual std::string Text(std::int16_t object) const = 0;
    virtual std::int32_t Room(std::int16_t object) const = 0; // the bytes that a field holds; 0 = no limit
    virtual std::int16_t Selected() const = 0;                // the field that the form has selected; 0 = none
    virtual bool TakesDate(std::int16_t object) const = 0;
    // Equal for radio buttons with the same target; 0 for other objects.
    virtual std::int16_t Group(std::int16_t object) const = 0;
    virtual bool IsShown(std::int16_t object) const = 0;
    virtual bool IsEnabled(std::int16_t object) const = 0;
    virtual bool IsTicked(std::int16_t object) const = 0;
    // The completed steps of a progress bar, or the chosen position of a pick list (-1 = none).
    virtual std::int32_t Value(std::int16_t object) const = 0;
    // The entries of a pick list, or the names of the records that a choice field takes.
    virtual std::vector<std::string> Choices(std::int16_t object) const = 0;
    virtual std::int32_t Rows(std::int16_t object) const = 0;
    virtual std::int32_t Columns(std::int16_t object) const = 0;
    virtual std::string Cell(std::int16_t object, std::int32_t row, std::int32_t column) const = 0;
    virtual std::string Heading(std::int16_t object, std::int32_t column) const = 0;
    virtual TableColumnKind ColumnKind(std::int16_t object, std::int32_t column) const = 0;
    // The names of the records that the cells of a column take; none if it holds no records.
    virtual std::vector<std::string> ColumnChoices(std::int16_t object, std::int32_t column) const = 0;
    virtual std::int32_t ColumnRoom(std::int16_t object, std::int32_t column) const = 0; // like Room, for its cells
    virtual std::int32_t CurrentRow(std::int16_t object) const = 0;                      // -1 = none

    virtual bool Type(std::int16_t object, const std::string& text) = 0;
    virtual bool PickRecord(std::int16_t object, const std::string& name) = 0;
    virtual bool Tick(std::int16_t object, bool on) = 0;
    virtual bool Choose(std::int16_t object, std::int32_t position) = 0;
    virtual bool EditCell(std::int16_t object, std::int32_t row, std::int32_t column, const std::string& text) = 0;
    virtual bool ClickRow(std::int16_t object, std::int32_t row, std::int32_t column = 0) = 0;
    virtual bool Click(std::int16_t object) = 0;
    virtual bool Press(std::int16_t object) = 0;
    virtual bool CloseBox() = 0;
};

class WizardDriver : public FormDriver {
public:
    virtual std::int16_t Pane() const = 0;
    virtual std::int32_t PanesShown() const = 0; // also counts a pane that follows itself
    // Whether Next, Back and Finish are enabled on this pane, and the label of the button beside them (Leave or
    // Cancel).
    virtual bool CanNext() const = 0;
    virtual bool CanBack() const = 0;
    virtual bool CanFinish() const = 0;
    virtual std::string LeaveText() const = 0;
    virtual std::string FinishText() const = 0;

    virtual bool Next() = 0;
    virtual bool Back() = 0;
    virtual bool Finish() = 0;
    virtual bool Cancel() = 0;
    virtual bool Esc() = 0;
    // Sends one key to the focused field, or to the wizard if no field has the focus.
    virtual bool Key(std::int16_t code) = 0;
};

class PageDriver {
public:
    virtual ~PageDriver() = default;

    virtual std::string Address() const = 0;
    // Headers and body can hold secrets: never log or store them.
    virtual std::string Headers() const = 0;
    virtual std::string Body() const = 0;
    virtual std::string Title() const = 0;
    virtual Size PageSize() const = 0;
    virtual std::map<std::string, std::string> Arguments() const = 0;
    // The HTML of the loaded page, with what the owner of the window has written into it.
    virtual std::string Content() const { return {}; }
    virtual bool IsOpen() const = 0;

    // The page navigates to another address. Returns false if that is refused.
    virtual bool GoTo(const std::string& url) = 0;
    // Reports that the page has loaded, with its HTML.
    virtual void Ready(const std::string& html) = 0;
    virtual void Close() = 0;
};

#pragma GCC visibility pop
