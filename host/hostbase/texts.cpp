#include "host/hostbase/texts.h"

#include "host/wageassets/resources.h"
#include "host/windows/characters.h"

Util::TString GetIndStringC(Module module, std::int32_t list, std::int32_t entry) {
    return ResourceText(module, list, entry);
}

void GetIndStringC(Module module, std::int32_t list, std::int32_t entry, char* out, std::uint32_t size) {
    CopyText(out, size, ResourceText(module, list, entry));
}

Util::TString GetRFmtStr(std::int32_t list, std::int32_t entry) { return ResourceText(Module::Payroll, list, entry); }

std::string FillPattern(std::string_view pattern, std::initializer_list<ParamValue> values) {
    std::string text;
    text.reserve(pattern.size());
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        const char next = i + 1 < pattern.size() ? pattern[i + 1] : '\0';
        if (pattern[i] != '%' || !(next == '%' || (next >= '1' && next <= '9'))) {
            text += pattern[i];
            continue;
        }
        ++i;
        if (next == '%') text += '%';
        else if (const std::size_t number = next - '1'; number < values.size()) text += (values.begin() + number)->text;
    }
    return text;
}

void CopyText(char* out, std::uint32_t size, std::string_view text) {
    if (!out || size == 0) return;
    out[FirstBytes(text, size - 1).copy(out, size - 1)] = '\0';
}
