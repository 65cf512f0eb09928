#pragma once
// What the clients of the account service share: its remote switches, and the values in its replies.
#include "host/corekit/text.h"
#include "webservices/soaprequesthandler.h"

#include <string>

namespace ews {

inline constexpr char switchSection[] = "PayrollAutoEnableCrewlane";

// Paths below an operation's response.
inline constexpr char responseCode[] = "ResponseStatus/Code";
inline constexpr char realmId[] = "CompanyResponse/RealmId";
inline constexpr char pinExists[] = "CompanyResponse/PinExists";
inline constexpr char srkStatus[] = "ServicesResponse/StubrookResponse/Status";
inline constexpr char cloudStatus[] = "ServicesResponse/CloudV2Response/Status";

inline Util::TString QueryValue(SoapRequestHandler& reply, const std::string& path) {
    return reply.GetValue("//S:Envelope/S:Body/ns2:Query_AccountResponse/QueryAccountResponse/" + path);
}

// Statuses and realm IDs are compared without regard to case.
inline bool Matches(Util::TextView one, Util::TextView other) {
    return Util::CompareStrings(one, other, Util::CaseIgnored) == 0;
}

} // namespace ews
