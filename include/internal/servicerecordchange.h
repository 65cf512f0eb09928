#pragma once
// Changing the company's payroll service record: it is locked, changed, written and free again.
#include "include/service/derozurirav.h"

#include <memory>

// `edit` answers 0 like the record's setters. False = in use elsewhere, or not written.
template <class Edit>
bool ChangeServiceRecord(Edit edit) {
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType info;
    return record && record->AcquireLock(&info) == 0 && edit(*record) == 0 && record->Write() == 0;
}
