#pragma once
#include "service/psmark.h"

// Marks an edited employee or payroll item for the next upload, before it is saved. A record that is sent needs a
// service ID; returns false if it cannot get one.
template <class Record>
bool MarkAndNumber(Record& record) {
    PSMarkToSend(&record);
    if (!record.GetToSend() || record.GetPayrollServiceID() != 0) return true;
    record.SetPayrollServiceID();
    return record.GetPayrollServiceID() != 0;
}
