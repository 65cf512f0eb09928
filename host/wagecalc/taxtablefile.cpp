#include "host/wagecalc/taxtablefile.h"

#include "host/corekit/settingstext.h"
#include "host/hostbase/states.h"
#include "host/windows/paths.h"

#include <algorithm>
#include <charconv>
#include <concepts>
#include <string_view>

namespace {

using Text = std::string_view;

// --- values; each returns false if the text is not one

template <std::integral Number>
bool Read(Text text, Number& out) {
    const char* const end = text.data() + text.size();
    const auto result = std::from_chars(text.data(), end, out);
    return result.ec == std::errc() && result.ptr == end;
}

bool Read(Text text, bool& out) {
    out = text == "Y";
    return out || text == "N";
}

bool Read(Text text, std::string& out) {
    out = text;
    return true;
}

bool Read(Text text, DateType32& out) { return StringToDate(text, out); }

// "7000.00" is money and "1.45%" a percentage; "" is an empty amount.
bool Read(Text text, std::optional<BalType>& out) {
    out = refBalEmptyDollar;
    if (text.empty()) return true;
    const bool percentage = text.ends_with('%');
    if (percentage) text.remove_suffix(1);
    const auto places = static_cast<std::size_t>(
        BaltypeLimits::GetLimit(percentage ? BaltypeLimits::QuantityDecimals : BaltypeLimits::DollarDecimals));
    const Text whole = text.substr(0, text.find('.'));
    std::string decimals(text.substr(std::min(whole.size() + 1, text.size())));
    if (decimals.size() > places) return false;
    decimals.resize(places, '0');
    std::uint32_t units = 0, fraction = 0;
    if (!Read(whole, units) || !Read(decimals, fraction)) return false;
    out = percentage ? QntyCreate(true, units, fraction, true) : BalFromCents(std::int64_t{units} * 100 + fraction);
    return true;
}

bool ReadState(Text text, std::int32_t& jurisdiction) {
    jurisdiction = CTaxTable::JurisdictionOfState(GetStateTypeFromString(text));
    return jurisdiction != 0;
}

// --- keys

template <auto member>
bool Field(Text text, TaxLaw& law) {
    return Read(text, law.*member);
}

struct LawKey {
    Text name;
    bool (*read)(Text, TaxLaw&);
};

constexpr LawKey lawKeys[] = {
    {"Name", Field<&TaxLaw::name>},
    {"Present", Field<&TaxLaw::present>},
    {"Category", Field<&TaxLaw::category>},
    {"State", [](Text text, TaxLaw& law) { return ReadState(text, law.jurisdiction); }},
    {"Locality", Field<&TaxLaw::locality>},
    {"Payer", Field<&TaxLaw::payer>},
    {"Flags", Field<&TaxLaw::flags>},
    {"Kind", Field<&TaxLaw::kind>},
    {"Computation", Field<&TaxLaw::computation>},
    {"SelfAdjusting", Field<&TaxLaw::selfAdjusting>},
    {"QuarterlySelfAdjusting", Field<&TaxLaw::quarterlySelfAdjusting>},
    {"Rate", Field<&TaxLaw::rate>},
    {"Limit", Field<&TaxLaw::limit>},
    {"ShowsRate", Field<&TaxLaw::showsRate>},
    {"NeedsMisc1", [](Text text, TaxLaw& law) { return Read(text, law.needsMisc[0]); }},
    {"NeedsMisc2", [](Text text, TaxLaw& law) { return Read(text, law.needsMisc[1]); }},
    {"NeedsMisc3", [](Text text, TaxLaw& law) { return Read(text, law.needsMisc[2]); }},
    {"RateFromItem", Field<&TaxLaw::rateFromItem>},
    {"AppliesToWork", Field<&TaxLaw::appliesToWork>},
    {"AppliesToResident", Field<&TaxLaw::appliesToResident>},
    {"EffectiveBegin", Field<&TaxLaw::effectiveBegin>},
    {"EffectiveEnd", Field<&TaxLaw::effectiveEnd>},
    {"StatusVersion", Field<&TaxLaw::statusVersion>},
};

bool ReadKey(Text key, Text value, TaxLaw& law) {
    const auto found = std::ranges::find(lawKeys, key, &LawKey::name);
    return found != std::end(lawKeys) && found->read(value, law);
}

bool ReadKey(Text key, Text value, TaxTableData& table) {
    if (key == "Version") return Read(value, table.version);
    if (key == "ValidFrom") return Read(value, table.validFrom);
    if (key == "ValidUntil") return Read(value, table.validUntil);
    return key == "GraceUntil" && Read(value, table.graceUntil);
}

bool ReadKey(Text key, Text value, CTaxTrackInfo& tracking) {
    std::int32_t law = 0;
    if (key != "Description") return Read(key, law) && Read(value, tracking.effects[law]);
    tracking.description = std::string(value);
    return true;
}

bool ReadKey(Text key, Text states, decltype(TaxTableData::stateRules)& rules) {
    std::int32_t rule = 0;
    if (!Read(key, rule)) return false;
    while (!states.empty()) {
        const Text state = states.substr(0, states.find(','));
        if (!ReadState(state, rules[rule].emplace_back())) return false;
        states.remove_prefix(std::min(state.size() + 1, states.size()));
    }
    return true;
}

// --- sections

bool ReadSection(const SettingsText& file, Text section, TaxTableData& table) {
    const auto keysInto = [&](auto& into) {
        return std::ranges::all_of(file.Keys(section), [&](Text key) {
            const Text* const value = file.Find(section, key);
            return value && ReadKey(key, *value, into);
        });
    };
    std::int32_t number = 0;
    const auto isNumbered = [&](Text prefix) {
        return section.starts_with(prefix) && Read(section.substr(prefix.size()), number);
    };
    if (section == "Table") return keysInto(table);
    if (section == "State Rules") return keysInto(table.stateRules);
    if (isNumbered("Tracking ")) return keysInto(table.tracking[number]);
    if (!isNumbered("Law ")) return section == "End";
    TaxLaw& law = table.laws.emplace_back();
    law.law = number;
    if (!keysInto(law)) return false;
    law.selfAdjusting = law.selfAdjusting || law.quarterlySelfAdjusting;
    return true;
}

} // namespace

std::optional<TaxTableData> ParseTaxTable(const std::string& text) {
    const SettingsText file(text);
    TaxTableData table;
    for (const Text section : file.Sections()) {
        if (!ReadSection(file, section, table)) return std::nullopt;
    }
    const Text* const count = file.Find("End", "Laws");
    if (table.version == 0 || !count || *count != std::to_string(table.laws.size())) return std::nullopt;
    return table;
}

bool ReplaceTaxTable() {
    const auto text = ReadWholeFile((AppFolder() + installedTaxTable).c_str());
    auto table = text ? ParseTaxTable(*text) : std::nullopt;
    if (table) CTaxTable::Fill(std::move(*table));
    return table.has_value();
}

bool LoadTaxTable() {
    if (ReplaceTaxTable()) return true;
    CTaxTable::Remove();
    return false;
}
