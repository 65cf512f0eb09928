#pragma once
// Which payroll transactions are recent enough for an upload.

class DQEWrapper;

// Adds the condition to a query. A first upload has all transactions from January 1 of last year on.
void SelectRecentEnough(DQEWrapper& query, bool firstUpload = false);
