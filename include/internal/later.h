#pragma once
// Operations that are called but not built yet, and what they do until then. Remove an entry when it is built.
//
// clang-format off
// PSPalvoSession: payments to vendors             none are sent                 exchange/pspalvosession.cpp
// PayrollValidator::DoNextAction                  no action runs                service/validate.h
// SendInitialPSData                               nothing is sent; it fails     wizards/initialpsdata.h
// UpdatePayrollInfo                               no update is fetched          updates/updatepayrollinfo.h
// PostOpenUpgraderPageAppMsg                      nothing is posted             updates/upgraderpagemsg.h
// SetPayrollUpdateDate                            no date is saved              updates/updatepayrollinfo.h
// HasNewFilePayUpdate                             there is no newer component   host/wagecalc/filepayupdate.h
// clang-format on
