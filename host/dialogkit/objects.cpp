// Objects of forms: their texts, state and bound values.
#include "host/dialogkit/objects.h"

#include "host/dialogkit/openform.h"

#include <algorithm>
#include <utility>

namespace {

// The text of a check box or radio button is a label that does not depend on its value.
bool HasMark(ObjectKind kind) { return kind == ObjectKind::CheckBox || kind == ObjectKind::RadioButton; }

void Changed(FormObjTag* object) { object->manager.window.NotifyChanged(); }

} // namespace

FormObjTag::FormObjTag(FormMgrTag& manager, const ObjectDef& def)
    : manager(manager), def(def), text(def.text), shown(!def.hidden), enabled(!def.disabled) {}

bool FormObjTag::TakesInput() const { return manager.window.visible && shown && IsEnabled(); }

bool FormObjTag::IsEnabled() const {
    if (!enabled || !def.needsChoice) return enabled;
    return std::ranges::none_of(manager.objects, [](const auto& one) {
        return one->def.kind == ObjectKind::Choice && (one->value ? one->value->Text() : one->text).empty();
    });
}

bool FormObjTag::IsTicked() const {
    if (!value) return number != 0;
    return def.kind == ObjectKind::RadioButton ? value->Text() == std::to_string(def.value) : value->Text() != "0";
}

void FormObjTag::Refresh() {
    if (!value || HasMark(def.kind)) return;
    text = value->Text();
    if (!picks || value->IsText()) return;
    for (const PickListTag::Item& item : picks->Items())
        if (std::to_string(item.id) == value->Text()) text = item.text;
}

void FormMgrTag::Build(std::span<const ObjectDef> defs, const FormBinds& binds) {
    for (const ObjectDef& def : defs) objects.push_back(std::make_unique<FormObjTag>(*this, def));
    for (const FormBind& bind : binds) Bind(bind);
}

void FormMgrTag::Bind(const FormBind& bind) {
    FormObjTag* object = Find(bind.object);
    if (!object) return;
    if (bind.table) {
        object->table = std::make_unique<TableTag>(*object, bind.table);
        return;
    }
    object->value = bind.value;
    object->value->Listen([object] { object->Refresh(); });
    object->Refresh();
}

void FormMgrTag::StartTables() {
    for (const auto& object : objects)
        if (object->table) object->table->Start();
}

void FormMgrTag::EndTables() {
    for (const auto& object : objects) object->table.reset();
}

void FormMgrTag::Unbind() {
    EndTables();
    for (const auto& object : objects) {
        if (object->value) object->value->Listen({});
        object->value.reset();
        object->DetachList();
    }
}

FormObjTag* FormMgrTag::Find(std::int16_t number) const {
    const auto found = std::ranges::find_if(objects, [&](const auto& one) { return one->def.number == number; });
    return found == objects.end() ? nullptr : found->get();
}

bool PrepareField(FormObjTag& object, const std::string& text) {
    return !object.value || object.value->Prepare(text, (object.format & PercentageFormat) != 0);
}

void StoreField(FormObjTag& object, const std::string& text) {
    if (HasMark(object.def.kind)) object.number = object.def.kind == ObjectKind::RadioButton || text != "0";
    else if (!object.value) object.text = text;
    if (object.value && object.value->Store()) object.Refresh();
}

bool ObjExists(ObjectPlace place) { return place.object != nullptr; }

std::string ObjText(ObjectPlace place, std::int32_t limit) {
    return place.object ? TruncateToBytes(place.object->text, static_cast<std::size_t>(std::max(limit, 0)))
                        : std::string();
}

void ObjSetText(ObjectPlace place, const std::string& text) {
    if (!place.object || place.object->text == text) return;
    place.object->text = text;
    Changed(place.object);
}

void ObjShow(ObjectPlace place) {
    if (!place.object || std::exchange(place.object->shown, true)) return;
    Changed(place.object);
}

void ObjHide(ObjectPlace place) {
    if (!place.object || !std::exchange(place.object->shown, false)) return;
    Changed(place.object);
}

void ObjEnable(ObjectPlace place) {
    if (place.object) place.object->enabled = true;
}

void ObjDisable(ObjectPlace place) {
    if (place.object) place.object->enabled = false;
}

bool ObjIsShown(ObjectPlace place) { return place.object && place.object->shown; }

bool ObjIsEnabled(ObjectPlace place) { return place.object && place.object->IsEnabled(); }

void ObjRefresh(ObjectPlace place) {
    if (place.object) place.object->Refresh();
}

void ObjSelect(ObjectPlace place) {
    if (place.object) place.object->manager.selected = place.object->def.number;
}

std::int32_t ObjSelectedRow(ObjectPlace place) { return place.object ? place.object->selectedRow : -1; }

void ObjMove(ObjectPlace place, std::int32_t left, std::int32_t top) {
    if (!place.object) return;
    Rect& bounds = place.object->bounds;
    bounds = {left, top, left + bounds.right - bounds.left, top + bounds.bottom - bounds.top};
}

Rect ObjBounds(ObjectPlace place) { return place.object ? place.object->bounds : Rect(); }

// The desk shows only text, so colours, fonts and pictures are ignored.
void ObjSetColor(ObjectPlace, std::int32_t) {}
void ObjSetFont(ObjectPlace, std::int32_t) {}
void ObjSetPicture(ObjectPlace, std::uint32_t) {}

void ObjClick(ObjectPlace place) {
    if (place.object) place.object->manager.SendEvent(FormEvent::Click, place.object);
}

std::int64_t ObjMessage(ObjectPlace place, std::int32_t number, std::int64_t value) {
    if (!place.object) return 0;
    if (number == ObjectMessage::ReadStyle) return place.object->style;
    if (number == ObjectMessage::WriteStyle) return std::exchange(place.object->style, value);
    if (number != ObjectMessage::SetProgress || std::exchange(place.object->number, value) == value) return 0;
    Changed(place.object);
    return 0;
}

FormObjTag* FormMgrGetObjHandle(FormMgrTag* manager, std::int16_t object) {
    return manager ? manager->Find(object) : nullptr;
}

void FormMgrAddObjFormat(FormMgrTag* manager, std::int16_t object, std::int32_t format, std::int16_t) {
    if (FormObjTag* found = FormMgrGetObjHandle(manager, object)) found->format |= format;
}

void FormMgrInval(FormMgrTag* manager) {
    if (!manager) return;
    for (const auto& object : manager->objects) object->Refresh();
}

CWizardIF* FormMgrGetDataHandle(FormMgrTag* manager) { return manager ? manager->Wizard() : nullptr; }

FormWinTag* FormMgrGetFormWin(FormMgrTag* manager) { return manager ? &manager->window : nullptr; }
