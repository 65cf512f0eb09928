#pragma once
// Recognizes payroll by what it pays, where the service has it under an ID and a unique ID that this file does not
// know.

#include <cstdint>
#include <map>

class OEPayCheck;
class OEPayrollTx;
class TargType;
class TransTag;

// Cents by the service ID of the payroll item, without zeros.
using PayByItem = std::map<std::int32_t, std::int64_t>;

PayByItem PayOf(const OEPayCheck& paycheck);
PayByItem PayOf(const OEPayrollTx& payment);
PayByItem PayOf(const TransTag& transaction);
bool PaysTheSame(const TargType& own, const OEPayCheck& paycheck); // on the same day

// Whether the transaction was here when the company left the service. A first upload numbers it again. The caller must
// check a ReadWatch.
bool HasLostItsID(const TargType& transaction);

// Reads a paycheck that an update has added, and that has lost its service ID with an earlier end of the service. The
// service does not know its list ID. A first upload may have numbered it again. A void one has no amounts to compare:
// it could be another one of that day, and the service would then void the paycheck that has replaced it.
bool ReadPaycheckWithoutID(const OEPayCheck& paycheck, TargType& own);
