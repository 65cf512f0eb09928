#pragma once
// The pay dates of the open company.
#include "host/hostbase/dates.h"

DateType32 NewestPayDate(); // zero when nobody has been paid yet

// Two weeks after the newest, a week from today at least, and a day on which banks work.
DateType32 NextPayDate();
