#pragma once
// For tests: everything of this folder that can be refused, forced or read back. The fixture resets it.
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

// What a transport in place of the network answers.
struct OETestReply {
    std::int32_t status = 200;
    std::vector<std::pair<std::string, std::string>> headers;
    std::vector<std::string> body;                  // in pieces
    std::function<void(std::size_t piece)> between; // runs after each piece but the last, with its number
    bool breaksOff = false;                         // after the last piece
    bool noConnection = false;                      // nothing of all this arrives
};

struct OETestHooks {
    bool noFactory = false;
    std::map<std::string, std::int32_t> refused; // creator, by name: null from this call on, counted from 1
    bool noNetRequest = false;
    bool notSecure = false;
    bool notVerifying = false;
    bool noTransactionID = false;
    std::string transactionID; // a fixed one

    // (aggregate, element) is required or not, whatever the table says.
    std::map<std::pair<OETagID, OETagID>, bool> required;

    // Each holds for the next call only.
    std::optional<OEBuildStatus> build;
    std::optional<OEParseStatus> parse;
    std::optional<OENetStatus> init;
    std::optional<OENetStatus> post;
    std::optional<OENetStatus> read;

    // In place of the network; gets address, header lines and body.
    std::function<OETestReply(const std::string&, const std::string&, const std::string&)> transport;

    bool record = false;              // keeps the two lists below; always when there is a transport
    std::vector<OETestPost> posts;    // also those that failed
    std::vector<OEOpCode> operations; // of the session callback, in order

    static OETestHooks& Get();
    static void Reset();
    static std::int32_t LiveObjects();  // OEDataObj
    static std::int32_t LiveRequests(); // OENetRequest

    std::map<std::string, std::int32_t> calls; // of the creators named in `refused`
};

#pragma GCC visibility pop
