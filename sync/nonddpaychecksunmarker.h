#pragma once
// Takes waiting paychecks out of the first send of the sync without direct deposit. The later stages mark them again,
// once the service has the payroll items and employees.
#include "sync/nonddbaseentitymarker.h"

class NonDDPaychecksUnmarker : public NonDDBaseEntityMarker {
public:
    NonDDPaychecksUnmarker();

private:
    bool MarkEntities() override; // always returns false
};
