#pragma once
// The e-file engine and the agencies behind it. It takes each payment and filing once, and returns every response above
// the company's token. An agency acknowledges a submission after a day, unless it has been told to decide before.
// It refuses to pay or file for a period again while the company lacks the response to the earlier submission, as
// happens with a restored backup.
// A company is known by its service key. Its first sign-in at an agency, and the first after a reset of its PIN, sets
// the user and password there.
#include <string>

class Exchange;
struct WebReply;
struct WebRequest;

inline constexpr char eFileKeyDetail[] = "e-file key"; // the account's detail that holds the service key

WebReply RespondToEFileRequest(Exchange& service, const WebRequest& request);

// Has an agency, or each one for "", decide on the company's submissions that wait.
void DecideForAgency(const Exchange& service, const std::string& userId, const std::string& agency, bool acknowledge);
// One line for each submission: type, client ID, agency, cents and status.
std::string ListEFileHoldings(const std::string& folder, const std::string& userId);
