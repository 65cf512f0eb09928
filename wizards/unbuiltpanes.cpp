// The checkup's panes are not built yet: their lists are empty, nothing is saved, and Next is refused.
#include "wizards/paydiag.h"

std::int16_t CVfyWizBase::OtherTaxInit() { return 0; }
bool CVfyWizBase::IncludeOtherTax(const CCPayItem&) { return false; }
bool CVfyWizBase::NextEmpOtherTax() { return false; }
bool CVfyWizBase::PrevEmpOtherTax() { return false; }
std::int32_t CVfyWizBase::InitEmpOtherTax() { return 0; }
bool CVfyWizBase::MergeInit() { return false; }
bool CVfyWizBase::LeaveOtherTaxPane() { return false; }
bool CVfyWizBase::LeaveMergePane() { return false; }
void CVfyWizBase::InitTaxRates() {}
std::int64_t CVfyWizBase::OtherTaxEmpTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CVfyWizBase::MergeTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CVfyWizBase::TaxRateTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CVfyWizBase::QuarterlyRateTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }

bool CWizPayDiag::OnNext(std::int16_t, std::int16_t&) { return false; }
void CWizPayDiag::OnPrev(std::int16_t, std::int16_t&) {}
void CWizPayDiag::SetPrevNextAndHapID(std::int16_t, std::int16_t&, std::int16_t&, std::string&) {}
std::int64_t CWizPayDiag::EmpListTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CWizPayDiag::EmpNamesTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CWizPayDiag::EmpTypeTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CWizPayDiag::EmpStatesTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CWizPayDiag::EmpDatesTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CWizPayDiag::CompanyIDTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
std::int64_t CWizPayDiag::TaxabilityTableProc(TableTag*, std::int16_t, std::int64_t, void*) { return 0; }
