#pragma once
// The direct deposits that still wait to be sent when an update ends the company's direct deposit.

class OEPayrollUpdateData;

struct UnsentDeposits {
    bool payments = false; // the service has not confirmed them
    bool voids = false;    // of deposits that the service may have
};

// Leaves out what the service has according to the update, whose data may be null. The caller must check a ReadWatch.
UnsentDeposits FindUnsentDeposits(const OEPayrollUpdateData* data);
