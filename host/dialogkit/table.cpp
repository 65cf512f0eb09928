/*
 * Runs the tables and lists of a form. A TableTag sends messages to its procedure, which fills one
 * shared row buffer, and the columns turn that buffer into field values that can be read, parsed
 * and stored. Since there is a single buffer, a row must be read before its cells are used, and
 * `current` records which row the user is in. Objects without a TableTag get their rows from an
 * attached CTabList or from events sent to the form. A CTabList and its form object point at each
 * other, and both links are cut together.
 */
#include "host/dialogkit/table.h"

#include "host/dialogkit/objects.h"
#include "host/dialogkit/openform.h"
#include "host/hostbase/states.h"

#include <algorithm>

namespace {

// A state in the row buffer, shown by its name. The parsed state waits in `m_prepared`, so the row
// keeps its old one until Store.
class StateValue final : public FieldValue {
public:
    using StateType = VxEnumerations::StateType;

    explicit StateValue(void* target) : m_target(static_cast<StateType*>(target)) {}
    std::string Text() const override { return StateNameFromStateType(*m_target).str(); }
    bool Prepare(const std::string& text, bool) override {
        m_prepared = GetStateTypeFromString(text);
        // A result of 0 counts as unknown text, except that empty text is accepted.
        return m_prepared != 0 || text.empty();
    }
    // The address points into this object, so it is valid only while the object lives, and the
    // next Prepare changes what it refers to.
    const void* Prepared() const override { return &m_prepared; }
    bool Store() override {
        *m_target = m_prepared;
        return true;
    }
    const void* Target() const override { return m_target; }

private:
    StateType* m_target;
    StateType m_prepared = 0;
};

} // namespace

// The offset is applied to the row passed on each call, so the column does not depend on a
// particular buffer.
Column Column::State(std::size_t offset) {
    return Column(0, [offset](void* row) { return std::make_shared<StateValue>(static_cast<char*>(row) + offset); });
}

TableTag::~TableTag() {
    if (buffer) Send(TableMessage::FreeBuffer, reinterpret_cast<std::int64_t>(buffer));
}

// The current buffer goes along with each message; it is null until MakeBuffer has returned.
std::int64_t TableTag::Send(std::int16_t message, std::int64_t value) {
    return procedure ? procedure(this, message, value, buffer) : 0;
}

void TableTag::Start() {
    // The buffer is made once and kept when the table is started again; only the columns and the
    // row count are reloaded.
    if (!buffer) {
        buffer = reinterpret_cast<void*>(Send(TableMessage::MakeBuffer));
        // This must follow the assignment, because Send passes the new buffer to the procedure.
        Send(TableMessage::ClearBuffer);
    }
    Send(TableMessage::Columns);
    rows = static_cast<std::int32_t>(Send(TableMessage::RowCount));
    // A current row that no longer exists is dropped: row 4 becomes -1 when only 3 rows are left.
    if (current >= rows) current = -1;
}

// For a row out of range no message is sent, and the buffer keeps its contents.
bool TableTag::Read(std::int32_t row) {
    if (row < 0 || row >= rows) return false;
    Send(TableMessage::ReadRow, row);
    return true;
}

// A single column with a binder is enough to make the whole table store through Activate.
void TableTag::Store(std::int32_t row) {
    const bool hasBinders = std::ranges::any_of(columns, &Column::hasBinder);
    Send(hasBinders ? TableMessage::Activate : TableMessage::StoreRow, row);
}

bool TableSetOffsets(TableTag* table, std::span<const Column> columns) {
    if (!table) return false;
    // The columns are copied, so the caller's array may be a local one.
    table->columns.assign(columns.begin(), columns.end());
    return true;
}

FormMgrTag* TableFormMgr(TableTag* table) { return table ? &table->object.manager : nullptr; }

std::int32_t TableCurrentRow(TableTag* table) { return table ? table->current : -1; }

void TableSelect(TableTag* table, std::int32_t row, std::int32_t) {
    // Reading the row first keeps the buffer in step with `current`. An invalid row leaves the
    // selection as it was.
    if (table && table->Read(row)) table->current = row;
}

void TableReinit(TableTag* table) {
    if (table) table->Start();
}

// Only the row count is asked for again; the columns and the buffer stay.
void TableDataChanged(TableTag* table, std::int32_t) {
    if (table) table->rows = static_cast<std::int32_t>(table->Send(TableMessage::RowCount));
}

void TableHideColumn(TableTag* table, std::int32_t column) {
    if (table) table->hidden.push_back(column);
}

void TableSetIcon(TableTag*, std::int32_t, std::uint32_t) {}

TableTag* ObjTable(ObjectPlace place) { return place.object ? place.object->table.get() : nullptr; }

std::int32_t TableRows(FormObjTag& object) {
    if (object.table) return object.table->rows;
    if (object.drawnList) return object.drawnList->RowCount();
    return object.def.kind == ObjectKind::List
               ? static_cast<std::int32_t>(object.manager.SendEvent(FormEvent::ListCount, &object))
               : 0;
}

std::int32_t TableColumns(FormObjTag& object) {
    if (object.table) return static_cast<std::int32_t>(object.table->columns.size());
    if (object.def.kind == ObjectKind::List) return 1;
    return static_cast<std::int32_t>(object.def.headings.size()); // a CTabList does not declare its columns
}

TableColumnKind TableKindOfColumn(FormObjTag& object, std::int32_t column) {
    if (column < 0 || column >= TableColumns(object)) return TableColumnKind::Hidden;
    if (!object.table) return TableColumnKind::ReadOnly;
    if (std::ranges::count(object.table->hidden, column)) return TableColumnKind::Hidden;
    const std::int32_t format = object.table->columns[static_cast<std::size_t>(column)].format;
    // The check box is tested before the read-only flag, so format 0x10001 still reports CheckBox,
    // and TableEdit refuses the change. Rate is 0x1100, whose low byte is 0, so such a column is
    // Text.
    if ((format & Column::KindMask) == Column::CheckBox) return TableColumnKind::CheckBox;
    return format & Column::ReadOnly ? TableColumnKind::ReadOnly : TableColumnKind::Text;
}

namespace {

// The column's cell in the current row, or null if the user cannot type there.
std::shared_ptr<FieldValue> TypedCell(FormObjTag& object, std::int32_t column) {
    // Text is only returned for an object with a table and a column in range, so both can be used
    // below without a check.
    if (TableKindOfColumn(object, column) != TableColumnKind::Text) return nullptr;
    TableTag& table = *object.table;
    // Without a current row, row 0 stands in, and an empty table gives null.
    if (!table.Read(std::max(table.current, 0))) return nullptr;
    return table.columns[static_cast<std::size_t>(column)].field(table.buffer);
}

} // namespace

std::vector<std::string> TableColumnChoices(FormObjTag& object, std::int32_t column) {
    const std::shared_ptr<FieldValue> cell = TypedCell(object, column);
    return cell ? OfferedRecords(object, *cell) : std::vector<std::string>();
}

std::int32_t TableColumnRoom(FormObjTag& object, std::int32_t column) {
    const std::shared_ptr<FieldValue> cell = TypedCell(object, column);
    return cell ? static_cast<std::int32_t>(cell->Room()) : 0;
}

std::string TableCell(FormObjTag& object, std::int32_t row, std::int32_t column) {
    if (row < 0 || row >= TableRows(object) || column < 0) return {};
    if (object.drawnList) {
        // GetCellText hands over a new array, which is freed here on return.
        const std::unique_ptr<char[]> text(object.drawnList->GetCellText(row, column));
        return text ? std::string(text.get()) : std::string();
    }
    if (!object.table) {
        // The form returns the address of the text as an integer, and 0 is read as an empty cell.
        const std::int64_t text = object.manager.SendEvent(FormEvent::ListText, &object, row);
        return text ? reinterpret_cast<const char*>(text) : "";
    }
    TableTag& table = *object.table;
    if (column >= TableColumns(object) || std::ranges::count(table.hidden, column) || !table.Read(row)) return {};
    const std::string text = table.columns[static_cast<std::size_t>(column)].field(table.buffer)->Text();
    // Looking at another row has overwritten the shared buffer, so the current row is read back.
    // With row 2 current, reading a cell of row 5 loads row 5 and then row 2 again. The text was
    // copied before that.
    if (table.current >= 0 && table.current != row) table.Read(table.current);
    return text;
}

bool TableEdit(FormObjTag& object, std::int32_t row, std::int32_t column, const std::string& text) {
    if (!object.table || TableKindOfColumn(object, column) == TableColumnKind::Hidden) return false;
    TableTag& table = *object.table;
    if (row < 0 || row >= table.rows) return false;
    const Column& cell = table.columns[static_cast<std::size_t>(column)];
    if ((cell.format & Column::ReadOnly) || table.Send(TableMessage::IsReadOnly, row) == 1 || !table.Read(row))
        return false;
    // The row becomes current before the text is checked, so it stays current even if the edit is
    // rejected.
    table.current = row;
    const std::shared_ptr<FieldValue> field = cell.field(table.buffer);
    if (!field->Prepare(text, (cell.format & PercentageFormat) != 0) || !IsPreparedRecordOffered(object, *field))
        return false;
    // `edit` points at the value inside `field`, which therefore has to live until CheckEdit
    // returns.
    const CellEdit edit{static_cast<std::int16_t>(column), field->Prepared()};
    // The procedure judges the new value while the buffer still holds the old one; Store writes it
    // only after that.
    if (table.Send(TableMessage::CheckEdit, reinterpret_cast<std::int64_t>(&edit)) == 1 || !field->Store())
        return false;
    table.Store(row);
    table.Send(TableMessage::Clicked, column);
    table.Store(row);
    return true;
}

bool TableClick(FormObjTag& object, std::int32_t row, std::int32_t column) {
    if (row < 0 || row >= TableRows(object)) return false;
    object.selectedRow = row;
    if (!object.table) {
        object.manager.SendEvent(FormEvent::Click, &object, row, column);
        return true;
    }
    TableTag& table = *object.table;
    if (TableKindOfColumn(object, column) == TableColumnKind::CheckBox)
        return TableEdit(object, row, column, TableCell(object, row, column) == "0" ? "1" : "0");
    // This is noted before `current` changes, so that Activate is sent only for a click on the row
    // that was already current.
    const bool wasCurrent = table.current == row;
    table.Read(row);
    table.current = row;
    if (wasCurrent) table.Send(TableMessage::Activate);
    table.Send(TableMessage::Clicked, column);
    table.Store(row);
    return true;
}

// Clears both ends of the link, so that the destructor of the list and that of the object can each
// call it in either order.
void FormObjTag::DetachList() {
    if (drawnList) drawnList->m_object = nullptr;
    drawnList = nullptr;
}

CTabList::~CTabList() {
    if (m_object) m_object->DetachList();
}

std::int64_t CTabList::FormMsgHandler(FormEventType, std::int64_t, std::int64_t) { return 0; }

void CTabList::DrawColField(ListObjDrawTag*, std::int32_t, Rect) {}

// Null is the default for a list that does not override this, and TableCell turns it into an empty
// text.
char* CTabList::GetCellText(std::int32_t, std::int32_t) { return nullptr; }

// A null object only detaches the list.
void CTabList::SetFormObj(FormObjTag* object, Module, std::int16_t) {
    if (m_object) m_object->DetachList();
    if (!object) return;
    // An object has one list at a time. If its former list kept its pointer, destroying that list
    // later would detach this one.
    object->DetachList();
    object->drawnList = this;
    m_object = object;
}

void CTabList::SetRowCount(std::int32_t rows) { m_rows = rows; }

std::int32_t CTabList::GetColJust(std::int32_t) const { return 0; }

void CTabList::DrawStr(const std::string&, Rect, std::int32_t) {}
