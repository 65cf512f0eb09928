#include "app/service/pages.h"

#include "app/service/exchange.h"
#include "app/service/random.h"
#include "app/service/webserver.h"
#include "host/commandhub/arguments.h"
#include "host/corekit/text.h"

#include <algorithm>
#include <cctype>
#include <map>

namespace {

constexpr std::string_view confirmPath = "/pages/confirm";

constexpr std::string_view accountPaths[] = {
    "/pages/signup",     "/pages/account", "/pages/status",        "/pages/upgrade",
    "/pages/activation", "/pages/pin",     "/pages/authorisation", "/pages/surcharge",
};
// These describe features and offers. They are the same for every company.
constexpr std::string_view informationPaths[] = {
    "/pages/about/", "/pages/workers-compensation", "/pages/health", "/pages/labor-law"};

std::string Html(const std::string& tag, const std::string& text, const std::string& attributes = "") {
    return "<" + tag + attributes + ">" + Util::XMLEncode(text).str() + "</" + tag + ">\n";
}

WebReply PageOf(std::int32_t status, const std::string& content) {
    return {.status = status,
            .headers = {{"Cache-Control", "no-store"}},
            .body = "<!DOCTYPE html>\n<html><body>\n" + content + "</body></html>\n",
            .mediaType = "text/html; charset=utf-8"};
}

WebReply Refusal(std::int32_t status, const std::string& why) { return PageOf(status, Html("p", why)); }

// An address ends up in logs and histories.
bool HasPersonalData(const CArguments& query) {
    constexpr std::string_view personal[] = {"PSID", "EIN", "FID", "CoLegal", "VXAcctName", "Owner", "PaycheckDate"};
    Util::TString name, value;
    for (std::int32_t i = 0; query.GetArgument(i, &name, &value); ++i) {
        const auto begins = [&](std::string_view start) { return std::string_view(name).starts_with(start); };
        if (std::ranges::any_of(personal, begins)) return true;
    }
    return false;
}

PageWish WishOf(const CArguments& query, const CArguments& body) {
    PageWish wish;
    wish.action = query.GetString("DesiredAction").str();
    wish.hasServiceKey = query.GetString("ST") != "0";
    wish.subtype = query.GetString("Subtype").str();
    wish.userId = body.GetString("PSID").str();
    wish.employerId = body.GetString("EIN").str();
    std::erase(wish.employerId, '-');
    wish.legalName = body.GetString("CoLegalName").str();
    wish.payDate = body.GetString("PaycheckDate").str();
    return wish;
}

} // namespace

WebReply Pages::Respond(const WebRequest& request) {
    const std::lock_guard lock(m_service.Mutex());
    if (!m_service.IsSignedIn(request)) return Refusal(WebUnauthorized, "Sign in to see this page.");
    try {
        if (request.path == confirmPath) return Confirm(request);
        if (std::ranges::count(accountPaths, request.path) != 0) return ShowOffer(request);
    } catch (const std::exception& error) {
        return Refusal(WebServerError, error.what());
    }
    const auto begins = [&](std::string_view start) { return request.path.starts_with(start); };
    if (std::ranges::none_of(informationPaths, begins)) return Refusal(WebNotFound, "There is no such page.");
    return PageOf(HttpStatusOk, Html("p", "The local payroll service has no offers or descriptions to show."));
}

WebReply Pages::ShowOffer(const WebRequest& request) {
    constexpr std::size_t ticketDigits = 40, maxOffers = 64;
    const CArguments query(request.query);
    if (HasPersonalData(query)) return Refusal(WebBadRequest, "Personal data must not be sent in the address.");
    const PageWish wish = WishOf(query, CArguments(request.body));
    const PageText page = Describe(m_service.Folder(), wish);
    std::string content = Html("h1", page.heading);
    for (const std::string& paragraph : page.paragraphs) content += Html("p", paragraph);
    if (!page.link.empty()) {
        if (m_offers.size() == maxOffers) m_offers.pop_front();
        m_offers.push_back({RandomDigits(ticketDigits), wish});
        content += Html("a", page.link, " href=\"" + std::string(confirmPath) + "?" + m_offers.back().ticket + "\"");
    }
    return PageOf(HttpStatusOk, content);
}

WebReply Pages::Confirm(const WebRequest& request) {
    const auto offer = std::ranges::find(m_offers, request.query, &Offer::ticket);
    if (offer == m_offers.end()) return Refusal(WebBadRequest, "This link is no longer valid. Open the page again.");
    const PageWish wish = offer->wish;
    m_offers.erase(offer);
    WebReply reply = PageOf(WebSeeOther, Html("p", "Done."));
    reply.headers.emplace_back("Location", "vxw:payroll_page_result?" + CarryOut(m_service.Folder(), wish));
    if (m_service.faults.Next(Pass::Page) == Fault::Cut) reply.delivery = WebReply::Delivery::Cut;
    return reply;
}
