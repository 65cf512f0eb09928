#include "app/correct.h"

#include "app/commands.h"
#include "app/enrol.h"
#include "app/host/host.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/filingbridge/payrolllock.h"
#include "host/storehost/companyfile.h"
#include "service/psdates.h"
#include "service/servicelevel.h"
#include "wizards/paydiag.h"

#include <iostream>

namespace {

// Returns whether there are any names.
bool PrintNames(const char* heading, const std::vector<std::string>& names, const char* advice) {
    for (const std::string& name : names) std::cout << heading << ": " << name << "\n";
    if (!names.empty()) std::cout << advice << "\n";
    return !names.empty();
}

} // namespace

std::runtime_error NoTaxTable() {
    const std::string remedy =
        WhatClassicService() >= 0
            ? "./run get-updates " + state::OpenCompanyName() + " installs a new one."
            : "Delete " + state::AppFolder() + "/Components/Payroll/TaxTable.ini, and the shipped one is put back.";
    return std::runtime_error("The tax table is missing or damaged. " + remedy);
}

bool PrintLeftOver(const CWizPayDiag& checkup) {
    const CWizPayDiag::LeftOver left = checkup.GetLeftOver();
    std::string advice = CompanyFile::LastError();
    if (advice.empty()) advice = "Try again when no other user has these employees or their items open.";
    const bool notCorrected = PrintNames("Not corrected", left.notCorrected, advice.c_str());
    constexpr char heading[] = "Not fully checked";
    const bool notChecked = PrintNames(
        heading, left.notChecked,
        "A tax could not be computed. Check its rate, and get the payroll updates. A tax table that is out of date or "
        "begins next year cannot check this year's taxes.");
    const std::string unclearSetup =
        "An exemption or a local tax does not match this year's paychecks, so that tax was left as it is. If the "
        "present settings hold for the whole year, " +
        (DateSubjectToTaxService(GetSystemDate())
             ? "ask the payroll service to correct it."
             : "answer Yes when ./run correct " + state::OpenCompanyName() + " asks.");
    const bool setupUnclear = PrintNames(heading, left.setupUnclear, unclearSetup.c_str());
    const bool rateUnclear = PrintNames(
        heading, left.rateUnclear,
        "Pay was returned after the rate of a tax had changed. Work out the refund of that tax from the "
        "paychecks that the pay was for.");
    return notCorrected || notChecked || setupUnclear || rateUnclear;
}

int CorrectTaxes(const Arguments&, const std::string& company) {
    const state::Session session(company);
    RequireReadableService();
    VXPLock lock;
    if (!lock.LockFeature(nullptr, true)) return 1;
    if (DateSubjectToTaxService(GetSystemDate())) { // adjustments are never sent, so the service's figures would differ
        throw std::runtime_error("Corrections made here would not reach the tax service. Ask the payroll service to "
                                 "correct this year's taxes.");
    }

    Terminal().CancelWorkWithQuestions();
    CWizPayDiag checkup;
    checkup.SetWizStartMode(CheckupStartMode::AllPeriods);
    if (!checkup.PayDiagInit()) throw NoTaxTable();
    if (!checkup.EmployeeInit(true, nullptr, nullptr, false)) throw ReadFailure("The employees");
    CWageAndTaxAdjsLog& log = CVfyWizBase::GetWageAndTaxAdjsHtmlLog();
    if (!log.Start()) throw std::runtime_error("The log of adjustments cannot be written. Nothing was corrected.");

    const bool completed = checkup.VerifyEmpTrans(CVfyWizBase::GetToday(), true, CWizPayDiag::allEmployees, true);
    checkup.PayDiagDestroy();
    lock.UnlockFeature();
    if (!completed) log.Finish();
    Terminal().EndLine();
    log.ViewHtml();
    host::RunMessages();

    const bool leftOver = PrintLeftOver(checkup);
    if (!completed) std::cout << "The run was cancelled, or the paychecks could not be read. Correct again.\n";
    if (log.LostText())
        std::cout << "The log could not be written in full, so it may lack adjustments that were booked.\n";
    if (!completed || leftOver || log.LostText()) return 1;
    std::cout << "Nothing is left to correct.\n";
    return 0;
}
