#pragma once
// The dialog "agency_sign_in". It takes three lines: the user, the password, and whether to remember them.
#include "app/terminal/answers.h"
#include "host/desk/desk.h"

namespace terminal {

bool AskForAgencySignIn(Answers& answers, Values& values); // returns false if it was cancelled

} // namespace terminal
