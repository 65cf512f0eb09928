#include "host/corekit/status.h"

#include "host/corekit/log.h"
#include "host/small/statereset.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace Util {

struct Status::Details {
    TString message;
    std::vector<std::pair<std::string, boost::any>> attributes;

    const boost::any* Find(std::string_view name) const {
        for (const auto& [known, value] : attributes)
            if (std::string_view(known) == name) return &value; // without the view, TString's operator fits as well
        return nullptr;
    }
};

namespace {

std::string ToText(const boost::any& value) {
    if (const auto* number = boost::any_cast<std::int64_t>(&value)) return std::to_string(*number);
    if (const auto* number = boost::any_cast<std::int32_t>(&value)) return std::to_string(*number);
    if (const auto* truth = boost::any_cast<bool>(&value)) return *truth ? "true" : "false";
    if (const auto* text = boost::any_cast<TString>(&value)) return *text;
    return {}; // other types are available only through GetAttribute
}

} // namespace

Status::Details& Status::OwnDetails() {
    if (!m_details) m_details = std::make_shared<Details>();
    else if (m_details.use_count() > 1) m_details = std::make_shared<Details>(*m_details);
    return *m_details;
}

void Status::SetMessage(const TString& message) { OwnDetails().message = message; }

void Status::SetAttribute(const char* name, const boost::any& value) {
    auto& attributes = OwnDetails().attributes;
    const std::string key = name ? name : "";
    const auto known = std::find_if(
        attributes.begin(), attributes.end(), [&key](const auto& attribute) { return attribute.first == key; });
    if (known != attributes.end()) known->second = value;
    else attributes.emplace_back(key, value);
}

boost::any Status::GetAttribute(const char* name) const {
    const boost::any* value = m_details && name ? m_details->Find(name) : nullptr;
    return value ? *value : boost::any();
}

bool Status::GetBoolAttribute(const char* name) const {
    const boost::any value = GetAttribute(name);
    const bool* truth = boost::any_cast<bool>(&value);
    return truth && *truth;
}

TString Status::GetStatusMessage() const {
    if (!m_details) return {};
    std::string_view rest = m_details->message;
    if (m_details->attributes.empty() || rest.find('%') == std::string_view::npos) return m_details->message;
    std::string out;
    for (std::size_t start; (start = rest.find('%')) != std::string_view::npos;) {
        const std::size_t end = rest.find('%', start + 1);
        if (end == std::string_view::npos) break;
        const boost::any* value = m_details->Find(rest.substr(start + 1, end - start - 1));
        out += rest.substr(0, value ? start : end); // a lone "%" may precede the one that opens a name
        if (value) out += ToText(*value);
        rest.remove_prefix(value ? end + 1 : end);
    }
    return TString(out.append(rest));
}

StatusHistory& GetStatusHistory() {
    static StatusHistory& history = *new StatusHistory;
    return history;
}

void LocalOps::ReportStatus(const Status& status) const {
    GetStatusHistory().SetLastStatus(status);
    if (status.Succeeded()) return;
    const TString message = status.GetStatusMessage();
    Log::Error({message.IsEmpty() ? "Status %d" : "Status %d: %s", m_place}, status.GetCode(), message);
}

} // namespace Util

const StateReset stateReset([] { Util::GetStatusHistory() = {}; });
