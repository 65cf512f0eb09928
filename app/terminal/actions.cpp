#include "app/terminal/actions.h"

#include "app/terminal/display.h"
#include "app/terminal/words.h"
#include "host/dialogkit/wizard.h"
#include "host/hostbase/dates.h"

#include <algorithm>
#include <initializer_list>
#include <iostream>
#include <string_view>

namespace terminal {

namespace {

// Ends a line that cannot be carried out. It is never thrown through a call of the driver.
struct Refusal {
    std::string why;
};

using Kinds = std::initializer_list<ObjectKind>;

constexpr std::size_t usageWidth = 27;

// The line that works an object of this kind.
std::string HowToUse(ObjectKind kind, std::int16_t object) {
    const std::string number = std::to_string(object);
    switch (kind) {
    case ObjectKind::Edit: return "is a text field. Use: type " + number + " TEXT";
    case ObjectKind::Choice:
    case ObjectKind::PickList: return "is a list of choices. Use: pick " + number + " NAME";
    case ObjectKind::CheckBox: return "is a check box. Use: tick " + number;
    case ObjectKind::RadioButton: return "is one of several options. Use: choose " + number;
    case ObjectKind::Button: return "is a button. Use: press " + number;
    case ObjectKind::List: return "is a list. Use: click " + number + " ROW";
    case ObjectKind::Table: return "is a table. Use: cell " + number + " ROW COLUMN TEXT, or click " + number + " ROW";
    default: return "cannot be changed.";
    }
}

// One line: takes its words one by one and carries it out.
class Action {
public:
    Action(FormDriver& form, WizardDriver* wizard, std::string arguments, std::string usage)
        : m_form(form), m_wizard(wizard), m_rest(std::move(arguments)), m_usage(std::move(usage)) {}

    void Type();
    void Pick();
    void Tick() { SetTick(true); }
    void Untick() { SetTick(false); }
    void Choose();
    void Cell();
    void Click();
    void Press();
    void Close();
    void Cancel();
    void Esc();
    void Next() { Move(m_wizard->CanNext(), &WizardDriver::Next, "This is the last pane. Use: finish"); }
    void Back() { Move(m_wizard->CanBack(), &WizardDriver::Back, "There is no way back from this pane."); }
    void Finish() { Move(m_wizard->CanFinish(), &WizardDriver::Finish, "The wizard cannot be finished on this pane."); }
    void Key();
    void Show();
    void Help();

    bool onlyShown = false;

private:
    [[noreturn]] void RefuseUsage() const { throw Refusal{"Use: " + m_usage}; }
    std::int32_t TakeNumber();
    std::int32_t TakeIndex(const char* what, std::int32_t count);
    std::int16_t TakeShownObject();
    std::int16_t TakeObject(Kinds kinds);
    void ExpectEnd() const;
    void SetTick(bool on);
    void PickFrom(std::int16_t object);
    void CheckRoom(std::int32_t room, const std::string& owner) const;
    std::string CellText(std::int16_t table, std::int32_t column) const;
    void Move(bool possible, bool (WizardDriver::*move)(), const char* whyNot);
    // Refuses the line unless `done`. The name is taken before the action, which may close the window.
    void Check(bool done, const std::string& what) const {
        if (!done) throw Refusal{m_name + " " + what};
    }

    FormDriver& m_form;
    WizardDriver* m_wizard;
    std::string m_rest;
    std::string m_usage;
    std::string m_name; // of the object
};

enum class Where : std::uint8_t { Everywhere, Wizards };

struct Verb {
    std::string_view name;
    std::string_view arguments;
    const char* help;
    void (Action::*run)();
    Where where = Where::Everywhere;

    std::string Usage() const { return Trimmed(std::string(name) + " " + std::string(arguments)); }
};

constexpr Verb verbs[] = {
    {"type", "N [TEXT]", "fills in field N; without a text, empties it", &Action::Type},
    {"pick", "N NAME", "picks one of the choices of field N", &Action::Pick},
    {"tick", "N", "ticks a check box", &Action::Tick},
    {"untick", "N", "clears a check box", &Action::Untick},
    {"choose", "N [POSITION]", "chooses an option, or a choice by its position", &Action::Choose},
    {"cell", "N ROW COLUMN [TEXT]", "fills a cell of table N; yes or no for a check box", &Action::Cell},
    {"click", "N [ROW [COLUMN]]", "clicks an object, or selects a row", &Action::Click},
    {"press", "N", "presses a button; its number or name alone will do", &Action::Press},
    {"next", "", "goes to the next pane", &Action::Next, Where::Wizards},
    {"back", "", "goes to the previous pane", &Action::Back, Where::Wizards},
    {"finish", "", "ends the wizard", &Action::Finish, Where::Wizards},
    {"cancel", "", "presses Cancel or Leave", &Action::Cancel},
    {"esc", "", "the Esc key; Ctrl-C leaves in any case", &Action::Esc},
    {"key", "KEY", "any other key, such as 5 or ctrl-r", &Action::Key, Where::Wizards},
    {"close", "", "the close box of the window", &Action::Close},
    {"show", "[N [PAGE]]", "the window again, or the rows or choices of N", &Action::Show},
    {"help", "", "this list", &Action::Help},
};

// The button that a number or a caption selects.
std::optional<std::int16_t> FindButton(const FormDriver& form, const std::string& typed) {
    std::vector<std::int16_t> buttons;
    std::vector<std::string> captions;
    for (const std::int16_t object : form.Objects()) {
        if (form.Kind(object) != ObjectKind::Button || !form.IsShown(object)) continue;
        if (ToNumber(typed) == object) return object;
        buttons.push_back(object);
        captions.push_back(form.Caption(object));
    }
    const std::optional<std::int32_t> found = FindName(captions, typed, false);
    return found ? std::optional(buttons[static_cast<std::size_t>(*found)]) : std::nullopt;
}

std::int32_t Action::TakeNumber() {
    const std::optional<std::int32_t> number = ToNumber(TakeWord(m_rest));
    if (!number) RefuseUsage();
    return *number;
}

// Takes a number from 1 to `count` and returns it counted from 0.
std::int32_t Action::TakeIndex(const char* what, std::int32_t count) {
    const std::int32_t number = TakeNumber();
    Check(number >= 1 && number <= count, "has no " + std::string(what) + " " + std::to_string(number) + ".");
    return number - 1;
}

std::int16_t Action::TakeShownObject() {
    const std::int32_t number = TakeNumber();
    const auto object = static_cast<std::int16_t>(number);
    if (object != number || !m_form.IsShown(object))
        throw Refusal{"Nothing in this window has the number " + std::to_string(number) + "."};
    m_name = NameOf(m_form, object);
    return object;
}

// No kinds means any kind.
std::int16_t Action::TakeObject(Kinds kinds) {
    const std::int16_t object = TakeShownObject();
    const ObjectKind kind = m_form.Kind(object);
    Check(kinds.size() == 0 || std::ranges::count(kinds, kind) > 0, HowToUse(kind, object));
    Check(m_form.IsEnabled(object), "is not available now.");
    return object;
}

void Action::ExpectEnd() const {
    if (!m_rest.empty()) RefuseUsage();
}

// The form would truncate the text silently.
void Action::CheckRoom(std::int32_t room, const std::string& owner) const {
    if (room != 0 && std::ssize(m_rest) > room)
        throw Refusal{owner + " holds at most " + std::to_string(room) + " characters."};
}

void Action::Type() {
    const std::int16_t field = TakeObject({ObjectKind::Edit, ObjectKind::Choice, ObjectKind::PickList});
    if (!m_rest.empty() && !m_form.Choices(field).empty()) return PickFrom(field);
    CheckRoom(m_form.Room(field), m_name);
    std::string why = m_rest.empty() ? "cannot be empty." : "does not take \"" + m_rest + "\".";
    // A well-written date can be refused too.
    if (m_form.TakesDate(field) && !StringToDate(m_rest).IsValid()) why += " Write a date as MM/DD/YYYY.";
    Check(m_form.Type(field, m_rest), why);
}

void Action::Pick() {
    const std::int16_t field = TakeObject({ObjectKind::Choice, ObjectKind::PickList});
    if (m_rest.empty()) RefuseUsage();
    PickFrom(field);
}

// Returns the position of the choice that the text names.
std::int32_t FindChoice(const std::vector<std::string>& choices, const std::string& text, const std::string& owner) {
    if (const std::optional<std::int32_t> position = FindName(choices, text, false)) return *position;
    if (choices.empty()) throw Refusal{owner + " has no choices."};
    std::vector<std::string> similar = choices;
    std::erase_if(
        similar, [&](const std::string& name) { return LowerCase(name).find(LowerCase(text)) == std::string::npos; });
    const std::string offer = similar.empty() ? "It has: " + Summary(choices) : "Similar: " + Summary(similar);
    throw Refusal{owner + " has no choice \"" + text + "\". " + offer + "."};
}

void Action::PickFrom(std::int16_t object) {
    Check(m_form.Choose(object, FindChoice(m_form.Choices(object), m_rest, m_name)), "does not take that choice.");
}

void Action::SetTick(bool on) {
    const std::int16_t box = TakeObject({ObjectKind::CheckBox});
    ExpectEnd();
    Check(m_form.Tick(box, on), "cannot be changed now.");
}

void Action::Choose() {
    const std::int16_t object = TakeObject({ObjectKind::RadioButton, ObjectKind::Choice, ObjectKind::PickList});
    const bool isOption = m_form.Kind(object) == ObjectKind::RadioButton;
    const std::int32_t position =
        isOption ? 0 : TakeIndex("choice", static_cast<std::int32_t>(m_form.Choices(object).size()));
    ExpectEnd();
    Check(m_form.Choose(object, position), "does not take that choice.");
}

// The rest of the line, as the driver takes it for a cell of that column.
std::string Action::CellText(std::int16_t table, std::int32_t column) const {
    const std::string name = "Column " + std::to_string(column + 1);
    const TableColumnKind kind = m_form.ColumnKind(table, column);
    if (kind == TableColumnKind::CheckBox) {
        const std::optional<std::int32_t> ticked = FindName({"no", "yes"}, m_rest, true);
        if (!ticked) throw Refusal{name + " takes yes or no."};
        return std::to_string(*ticked);
    }
    if (kind != TableColumnKind::Text) throw Refusal{name + " cannot be changed."};
    CheckRoom(m_form.ColumnRoom(table, column), name);
    const std::vector<std::string> choices = m_form.ColumnChoices(table, column);
    if (choices.empty() || m_rest.empty()) return m_rest;
    return choices[static_cast<std::size_t>(FindChoice(choices, m_rest, name))];
}

void Action::Cell() {
    const std::int16_t table = TakeObject({ObjectKind::Table});
    const std::int32_t row = TakeIndex("row", m_form.Rows(table));
    const std::int32_t column = TakeIndex("column", m_form.Columns(table));
    Check(m_form.EditCell(table, row, column, CellText(table, column)), "does not take \"" + m_rest + "\" there.");
}

void Action::Click() {
    const std::int16_t object = TakeObject({});
    const ObjectKind kind = m_form.Kind(object);
    if (m_rest.empty()) {
        // A click is only reported to the form, so on these it would seem to work and change nothing.
        const bool hasOwnVerb =
            kind == ObjectKind::Button || kind == ObjectKind::CheckBox || kind == ObjectKind::RadioButton;
        Check(!hasOwnVerb, HowToUse(kind, object));
        return Check(m_form.Click(object), "cannot be clicked now.");
    }
    const std::int32_t row = TakeIndex("row", m_form.Rows(object));
    std::int32_t column = 0;
    if (!m_rest.empty()) {
        column = TakeIndex("column", m_form.Columns(object));
    } else { // selecting a row must not tick it
        while (m_form.ColumnKind(object, column) == TableColumnKind::CheckBox) ++column;
    }
    ExpectEnd();
    Check(m_form.ClickRow(object, row, column), "does not take a click there.");
}

void Action::Press() {
    if (const std::optional<std::int16_t> named = FindButton(m_form, m_rest)) m_rest = std::to_string(*named);
    else if (!m_rest.empty() && !ToNumber(m_rest)) throw Refusal{"This window has no button \"" + m_rest + "\"."};
    Check(m_form.Press(TakeObject({ObjectKind::Button})), "cannot be pressed now.");
}

void Action::Close() {
    ExpectEnd();
    if (!m_form.CloseBox()) throw Refusal{"The window stays open."};
}

void Action::Cancel() {
    if (m_wizard)
        return Move(!m_wizard->LeaveText().empty(), &WizardDriver::Cancel, "This pane has no Cancel. Use: esc");
    ExpectEnd();
    const std::optional<std::int16_t> button = FindButton(m_form, "Cancel");
    if (!button) throw Refusal{"This window has no Cancel. Use: close"};
    m_rest = std::to_string(*button);
    Press();
}

void Action::Esc() {
    if (m_wizard) return Move(true, &WizardDriver::Esc, "");
    ExpectEnd();
    if (!m_form.Press(FormButton::Cancel)) throw Refusal{"Esc has no effect in this window. Use: close"};
}

void Action::Move(bool possible, bool (WizardDriver::*move)(), const char* whyNot) {
    ExpectEnd();
    if (!possible) throw Refusal{whyNot};
    const std::int32_t before = m_wizard->PanesShown();
    // A wizard may decline the move and go elsewhere, or close, by itself.
    if (!(m_wizard->*move)() && m_wizard->IsOpen() && m_wizard->PanesShown() == before)
        throw Refusal{"The wizard stays on this pane."};
}

void Action::Key() {
    constexpr std::string_view control = "ctrl-";
    constexpr char controlMask = 0x1F;
    const bool withControl = m_rest.size() == control.size() + 1 && LowerCase(m_rest).starts_with(control);
    if (!withControl && m_rest.size() != 1) RefuseUsage();
    m_wizard->Key(static_cast<unsigned char>(withControl ? m_rest.back() & controlMask : m_rest.back()));
}

void Action::Show() {
    onlyShown = true;
    if (m_rest.empty()) return PrintWindow(m_form, m_wizard);
    const std::int16_t object = TakeShownObject();
    const std::int32_t page = m_rest.empty() ? 0 : TakeNumber();
    ExpectEnd();
    const Lines lines = PageOf(m_form, object, page);
    Check(!lines.empty(), page > 0 ? "has no page " + std::to_string(page) + "." : "shows nothing.");
    Print(lines);
}

void Action::Help() {
    onlyShown = true;
    std::cout << "N is the number at the left of an object.\n";
    for (const Verb& verb : verbs) {
        if (verb.where == Where::Wizards && !m_wizard) continue;
        const std::string usage = verb.Usage();
        std::cout << "  " << usage << std::string(usageWidth - usage.size(), ' ') << verb.help << "\n";
    }
}

std::string WaysOn(const WizardDriver& wizard) {
    std::vector<std::string> ways;
    const auto offer = [&ways](const std::string& verb, const std::string& caption) {
        ways.push_back(LowerCase(caption) == verb ? verb : verb + " (" + caption + ")");
    };
    if (wizard.CanBack()) offer("back", "Back");
    if (wizard.CanNext()) offer("next", "Next");
    if (wizard.CanFinish()) offer("finish", wizard.FinishText());
    if (wizard.LeaveText().empty()) offer("esc", "Esc");
    else offer("cancel", wizard.LeaveText());
    return Summary(ways);
}

} // namespace

ActionResult DoLine(FormDriver& form, WizardDriver* wizard, const std::string& line) {
    std::string rest = line;
    std::string word = LowerCase(TakeWord(rest));
    if (word.empty()) word = "show";
    if (word == "?") word = "help";
    if (wizard && word == LowerCase(wizard->LeaveText())) word = "cancel";
    const bool isVerb = std::ranges::count(verbs, word, &Verb::name) > 0;
    if ((!isVerb || !rest.empty()) && FindButton(form, line)) {
        word = "press";
        rest = line;
    }
    const Verb* verb = std::ranges::find(verbs, word, &Verb::name);
    if (verb == std::end(verbs))
        return {"\"" + word + "\" is not a command. type N TEXT fills in field N; help lists all."};
    if (verb->where == Where::Wizards && !wizard) return {"\"" + word + "\" works only in a wizard."};
    Action action(form, wizard, rest, verb->Usage());
    try {
        (action.*verb->run)();
    } catch (const Refusal& refusal) {
        return {refusal.why};
    }
    return {"", action.onlyShown};
}

void PrintWindow(const FormDriver& form, const WizardDriver* wizard) {
    const std::string title = form.Title() + (wizard ? ": " + form.Text(PaneTitleObject) : "");
    std::cout << "\n== " << title << " ==\n";
    Print(ViewOf(form));
    if (wizard) std::cout << "  Go on with: " << WaysOn(*wizard) << "\n";
}

} // namespace terminal
