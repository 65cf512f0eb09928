#pragma once
// What the requests of an exchange share: judging and recording what came back.
#include "exchange/psstat.h"
#include "host/ofxmodel/string.h"

class OEStatus;

// The status when it can be judged, else null, which is reported.
const OEStatus* UsableStatus(const OEStatus* status);
OEString StatusMessage(const OEStatus* status); // for the user; "" when there is none

// Into the log of the current session. Answers whether the code is good.
bool RecordResponse(PSStatErrKind kind, PSStatErrCode code, const OEString& detail = {});
