#include "service/psmsg.h"

#include "host/commandhub/runner.h"
#include "host/corekit/files.h"
#include "host/corekit/folders.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/corekit/settingstext.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/application.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/taxtable.h"
#include "resources/texts/servicemessages.h"
#include "service/derozurirav.h"
#include "service/psmsgindex.h"

#include <algorithm>

namespace {

constexpr char indexFile[] = "PSMsg.dat";

std::string StatusFileName() {
    const std::string company = GlueFSSpecTag(GetDataFilename().str()).GetFileName();
    return company.substr(0, company.rfind('.')) + ".psm";
}

std::uint32_t StatusBit(FSFeature service) {
    switch (GetFeatureActivationStatus(service)) {
    case ESG_FS_INACTIVE: return PSMessageTag::No;
    case ESG_FS_APPLIED_FOR:
    case ESG_FS_VERIFIED: return PSMessageTag::Applied;
    case ESG_FS_ACTIVE: return PSMessageTag::Active;
    case ESG_FS_TERMINATED: return PSMessageTag::Terminated;
    default: return 0;
    }
}

// Returns the states in which the employees live or work, or nothing if they cannot be read.
std::optional<std::vector<VxEnumerations::StateType>> CompanyStates() {
    constexpr std::size_t maxStates = 53;
    VxEnumerations::StateType states[maxStates];
    std::int16_t count = 0;
    try {
        FindAllStatesLivedOrWorked(states, count);
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return std::nullopt;
    }
    Log::Trace("CMessageList:CheckStates() -> FindAllStatesLivedOrWorked :: m_stateList is updated with states.");
    return std::vector<VxEnumerations::StateType>(states, states + count);
}

std::int32_t CopyOut(const std::string& text, char* buffer, std::int32_t size, std::int32_t needed) {
    if (!buffer || size < needed) return needed;
    CopyText(buffer, static_cast<std::uint32_t>(size), text);
    return 0;
}

} // namespace

std::uint8_t CMessageList::m_DoNotCheckMessages = 0;

// --- loading

void CMessageList::Init() {
    using Util::ReDirectFile;
    m_folder = ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(ReDirectFile::Components).str() +
               "Components\\Payroll\\";
    m_statusPath = m_folder + StatusFileName();
    m_messages = ReadMessages(*ReadSettings(m_folder + indexFile), m_messageType);
    UpdateMsgStatus();
}

void CMessageList::UpdateMsgStatus() {
    if (m_statusPath.empty()) return;
    if (CreateNewFile(m_statusPath.c_str()) && !m_messages.empty()) SeedStatusFile();
    const auto status = ReadSettings(m_statusPath);
    for (PSMessageTag& message : m_messages) {
        ReadMarks(*status, message);
        message.uniqueID = static_cast<std::int32_t>(status->Number(message.section, "UniqueID", 0));
        message.displayIndex = PSMessageTag::noDisplayIndex;
    }
}

// The values are the defaults, so nothing is lost if another process has written first or the write fails.
void CMessageList::SeedStatusFile() const {
    const auto index = ReadSettings(m_folder + indexFile);
    const std::vector<std::string_view> sections = index->Sections(); // the first is the list of entries
    std::string content;
    for (std::size_t i = 1; i < sections.size(); ++i)
        content.append("[").append(sections[i]).append("]\nDeleted=N\nRead=N\nPresented=N\nUniqueID=0\n");
    FillEmptySettings(m_statusPath, content);
}

char (&CMessageList::GetStatusFilePath())[261] {
    CopyText(m_statusPathCopy, sizeof m_statusPathCopy, m_statusPath);
    return m_statusPathCopy;
}

const PSMessageTag& CMessageList::At(std::int32_t index) const {
    static const PSMessageTag blank;
    return Has(index) ? m_messages[static_cast<std::size_t>(index)] : blank;
}

PSMessageTag* CMessageList::Find(std::int32_t index) {
    return Has(index) ? &m_messages[static_cast<std::size_t>(index)] : nullptr;
}

// --- conditions

bool CMessageList::ShouldShowMessage(std::int32_t index, EnumFilterContext context) {
    return IsActive(index) && CheckVersion(index) && CheckTTNumber(index) && CheckStates(index) &&
           CheckDDStatus(index) && (context != FilterByTaxService || CheckTaxStatus(index)) &&
           (context != FilterByLundaService || CheckLundaStatus(index)) && CheckServiceLevel(index) &&
           CheckFeatureList(index);
}

bool CMessageList::IsActive(std::int32_t index) const {
    const PSMessageTag& message = At(index);
    return !message.deleted && DateInRange(GetSystemDate(), message.firstDate, message.lastDate);
}

bool CMessageList::CheckVersion(std::int32_t index) const {
    const PSMessageTag& message = At(index);
    const CVXSysVersion product = GetCurrentSystemVersion();
    const VersionTag running{product.major, product.minor};
    if (message.isVersionRange) return message.minVersion <= running && running <= message.maxVersion;
    return std::ranges::count(message.versions, running) != 0;
}

bool CMessageList::CheckTTNumber(std::int32_t index) const {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    const std::uint32_t number = table ? table->GetVersion() : 0;
    return Has(index) && At(index).minTaxTable <= number && number <= At(index).maxTaxTable;
}

bool CMessageList::CheckStates(std::int32_t index) {
    const PSMessageTag& message = At(index);
    if (message.allStates) return true;
    if (!m_stateList) m_stateList = CompanyStates();
    return m_stateList && std::ranges::find_first_of(message.states, *m_stateList) != message.states.end();
}

bool CMessageList::CheckDDStatus(std::int32_t index) const { return (At(index).ddService & StatusBit(FeatureDD)) != 0; }

bool CMessageList::CheckTaxStatus(std::int32_t index) const {
    return (At(index).taxService & StatusBit(FeatureTFP)) != 0;
}

bool CMessageList::CheckLundaStatus(std::int32_t index) const {
    const bool active =
        IsFeatureActivated(FeatureLUNLTD) || IsFeatureActivated(FeatureLUNUNLTD) || IsFeatureActivated(FeatureGENLUNDA);
    return (At(index).lundaService & (active ? PSMessageTag::Active : PSMessageTag::No)) != 0;
}

bool CMessageList::CheckServiceLevel(std::int32_t index) const {
    const std::int32_t level = At(index).serviceLevel;
    if (level == PSMessageTag::anyServiceLevel) return Has(index);
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    return record && record->GetEsAgreementSubType() == level;
}

bool CMessageList::CheckFeatureList(std::int32_t index) const {
    const PSMessageTag& message = At(index);
    if (message.features.empty()) return Has(index);
    return std::ranges::any_of(message.features, [&](const Util::TString& code) {
        const FSFeature feature = GetFeatureFromCode(code);
        return feature != FeatureNone && (message.featureStatus == PSMessageTag::anyFeatureStatus ||
                                          message.featureStatus == GetFeatureActivationStatus(feature));
    });
}

// --- contents

std::int32_t CMessageList::GetFileName(std::int32_t index, char* buffer, std::int32_t size) const {
    return Has(index) ? CopyOut(At(index).fileName, buffer, size, fileNameSize) : -1;
}

std::int32_t CMessageList::GetHeader(std::int32_t index, char* buffer, std::int32_t size) const {
    return Has(index) ? CopyOut(At(index).header, buffer, size, headerSize) : -1;
}

bool CMessageList::ShowMessage(std::int32_t index, bool check, EnumFilterContext context) {
    if (!Has(index) || (check && !ShouldShowMessage(index, context))) return false;
    CArguments arguments;
    arguments.PutString("url", m_folder + At(index).fileName);
    arguments.PutString("modal", "yes");
    arguments.PutString("title", ResourceText(text::ServiceMessageTitle));
    arguments.PutString("showExitBtn", "yes");
    return ExecuteCommand({"vxw:vxbrowser", arguments}) >= 0;
}

void CMessageList::DeleteExpiredMessages() {
    if (m_folder.empty()) return;
    for (const std::string& name : ReadExpiredFiles(*ReadSettings(m_folder + "PSDelMsg.dat")))
        Util::_VXDeleteFile((m_folder + name).c_str());
}

// --- marks

bool CMessageList::WriteStatus(const std::string& section, const char* key, const std::string& value) const {
    return _UtilWritePrivateProfileString(
        section.c_str(), key, value.c_str(), m_statusPath.c_str(), __FILE__, __LINE__);
}

const PSMessageTag& CMessageList::Refreshed(std::int32_t index) {
    if (PSMessageTag* const message = Find(index)) ReadMarks(*ReadSettings(m_statusPath), *message);
    return At(index);
}

bool CMessageList::Mark(std::int32_t index, const char* key, bool PSMessageTag::*flag) {
    PSMessageTag* const message = Find(index);
    if (!message || !WriteStatus(message->section, key, "Y")) return false;
    message->*flag = true;
    return true;
}

bool CMessageList::DeleteMessage(std::int32_t index, bool warn) {
    if (At(index).canDelete) return Mark(index, "Deleted", &PSMessageTag::deleted);
    if (warn && Has(index)) VXWarnMsgO({HERE}, ResourceText(text::MessageCannotBeDeleted));
    return false;
}

std::int32_t CMessageList::GetUnpresentedCount(EnumFilterContext context) {
    if (m_DoNotCheckMessages) return 0;
    const auto status = ReadSettings(m_statusPath);
    std::int32_t count = 0;
    for (std::int32_t index = 0; index < GetMessageCount(); ++index) {
        PSMessageTag& message = *Find(index);
        ReadMarks(*status, message);
        if (!message.presented && !message.read && ShouldShowMessage(index, context)) ++count;
    }
    return count;
}

// --- the host's own numbers

bool CMessageList::SetUniqueID(std::int32_t index, std::int32_t id) {
    PSMessageTag* const message = Find(index);
    if (!message) return false;
    const bool written = WriteStatus(message->section, "UniqueID", std::to_string(id));
    message->uniqueID = written ? id : 0;
    return written;
}

std::int32_t CMessageList::GetMessageIndex(std::int32_t uniqueID) const {
    const auto found = std::ranges::find(m_messages, uniqueID, &PSMessageTag::uniqueID);
    return found == m_messages.end() ? noSuchMessage : static_cast<std::int32_t>(found - m_messages.begin());
}

void CMessageList::SetDisplayIndex(std::int32_t index, std::int32_t displayIndex) {
    if (PSMessageTag* const message = Find(index)) message->displayIndex = displayIndex;
}

std::int32_t CMessageList::GetMessageIndexFromDisplayIndex(std::int32_t displayIndex) const {
    const auto found = std::ranges::find(m_messages, displayIndex, &PSMessageTag::displayIndex);
    return found == m_messages.end() ? 0 : static_cast<std::int32_t>(found - m_messages.begin());
}

// --- promotions

std::int32_t CPromoMessageList::GetUserMessageCount() {
    std::int32_t count = 0;
    for (std::int32_t index = 0; index < GetMessageCount(); ++index) {
        if (ShouldShowMessage(index, FilterByTaxService)) ++count;
    }
    return count;
}

std::int32_t CPromoMessageList::GetNextIndex() {
    const auto last =
        static_cast<std::int32_t>(_UtilGetPrivateProfileInt("General", "LastMsg", 0, m_statusPath.c_str()));
    const std::int32_t first = Has(last) ? last + 1 : 0;
    for (std::int32_t step = 0; step < GetMessageCount(); ++step) {
        const std::int32_t index = (first + step) % GetMessageCount();
        if (!ShouldShowMessage(index, FilterByTaxService)) continue;
        WriteStatus("General", "LastMsg", std::to_string(index)); // after a failure the promotion is only repeated
        return index;
    }
    Log::CheckFailed("GetUserMessageCount() > 0");
    return 0;
}

Util::TString CPromoMessageList::GetBrowserString(std::int32_t index) const {
    if (m_messageType == InfoMessage) Log::CheckFailed("m_messageType");
    if (m_messageType == InfoMessage || !Has(index)) return {};
    return "vxw:browser?url=" + m_folder + At(index).fileName + "&relativeURL=yes&showToolbar=no&modal=yes";
}

const StateReset stateReset([] { CMessageList::SetDoNotCheckMessages(0); });
