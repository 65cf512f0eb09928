#pragma once
// A payroll that was never sent while there was time for its date: the bank and the tax office need a few days.
//
// Writes such paychecks anew for the next date that can be kept, and says so: they may not simply move, since that can
// lie in another quarter. False = one of them could not be written.
bool RenewLatePayroll();
