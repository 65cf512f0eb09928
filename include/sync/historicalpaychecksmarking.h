#pragma once
// Paychecks from before the company began to send them to the cloud.
#include "host/corekit/status.h"

namespace PaycheckManagement {

class HistoricalPaychecksMarking {
public:
    static Util::Status PrepareHistoricalPaychecksForCloudUpload() {
        return Util::Status::NothingToDo;
    } // marks a batch of them to send
};

} // namespace PaycheckManagement
