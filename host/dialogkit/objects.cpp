// Objects of forms: their texts, state and bound values.
#include "host/dialogkit/objects.h"

#include "host/dialogkit/openform.h"

#include <algorithm>
#include <utility>

namespace {

// The text of a check box or radio button is a label that does not depend on its value.
bool HasMark(ObjectKind kind) { return kind == ObjectKind::CheckBox || kind == ObjectKind::RadioButton; }

// Whether the resource text is the caption of an object whose own text is its value.
bool HasValueText(ObjectKind kind) {
    // The text of these kinds starts empty and is filled from the bound value, while Caption still
    // returns the resource text.
    return kind == ObjectKind::Edit || kind == ObjectKind::Choice || kind == ObjectKind::PickList ||
           kind == ObjectKind::Value;
}

void Changed(FormObjTag* object) { object->manager.window.NotifyChanged(); }

} // namespace

// `def` is kept as a reference, so the definitions must outlive the objects built from them.
FormObjTag::FormObjTag(FormMgrTag& manager, const ObjectDef& def)
    : manager(manager),
      def(def),
      text(HasValueText(def.kind) ? "" : def.text),
      shown(!def.hidden),
      enabled(!def.disabled) {}

bool FormObjTag::TakesInput() const { return manager.window.visible && shown && IsEnabled(); }

// An object whose definition needs a choice also stays disabled while a Choice object of the same
// manager is empty. Bound choices are read from their value and not from the cached text. A
// manager without Choice objects imposes no such limit.
bool FormObjTag::IsEnabled() const {
    if (!enabled || !def.needsChoice) return enabled;
    return std::ranges::none_of(manager.objects, [](const auto& one) {
        return one->def.kind == ObjectKind::Choice && (one->value ? one->value->Text() : one->text).empty();
    });
}

// Without a bound value the state is in `number`. With one, a radio button compares the value with
// its own: if the value reads "2", the button defined with 2 is ticked and the one defined with 1
// is not. For other kinds any text but "0" counts as ticked.
bool FormObjTag::IsTicked() const {
    if (!value) return number != 0;
    return def.kind == ObjectKind::RadioButton ? value->Text() == std::to_string(def.value) : value->Text() != "0";
}

void FormObjTag::Refresh() {
    if (!value || HasMark(def.kind)) return;
    text = value->Text();
    // A value that holds an item's id is shown as that item's text, or as empty if the list has no
    // such id. A value that is itself text stays as it is, even if the list does not contain it.
    if (!picks || value->IsText()) return;
    const std::int32_t position = PickPosition();
    text = position < 0 ? "" : picks->items[position].text;
}

std::string FormObjTag::Caption() const {
    return HasMark(def.kind) || def.kind == ObjectKind::Button ? text : std::string(def.text);
}

// When both limits are set the smaller one holds, so 30 and 20 give 20. When one is 0 it means no
// limit, and the maximum picks the other: 0 and 20 give 20. The result is 0 if neither is set.
std::int32_t FormObjTag::Room() const {
    const auto bound = static_cast<std::int32_t>(value ? value->Room() : 0);
    return bound > 0 && def.maxLength > 0 ? std::min(bound, def.maxLength) : std::max(bound, def.maxLength);
}

// Radio buttons belong together when their values have the same target address. Unbound ones all
// have a null target and so form a single group within the manager. Other kinds return 0, which
// StoreField takes as no group.
std::int16_t FormObjTag::Group() const {
    if (def.kind != ObjectKind::RadioButton) return 0;
    const auto target = [](const FormObjTag& radio) { return radio.value ? radio.value->Target() : nullptr; };
    for (const auto& other : manager.objects)
        if (other->def.kind == ObjectKind::RadioButton && target(*other) == target(*this)) return other->def.number;
    return def.number;
}

// If several items match, the first one wins.
std::int32_t FormObjTag::PickPosition() const {
    if (!picks) return -1;
    const std::string chosen = value ? value->Text() : text;
    const bool byText = value && value->IsText();
    for (std::int32_t position = 0; position < picks->count; ++position) {
        const PickListTag::Item& item = picks->items[position];
        if (chosen == (byText ? std::string(item.text) : std::to_string(item.id))) return position;
    }
    return -1;
}

std::vector<std::string> FormObjTag::Choices() const {
    if (!picks) return value ? OfferedRecords(*this, *value) : std::vector<std::string>();
    std::vector<std::string> texts;
    for (const PickListTag::Item& item : picks->Items()) texts.emplace_back(item.text);
    return texts;
}

// Objects are created before the first bind, because Bind looks them up by number. They are held
// by pointer, so their addresses stay valid while the vector grows.
void FormMgrTag::Build(std::span<const ObjectDef> defs, const FormBinds& binds) {
    for (const ObjectDef& def : defs) objects.push_back(std::make_unique<FormObjTag>(*this, def));
    for (const FormBind& bind : binds) Bind(bind);
}

// A bind for an unknown number is ignored. A table bind only creates the TableTag; its procedure
// gets no message until StartTables. Any other bind must carry a value, since it is used without a
// check.
void FormMgrTag::Bind(const FormBind& bind) {
    FormObjTag* object = Find(bind.object);
    if (!object) return;
    if (bind.table) {
        object->table = std::make_unique<TableTag>(*object, bind.table);
        return;
    }
    object->value = bind.value;
    object->listFilter = bind.extra;
    // The listener holds a plain pointer to the object, while the value is shared and may live
    // longer. Unbind therefore clears the listener before it releases the value.
    object->value->Listen([object] { object->Refresh(); });
    object->Refresh();
}

void FormMgrTag::StartTables() {
    for (const auto& object : objects)
        if (object->table) object->table->Start();
}

// Destroying a TableTag sends FreeBuffer, so the table procedures must still be callable here.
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

// If a number occurs twice, the first object is returned.
FormObjTag* FormMgrTag::Find(std::int16_t number) const {
    const auto found = std::ranges::find_if(objects, [&](const auto& one) { return one->def.number == number; });
    return found == objects.end() ? nullptr : found->get();
}

// This only parses and checks; the bound target is not written until StoreField. Prepare must run
// first, because the second check looks at the prepared value. An unbound object takes any text.
bool PrepareField(FormObjTag& object, const std::string& text) {
    if (!object.value) return true;
    return object.value->Prepare(text, (object.format & PercentageFormat) != 0) &&
           IsPreparedRecordOffered(object, *object.value);
}

// The value is stored first, so that a rejection leaves the object and its group unchanged.
bool StoreField(FormObjTag& object, const std::string& text) {
    if (object.value && !object.value->Store()) return false;
    // Clearing the whole group before setting the new button leaves one button with a nonzero
    // `number`.
    if (const std::int16_t group = object.Group())
        for (const auto& other : object.manager.objects)
            if (other->Group() == group) other->number = 0;
    // A radio button is set whatever the text is, while a check box is cleared by "0" alone.
    if (HasMark(object.def.kind)) object.number = object.def.kind == ObjectKind::RadioButton || text != "0";
    else if (!object.value) object.text = text;
    // Rereading replaces what was typed with the text that the bound value gives for it.
    object.Refresh();
    return true;
}

bool ObjExists(ObjectPlace place) { return place.object != nullptr; }

std::string ObjText(ObjectPlace place, std::int32_t limit) {
    // A negative limit is raised to 0, since the conversion to an unsigned type would turn it into
    // a huge one.
    return place.object ? TruncateToBytes(place.object->text, static_cast<std::size_t>(std::max(limit, 0)))
                        : std::string();
}

// Equal text returns early and causes no notification. The bound value is not touched, so a later
// Refresh of a bound field replaces this text.
void ObjSetText(ObjectPlace place, const std::string& text) {
    if (!place.object || place.object->text == text) return;
    place.object->text = text;
    Changed(place.object);
}

void ObjShow(ObjectPlace place) {
    // The exchange sets the flag and returns the old one, so the window is notified only when the
    // object was hidden before.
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

// This can be false even after ObjEnable, when the object still waits for a choice.
bool ObjIsEnabled(ObjectPlace place) { return place.object && place.object->IsEnabled(); }

void ObjRefresh(ObjectPlace place) {
    if (place.object) place.object->Refresh();
}

void ObjSelect(ObjectPlace place) {
    if (place.object) place.object->manager.selected = place.object->def.number;
}

std::int32_t ObjSelectedRow(ObjectPlace place) { return place.object ? place.object->selectedRow : -1; }

// The size is kept and only the position changes: {10, 10, 60, 30} moved to 100, 5 becomes {100,
// 5, 150, 25}. The new rectangle is computed from the old bounds before it is assigned.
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

// TakesInput is not consulted, so code can click an object that is hidden or disabled.
void ObjClick(ObjectPlace place) {
    if (place.object) place.object->manager.SendEvent(FormEvent::Click, place.object);
}

std::int64_t ObjMessage(ObjectPlace place, std::int32_t number, std::int64_t value) {
    if (!place.object) return 0;
    if (number == ObjectMessage::ReadStyle) return place.object->style;
    if (number == ObjectMessage::WriteStyle) return std::exchange(place.object->style, value);
    // The number is tested first, so an unknown message never reaches the exchange and changes
    // nothing. Setting the same progress again causes no notification.
    if (number != ObjectMessage::SetProgress || std::exchange(place.object->number, value) == value) return 0;
    Changed(place.object);
    return 0;
}

FormObjTag* FormMgrGetObjHandle(FormMgrTag* manager, std::int16_t object) {
    return manager ? manager->Find(object) : nullptr;
}

// Flags are added to those already set, and this function cannot remove one. PrepareField reads
// the percentage flag from here.
void FormMgrAddObjFormat(FormMgrTag* manager, std::int16_t object, std::int32_t format, std::int16_t) {
    if (FormObjTag* found = FormMgrGetObjHandle(manager, object)) found->format |= format;
}

void FormMgrInval(FormMgrTag* manager) {
    if (!manager) return;
    for (const auto& object : manager->objects) object->Refresh();
}

CWizardIF* FormMgrGetDataHandle(FormMgrTag* manager) { return manager ? manager->Wizard() : nullptr; }

FormWinTag* FormMgrGetFormWin(FormMgrTag* manager) { return manager ? &manager->window : nullptr; }
