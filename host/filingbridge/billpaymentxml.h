#pragma once
// The XML of the bill-payment service, for its client and for the local service. Amounts are in cents, dates are
// "YYYY-MM-DD".
//
//     <SendPayments><Sender/><Payment><Guid/><Date/><Payee/><Split/>...</Payment>...</SendPayments>
//     <VoidPayments><Sender/><Guid/>...</VoidPayments>
//     <Response><Accepted/><Error/>...<Fees><Fee/>...<NotRecovered><Guid/>...</NotRecovered></Fees></Response>
#include "host/corekit/text.h"
#include "host/windows/xml.h"

#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace billpayment {

inline constexpr char mediaType[] = "text/xml; charset=utf-8";
inline constexpr std::int64_t mostCents = 9'999'999'999; // of one bank transfer

inline std::string Group(const std::string& name, const std::string& elements) {
    return "<" + name + ">" + elements + "</" + name + ">";
}
inline std::string Field(const std::string& name, const std::string& text) {
    return Group(name, Util::XMLEncode(text).str());
}
inline std::string Field(const std::string& name, std::int64_t number) { return Group(name, std::to_string(number)); }

inline std::vector<XmlNode> Children(const XmlNode& parent, const char* name) {
    std::vector<XmlNode> found = parent ? parent.children() : std::vector<XmlNode>();
    std::erase_if(found, [&](const XmlNode& child) { return child.name() != name; });
    return found;
}

// Returns an empty node unless there is exactly one.
inline XmlNode Child(const XmlNode& parent, const char* name) {
    const std::vector<XmlNode> found = Children(parent, name);
    return found.size() == 1 ? found.front() : XmlNode();
}

inline std::string TextIn(const XmlNode& parent, const char* name) {
    const XmlNode child = Child(parent, name);
    return child ? child.text() : "";
}

// Returns nothing unless the element holds a number that fits the type.
template <class Number>
std::optional<Number> SignedNumberIn(const XmlNode& parent, const char* name) {
    const std::string text = TextIn(parent, name);
    Number number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return number;
}

// The same for a number that may not be negative.
template <class Number = std::int32_t>
std::optional<Number> NumberIn(const XmlNode& parent, const char* name) {
    const std::optional<Number> number = SignedNumberIn<Number>(parent, name);
    return number && *number >= Number{} ? number : std::nullopt;
}

// Whether the element holds a bank account that the local service accepts.
inline bool HasBankAccount(const XmlNode& node) {
    constexpr std::size_t routingDigits = 9;
    const std::string routing = TextIn(node, "RoutingNumber");
    return routing.size() == routingDigits && routing.find_first_not_of("0123456789") == routing.npos &&
           !TextIn(node, "AccountNumber").empty();
}

} // namespace billpayment
