#pragma once
// Operations that are called but not built yet, and what they answer until then. Whoever builds one takes its line out.
//
// COfxPayrollQueue::AddPayrollUsageDataQueueItem   no such request can be made     exchange/psqueue.cpp
// CPayrollServiceManager::UpdateVXData             changes are not processed       sync/psmanagedownload.cpp
// DifferentOfxCompanyInfoModToVXPrefs              everything differs              mapping/pscprefs.h
// OfxPayCheckModToVXTrans                          not applied                     mapping/pscpchk.h
// CPayrollUpdateResponseFormatter                  an update has no report         exchange/formatterfactory.cpp
// PSPalvoSession: payments to vendors              none are sent                   exchange/pspalvosession.cpp
// PspPostprocessController                         no result has come include/webservices/psppostprocesscontroller.h
// PayrollTracking::IsPayrollTrackingEnabled        tracking is off include/foundation/performancemonitor.h
// PerformanceDataMonitor                           tracking is off include/foundation/performancemonitor.h
// WarnAboutLatePayroll                             not confirmed                   include/rules/latepayments.h
// WarnAboutLateVendorPayment                       not confirmed                   include/rules/latepayments.h
// PSPromptForLiability                             no account was chosen           include/foundation/psverify.h
// SetPayrollUpdateDate                             nothing is noted                include/updates/updatepayrollinfo.h
// CPayrollRunDataManager: disburse advice          an upload that needs it fails   sync/payrollruns.cpp
// NonDDProxyEntitiesProcessor::UpdateState         no marking is under way sync/nonddentitiesprocessor.h
// EmployeeModForDOBSync                            nobody is marked                include/sync/employeemodfordobsync.h
// HistoricalPaychecksMarking                       no paycheck is marked include/sync/historicalpaychecksmarking.h
