#include "host/commandhub/arguments.h"

#include "host/corekit/text.h"

#include <strings.h>
#include <algorithm>
#include <charconv>

namespace {

std::int32_t HexDigit(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    const char lower = static_cast<char>(digit | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

// "+" is a blank, "%41" a byte; a "%" without two hex digits is kept.
std::string Decode(std::string_view text) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::int32_t high = text[i] == '%' && i + 2 < text.size() ? HexDigit(text[i + 1]) : -1;
        const std::int32_t low = high >= 0 ? HexDigit(text[i + 2]) : -1;
        if (low >= 0) {
            plain += static_cast<char>(high * 16 + low);
            i += 2;
        } else {
            plain += text[i] == '+' ? ' ' : text[i];
        }
    }
    return plain;
}

} // namespace

CArguments::CArguments(const Util::TString& text) {
    const std::string_view all = text;
    for (std::size_t start = 0; start < all.size();) {
        const std::size_t end = std::min(all.find('&', start), all.size());
        const std::string_view pair = all.substr(start, end - start);
        start = end + 1;
        if (pair.empty()) continue;
        const std::size_t equals = std::min(pair.find('='), pair.size());
        const std::string_view value = equals < pair.size() ? pair.substr(equals + 1) : std::string_view();
        m_values.emplace_back(Decode(pair.substr(0, equals)), Decode(value));
    }
}

const std::string* CArguments::Find(std::string_view name) const {
    const auto found = std::ranges::find(m_values, name, [](const auto& one) { return std::string_view(one.first); });
    return found == m_values.end() ? nullptr : &found->second;
}

void CArguments::PutString(const Util::TString& name, const Util::TString& value) {
    for (auto& [known, text] : m_values) {
        if (known == std::string_view(name)) {
            text = value.str();
            return;
        }
    }
    m_values.emplace_back(name.str(), value.str());
}

void CArguments::PutInt(const Util::TString& name, std::int32_t value) { PutString(name, std::to_string(value)); }

void CArguments::PutBool(const Util::TString& name, bool value) { PutString(name, value ? "true" : "false"); }

void CArguments::PutDate(const Util::TString& name, DateType32 value) {
    PutString(name, DateToString(value, FourDigitYear));
}

bool CArguments::GetString(const Util::TString& name, Util::TString* out) const {
    const std::string* value = Find(name);
    if (value && out) *out = *value;
    return value != nullptr;
}

bool CArguments::GetInt(const Util::TString& name, std::int32_t* out) const {
    const std::string* value = Find(name);
    if (!value) return false;
    std::int32_t number = 0;
    const char* end = value->data() + value->size();
    const auto read = std::from_chars(value->data(), end, number);
    if (read.ec != std::errc() || read.ptr != end) return false;
    if (out) *out = number;
    return true;
}

bool CArguments::GetBool(const Util::TString& name, bool* out) const {
    const std::string* value = Find(name);
    if (value && out) *out = strcasecmp(value->c_str(), "true") == 0 || *value == "1";
    return value != nullptr;
}

bool CArguments::GetDate(const Util::TString& name, DateType32* out) const {
    const std::string* value = Find(name);
    DateType32 date;
    if (!value || (!value->empty() && !StringToDate(*value, date))) return false;
    if (out) *out = date;
    return true;
}

Util::TString CArguments::GetString(const Util::TString& name) const {
    const std::string* value = Find(name);
    return value ? Util::TString(*value) : Util::TString();
}

bool CArguments::GetArgument(std::int32_t index, Util::TString* name, Util::TString* value) const {
    if (index < 0 || index >= GetCount()) return false;
    const auto& found = m_values[static_cast<std::size_t>(index)];
    if (name) *name = found.first;
    if (value) *value = found.second;
    return true;
}

std::string CArguments::FindAnyCase(const char* name) const {
    for (const auto& [known, value] : m_values)
        if (strcasecmp(known.c_str(), name) == 0) return value;
    return {};
}

std::string CArguments::ToText() const {
    std::string text;
    for (const auto& [name, value] : m_values) {
        if (!text.empty()) text += '&';
        text += Util::EncodeURIComponent(name, Util::UriEncodePlus).str() + '=' +
                Util::EncodeURIComponent(value, Util::UriEncodePlus).str();
    }
    return text;
}
