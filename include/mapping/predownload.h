#pragma once
// The walk over a download before it is applied: finds the company's records for all names in it, and puts the
// company's own accounts in place of the names that the service reserves. What it finds stands in the dictionaries of
// namedictionaries.h.
#include <cstdint>

class OEDataObj;
class OEHourlyWageLine;
class OEPayCheck;
class OEPayrollRs;
class OEPayrollTx;
class OESalaryLine;
class OETxLine;

class CPreDownloadDataManager {
public:
    // False = it can't be applied.
    bool ProcessOfxPayrollRs(OEPayrollRs* response);

    bool ProcessOfxPayCheck(const OEPayCheck* paycheck);
    bool ProcessOfxSalaryLine(const OESalaryLine* line);
    bool ProcessOfxHourlyWageLine(const OEHourlyWageLine* line);
    bool ProcessOfxPayrollTx(OEPayrollTx* transaction);
    bool ProcessOfxTxLine(OETxLine* line, const OEPayrollTx* transaction);

    // What an account is for decides which accounts are taken, and what a new one becomes.
    enum PickAccntType : std::int32_t {
        AnyAccount = 0,
        PayrollBankAccount = 1,
        ItemExpenseAccount = 2,
        ItemLiabilityAccount = 3,
        DepositLiabilityAccount = 4,
    };
    enum NameKind : std::int16_t { JobName = 1, PayeeName = 2 };

    // One name each: known already, in its list, made (for service representatives), or picked by the user. Always
    // true; a name without a record is resolved again when it comes again.
    bool UpdateDictOfxAccountNameToVXAccnt(const char* name, PickAccntType kind);
    bool UpdateDictOfxNameToVXName(const char* name, std::int16_t kind);
    bool UpdateDictOfxClassNameToVXClass(const char* name);
    bool UpdateDictOfxItemNameToVXItem(const char* name);
    bool UpdateDictOfxWCCodeNameToVXWCItem(const char* name);
};

// A payroll transaction that the service itself has made in the company's name.
bool IsOnServicePayrollTx(const OEDataObj* object);
