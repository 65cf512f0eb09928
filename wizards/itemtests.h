#pragma once
// Which taxes the checkup verifies and corrects, besides the self-adjusting ones.

class CCPayItem;

// Whether the tax's wage base is corrected: self-adjusting taxes and withholding, if the tax table can compute them.
bool IsWageBaseTaxItem(const CCPayItem& item);
// Whether the item is Washington's paid family and medical leave, and its checkup is switched on.
bool IsWapfmlCheckupItem(const CCPayItem& item);
// Whether the tax is verified. Withholding is not: it depends on how often the employee is paid.
bool IsVerifiedTax(const CCPayItem& item);
