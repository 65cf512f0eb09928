#pragma once
// Helper functions on whole OFX objects and texts.
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/datetime.h"
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <string_view>

#pragma GCC visibility push(default)

class OEDataObj;
class OEFile;

class OEUtility {
public:
    static bool GenerateTransactionID(OEString& out); // a new GUID text
    // Checks, through the whole tree, the elements that a file needs in order to be sent or accepted.
    static bool AllRequiredPresent(const OEFile* file);
    // The OFX text of an object or a file, secrets as x characters: for logs and messages.
    static OEString ObjectToString(const OEDataObj* object);
    // Finds the first value of an element in a built text.
    static bool FindValue(const OEBuffer& text, OETagID element, std::uint32_t& offset, std::uint32_t& length);
};

class OETagDictionary {
public:
    static const char* GetName(OETagID element); // "" when unknown
    static bool IsSecret(std::string_view name); // its value must not be shown
};

// Values as the reports show them.
class OEDataConversion {
public:
    static OEString DateTimeToString(const OEDateTimeBase& date); // MM/DD/YYYY, "" when empty
};

class OEPayrollDataConversion {
public:
    static OEString DirectDepositModeToString(std::uint16_t mode); // "" = no status to show
    static OEString TaxServiceModeToString(std::uint16_t mode);
};

#pragma GCC visibility pop
