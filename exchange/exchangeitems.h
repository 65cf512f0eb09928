#pragma once
// What the requests of an exchange share: judging and recording what came back.
#include "exchange/psstat.h"
#include "host/corekit/log.h"
#include "host/corekit/sourcecontext.h"
#include "host/ofxmodel/string.h"

class OEStatus;

// Reports a failed check and logs it as fatal.
inline void CannotContinue(const char* check, const Util::SourceContext& place) {
    Util::Ops::Verify(check, place.file, place.line, place.function, place.signature);
    Util::Ops::Message(Util::LogFatal, 5, place)("Cannot Continue--check for %s failed.", check);
}

// The status when it can be judged, else null, which is reported.
const OEStatus* UsableStatus(const OEStatus* status);
OEString StatusMessage(const OEStatus* status); // for the user; "" when there is none

// Into the log of the current session. Answers whether the code is good.
bool RecordResponse(PSStatErrKind kind, PSStatErrCode code, const OEString& detail = {});
