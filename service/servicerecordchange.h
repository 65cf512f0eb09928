#pragma once
// Changes the company's service record: locks, edits, writes and unlocks it.
#include "service/derozurirav.h"

#include <memory>

// `edit` returns 0 on success, like the record's setters. Returns false if the record is locked by another user, or if
// the edit or the write fails.
template <class Edit>
bool ChangeServiceRecord(Edit edit) {
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType info;
    return record && record->AcquireLock(&info) == 0 && edit(*record) == 0 && record->Write() == 0;
}

// Sets a feature's status, adding the feature to the record if necessary.
inline std::int32_t SetFeature(ClassicPayrollService& record, const char* code, std::int32_t status) {
    std::int32_t index = record.GetIndexByFeatureCode(code);
    if (index < 0) index = record.AddFeature(code, ESG_FS_INACTIVE) - 1;
    return index < 0 ? E_FAIL : record.UpdateFeatureStatus(index, status); // fails for an unknown status
}
