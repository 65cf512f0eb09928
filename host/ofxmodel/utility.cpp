#include "host/ofxmodel/utility.h"

#include "host/ofxmodel/builder.h"
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/testhooks.h"
#include "host/windows/identifiers.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

namespace {

bool AllWantedPresent(const OEDataObj& object) {
    return ofx::HasRequired(object, &ofx::Aggregate::wanted) &&
           std::ranges::all_of(object.GetContent().children, [](const OEContent::Child& child) {
               return AllWantedPresent(*child.object);
           });
}

OEString ModeText(std::uint16_t mode) {
    constexpr const char* texts[] = {"", "Applied", "Active", "Terminated", "Verified"};
    return mode < std::size(texts) ? texts[mode] : "";
}

} // namespace

bool OEUtility::GenerateTransactionID(OEString& out) {
    const OETestHooks& hooks = OETestHooks::Get();
    if (hooks.noTransactionID) return false;
    out = hooks.transactionID.empty() ? NewUuidText() : hooks.transactionID;
    return true;
}

bool OEUtility::AllRequiredPresent(const OEFile* file) { return file && AllWantedPresent(*file); }

OEString OEUtility::ObjectToString(const OEDataObj* object) {
    if (!object) return {};
    OEBuffer text;
    WriteObject(*object, text, OELineEndLf, true);
    return OEString(text.View());
}

bool OEUtility::FindValue(const OEBuffer& text, OETagID element, std::uint32_t& offset, std::uint32_t& length) {
    const ofx::Element* const known = ofx::FindElement(element);
    if (!known) return false;
    const std::string_view all = text.View();
    const std::string tag = "<" + std::string(known->Name()) + ">";
    const std::size_t start = all.find(tag);
    if (start == all.npos) return false;
    const std::size_t from = start + tag.size();
    const std::size_t end = std::min(all.find_first_of("<\r\n", from), all.size());
    offset = static_cast<std::uint32_t>(from);
    length = static_cast<std::uint32_t>(end - from);
    return true;
}

const char* OETagDictionary::GetName(OETagID element) {
    const ofx::Element* const known = ofx::FindElement(element);
    return known ? known->name : "";
}

bool OETagDictionary::IsSecret(std::string_view name) {
    const ofx::Element* const known = ofx::FindElement(name);
    return known && known->secret;
}

OEString OEDataConversion::DateTimeToString(const OEDateTimeBase& date) {
    if (date.IsEmpty()) return {};
    char text[32];
    std::snprintf(text, sizeof text, "%02d/%02d/%04d", date.GetMonth(), date.GetDay(), date.GetFullYear());
    return text;
}

OEString OEPayrollDataConversion::DirectDepositModeToString(std::uint16_t mode) { return ModeText(mode); }

OEString OEPayrollDataConversion::TaxServiceModeToString(std::uint16_t mode) { return ModeText(mode); }
