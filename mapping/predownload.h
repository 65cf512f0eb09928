#pragma once
// Walks over a download before it is applied: finds the company's records for all names in it, and replaces the names
// that the service reserves with the company's own accounts. The results are stored in the dictionaries of
// namedictionaries.h.
#include <cstdint>

class OEAdditionItem;
class OEBonusItem;
class OECommissionItem;
class OEContributionItem;
class OEDataObj;
class OEDeductionItem;
class OEDirectDepositItem;
class OEEmployeeMod;
class OEHourlyItem;
class OEHourlyWageLine;
class OEPayCheck;
class OEPayrollRs;
class OEPayrollTx;
class OEPayrollUpdateData;
class OESalaryItem;
class OESalaryLine;
class OETaxItem;
class OETxLine;

class CPreDownloadDataManager {
public:
    // These return false if the download cannot be applied. A refused update is recorded in the session's status log.
    // An update that changes company-wide data is refused while several users have the file open.
    bool ProcessOfxPayrollRs(OEPayrollRs* response);
    bool ProcessOfxPayrollUpdateData(OEPayrollUpdateData* data);

    // Returns false if a read fails, if the employee has no ID, if a new one has no name, or if another record has the
    // name (the user is informed).
    bool ProcessOfxEmployeeMod(OEEmployeeMod* employee, OEPayrollUpdateData* data);

    // These resolve the names in one object. They return false if a read or write failed, or if a new paycheck or
    // payment has no bank account (the user is informed).
    bool ProcessOfxSalaryItem(const OESalaryItem* item);
    bool ProcessOfxSalaryItem(const OEHourlyItem* item);
    bool ProcessOfxBonusItem(const OEBonusItem* item);
    bool ProcessOfxAdditionItem(const OEAdditionItem* item);
    bool ProcessOfxDeductionItem(const OEDeductionItem* item);
    bool ProcessOfxContributionItem(const OEContributionItem* item);
    bool ProcessOfxCommissionItem(const OECommissionItem* item);
    bool ProcessOfxTaxItem(const OETaxItem* item);
    bool ProcessOfxDirectDepositItem(const OEDirectDepositItem* item);
    bool ProcessOfxPayCheck(const OEPayCheck* paycheck);
    bool ProcessOfxSalaryLine(const OESalaryLine* line);
    bool ProcessOfxHourlyWageLine(const OEHourlyWageLine* line);
    bool ProcessOfxPayrollTx(OEPayrollTx* transaction);
    bool ProcessOfxTxLine(OETxLine* line, const OEPayrollTx* transaction);

    // An account's purpose decides which accounts are accepted, and the type of a new one.
    enum PickAccntType : std::int32_t {
        AnyAccount = 0,
        PayrollBankAccount = 1,
        ItemExpenseAccount = 2,
        ItemLiabilityAccount = 3,
        DepositLiabilityAccount = 4,
    };
    enum NameKind : std::int16_t { JobName = 1, PayeeName = 2 };

    // Each resolves one name: from the dictionary, from its list, by creating the record (for service representatives),
    // or by asking the user, once in a download. They return false only if a read failed.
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

// A payroll transaction that the service has created on the company's behalf.
bool IsOnServicePayrollTx(const OEDataObj* object);
