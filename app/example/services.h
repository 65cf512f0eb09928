#pragma once
// The service subscriptions of the example companies.

namespace example {

// Gives the open company what it has subscribed to; needs the payroll library. The bakery is paid by direct deposit and
// leaves its taxes to the service since the day after its last old payroll, so only the newest one waits to be sent.
// The garage uploads its payroll to the cloud.
void GiveServices();

} // namespace example
