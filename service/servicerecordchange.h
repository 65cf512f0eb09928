#pragma once
// Changing the company's payroll service record: it is locked, changed, written and free again.
#include "service/derozurirav.h"

#include <memory>

// `edit` answers 0 like the record's setters. False = in use elsewhere, or not written.
template <class Edit>
bool ChangeServiceRecord(Edit edit) {
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType info;
    return record && record->AcquireLock(&info) == 0 && edit(*record) == 0 && record->Write() == 0;
}

// Gives a feature its status, whether the record lists it already or not.
inline std::int32_t SetFeature(ClassicPayrollService& record, const char* code, std::int32_t status) {
    std::int32_t index = record.GetIndexByFeatureCode(code);
    if (index < 0) index = record.AddFeature(code, ESG_FS_INACTIVE) - 1;
    return index < 0 ? E_FAIL : record.UpdateFeatureStatus(index, status); // which refuses unknown ones
}
