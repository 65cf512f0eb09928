#pragma once
// The walk over a download before it is applied: finds the company's records for all names in it.
class OEPayrollRs;

class CPreDownloadDataManager {
public:
    bool ProcessOfxPayrollRs(OEPayrollRs*) { return false; } // false = some name has no record
};
