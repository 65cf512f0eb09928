#pragma once
// Finds the records of one kind in a download, by list ID or by service ID. A list ID names a record of the company
// file and of every copy of that file. A service ID proves less: two copies assign the same ones to different records.
#include "foundation/ofxtext.h"
#include "host/ofxmodel/objects.h"

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

class TargType;

// These return 0 if the modification has no valid service ID.
std::uint32_t ServiceIDOf(const OEEmployeeMod& employee);
std::uint32_t ServiceIDOf(const OEPayrollItemMod& item);
std::uint32_t ServiceIDOf(const OEPayCheckMod& paycheck);
std::uint32_t ServiceIDOf(const OEPayrollTxMod& transaction);

template <class Mod>
class DownloadIndex {
public:
    explicit DownloadIndex(const OEPayrollUpdateData& data);

    bool IsEmpty() const { return m_byServiceID.empty(); }
    // These return the first modification with that ID, or null.
    const Mod* WithListID(const std::string& id) const { return Find(m_byListID, id); }
    const Mod* WithServiceID(std::uint32_t id) const { return Find(m_byServiceID, id); }

private:
    static const Mod* Find(const auto& map, const auto& id) {
        const auto found = map.find(id);
        return found == map.end() ? nullptr : found->second;
    }

    std::unordered_map<std::string, const Mod*> m_byListID;
    std::unordered_map<std::uint32_t, const Mod*> m_byServiceID;
};

// What a download shows about a transaction that waits to be sent. If neither member is set, it shows nothing.
template <class Mod>
struct DownloadMatch {
    const Mod* same = nullptr; // the service has this transaction, possibly under another ID
    bool idIsTaken = false;    // the service has another transaction under its ID
};
// `own` is the main line of the transaction.
DownloadMatch<OEPayCheckMod> FindInDownload(const DownloadIndex<OEPayCheckMod>& download, const TargType& own);
DownloadMatch<OEPayrollTxMod> FindInDownload(const DownloadIndex<OEPayrollTxMod>& download, const TargType& own);

// Returns the main lines of the waiting paychecks, or of the other waiting payroll transactions, in the order of their
// IDs. The caller must check a ReadWatch.
std::vector<std::uint32_t> WaitingLines(bool paychecks);
// The same for the paychecks that were taken out of the send before the service got them, and whose IDs it may use.
std::vector<std::uint32_t> WithheldPaycheckLines();
