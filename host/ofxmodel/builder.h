#pragma once
// Writes a file of objects as OFX text: header lines, an empty line, then one line for each tag or value.
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/codes.h"

#include <cstdint>

#pragma GCC visibility push(default)

class OEDataObj;
class OEFile;

class OEBuilder {
public:
    explicit OEBuilder(OEBuildStringCrLfOpt lineEnd = OELineEndLf, std::int32_t unused = 0);
    virtual ~OEBuilder();
    OEBuildStatus Build(OEFile* file, OEBuffer* out); // appends

private:
    OEBuildStringCrLfOpt m_lineEnd;
};

class OEPayrollBuilder : public OEBuilder {
public:
    OEPayrollBuilder() : OEBuilder(OELineEndLf, 0) {}
};

// One object and everything below it, without header lines; masked = secret values as x characters. False when an
// object below has no known tag; it is left out.
bool WriteObject(const OEDataObj& object, OEBuffer& out, OEBuildStringCrLfOpt lineEnd, bool masked);

#pragma GCC visibility pop
