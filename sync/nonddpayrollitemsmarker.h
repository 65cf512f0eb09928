#pragma once
// The first stage of the sync without direct deposit: all payroll items are marked at once.
#include "sync/nonddbaseentitymarker.h"

class NonDDPayrollItemsMarker : public NonDDBaseEntityMarker {
public:
    NonDDPayrollItemsMarker();

private:
    bool IsMarkingComplete() override;
    bool OnMarkingComplete() override;
    bool MarkEntities() override;
};
