#pragma once
// The checks that a company must pass to sign up for the payroll service.

// Returns true if the company has a service user ID. Otherwise the user may have it looked for again, or give up.
bool WarnAboutMissingUserID();
