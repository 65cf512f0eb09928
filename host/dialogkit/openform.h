#pragma once
// Private to this folder: an open form with its objects. Wizards use the same types, with one manager for each pane.
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/table.h"
#include "host/wageassets/forms.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

struct TableTag {
    TableTag(FormObjTag& object, TableProc procedure) : object(object), procedure(std::move(procedure)) {}
    ~TableTag();
    TableTag(const TableTag&) = delete;
    TableTag& operator=(const TableTag&) = delete;

    std::int64_t Send(std::int16_t message, std::int64_t value = 0);
    void Start(); // gets a buffer, the columns and the row count from the procedure
    bool Read(std::int32_t row);
    void Store(std::int32_t row);

    FormObjTag& object;
    TableProc procedure;
    void* buffer = nullptr;
    std::vector<Column> columns;
    std::vector<std::int32_t> hidden;
    std::int32_t rows = 0;
    std::int32_t current = -1;
};

struct FormObjTag {
    FormObjTag(FormMgrTag& manager, const ObjectDef& def);
    ~FormObjTag() { DetachList(); }
    FormObjTag(const FormObjTag&) = delete;
    FormObjTag& operator=(const FormObjTag&) = delete;

    void DetachList();       // unlinks the CTabList, so that either may be destroyed first
    bool TakesInput() const; // visible, enabled, and its form is on the screen
    bool IsEnabled() const;
    bool IsTicked() const;
    void Refresh(); // updates the text from the bound value
    std::string Caption() const;
    std::int32_t Room() const;
    std::int16_t Group() const;        // of a radio button: the number of the first one with the same target
    std::int32_t PickPosition() const; // -1 = none
    std::vector<std::string> Choices() const;

    FormMgrTag& manager;
    const ObjectDef& def;
    std::string text;
    bool shown;
    bool enabled;
    std::int64_t number = 0;       // the state of a check box, or the position of a progress bar
    std::int32_t selectedRow = -1; // of a list
    std::int32_t format = 0;
    std::int64_t style = 0;
    Rect bounds;
    std::shared_ptr<FieldValue> value;
    const PickListTag* picks = nullptr;
    std::int64_t listFilter = ListFilter::All;
    std::function<bool(const CAbstractEdListElement&)> addedFilter; // may be empty
    std::unique_ptr<TableTag> table;
    CTabList* drawnList = nullptr;
};

// The objects of a form or pane. Derived classes decide where the user's actions are sent.
struct FormMgrTag {
    explicit FormMgrTag(FormWinTag& window) : window(window) {}
    virtual ~FormMgrTag() = default;
    FormMgrTag(const FormMgrTag&) = delete;
    FormMgrTag& operator=(const FormMgrTag&) = delete;

    void Build(std::span<const ObjectDef> defs, const FormBinds& binds);
    void Bind(const FormBind& bind);
    void StartTables();
    void EndTables();
    void Unbind(); // the bound values may be destroyed once the form has closed
    FormObjTag* Find(std::int16_t number) const;

    virtual CWizardIF* Wizard() const { return nullptr; }
    virtual std::int64_t SendEvent(FormEventType event, FormObjTag* object, std::int64_t a = 0, std::int64_t b = 0) = 0;
    virtual bool LeaveField(FormObjTag& object, std::string text) = 0; // returns false if the text is rejected
    virtual bool Tick(FormObjTag& object, bool on) = 0;
    virtual bool Press(FormObjTag& object) = 0;
    virtual bool CloseBox() = 0;

    FormWinTag& window;
    std::vector<std::unique_ptr<FormObjTag>> objects;
    std::int16_t selected = 0;
};

struct FormWinTag : std::enable_shared_from_this<FormWinTag> {
    FormWinTag(const FormDef& def, FormProc procedure, void* reference, Window owner);

    std::int64_t Send(FormEventType event, FormObjTag* object = nullptr, std::int64_t a = 0, std::int64_t b = 0);
    void Idle();                            // sends Idle, then runs the queued messages
    void Close(std::int16_t closingButton); // now, or when its procedures have returned
    // Runs code of the form's owner. If that code closes the form, the form finishes after it has returned.
    template <class Call>
    auto Within(Call call) {
        const auto result = [&] {
            const ScopedValue inside(depth, depth + 1);
            return call();
        }();
        if (depth == 0 && closing) Finish();
        return result;
    }
    void Finish();        // sends Closing and Last
    void NotifyChanged(); // notifies the desk, while work runs in this form
    bool IsOpen() const { return !closing && !closed; }

    const FormDef& def;
    FormProc procedure;
    void* reference;
    Window owner;
    Window window;
    std::string title;
    bool visible = false;
    bool modal = false;
    bool editable = true;
    bool sendsIdle = true; // wizards get no Idle event
    bool working = false;  // a message runs in its loop
    bool closing = false;  // Close was called
    bool ending = false;   // the final events are being sent
    bool closed = false;
    std::int32_t depth = 0;
    std::int16_t closingButton = 0;
    std::unique_ptr<FormMgrTag> manager;
};

// The open forms, the last one in front.
std::vector<std::shared_ptr<FormWinTag>>& OpenForms();
// Removes a modal form from the open forms at the end of a scope, even if its procedure throws.
class OpenFormGuard {
public:
    explicit OpenFormGuard(std::shared_ptr<FormWinTag> form) : m_form(std::move(form)) {}
    ~OpenFormGuard() { std::erase(OpenForms(), m_form); }
    OpenFormGuard(const OpenFormGuard&) = delete;
    OpenFormGuard& operator=(const OpenFormGuard&) = delete;

private:
    std::shared_ptr<FormWinTag> m_form;
};
// True while the desk is being notified of a change. The interrupted work continues afterwards, so no message may run.
bool IsNotifyingChange();
// Keeps a closed form alive for code that still refers to it, until the next form opens.
void KeepUntilNextForm(const std::shared_ptr<FormWinTag>& form);

// Parses typed text for the field's bound value. Returns false if it cannot be parsed.
bool PrepareField(FormObjTag& object, const std::string& text);
bool StoreField(FormObjTag& object, const std::string& text); // returns false if the bound value rejects it

// The names of the records that a field or cell takes; none if its value is no record. `object` has the filters.
std::vector<std::string> OfferedRecords(const FormObjTag& object, const FieldValue& value);
// Returns false if the prepared value is a record that is not offered.
bool IsPreparedRecordOffered(const FormObjTag& object, const FieldValue& value);
// The same for the added filter. It is checked after FieldLeft, so that the form can tell the user what is wrong.
bool PassesAddedFilter(const FormObjTag& object);

// Tables, as the driver of a form uses them.
std::int32_t TableRows(FormObjTag& object);
std::int32_t TableColumns(FormObjTag& object);
std::string TableCell(FormObjTag& object, std::int32_t row, std::int32_t column);
TableColumnKind TableKindOfColumn(FormObjTag& object, std::int32_t column);
std::vector<std::string> TableColumnChoices(FormObjTag& object, std::int32_t column);
std::int32_t TableColumnRoom(FormObjTag& object, std::int32_t column);
bool TableEdit(FormObjTag& object, std::int32_t row, std::int32_t column, const std::string& text);
bool TableClick(FormObjTag& object, std::int32_t row, std::int32_t column);
