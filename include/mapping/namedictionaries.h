#pragma once
// The payroll service identifies list records by name. Before a download is applied, every name in it is resolved to a
// record of the company file, if necessary by asking the user. These dictionaries keep the results for the code that
// applies the download.
#include "api.h"
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <map>
#include <string>

class CAccnt;
class CClass;
class CItem;
class CName;
class CWorkersCompCode;

// Maps names, as the service sends them but unwrapped, to record numbers.
class CDictOfxNameToVX {
public:
    std::int32_t LookUp(const OEString& name) const; // 0 = none
    bool Contains(const OEString& name) const;       // also if it has no record
    // A name that is mapped to a record keeps it; one without a record can still get one.
    void Add(const OEString& name, std::int32_t record);

private:
    std::map<std::string, std::int32_t, std::less<>> m_pDictEntryList;
};

struct OfxNameDictionaries {
    CDictOfxNameToVX names, accounts, classes, items, workersCompCodes;
};
OfxNameDictionaries& GetOfxNameDictionaries(); // the process-wide dictionaries

PAYROLL_API void VXPayOFXMapReset(); // empties the dictionaries; called at the start of every download

// These position the object on the record that was found for the name, or on none.
void OfxNameToVXAccnt(CAccnt& account, const OEString& name);
void OfxNameToVXClass(CClass& payClass, const OEString& name);
void OfxNameToVXItem(CItem& item, const OEString& name);
void OfxNameToVXName(CName& record, const OEString& name);
void OfxNameToVXWCCode(CWorkersCompCode& code, const OEString& name);
