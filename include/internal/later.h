#pragma once
// Operations that are called but not built yet, and what they answer until then. Whoever builds one takes its line out.
//
// NonDDHelper::GetNonDDEligibilityStatus           not eligible                    include/sync/nonddhelper.h
// PaycheckOnlineData::GetPaycheckRecNums           no paycheck waits               include/sync/paycheckonlinedata.h
// COfxPayrollQueue                                 no queue exists or can be made  include/exchange/psqueue.h
// CPayrollServiceManager, GetActive...()           no exchange is under way        include/sync/psmanage.h
