#pragma once
// The last stage of the sync without direct deposit: the paychecks from before the sync began.
#include "sync/nonddbaseentitymarker.h"

class NonDDHistoricalPaychecksMarker : public NonDDBaseEntityMarker {
public:
    NonDDHistoricalPaychecksMarker();

private:
    bool IsMarkingComplete() override;
    bool MarkEntities() override;
};
