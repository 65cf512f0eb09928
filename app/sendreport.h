#pragma once
// What the steps print before, during and after a send. `company` is the name that the user gave.
#include "app/host/deposits.h"
#include "app/host/latepayroll.h"
#include "app/host/sendcenter.h"

#include <string>
#include <vector>

class Connection;

// Prints the Send Center's texts as they come, each followed by an empty line.
class TextPrinter {
public:
    // `mayRepeat`: the service may have the payroll already, and then withdraws nothing for it now.
    explicit TextPrinter(bool mayRepeat = false) : m_mayRepeat(mayRepeat) {}
    void operator()(const host::SendReport::Text& text);

private:
    std::string m_request;
    bool m_mayRepeat;
};

// Prints why the exchange was held back or its sign-on refused, if it was.
void PrintObstacle(const host::SendReport& report);
void PrintServiceHadMorePayroll(const char* next); // what the user can do after a check
void PrintCheckFirst(const char* next);            // the same after the library has told the user
void PrintRenewal(const host::Payrolls& late, const host::Renewal& renewal);

void PrintVoidedTooLate(const std::vector<host::UnpaidDeposit>& deposits);
void PrintDeposits(const std::vector<host::UnpaidDeposit>& deposits);
// For a company that has just left its service, or has ended direct deposit: what was waiting before. If only direct
// deposit has ended, it keeps its marks and is sent when direct deposit is active again.
void PrintWaitingDeposits(const host::WaitingDeposits& waiting);
void PrintServiceLeft(const host::WaitingDeposits& waiting); // the same after a sentence that says so
// For a company that has left its service, and so no longer knows which of its deposits the service has.
void ReportDepositsStillPaid();

void PrintHoldings(const Connection& connection);
void PrintNothingToSend(const std::string& company);
void PrintWhoPaysTaxes(); // before and after the start of the tax service, which must be active

// These print what a send has left, and return whether there is any.
bool ReportUnmarkedPayroll(); // the newest one, if the service was never meant to get it
bool ReportTooOld(const std::string& company);
bool ReportHeldBackDeposits(); // until direct deposit is active again
bool ReportUnpaidDeposits(const std::string& company);
