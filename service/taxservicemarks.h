#pragma once
// The send marks of a company whose tax service begins or ends without a first upload, or after one whose reply was
// lost. All functions return false if a write fails. The callers of the first two must check a ReadWatch too.

// When the tax service begins, checks may already wait to be uploaded. The service pays the taxes of those dated from
// its start on. Earlier ones are unmarked unless the service has them, since a send would ask for them to be paid again
// as late payroll. A company that `hadTaxService` before has paid the taxes of all checks that the service knows.
bool HandChecksToTaxService(bool hadTaxService);

// After a first upload that the service may have: marks the payroll that was entered since, as saving it would do now.
// While the tax service was only applied for, a company with direct deposit alone did not mark its checks.
bool MarkPayrollSinceFirstUpload();

// With direct deposit alone, only whole paychecks are uploaded with payroll items. Otherwise those that an application
// for the tax service has marked would wait for ever once it has ended. They lose their IDs too, since the provider's
// start of the tax service marks only items without one.
bool UnmarkUnusedPayrollItems();
