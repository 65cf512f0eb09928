#pragma once
// For tests: the calls of this folder that can be made to fail, overridden or inspected. The fixture resets the hooks.
#include "host/ofxmodel/codes.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

class OEFileRq;

struct OETestPost {
    std::string url;
    std::string headers; // as sent, each line with its line end
    std::string body;
    std::int16_t timeout = 0;
    std::string agent;

    std::unique_ptr<OEFileRq> Request() const; // null when the body can't be read
};

// The reply of a test transport that replaces the network.
struct OETestReply {
    std::int32_t status = 200;
    std::vector<std::pair<std::string, std::string>> headers;
    std::vector<std::string> body;                  // in pieces
    std::function<void(std::size_t piece)> between; // runs after each piece but the last, with its number
    bool breaksOff = false;                         // after the last piece
    bool noConnection = false;                      // no reply arrives at all
};

struct OETestHooks {
    bool noFactory = false;
    std::map<std::string, std::int32_t> refused; // by creator name: the first call (from 1) that returns null
    bool noNetRequest = false;
    bool notSecure = false;
    bool notVerifying = false;
    bool noTransactionID = false;
    std::string transactionID; // if set, used instead of a random ID

    // Overrides the table on whether (aggregate, element) is required.
    std::map<std::pair<OETagID, OETagID>, bool> required;

    // Each forces the result of the next call only.
    std::optional<OEBuildStatus> build;
    std::optional<OEParseStatus> parse;
    std::optional<OENetStatus> init;
    std::optional<OENetStatus> post;
    std::optional<OENetStatus> read;

    // Replaces the network; takes the URL, the header lines and the body.
    std::function<OETestReply(const std::string&, const std::string&, const std::string&)> transport;

    bool record = false;              // fills the two lists below; implied by a transport
    std::vector<OETestPost> posts;    // also those that failed
    std::vector<OEOpCode> operations; // of the session callback, in order

    static OETestHooks& Get();
    static void Reset();
    static std::int32_t LiveObjects();  // OEDataObj
    static std::int32_t LiveRequests(); // OENetRequest

    std::map<std::string, std::int32_t> calls; // of the creators named in `refused`
};

#pragma GCC visibility pop
