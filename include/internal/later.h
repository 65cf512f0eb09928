#pragma once
// Operations that are called but not built yet, and what they answer until then. Whoever builds one takes its line out.
//
// NonDDHelper::GetNonDDEligibilityStatus           not eligible                    include/sync/nonddhelper.h
// PaycheckOnlineData::GetPaycheckRecNums           no paycheck waits               include/sync/paycheckonlinedata.h
// COfxPayrollQueue::AddPayrollUsageDataQueueItem   no such request can be made     exchange/psqueue.cpp
// CPayrollServiceManager: upload                   empty                           sync/psmanage.cpp
// CPayrollServiceManager::UpdateVXData             changes are refused, code 49    sync/psmanage.cpp
// PSPalvoSession: payments to vendors              none are sent                   exchange/pspalvosession.cpp
// PspPostprocessController                         no result has come              include/webservices/psppostprocesscontroller.h
// PayrollTracking::IsPayrollTrackingEnabled        tracking is off                 include/foundation/performancemonitor.h
// PerformanceDataMonitor                           tracking is off                 include/foundation/performancemonitor.h
// NonDDHelper::OAuth2HeaderForUser                 nobody is signed in             include/sync/nonddhelper.h
// WarnAboutLatePayroll                             not confirmed                   include/rules/latepayments.h
// WarnAboutLateVendorPayment                       not confirmed                   include/rules/latepayments.h
// PSPromptForLiability                             no account was chosen           include/foundation/psverify.h
// SetPayrollUpdateDate                             nothing is noted                include/updates/updatepayrollinfo.h
// ScanAndUpdateAllEmployeePSIDS                    numbers, but marks no others    include/sync/usagereportingpaycheckmarkinghandler.h
// NonDDStateHelper::GetAccessPoint                 nothing has set it off          include/sync/nonddstatehelper.h
// NonDDProxyEntitiesProcessor::UpdateState         no marking is under way         include/sync/nonddentitiesprocessor.h
// EmployeeModForDOBSync                            nobody is marked                include/sync/employeemodfordobsync.h
// HistoricalPaychecksMarking                       no paycheck is marked           include/sync/historicalpaychecksmarking.h
