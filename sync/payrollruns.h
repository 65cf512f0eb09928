#pragma once
// The payroll runs of an upload: one for each date on which somebody is paid, with the paychecks of that date, the
// advice of what goes to the employees' bank accounts, and the disburse advice of its taxes. A paycheck that the
// service already has is sent as a modification.
//
//     if (!CPayrollRunDataManager(*request, m_uploadDataInfo, m_hrStatus).AddOfxPayrollRun()) return false;
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "mapping/fieldwriter.h"
#include "mapping/uploadlevel.h"
#include "sync/disburseadvice.h"

#include <cstdint>
#include <map>
#include <vector>

class CCalcPayrollTransaction;
class CPaycheck;
class CUploadDataInfo;
class OEPayCheck;
class OEPayrollRq;
class OEPayrollRun;
class TargType;
class TransTag;
struct PendingTxEntry;

// Lives while one request is filled. The request owns all objects that are created.
class CPayrollRunDataManager {
public:
    // `status` gets a negative code when a paycheck must keep the whole upload from being sent.
    CPayrollRunDataManager(OEPayrollRq& request, const CUploadDataInfo& upload, std::int32_t& status);

    bool AddOfxPayrollRun(); // adds all runs; if it returns false, nothing may be sent

private:
    struct Run {
        OEPayrollRun* run = nullptr; // owned by the request
        BalType deposited;           // the total of the run's advice
    };

    bool InitOfxPayrollRuns();
    bool AddOfxPaycheck(const PendingTxEntry& pending);
    bool VXPaycheckToOfxPaycheckMod(CCalcPayrollTransaction& trans);
    bool VXPaycheckToOfxPaycheck(CCalcPayrollTransaction& trans, TargType& target);
    bool Convert(OEPayCheck& payCheck, CCalcPayrollTransaction& trans, bool isModification);
    bool AddOfxDirectDepositAdvice(Run& run, CPaycheck& paycheck);
    Run* FindOfxPayrollRunByDate(DateType32 date); // null if the date has no run with paychecks
    // These two return null if no run could be created.
    OEPayrollRun* AppendRun(DateType32 date);
    Run* GetOrCreateOfxPayrollRunByDate(DateType32 date);

    // --- defined in disburseadvice.cpp
    void FindAdvisedTaxItems();
    void AccumulatePaycheckTaxLines(const TransTag& paycheck);
    bool AddDisburseAdvices();
    bool AccumulateServiceTaxLines();
    void AddOfxVoidedTransactions();
    bool AddOfxDisburseAdvice();
    bool AddOfxApplicationDisburseAdvices();

    UploadLevel m_level; // read once for all paychecks
    CDisburseAdvice m_disburseAdvice;
    OEPayrollRq* m_pRequest;
    const CUploadDataInfo* m_pUploadDataInfo;
    bool m_bSkipDirectDeposit = false; // in modifications
    std::int32_t* m_pStatus;
    std::map<DateType32, Run> m_runs; // those with paychecks

    std::vector<std::int32_t> m_taxItems;             // whose lines the advice adds up; none without the tax service
    DateType32 m_firstTaxDate;                        // earlier lines do not count
    std::vector<std::int32_t> m_accumulatedPaychecks; // whose lines were added up while they were converted
};
