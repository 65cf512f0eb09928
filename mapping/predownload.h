#pragma once
// The walk over a download before it is applied: finds the company's records for all names in it, and puts the
// company's own accounts in place of the names that the service reserves. What it finds stands in the dictionaries of
// namedictionaries.h.
#include <cstdint>

class OEDataObj;
class OEEmployeeMod;
class OEHourlyWageLine;
class OEPayCheck;
class OEPayrollRs;
class OEPayrollTx;
class OEPayrollUpdateData;
class OESalaryLine;
class OETxLine;

class CPreDownloadDataManager {
public:
    // False = it can't be applied. Of an update's refusal the Send Center's session is told; several users at once
    // can't take one that changes what all of them see.
    bool ProcessOfxPayrollRs(OEPayrollRs* response);
    bool ProcessOfxPayrollUpdateData(OEPayrollUpdateData* data);

    // False = the employee has no number or name, or somebody else has the name, which the user is told.
    bool ProcessOfxEmployeeMod(OEEmployeeMod* employee, OEPayrollUpdateData* data);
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

private:
    bool ProcessWithLines(const OEPayCheck& paycheck);
    bool ProcessWithLines(OEPayrollTx& transaction);
    bool ProcessChanges(const OEPayrollUpdateData& data); // of paychecks and payroll transactions
    bool ProcessPeopleAndItems(OEPayrollUpdateData& data);
};

// A payroll transaction that the service itself has made in the company's name.
bool IsOnServicePayrollTx(const OEDataObj* object);
