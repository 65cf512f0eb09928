#pragma once
// Forms: windows with numbered objects from the resources. A form sends all its events to its procedure; what the user
// sees and does goes through the desk. Creating a modal form returns when it has closed; a modeless form stays open.
//
// Events reach the procedure in this order: Build, Center, then Idle and the user's. OK: Press, Ok, Accepting,
// Accepted, Closing, Last. Cancel: Press, Closing, Last. Close box: CloseBox, then as OK or Cancel without Press.
#include "host/desk/resourceids.h"
#include "host/desk/types.h"
#include "host/dialogkit/fields.h"

#include <cstdint>
#include <functional>
#include <string>

#pragma GCC visibility push(default)

struct FormWinTag; // an open form
struct FormMgrTag; // its objects; in a wizard those of the pane that is shown
struct FormObjTag; // one of them

using FormEventType = std::int32_t;
namespace FormEvent {
enum : FormEventType {
    Build = 0,    // before it is shown
    Ok = 2,       // after Press of the OK button
    Accepted = 3, // store the data
    Closing = 5,
    FieldLeft = 11, // a = address of the new value, b = changed by the user; return non-zero to reject it
    Press = 13,     // a button was pressed; return non-zero to suppress its default effect
    CloseBox = 14,  // return 0 to close at once, or HasChanges
    FieldChanged = 15,
    ListText = 17, // a = row; return the address of its text, which must stay valid until the next event
    ListCount = 18,
    Last = 29, // exactly once
    IsList = 43,
    Center = 54,
    Accepting = 58, // about to accept the data
    Click = 59,
    SaveAndClose = 64,
    Idle = 77, // sent repeatedly while the form is idle, even if it is hidden
    PaneComplete = 148,
};
}

// What a procedure returns to stop an event's usual effect; 0 lets the form go on.
namespace FormReply {
enum : std::int64_t {
    Abort = 1,       // to Build: the form closes
    StayOpen = 1,    // to Ok
    HasChanges = 1,  // to CloseBox: the user is asked whether to save
    DoNotAccept = 2, // to Accepting: the form stays open
};
}

using FormProc = std::function<std::int64_t(
    FormWinTag* form, FormEventType event, FormObjTag* object, std::int16_t number, std::int64_t a, std::int64_t b)>;

// Returns null if the form could not be created; its procedure has then received no event. For a modal form, the
// returned pointer must not be used, and `closingButton` (may be null) receives the button that closed it.
FormWinTag* FormWinCreate(Module module, std::int16_t form, FormProc procedure, void* reference, Window owner,
                          void* data, bool modal, std::int16_t* closingButton, const FormBinds& binds = {});
// Modal; may start invisible.
FormWinTag* FormWinCreateHidden(Module module, std::int16_t form, FormProc procedure, void* data, Window owner,
                                bool hidden);
// May be called from the form's procedure or from a message; for a modeless form, from anywhere.
void FormWinClose(FormWinTag* form, std::int16_t closingButton, std::int16_t = 0);

void FormWinSetTitle(FormWinTag* form, const std::string& title);
Window FormWinGetWindow(FormWinTag* form);
void* FormWinGetRefCon(FormWinTag* form);
void FormWinSetRefCon(FormWinTag* form, void* reference);
FormMgrTag* FormWinGetFormMgr(FormWinTag* form);
bool FormWinIsEditable(FormWinTag* form);
void FormWinCenterWindow(FormWinTag* form);
void FormWinUpdate(FormWinTag* form);
// Shows a warning and selects the field, if the form has it.
void FormWinWarnMsg(Module module, FormWinTag* form, std::int16_t object, std::int16_t list, std::int32_t entry);
void FormWinWarnMsg(FormWinTag* form, std::int16_t object, TextId text);

std::string FormWinGetObjTitle(FormWinTag* form, std::int16_t object, std::int32_t limit);
void FormWinSetObjTitle(FormWinTag* form, std::int16_t object, const std::string& title);
FormObjTag* FormWinGetObjHandle(FormWinTag* form, std::int16_t object); // null when missing
inline constexpr std::int32_t PercentageFormat = 256;                   // all other formats are only recorded
inline constexpr std::int32_t DefaultDateFormat = 1;
void FormWinSetObjFormat(FormWinTag* form, std::int16_t object, std::int32_t format, bool on);
void FormWinAddObjFormat(FormWinTag* form, std::int16_t object, std::int32_t format, std::int16_t = 1);

void FormMgrSaveNClose(FormMgrTag* manager, std::int16_t list, std::int32_t entry, Module module);

// For tests: the next `times` attempts to create this form fail.
void RefuseForm(std::int16_t form, std::int32_t times = 1);

#pragma GCC visibility pop
