#pragma once
// Operations that are called but not built yet, and what they do until then. Remove an entry when it is built.
//
// clang-format off
// COfxPayrollQueue::AddPayrollUsageDataQueueItem  the request cannot be built   exchange/psqueue.cpp
// PSPalvoSession: payments to vendors             none are sent                 exchange/pspalvosession.cpp
// PspPostprocessController                        no result is ready            webservices/psppostprocesscontroller.h
// PayrollTracking::IsPayrollTrackingEnabled       tracking is off               foundation/performancemonitor.h
// PerformanceDataMonitor                          tracking is off               foundation/performancemonitor.h
// PayrollValidator::OpenServicePage               no page opens                 service/validate.cpp
// PayrollValidator::DoNextAction                  no action runs                service/validate.h
// PostOpenUpgraderPageAppMsg                      nothing is posted             updates/upgraderpagemsg.h
// SetPayrollUpdateDate                            no date is saved              updates/updatepayrollinfo.h
// NonDDProxyEntitiesProcessor::UpdateState        no marking is under way       sync/nonddentitiesprocessor.h
// EmployeeModForDOBSync                           no employee is marked         sync/employeemodfordobsync.h
// HistoricalPaychecksMarking                      no paycheck is marked         sync/historicalpaychecksmarking.h
// clang-format on
