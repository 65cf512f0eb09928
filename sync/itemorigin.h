#pragma once
// A payroll item that a download has stored looks like a new one of this company until the whole download has
// succeeded: its service ID is not acknowledged yet, and the service does not know its list ID. A company preference
// therefore records which of the service's items it is. The name would not do: it can be edited, and two copies of the
// company file can give the same name to different items.

class CCPayItem;
class OEPayrollItemMod;

bool StoreItemOrigin(const CCPayItem& item, const OEPayrollItemMod& origin); // returns false if the write fails
bool ItemCameFrom(const CCPayItem& item, const OEPayrollItemMod& origin);    // the caller checks a ReadWatch
