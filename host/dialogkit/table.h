#pragma once
// Tables of a form. A table calls its procedure to get the row count, to read one row at a time into a buffer, and to
// handle the user's changes. Columns count from 0.
//
// Order of messages: MakeBuffer, ClearBuffer, Columns, RowCount, then ReadRow for each row that is looked at. An edit:
// IsReadOnly, ReadRow, CheckEdit, StoreRow, Clicked, and StoreRow again, since Clicked may change the buffer. At the
// end FreeBuffer.
#include "host/dialogkit/fields.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/objects.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#pragma GCC visibility push(default)

// The messages to a table procedure, which returns 0 for any that it does not handle.
namespace TableMessage {
enum : std::int16_t {
    RowCount = 10,
    ReadRow = 13,   // value = row, -1 = blank: copied into the buffer, or made current
    CheckEdit = 21, // value = address of a CellEdit; return 1 to reject it and keep the old value
    StoreRow = 22,  // value = row
    Activate = 33,  // value 0; where columns have binders it stores the row, with the row as value
    Clicked = 38,   // value = column; click or change in the current row
    Columns = 46,   // define them with TableSetOffsets
    Known = 73,
    IsReadOnly = 95, // value = row; return 1 if it is read-only
    MakeBuffer = 98, // return the new row buffer or manager, which later messages pass as `row`
    ClearBuffer = 99,
    FreeBuffer = 100, // value = the buffer as well
};
}

struct CellEdit {
    std::int16_t column = 0;
    const void* value = nullptr; // in the column's type
};

// A column over a member of the row buffer, or bound through a binder:
//     const Column columns[] = {Column(&Row::name), Column(&Row::rate, Column::Rate)};
class Column {
public:
    static constexpr std::int32_t KindMask = 0xFF;
    static constexpr std::int32_t CheckBox = 1;
    static constexpr std::int32_t Rate = 4352;
    static constexpr std::int32_t ReadOnly = 0x10000;

    template <class Row, class T>
    explicit Column(T Row::*member, std::int32_t format = 0)
        : format(format), field([member](void* row) -> std::shared_ptr<FieldValue> {
              if constexpr (std::is_array_v<T>)
                  return std::make_shared<BoundBuffer>(static_cast<Row*>(row)->*member, sizeof(T));
              else return std::make_shared<BoundValue<T>>(&(static_cast<Row*>(row)->*member), 0);
          }) {}
    // These take the member's offset in the row, as offsetof gives it.
    template <class T>
    static Column At(std::size_t offset, std::int32_t format = 0) {
        return Column(format, [offset](void* row) -> std::shared_ptr<FieldValue> {
            return std::make_shared<BoundValue<T>>(reinterpret_cast<T*>(static_cast<char*>(row) + offset), 0);
        });
    }
    static Column State(std::size_t offset); // a StateType, shown and typed as its postal code
    template <class T>
    explicit Column(FOBinder<T>* binder, std::int32_t format = 0)
        : format(format),
          hasBinder(true),
          field([binder](void*) -> std::shared_ptr<FieldValue> { return std::make_shared<BinderValue<T>>(binder); }) {}

    std::int32_t format = 0;
    bool hasBinder = false;
    std::function<std::shared_ptr<FieldValue>(void* row)> field;

private:
    Column(std::int32_t format, std::function<std::shared_ptr<FieldValue>(void*)> field)
        : format(format), field(std::move(field)) {}
};

bool TableSetOffsets(TableTag* table, std::span<const Column> columns);

FormMgrTag* TableFormMgr(TableTag* table);
std::int32_t TableCurrentRow(TableTag* table); // -1 = none
void TableSelect(TableTag* table, std::int32_t row, std::int32_t column);
void TableReinit(TableTag* table); // reloads the columns and the row count
void TableDataChanged(TableTag* table, std::int32_t mode = 2);
void TableHideColumn(TableTag* table, std::int32_t column);
void TableSetIcon(TableTag* table, std::int32_t column, std::uint32_t icon);
TableTag* ObjTable(ObjectPlace place); // null when the object is no table

// A list whose cells an object of the library draws; it attaches itself to an object of an open form.
struct ListObjDrawTag {
    std::int32_t row = 0;
};

class CTabList {
public:
    CTabList() = default;
    CTabList(const CTabList&) = delete;
    CTabList& operator=(const CTabList&) = delete;
    virtual ~CTabList();
    virtual std::int64_t FormMsgHandler(FormEventType event, std::int64_t a, std::int64_t b);
    virtual void DrawColField(ListObjDrawTag* draw, std::int32_t column, Rect where);
    virtual char* GetCellText(std::int32_t row, std::int32_t column); // a new array; the caller frees it

    void SetFormObj(FormObjTag* object, Module module, std::int16_t table);
    void SetRowCount(std::int32_t rows);
    std::int32_t GetColJust(std::int32_t column) const;
    void DrawStr(const std::string& text, Rect where, std::int32_t justification);

    std::int32_t RowCount() const { return m_rows; }

private:
    friend struct FormObjTag;
    FormObjTag* m_object = nullptr;
    std::int32_t m_rows = 0;
};

#pragma GCC visibility pop
