#pragma once
// An employee or payroll item that a download has stored looks like a new one of this company until the whole download
// has succeeded: its service ID is not acknowledged yet, and the service does not know its list ID. A company
// preference therefore records which of the service's records it is. The name would not do: it can be edited, and two
// copies of the company file can give the same name to different records.

#include <cstdint>

class CAbstractEdListElement;

// `Mod` is OEEmployeeMod or OEPayrollItemMod.
template <class Mod>
bool StoreOrigin(const CAbstractEdListElement& record, const Mod& origin); // returns false if the write fails
template <class Mod>
bool CameFrom(const CAbstractEdListElement& record, const Mod& origin); // the caller checks a ReadWatch
// Whether a download has stored the record under this service ID. The caller checks a ReadWatch.
template <class Mod>
bool WasStoredByDownload(const CAbstractEdListElement& record, std::int16_t id);
