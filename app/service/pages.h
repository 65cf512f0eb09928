#pragma once
// The service's web pages, below /pages/. A page shows what an action would do, and only its confirming link does it.
// That link's response redirects to "vxw:payroll_page_result?" with what the company must store. Nothing is shown or
// changed without the signed-in user's authorization.
#include "app/service/pageactions.h"

#include <deque>
#include <string>

class Exchange;
struct WebReply;
struct WebRequest;

class Pages {
public:
    explicit Pages(Exchange& service) : m_service(service) {}

    WebReply Respond(const WebRequest& request);

private:
    // A confirming link holds only a random ticket, so no other site can make one up. It can be used once.
    struct Offer {
        std::string ticket;
        PageWish wish;
    };

    WebReply ShowOffer(const WebRequest& request);
    WebReply Confirm(const WebRequest& request);

    Exchange& m_service;
    std::deque<Offer> m_offers; // the latest ones
};
