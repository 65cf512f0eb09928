/*
 * Keeps the blocks of a file as children of the file object, which owns an appended request or
 * response and deletes it with itself. Appending files a block as a list entry under its own tag,
 * and the index getters count over all children in key order.
 */
#pragma once
// An OFX file as objects: header values and one request or response for each OFX block.
#include "host/ofxmodel/objects.h"

#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

class OEFile : public OEDataObj {
public:
    static constexpr const char* DefaultData = "OFXSGML";
    static constexpr const char* DefaultCharset = "1252";

    void SetHeader(const char* name, const char* value); // kept in the order given
    const std::vector<std::pair<std::string, std::string>>& GetHeaders() const { return m_headers; }

protected:
    OEFile();
    ~OEFile() override;

private:
    std::vector<std::pair<std::string, std::string>> m_headers;
};

class OEFileRq : public OEFile {
public:
    OEFileRq();
    ~OEFileRq() override;
    void AppendRequest(OERequest* request) { AddAny(request); }
    std::uint32_t GetNumberOfRequest() const { return NumAny(); }
    // The cast is unchecked, so a child that is not a request must not get into this file. An
    // index past the end gives null.
    OERequest* GetRequest(std::uint32_t index) const { return static_cast<OERequest*>(AnyOf(index)); }
};

class OEFileRs : public OEFile {
public:
    OEFileRs();
    ~OEFileRs() override;
    void AppendResponse(OEResponse* response) { AddAny(response); }
    std::uint32_t GetNumberOfResponse() const { return NumAny(); }
    OEResponse* GetResponse(std::uint32_t index) const { return static_cast<OEResponse*>(AnyOf(index)); }
};

#pragma GCC visibility pop
