#pragma once
// The payroll service names list records by their names. Before a download is applied every name in it is resolved to
// a record of the company file, if need be by asking the user; what was found is kept in these dictionaries, and all
// that applies the download takes its records from them.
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

// Names as the service sends them, without their protection, and record numbers.
class CDictOfxNameToVX {
public:
    std::int32_t LookUp(const OEString& name) const; // 0 = none
    // A name that is mapped to a record keeps it; one without a record can still get one.
    void Add(const OEString& name, std::int32_t record);
    void Clear() { m_records.clear(); }

private:
    std::map<std::string, std::int32_t, std::less<>> m_records;
};

struct OfxNameDictionaries {
    CDictOfxNameToVX names, accounts, classes, items, workersCompCodes;
};
OfxNameDictionaries& GetOfxNameDictionaries(); // those of the process

PAYROLL_API void VXPayOFXMapReset(); // empties them; at the start of every download of changes

// The object is positioned on the record that was found for the name, or on none.
void OfxNameToVXAccnt(CAccnt& account, const OEString& name);
void OfxNameToVXClass(CClass& payClass, const OEString& name);
void OfxNameToVXItem(CItem& item, const OEString& name);
void OfxNameToVXName(CName& record, const OEString& name);
void OfxNameToVXWCCode(CWorkersCompCode& code, const OEString& name);
