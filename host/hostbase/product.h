#pragma once
// The installed product: its name and version, its settings files, and the tracking code that shows its web pages where
// a visitor came from.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

Util::TString GetVXDataIniFileName();  // the data settings file
Util::TString GetVXDebugIniFileName(); // the debug settings file
inline constexpr std::int32_t IniPayrollList = 9901;
inline constexpr std::int32_t IniCheckForPatches = 2;

// Returns a numbered value of the data settings file. Only the entry IniCheckForPatches of IniPayrollList exists.
Util::TString ReadIniString(std::int32_t list, std::int32_t entry, Util::TextView fallback);

void UtilGetProdName(Util::TString& out, bool, bool, bool);

struct CVXSysVersion {
    std::int32_t releaseKind = 4;
    std::int32_t major = 34;
    std::int32_t minor = 0;
    std::int32_t build = 0;
    Util::TString GetText() const; // "34.0"
};
CVXSysVersion GetCurrentSystemVersion();
void SetCurrentSystemVersion(const CVXSysVersion& version); // for tests

// A tracking code: the non-empty parts joined by "_", keeping only letters, digits and "_". A process has one current
// code.
class CTrackCode {
public:
    static void SetTrackCode(const Util::TString& a, const Util::TString& b, const Util::TString& c);
    static Util::TString GetTrackCode();
    static Util::TString CreateTrackCode(const Util::TString& a, const Util::TString& b, const Util::TString& c);
};

// The application's start-up parameters. Instance returns null if there are none.
class CAppParameters {
public:
    static CAppParameters* Instance();
    static void Set(const char* stratum); // null = none
    Util::TString GetStratumName() const { return m_stratum; }

private:
    Util::TString m_stratum;
};

#pragma GCC visibility pop
