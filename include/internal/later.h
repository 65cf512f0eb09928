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
