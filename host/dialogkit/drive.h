#pragma once
// Private to this folder: the driver through which the desk reads and operates an open form. A wizard's driver adds the
// frame's buttons.
#include "host/desk/drivers.h"
#include "host/dialogkit/openform.h"

#include <memory>
#include <string>
#include <vector>

template <class Driver>
class ObjectsDriver : public Driver {
public:
    explicit ObjectsDriver(FormWinTag& form) : m_form(form.shared_from_this()) {}

    std::int16_t Number() const override { return m_form->def.number; }
    std::string Title() const override { return m_form->title; }
    bool IsOpen() const override { return m_form->IsOpen(); }
    bool IsVisible() const override { return m_form->visible; }

    std::vector<std::int16_t> Objects() const override {
        std::vector<std::int16_t> numbers;
        for (const auto& object : m_form->manager->objects) numbers.push_back(object->def.number);
        return numbers;
    }
    ObjectKind Kind(std::int16_t object) const override {
        return Find(object) ? Find(object)->def.kind : ObjectKind::Label;
    }
    std::string Caption(std::int16_t object) const override { return Find(object) ? Find(object)->Caption() : ""; }
    std::int32_t Room(std::int16_t object) const override { return Find(object) ? Find(object)->Room() : 0; }
    bool TakesDate(std::int16_t object) const override {
        return Find(object) && Find(object)->value && Find(object)->value->TakesDate();
    }
    std::int16_t Selected() const override { return m_form->manager->selected; }
    std::int16_t Group(std::int16_t object) const override {
        return Find(object) ? Find(object)->Group() : std::int16_t{0};
    }
    std::string Text(std::int16_t object) const override { return Find(object) ? Find(object)->text : std::string(); }
    bool IsShown(std::int16_t object) const override { return Find(object) && Find(object)->shown; }
    bool IsEnabled(std::int16_t object) const override { return Find(object) && Find(object)->IsEnabled(); }
    bool IsTicked(std::int16_t object) const override { return Find(object) && Find(object)->IsTicked(); }
    std::int32_t Value(std::int16_t object) const override {
        const FormObjTag* found = Find(object);
        if (!found) return 0;
        const bool isPickList = found->picks || found->def.kind == ObjectKind::PickList;
        return isPickList ? found->PickPosition() : static_cast<std::int32_t>(found->number);
    }
    std::vector<std::string> Choices(std::int16_t object) const override {
        return Find(object) ? Find(object)->Choices() : std::vector<std::string>();
    }
    std::int32_t Rows(std::int16_t object) const override { return Find(object) ? TableRows(*Find(object)) : 0; }
    std::int32_t Columns(std::int16_t object) const override { return Find(object) ? TableColumns(*Find(object)) : 0; }
    std::string Cell(std::int16_t object, std::int32_t row, std::int32_t column) const override {
        return Find(object) ? TableCell(*Find(object), row, column) : std::string();
    }
    std::string Heading(std::int16_t object, std::int32_t column) const override {
        const FormObjTag* table = Find(object);
        if (!table || column < 0 || column >= std::ssize(table->def.headings)) return {};
        return std::string(table->def.headings[static_cast<std::size_t>(column)]);
    }
    TableColumnKind ColumnKind(std::int16_t object, std::int32_t column) const override {
        return Find(object) ? TableKindOfColumn(*Find(object), column) : TableColumnKind::Hidden;
    }
    std::vector<std::string> ColumnChoices(std::int16_t object, std::int32_t column) const override {
        return Find(object) ? TableColumnChoices(*Find(object), column) : std::vector<std::string>();
    }
    std::int32_t ColumnRoom(std::int16_t object, std::int32_t column) const override {
        return Find(object) ? TableColumnRoom(*Find(object), column) : 0;
    }
    std::int32_t CurrentRow(std::int16_t object) const override {
        const FormObjTag* found = Find(object);
        if (!found) return -1;
        return found->table ? found->table->current : found->selectedRow;
    }

    bool Type(std::int16_t object, const std::string& text) override {
        const ObjectKind kind = Kind(object);
        if (kind != ObjectKind::Edit && kind != ObjectKind::Choice && kind != ObjectKind::PickList) return false;
        return Act(object, [&](FormObjTag& field) { return field.manager.LeaveField(field, text); });
    }
    bool PickRecord(std::int16_t object, const std::string& name) override { return Type(object, name); }
    bool Tick(std::int16_t object, bool on) override {
        if (Kind(object) != ObjectKind::CheckBox && !(on && Kind(object) == ObjectKind::RadioButton)) return false;
        return Act(object, [&](FormObjTag& box) { return box.IsTicked() == on || box.manager.Tick(box, on); });
    }
    bool Choose(std::int16_t object, std::int32_t position) override {
        return Act(object, [&](FormObjTag& field) {
            if (field.def.kind == ObjectKind::RadioButton) return field.manager.Tick(field, true);
            const std::vector<std::string> choices = field.Choices();
            if (position < 0 || position >= std::ssize(choices)) return false;
            return field.manager.LeaveField(field, field.picks ? std::to_string(field.picks->items[position].id)
                                                               : choices[static_cast<std::size_t>(position)]);
        });
    }
    bool EditCell(std::int16_t object, std::int32_t row, std::int32_t column, const std::string& text) override {
        return Act(object, [&](FormObjTag& table) { return TableEdit(table, row, column, text); });
    }
    bool ClickRow(std::int16_t object, std::int32_t row, std::int32_t column) override {
        return Act(object, [&](FormObjTag& table) { return TableClick(table, row, column); });
    }
    bool Click(std::int16_t object) override {
        return Act(object, [](FormObjTag& clicked) {
            clicked.manager.SendEvent(FormEvent::Click, &clicked);
            return true;
        });
    }
    bool Press(std::int16_t object) override {
        return Act(object, [](FormObjTag& button) { return button.manager.Press(button); });
    }
    bool CloseBox() override {
        const std::shared_ptr<FormWinTag> keepAlive = m_form;
        if (!keepAlive->IsOpen() || !keepAlive->visible) return false;
        const bool done = keepAlive->manager->CloseBox();
        RunIdle(*keepAlive);
        return done;
    }

protected:
    FormObjTag* Find(std::int16_t object) const { return m_form->manager->Find(object); }

    template <class Action>
    bool Act(std::int16_t number, Action action) {
        const std::shared_ptr<FormWinTag> keepAlive = m_form; // closing the form may destroy this driver
        FormObjTag* object = keepAlive->manager->Find(number);
        if (!keepAlive->IsOpen() || !object || !object->TakesInput()) return false;
        const bool done = action(*object);
        RunIdle(*keepAlive);
        return done;
    }
    static void RunIdle(FormWinTag& form) {
        if (form.IsOpen() && !IsNotifyingChange()) form.Idle();
    }

    std::shared_ptr<FormWinTag> m_form;
};
