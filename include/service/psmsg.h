#pragma once
// Messages and promotions of the payroll service. The payroll update channel delivers their pages and an index file,
// "PSMsg.dat", which says to whom and when each applies. What the user has seen, read or deleted is kept in a status
// file for each company, which several lists and processes may share.
//
// A message is identified by its index, from 0. With any other index a function changes nothing and returns false, 0 or
// an empty value.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

enum EnumMessageType : std::int32_t {
    InfoMessage = 0,
    PromoMessage = 1,
    AnyMessage = 2, // for a list: all types; for a message: another type
};

// The service whose status is checked in addition to that of direct deposit. Any other value checks neither.
enum EnumFilterContext : std::int32_t { FilterByTaxService = 0, FilterByLundaService = 1 };

struct VersionTag {
    std::int32_t major = 0;
    std::int32_t minor = 0;
    auto operator<=>(const VersionTag&) const = default;
};

struct PSMessageTag {
    // The statuses of a service for which a message is meant.
    enum ServiceBit : std::uint32_t { No = 1, Applied = 2, Active = 4, Terminated = 8, Any = 15 };
    static constexpr std::int32_t anyFeatureStatus = -1, anyServiceLevel = 0, noDisplayIndex = -1;

    std::string section; // in the index file and in the status file
    EnumMessageType type = AnyMessage;
    std::string fileName;
    std::string header;
    bool canDelete = false;

    // --- conditions
    bool isVersionRange = false;
    VersionTag minVersion, maxVersion;
    std::vector<VersionTag> versions; // if there is no range
    std::vector<Util::TString> features;
    std::int32_t featureStatus = anyFeatureStatus;
    std::int32_t serviceLevel = anyServiceLevel; // an agreement subtype
    std::uint32_t taxService = 0, ddService = 0, lundaService = 0;
    DateType32 firstDate, lastDate;
    bool allStates = false;
    std::vector<VxEnumerations::StateType> states;
    std::uint32_t minTaxTable = 0, maxTaxTable = 0;

    // --- set by the host
    bool deleted = false, read = false, presented = false;
    std::int32_t uniqueID = 0;
    std::int32_t displayIndex = noDisplayIndex; // not stored
};

class PAYROLL_API CMessageList {
public:
    static constexpr std::int32_t fileNameSize = 16, headerSize = 257, noSuchMessage = 0x7fffffff;

    CMessageList() = default; // of type InfoMessage, and empty until Init
    explicit CMessageList(EnumMessageType type) : m_messageType(type) { Init(); }

    void Init();            // loads the messages; one whose definition is incomplete is left out
    void UpdateMsgStatus(); // creates the status file if it is missing, reads it, and clears the display indexes
    std::int32_t GetMessageCount() const { return static_cast<std::int32_t>(m_messages.size()); }
    char (&GetStatusFilePath())[261]; // a copy, truncated to fit

    // --- whether a message applies to the open company today
    bool ShouldShowMessage(std::int32_t index, EnumFilterContext context);
    bool IsActive(std::int32_t index) const; // current and not deleted
    bool CheckVersion(std::int32_t index) const;
    bool CheckTTNumber(std::int32_t index) const;
    bool CheckStates(std::int32_t index);
    bool CheckDDStatus(std::int32_t index) const;
    bool CheckTaxStatus(std::int32_t index) const;
    bool CheckLundaStatus(std::int32_t index) const;
    bool CheckServiceLevel(std::int32_t index) const;
    bool CheckFeatureList(std::int32_t index) const;
    bool CheckPermissions(std::int32_t) const { return false; }
    bool CheckProduct(std::int32_t) const { return false; }

    // --- contents. The buffer overloads return 0, or the size that they need, or -1 for a bad index.
    DateType32 GetFirstDate(std::int32_t index) const { return At(index).firstDate; }
    DateType32 GetLastDate(std::int32_t index) const { return At(index).lastDate; }
    std::int32_t GetFileName(std::int32_t index, char* buffer, std::int32_t size) const;
    std::int32_t GetHeader(std::int32_t index, char* buffer, std::int32_t size) const;
    Util::TString GetHeader(std::int32_t index) const { return At(index).header; }
    // Opens the message's page, with `check` only if the message applies. The caller sets the marks.
    bool ShowMessage(std::int32_t index, bool check, EnumFilterContext context);

    // --- marks. These use the status file each time; the setters return false if it could not be written.
    bool HasBeenPresented(std::int32_t index) { return Refreshed(index).presented; }
    bool HasBeenRead(std::int32_t index) { return Refreshed(index).read; }
    bool MarkAsPresented(std::int32_t index) { return Mark(index, "Presented", &PSMessageTag::presented); }
    bool MarkAsRead(std::int32_t index) { return Mark(index, "Read", &PSMessageTag::read); }
    bool DeleteMessage(std::int32_t index, bool warn); // `warn` tells the user if it may not be deleted
    // Counts the messages that apply and were neither presented nor read; 0 while counting is suspended.
    std::int32_t GetUnpresentedCount(EnumFilterContext context);
    static void SetDoNotCheckMessages(std::uint8_t suspend) { m_DoNotCheckMessages = suspend; }
    static std::uint8_t m_DoNotCheckMessages;

    // --- the host's own numbers for a message
    std::int32_t GetUniqueID(std::int32_t index) const { return At(index).uniqueID; }
    bool SetUniqueID(std::int32_t index, std::int32_t id);
    std::int32_t GetMessageIndex(std::int32_t uniqueID) const; // noSuchMessage if there is none
    std::int32_t GetDisplayIndex(std::int32_t index) const { return At(index).displayIndex; } // -1 if not set
    void SetDisplayIndex(std::int32_t index, std::int32_t displayIndex);
    std::int32_t GetMessageIndexFromDisplayIndex(std::int32_t displayIndex) const; // 0 if there is none

    void DeleteExpiredMessages(); // deletes the page files that "PSDelMsg.dat" lists

protected:
    bool Has(std::int32_t index) const { return index >= 0 && index < GetMessageCount(); }
    const PSMessageTag& At(std::int32_t index) const; // a blank message for a bad index
    bool WriteStatus(const std::string& section, const char* key, const std::string& value) const;

    std::string m_folder; // these two are empty until Init
    std::string m_statusPath;
    EnumMessageType m_messageType = InfoMessage;

private:
    PSMessageTag* Find(std::int32_t index);
    const PSMessageTag& Refreshed(std::int32_t index);
    bool Mark(std::int32_t index, const char* key, bool PSMessageTag::*flag);
    void SeedStatusFile() const;

    std::vector<PSMessageTag> m_messages;
    std::optional<std::vector<VxEnumerations::StateType>> m_stateList; // the company's; read on first use
    char m_statusPathCopy[261] = {};
};

// The promotions, which are shown in turn.
class PAYROLL_API CPromoMessageList : public CMessageList {
public:
    CPromoMessageList() { m_messageType = PromoMessage; } // empty until Init

    std::int32_t GetUserMessageCount();                       // those that apply
    std::int32_t GetNextIndex();                              // the one to show now; at least one must apply
    Util::TString GetBrowserString(std::int32_t index) const; // the command that shows it
};

// Suspends the counting of unseen messages for a scope. It does not nest.
class PAYROLL_API PrepCMessageList {
public:
    PrepCMessageList() { CMessageList::SetDoNotCheckMessages(1); }
    ~PrepCMessageList() { CMessageList::SetDoNotCheckMessages(0); }
};
