#pragma once
// The objects of an open form: their texts, state and position.
#include "host/dialogkit/form.h"

#include <cstdint>
#include <string>

class CWizardIF;

#pragma GCC visibility push(default)

FormObjTag* FormMgrGetObjHandle(FormMgrTag* manager, std::int16_t object);
void FormMgrAddObjFormat(FormMgrTag* manager, std::int16_t object, std::int32_t format, std::int16_t = 1);
void FormMgrInval(FormMgrTag* manager);
CWizardIF* FormMgrGetDataHandle(FormMgrTag* manager); // the wizard, null for a plain form
FormWinTag* FormMgrGetFormWin(FormMgrTag* manager);

// Identifies an object by its form or manager and its number: ObjShow({form, FormButton::Ok}). A
// missing object ignores changes and reads as empty; ObjExists detects it.
class ObjectPlace {
public:
    ObjectPlace(FormWinTag* form, std::int16_t number) : object(FormWinGetObjHandle(form, number)) {}
    ObjectPlace(FormMgrTag* manager, std::int16_t number) : object(FormMgrGetObjHandle(manager, number)) {}
    FormObjTag* object;
};

bool ObjExists(ObjectPlace place);
std::string ObjText(ObjectPlace place, std::int32_t limit = INT32_MAX);
void ObjSetText(ObjectPlace place, const std::string& text);
void ObjShow(ObjectPlace place);
void ObjHide(ObjectPlace place);
void ObjEnable(ObjectPlace place);
void ObjDisable(ObjectPlace place);
bool ObjIsShown(ObjectPlace place);
bool ObjIsEnabled(ObjectPlace place);
void ObjRefresh(ObjectPlace place); // rereads the bound value
void ObjSelect(ObjectPlace place);
std::int32_t ObjSelectedRow(ObjectPlace place); // of a list; -1 = none
void ObjMove(ObjectPlace place, std::int32_t left, std::int32_t top);
Rect ObjBounds(ObjectPlace place);
void ObjSetColor(ObjectPlace place, std::int32_t color);
void ObjSetFont(ObjectPlace place, std::int32_t font);
void ObjSetPicture(ObjectPlace place, std::uint32_t picture);
void ObjClick(ObjectPlace place);

namespace ObjectMessage {
enum : std::int32_t { ReadStyle = 13, WriteStyle = 14, SetProgress = 18 };
}
std::int64_t ObjMessage(ObjectPlace place, std::int32_t number, std::int64_t value);

#pragma GCC visibility pop
