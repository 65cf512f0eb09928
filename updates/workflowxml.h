#pragma once
// The writer of all workflow messages. A message is one root element, without declaration or indentation. Every value
// is encoded, and an empty one gives a start tag and an end tag.
//
//     XmlWriter xml("Company", LineFeeds::Everywhere);
//     xml.Element("Name", name);
//     return xml.Finish();
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CAbstractEdListElement;
struct PickListTag;

namespace workflow {

// Which tags a line feed follows: both tags of an element that holds others, or the end tag of one that holds a value.
enum class LineFeeds : std::uint8_t { None, AfterContainers, AfterValues, Everywhere };

class XmlWriter {
public:
    XmlWriter(std::string_view root, LineFeeds lineFeeds);

    void Open(std::string_view name);
    void Open(std::string_view name, std::string_view attribute, Util::TextView value);
    void Close(); // the innermost open element

    void Element(std::string_view name, Util::TextView value);
    void Number(std::string_view name, std::int64_t value); // its low 32 bits, signed
    void Flag(std::string_view name, bool value) { Element(name, value ? "TRUE" : "FALSE"); }
    void Fragment(Util::TextView xml) { m_text += xml; } // ready XML, which is not encoded again
    // Writes an Address with the elements Line1 to Line<count>. `line` takes that number.
    template <class GetLine>
    void Address(std::int16_t count, GetLine line) {
        Open("Address");
        for (std::int16_t number = 1; number <= count; ++number) Element("Line" + std::to_string(number), line(number));
        Close();
    }

    Util::TString Finish(); // closes the root

private:
    void AddLineFeed(LineFeeds after); // if the message has one there

    LineFeeds m_lineFeeds;
    std::string m_text;
    std::vector<std::string> m_open;
};

inline constexpr std::int16_t employeeAddressLines = 4;
inline constexpr std::int16_t companyAddressLines = 5;

std::string ElementXml(std::string_view name, Util::TextView value); // without a line feed
Util::TString RecordId(std::int64_t record);                         // "0000001A"
Util::TString ListId(std::int64_t record, std::int64_t created);     // "1A-1000"
std::int32_t ExportableId(const CAbstractEdListElement& element);    // 0 if it has none
Util::TString PickListText(const PickListTag* list, std::int32_t id);

} // namespace workflow
