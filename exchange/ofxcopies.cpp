#include "exchange/ofxcopies.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/format.h"
#include "host/dialogkit/form.h"
#include "host/hostbase/clocktime.h"
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/object.h"
#include "host/ofxmodel/utility.h"
#include "host/recordstore/element.h"
#include "host/wageassets/resources.h"
#include "host/windows/paths.h"
#include "resources/forms.h"
#include "service/putils.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <string_view>
#include <utility>

namespace {

constexpr std::int32_t viewLimit = 32000;

bool StartsWithDigit(std::string_view text) { return !text.empty() && text[0] >= '0' && text[0] <= '9'; }

// Keeps only letters, digits and "-". The text comes from the company file or the service and must not change the path.
std::string ForFileName(std::string text) {
    std::erase_if(text, [](char at) {
        const bool letter = (at >= 'a' && at <= 'z') || (at >= 'A' && at <= 'Z');
        return !letter && !(at >= '0' && at <= '9') && at != '-';
    });
    return text;
}

std::string CopyName(const char* start) {
    const std::string user = GetPsid();
    const std::string token = GetPPayrollDynPrefs()->GetWendraToken().str();
    return start + (StartsWithDigit(user) ? ForFileName(user) : "0") + "_" +
           (StartsWithDigit(token) ? ForFileName(token) : "0") +
           Util::FormatText("_%03u.txt", GetVXSystemTime() % 1000);
}

// --- secrets

// Returns the range of the value whose start tag ends at `from`. A value ends at its end tag or at the end of its line;
// a value with nested tags always has an end tag.
std::pair<std::size_t, std::size_t> ValueAt(std::string_view text, std::string_view name, std::size_t from) {
    const std::size_t end = std::min(text.find_first_of("<\r\n", from), text.size());
    if (end > from) return {from, end};
    const std::size_t own = text.find("</" + std::string(name) + ">", from);
    return {from, own == text.npos ? end : own};
}

// Calls `replace` for every secret value and substitutes the result.
template <class Replace>
std::string ReplaceSecrets(std::string_view text, Replace replace) {
    std::string out;
    std::size_t done = 0;
    for (std::size_t start = text.find('<'); start != text.npos; start = text.find('<', start + 1)) {
        const std::size_t close = text.find('>', start);
        if (close == text.npos) break;
        const std::string_view name = text.substr(start + 1, close - start - 1);
        if (start < done || !OETagDictionary::IsSecret(name)) continue;
        const auto [from, to] = ValueAt(text, name, close + 1);
        out += text.substr(done, from - done);
        if (from < to) out += replace(name, std::string(text.substr(from, to - from)));
        done = to;
    }
    return out += text.substr(done);
}

// A text with its secrets masked, which can be unmasked again. The PIN's mask has the PIN's length; the other masks are
// numbered, so that each value is restored in the right place however the text was edited.
class MaskedText {
public:
    explicit MaskedText(std::string_view text) {
        m_text = ReplaceSecrets(text, [this](std::string_view name, std::string value) {
            const bool isPin = name == OETagDictionary::GetName(OE_ID_USERPASS);
            std::string mask = isPin ? std::string(value.size(), 'x') : "xxxx-" + std::to_string(m_values.size());
            m_values.emplace(mask, std::move(value));
            return mask;
        });
    }
    const std::string& Text() const { return m_text; }
    std::string Unmasked(std::string_view edited) const {
        return ReplaceSecrets(edited, [this](std::string_view, std::string value) {
            const auto found = m_values.find(value);
            return found == m_values.end() ? value : found->second;
        });
    }

private:
    std::string m_text;
    std::map<std::string, std::string> m_values; // by mask
};

// --- lines

// Calls `use` with each line and its level of nesting.
template <class Use>
void ForEachLine(std::string_view text, Use use) {
    std::size_t level = 0;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = text.substr(0, end);
        const std::string_view tag = line.substr(std::min(line.find_first_not_of(' '), line.size()));
        const bool closes = tag.starts_with("</");
        if (closes && level > 0) --level;
        use(line, level, end < text.size());
        if (!closes && tag.ends_with('>') && tag.find("</") == tag.npos) ++level;
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

bool CanIndent(std::string_view text) {
    bool can = true;
    ForEachLine(text, [&](std::string_view line, std::size_t, bool) {
        const std::size_t tag = line.find('<');
        can = can && (tag == 0 || tag == line.npos);
    });
    return can;
}

std::string ForView(std::string_view text, bool indented) {
    std::string out;
    ForEachLine(text, [&](std::string_view line, std::size_t level, bool ended) {
        if (indented) out.append(level, ' ');
        out.append(line).append(ended ? "\r\n" : "");
    });
    return out;
}

std::string WithoutReturns(std::string_view text) {
    std::string out(text);
    std::erase(out, '\r');
    return out;
}

std::string FromView(std::string_view view, bool indented) {
    const std::string text = WithoutReturns(view);
    if (!indented) return text;
    std::string out;
    ForEachLine(text, [&](std::string_view line, std::size_t level, bool ended) {
        const std::size_t blanks = std::min(line.find_first_not_of(' '), line.size());
        out.append(line.substr(std::min(blanks, level))).append(ended ? "\n" : "");
    });
    return out;
}

void WriteCopy(const std::string& name, std::string_view text) {
    std::ofstream(std::filesystem::path(NativePath(CurrentFolder().c_str())) / name, std::ios::binary) << text;
}

// Shows the text for editing and returns the form's text when it closes.
std::string ShowText(std::string text, const char* title, const std::string& copyName) {
    const auto procedure = [&](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                               std::int64_t) -> std::int64_t {
        if (event != FormEvent::Build) return 0;
        FormWinSetObjTitle(form, form::OfxView::Title, title);
        FormWinSetObjTitle(form, form::OfxView::FileName, copyName);
        return 0;
    };
    FormWinCreate(GetVXPInstance(), form::OfxView::Id, procedure, nullptr, 0, nullptr, true, nullptr,
                  {{form::OfxView::Text, &text, viewLimit}});
    return text;
}

} // namespace

std::string RequestCopyName() { return CopyName("Ofx_rq_"); }
std::string ReplyCopyName() { return CopyName("Ofx_rs_"); }

void ShowOfxText(OEBuffer& text, const char* title, const std::string& copyName) {
    const MaskedText masked(WithoutReturns(text.View()));
    bool indented = CanIndent(masked.Text());
    std::string whole = ForView(masked.Text(), indented);
    if (indented && CutToWidth(whole, viewLimit) != whole) whole = ForView(masked.Text(), indented = false);

    // Text beyond the form's capacity is kept unchanged.
    const std::string shown = CutToWidth(whole, viewLimit);
    const std::string rest = whole.substr(shown.size());
    const std::string edited = ShowText(shown, title, copyName);
    const std::string result = FromView(edited + rest, indented);
    // The copy is masked again, because a developer may have typed a PIN.
    WriteCopy(copyName, MaskedText(rest.empty() ? edited : result).Text());
    if (edited == shown) return;
    const std::string restored = masked.Unmasked(result);
    text.Replace(restored.data(), static_cast<std::uint32_t>(restored.size()));
}
