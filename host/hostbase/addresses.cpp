/*
 * Splits an address block into fields and joins fields back into lines. AddressBlockParser cuts
 * the block into trimmed lines and works from the end: the last words of the last line are tried
 * as ZIP and then as state, and what is left is the city. The other lines are the street: the
 * first becomes address 1, the rest address 2.
 */
#include "host/hostbase/addresses.h"

#include "host/hostbase/codes.h"
#include "host/hostbase/states.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

std::string Trimmed(std::string_view text) {
    constexpr const char* blanks = " \t\r";
    const std::size_t from = text.find_first_not_of(blanks);
    if (from == std::string_view::npos) return {};
    return std::string(text.substr(from, text.find_last_not_of(blanks) - from + 1));
}

std::vector<std::string> Lines(std::string_view block) {
    std::vector<std::string> lines;
    while (!block.empty()) {
        const std::size_t end = std::min(block.find('\n'), block.size());
        if (std::string line = Trimmed(block.substr(0, end)); !line.empty()) lines.push_back(std::move(line));
        // The last line may have no line break; the limit keeps remove_prefix from going past the
        // end.
        block.remove_prefix(std::min(end + 1, block.size()));
    }
    return lines;
}

// Removes the last word from the text and returns it.
std::string TakeLastWord(std::string& text) {
    // A comma before the blank stays in the text: "Reno, NV" yields "NV" and leaves "Reno,", so
    // the constructor strips that comma from the city.
    const std::size_t blank = text.find_last_of(" ,");
    const std::size_t from = blank == std::string::npos ? 0 : blank + 1;
    std::string word = text.substr(from);
    text = Trimmed(std::string_view(text).substr(0, from));
    return word;
}

} // namespace

AddressBlockParser::AddressBlockParser(Util::TextView block) {
    std::vector<std::string> lines = Lines(block);
    if (lines.empty()) return;

    std::string rest = lines.back();
    std::string word = TakeLastWord(rest);
    if (IsValidZipUS(word)) {
        m_zip = std::exchange(word, {});
        if (!rest.empty()) word = TakeLastWord(rest);
    }
    if (GetStateTypeFromString(word)) m_state = std::exchange(word, {});
    // With neither a ZIP nor a state, the last line counts as street and the city stays empty.
    if (!m_zip.empty() || !m_state.empty()) {
        // A word that was no state goes back to the city: "San Diego 92101" gives up "Diego" as a
        // candidate and gets it back here.
        m_city = Trimmed(rest + (word.empty() ? "" : " " + word));
        if (m_city.ends_with(',')) m_city = Trimmed(std::string_view(m_city).substr(0, m_city.size() - 1));
        lines.pop_back();
    }
    if (!lines.empty()) m_addr1 = lines[0];
    for (std::size_t i = 1; i < lines.size(); ++i) m_addr2 += (m_addr2.empty() ? "" : " ") + lines[i];
}

std::array<Util::TString, 4> ComposeAddrBlockFromAddrFields(const std::vector<Util::TString>& streetLines,
                                                            const Util::TString& city, const Util::TString& state,
                                                            const Util::TString& zip) {
    std::string last = city;
    if (!state.IsEmpty()) last += (last.empty() ? "" : ", ") + state.str();
    if (!zip.IsEmpty()) last += (last.empty() ? "" : " ") + zip.str();

    std::array<Util::TString, 4> lines;
    std::size_t count = 0;
    for (const Util::TString& street : streetLines) {
        // Three street lines at most, since the city line needs the fourth place; further ones are
        // dropped.
        if (!street.IsEmpty() && count < 3) lines[count++] = street;
    }
    lines[count] = last;
    return lines;
}

Util::TString GetFormalStreetAddr(const Util::TString& line1, const Util::TString& line2, const Util::TString& line3,
                                  const Util::TString&, const Util::TString&, const Util::TString&) {
    std::string street;
    for (const Util::TString* line : {&line1, &line2, &line3}) {
        if (!line->IsEmpty()) street += (street.empty() ? "" : " ") + line->str();
    }
    return street;
}
