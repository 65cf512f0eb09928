#pragma once
// The texts that describe the step, the kind of error and the code of a status.
#include "exchange/psstat.h"
#include "host/desk/resourceids.h"

// A text that does not exist is empty, and so are both texts of an unknown number.
struct StatusTexts {
    TextId logged;
    TextId shown;
};

StatusTexts TextsOfStep(PSStatDesc step);
StatusTexts TextsOfKind(PSStatErrKind kind);
StatusTexts TextsOfCode(PSStatErrCode code);
