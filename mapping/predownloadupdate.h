#pragma once
// Inspects the changes in an update before they are applied.

class CPayrollServiceManager;
class OEPayrollUpdateData;

bool OfxUpdateDataUsesClasses(const OEPayrollUpdateData* data);

// Whether downloaded company information is applied. Without a token the company's own counts as newer, except in a
// recovery.
bool TakesCompanyInfo(const CPayrollServiceManager& manager);
