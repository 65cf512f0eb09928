#pragma once
// The service PIN that the user has entered for the running send. It exists here alone, and only while that lasts.
#include "host/corekit/tstring.h"

void SetSessionPin(Util::TString pin); // "" wipes it
Util::TString GetSessionPin();
