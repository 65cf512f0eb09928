#pragma once
// The second stage of the sync without direct deposit. The employees of a small company are marked at once, those of a
// larger one in batches, the active ones first.
#include "sync/nonddbaseentitymarker.h"

#include <cstdint>

class NonDDEmployeesMarker : public NonDDBaseEntityMarker {
public:
    NonDDEmployeesMarker();

private:
    bool IsMarkingComplete() override;
    bool OnMarkingComplete() override;
    bool MarkEntities() override;

    bool WereAllEmployeesMarked() const; // marks them, if the company is small enough
    bool ScanAndMarkEmployeesInBatches() const;

    std::uint32_t m_markingThreshold; // the size of a batch, and of the largest small company
};
