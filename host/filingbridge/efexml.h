#pragma once
// The XML of the e-file engine, for its client and for the local service. Amounts are in cents, dates are
// "YYYY-MM-DD", and a form's bytes are hexadecimal.
//
//     <EFileRequest><Type/><Token/><Sender/><SignIn/><Payment/><Filing/></EFileRequest>
//     <EFileReply><LastToken/><Response/>...</EFileReply>
//     <EFileReply><Refused><Code/><Message/></Refused></EFileReply>
//
// A response repeats what its submission paid and filed, except for W-2 forms:
//
//     <Paid><Rules/><Start/><End/><Date/><Part><Item/><Amount/></Part>...</Paid><Filed><Rules/><Start/><End/></Filed>
//
// A company's tokens count from 1 without gaps, so a client can tell whether a reply is complete.
#include "host/filingbridge/billpaymentxml.h"

namespace efexml {

using billpayment::Child;
using billpayment::Children;
using billpayment::Field;
using billpayment::Group;
using billpayment::mediaType;
using billpayment::NumberIn;
using billpayment::TextIn;

inline constexpr char path[] = "/efile/engine";

// Why a request was refused. Nothing of it has been stored.
enum class Refusal : std::int32_t { BadValue = 100, NotSubscribed = 101, SignIn = 102, Conflict = 103, Token = 104 };

// The amount of one payroll item is negative if too much of it was paid before.
inline std::optional<std::int64_t> AmountOfPart(const XmlNode& part) {
    const auto cents = billpayment::SignedNumberIn<std::int64_t>(part, "Amount");
    return cents && *cents >= -billpayment::mostCents && *cents <= billpayment::mostCents ? cents : std::nullopt;
}

} // namespace efexml
