#pragma once
// The simulated faults that the bill-payment service and the e-file engine have in common.
#include "app/service/faults.h"
#include "app/service/webserver.h"

#include <optional>

// Returns a reply if the fault keeps the request from being taken.
inline std::optional<WebReply> ReplyInPlaceOfTaking(Fault fault) {
    switch (fault) {
    case Fault::Silence: return WebReply{.delivery = WebReply::Delivery::Silence};
    case Fault::Gateway: return WebReply{.status = WebUnavailable};
    case Fault::GatewayClient: return WebReply{.status = WebForbidden};
    case Fault::GatewayDown: return WebReply{.status = WebBadGateway};
    default: return {};
    }
}

inline WebReply Spoiled(WebReply reply, Fault fault) {
    if (fault == Fault::Several) reply.body += reply.body;
    if (fault == Fault::Cut) reply.delivery = WebReply::Delivery::Cut;
    if (fault == Fault::Endless) reply.delivery = WebReply::Delivery::Endless;
    return reply;
}
