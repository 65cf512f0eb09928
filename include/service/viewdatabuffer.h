#pragma once
// The developers' viewer for the data of a request or a response. It shows one or two texts with a line for each
// parameter, and takes over what is edited. The title is followed by the service's name unless `service` is 0.
#include "api.h"
#include "host/corekit/tstring.h"
#include "service/servicelevel.h"

void ViewDataBuffer(FSService service, const Util::TString& title, Util::TString& data, Util::TString* data2);

// These cut an edited text to the length that it had. `data2` may be null.
PAYROLL_API void ViewDataBuffer(FSService service, const char* title, char* data, char* data2);
PAYROLL_API void ViewDataBufferPost(const char* title, char* data, char* data2);
