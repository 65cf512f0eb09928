#pragma once
// The send marks of a company whose tax service begins or ends without a first upload, or after one whose reply was
// lost. All functions return false if a read or write fails.

// For a company that uploads its payroll in the background, when its tax service begins: of the checks that the next
// upload was to carry, the service pays the taxes of the later ones. The earlier ones are unmarked, unless the service
// has them already, or a send would ask for them to be paid again as late payroll. A company that `hadTaxService`
// before has paid the taxes of all checks that the service knows.
bool HandChecksToTaxService(bool hadTaxService);

// After a first upload that the service may have: marks the payroll that was entered since, as saving it would do now.
// While the tax service was only applied for, a company with direct deposit alone did not mark its checks.
bool MarkPayrollSinceFirstUpload();

// With direct deposit alone, only whole paychecks are uploaded with payroll items. Otherwise those that an application
// for the tax service has marked would wait for ever once it has ended. They lose their IDs too, since the provider's
// start of the tax service marks only items without one.
bool UnmarkUnusedPayrollItems();
