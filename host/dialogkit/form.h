#pragma once
// Forms: windows with numbered objects from the resources. A form runs its whole protocol against its procedure; what
// the user sees and does goes through the desk. A modal form returns when it has closed, any other lives on.
//
// Events reach the procedure in this order: Build, Center, then Idle and the user's. OK: Press, Ok, Accepting,
// Accepted, GoesAway, Last. Cancel: Press, GoesAway, Last. Close box: CloseBox, then as OK or as Cancel.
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
    GoesAway = 5,
    FieldLeft = 11, // a = address of the new value, b = changed by the user; not 0 = refuse it
    Press = 13,     // a button; not 0 = it has no effect of its own
    CloseBox = 14,  // anything changed? 0 = close at once
    FieldChanged = 15,
    ListText = 17, // a = row; the answer is the address of its text, which stays until the next event
    ListCount = 18,
    Last = 29, // exactly once
    IsList = 43,
    Center = 54,
    Accepting = 58, // about to accept the data
    Click = 59,
    SaveAndClose = 64,
    Idle = 77, // up and idle, hidden or not; comes again and again
    PaneComplete = 148,
};
}

// What a procedure returns to stop an event's usual effect; 0 lets the form go on.
namespace FormReply {
enum : std::int64_t {
    GiveUp = 1,      // to Build: the form closes
    StayOpen = 1,    // to Ok
    HasChanges = 1,  // to CloseBox: the user is asked whether to save
    DoNotAccept = 2, // to Accepting: the form stays open
};
}

using FormProc = std::function<std::int64_t(
    FormWinTag* form, FormEventType event, FormObjTag* object, std::int16_t number, std::int64_t a, std::int64_t b)>;

// Null: the form could not be made and its procedure has seen no event. What a modal form answers must not be used any
// more; `answer` (may be null) then holds the closing button.
FormWinTag* FormWinCreate(Module module, std::int16_t form, FormProc procedure, void* reference, Window owner,
                          void* data, bool modal, std::int16_t* answer, const FormBinds& binds = {});
// Modal; may start invisible.
FormWinTag* FormWinCreateHidden(Module module, std::int16_t form, FormProc procedure, void* data, Window owner,
                                bool hidden);
// From the form's procedure, from a message, and for a form that is not modal from anywhere.
void FormWinClose(FormWinTag* form, std::int16_t answer, std::int16_t = 0);

void FormWinSetTitle(FormWinTag* form, const std::string& title); // a hidden form may become visible
Window FormWinGetWindow(FormWinTag* form);
void* FormWinGetRefCon(FormWinTag* form);
void FormWinSetRefCon(FormWinTag* form, void* reference);
FormMgrTag* FormWinGetFormMgr(FormWinTag* form);
bool FormWinIsEditable(FormWinTag* form);
void FormWinCenterWindow(FormWinTag* form);
void FormWinUpdate(FormWinTag* form);
// A warning at a field, which is selected if the form has it.
void FormWinWarnMsg(Module module, FormWinTag* form, std::int16_t object, std::int16_t list, std::int32_t entry);

std::string FormWinGetObjTitle(FormWinTag* form, std::int16_t object, std::int32_t limit);
void FormWinSetObjTitle(FormWinTag* form, std::int16_t object, const std::string& title);
FormObjTag* FormWinGetObjHandle(FormWinTag* form, std::int16_t object); // null when missing
inline constexpr std::int32_t PercentageFormat = 256;                   // all other formats are only recorded
void FormWinSetObjFormat(FormWinTag* form, std::int16_t object, std::int32_t format, bool on);
void FormWinAddObjFormat(FormWinTag* form, std::int16_t object, std::int32_t format, std::int16_t = 1);

void FormMgrSaveNClose(FormMgrTag* manager, std::int16_t list, std::int32_t entry, Module module);

// For tests: the next form of this number cannot be made.
void RefuseForm(std::int16_t form, std::int32_t times = 1);
// A form with chosen texts, for procedures that are called without a window; never shown.
FormWinTag* MakeLooseForm(Module module, std::int16_t form);
void DeleteLooseForm(FormWinTag* form);

#pragma GCC visibility pop
