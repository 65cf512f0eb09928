#pragma once
// Marks the paychecks that were created since the sync without direct deposit sent the employees, oldest first. This
// stage never ends.
#include "sync/nonddbaseentitymarker.h"

#include <cstdint>

class NonDDNewPaychecksMarker : public NonDDBaseEntityMarker {
public:
    NonDDNewPaychecksMarker();

private:
    bool MarkEntities() override;

    void InitialiseLastRecnumMarked();
    bool MarkNextBatch() const;

    std::int32_t m_markingThreshold; // the most paychecks that may wait to be sent
    std::int32_t m_lastRecnumMarked = 0;
};
