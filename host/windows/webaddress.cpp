/*
 * Parses addresses with libcurl's URL parser and returns an empty text or the unchanged link when
 * that fails.
 */
#include "host/windows/webaddress.h"

#include "host/windows/characters.h"
#include "host/windows/curladdress.h"

std::string HttpsHostOf(const std::string& address) {
    CurlAddress parsed;
    if (!parsed.SetHttps(address)) return {};
    return LowerCase(parsed.Part(CURLUPART_HOST));
}

std::string HttpsServerOf(const std::string& address) {
    CurlAddress parsed;
    if (!parsed.SetHttps(address)) return {};
    return HttpsHostOf(address) + ":" + parsed.Part(CURLUPART_PORT, CURLU_DEFAULT_PORT);
}

std::string ResolveLink(const std::string& base, const std::string& link) {
    // A colon marks a scheme only before any slash, question mark or hash: "mailto:x" has one,
    // "a/b:c" is relative.
    const std::size_t end = link.find_first_of(":/?#");
    if (end != link.npos && link[end] == ':') return link; // it has a scheme of its own
    CurlAddress parsed;
    return parsed.SetHttps(base) && parsed.Set(link) ? parsed.Part(CURLUPART_URL) : link;
}
