#pragma once
// The lines that work a form or a wizard's pane, such as "type 220 1.5" or "next". They know no particular form.
#include "host/desk/drivers.h"

#include <string>

namespace terminal {

struct ActionResult {
    std::string refusal = {}; // why the line was not carried out; empty if it was
    bool onlyShown = false;   // the line printed something and left the window alone
};

// `wizard` is the same window as `form` if that is a wizard, else null.
ActionResult DoLine(FormDriver& form, WizardDriver* wizard, const std::string& line);

// The title, the objects and the ways to go on.
void PrintWindow(const FormDriver& form, const WizardDriver* wizard);

} // namespace terminal
