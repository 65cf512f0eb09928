#pragma once
// Inspects the changes in an update before they are applied.

class OEPayrollUpdateData;

bool OfxUpdateDataUsesClasses(const OEPayrollUpdateData* data);
