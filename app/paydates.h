#pragma once
// The pay dates of the open company.
#include "host/hostbase/dates.h"

DateType32 NewestPayDate(); // zero when nobody has been paid yet

// A day on which banks work, a week from today at least.
DateType32 SoonestPayDate();
DateType32 NextPayDate(); // two weeks after the newest one at least
