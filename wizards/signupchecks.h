#pragma once
// The check that comes before the first upload of a company's data.

// Returns true if the company has a service user ID. Otherwise the user may have it looked for again, or give up.
bool WarnAboutMissingUserID();
