#pragma once
// What the files of the sign-up wizard have in common. The checkup asks its questions in the same way.
#include "host/corekit/format.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/objects.h"
#include "host/hostbase/texts.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"

#include <cstdint>
#include <initializer_list>
#include <string>

struct CEmpInfo;

namespace SignUp {

enum DefaultAnswer : bool { DefaultNo, DefaultYes };

bool Ask(const MsgText& question, DefaultAnswer answer = DefaultNo, TextId caption = text::PleaseCheckCaption);
// These return false, so that a check can end with them.
bool Refuse(TextId warning);
bool Refuse(TextId warning, ObjectPlace field); // also selects the field
// Warns unless the change was stored, and returns `stored`.
bool CheckSaved(bool stored);
bool WritePreferences(); // the company's; warns on failure

void ShowHelp(const std::string& topic = "HAP_BROKEN_LINK");
std::string LegalNameOfCompany(); // the company name if there is none
bool StoreServiceUserID(const char (&id)[32]);
void EditDirectDeposit(const CEmpInfo& info, bool& listError);

template <class... Values>
std::string Filled(TextId pattern, const Values&... values) {
    return Util::FormatText(ResourceText(pattern).c_str(), values...);
}

template <std::size_t Size>
void Copy(char (&field)[Size], Util::TextView text) {
    CopyText(field, Size, text);
}

inline void SetText(ObjectPlace place, TextId text) { ObjSetText(place, ResourceText(text).str()); }

inline void Hide(FormMgrTag* form, std::initializer_list<std::int16_t> objects) {
    for (const std::int16_t object : objects) ObjHide({form, object});
}

} // namespace SignUp
