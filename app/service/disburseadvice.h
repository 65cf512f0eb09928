#pragma once
// Checks the disburse advices of an upload against the paychecks and transactions that it carries. The service pays
// the taxes that an advice names, so it accepts none that it cannot reproduce to the cent.
//
// Only the total and the current amounts are checked. The quarter and the year include paychecks that were never sent.

class Account;
class Judge;
class OEPayrollRq;

// Throws a Refusal for a wrong advice. Call this after the upload's payroll items are stored and before its paychecks
// are.
void CheckDisburseAdvices(const OEPayrollRq& upload, Account& account, Judge& judge);
// The same for a first upload. Call this after all of it is stored.
void CheckFirstUploadAdvices(const OEPayrollRq& upload, Account& account, Judge& judge);
