#pragma once
// Inspects the changes in an update before they are applied.

class CPayrollServiceManager;
class OEPayrollUpdateData;

// Whether the parts of the update that this company takes name a class.
bool OfxUpdateDataUsesClasses(const OEPayrollUpdateData* data, const CPayrollServiceManager& manager);

// Whether downloaded company information is applied. Without a token the company's own counts as newer, except in a
// recovery.
bool TakesCompanyInfo(const CPayrollServiceManager& manager);
