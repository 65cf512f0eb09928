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

// Writes an object and its descendants, without header lines. `masked` replaces secret values with x characters. A
// descendant without a known tag is left out, and the result is then false.
bool WriteObject(const OEDataObj& object, OEBuffer& out, OEBuildStringCrLfOpt lineEnd, bool masked);

#pragma GCC visibility pop
