#pragma once
// An address in curl's parser, for the files of this folder.
#include <curl/curl.h>

#include <memory>
#include <string>

class CurlAddress {
public:
    // Parses an address; a relative one is resolved against the address that is already held.
    bool Set(const std::string& address) {
        constexpr unsigned int flags = CURLU_URLENCODE | CURLU_ALLOW_SPACE; // newer versions refuse a blank without it
        return m_handle && curl_url_set(m_handle.get(), CURLUPART_URL, address.c_str(), flags) == CURLUE_OK;
    }
    bool SetHttps(const std::string& address) { return Set(address) && Part(CURLUPART_SCHEME) == "https"; }

    // Returns "" for a part that the address lacks.
    std::string Part(CURLUPart part, unsigned int flags = 0) const {
        char* text = nullptr;
        if (curl_url_get(m_handle.get(), part, &text, flags) != CURLUE_OK) return {};
        std::string value = text;
        curl_free(text);
        return value;
    }

private:
    std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> m_handle{curl_url(), curl_url_cleanup};
};
