#include "updates/workflowxml.h"

#include "host/corekit/status.h"
#include "host/corekit/text.h"
#include "host/dialogkit/picklists.h"
#include "host/recordstore/element.h"

namespace workflow {

XmlWriter::XmlWriter(std::string_view root, LineFeeds lineFeeds) : m_lineFeeds(lineFeeds) { Open(root); }

void XmlWriter::Open(std::string_view name) {
    m_text += "<" + m_open.emplace_back(name) + ">";
    AddLineFeed(LineFeeds::AfterContainers);
}

void XmlWriter::Open(std::string_view name, std::string_view attribute, Util::TextView value) {
    m_text += "<" + m_open.emplace_back(name) + " " + std::string(attribute);
    m_text += "=\"" + Util::XMLEncode(value).str() + "\">";
    AddLineFeed(LineFeeds::AfterContainers);
}

void XmlWriter::Close() {
    m_text += "</" + m_open.back() + ">";
    m_open.pop_back();
    AddLineFeed(LineFeeds::AfterContainers);
}

void XmlWriter::Element(std::string_view name, Util::TextView value) {
    m_text += ElementXml(name, value);
    AddLineFeed(LineFeeds::AfterValues);
}

void XmlWriter::Number(std::string_view name, std::int64_t value) {
    Element(name, std::to_string(static_cast<std::int32_t>(value)));
}

Util::TString XmlWriter::Finish() {
    Close();
    return m_text;
}

void XmlWriter::AddLineFeed(LineFeeds after) {
    if (m_lineFeeds == after || m_lineFeeds == LineFeeds::Everywhere) m_text += '\n';
}

std::string ElementXml(std::string_view name, Util::TextView value) {
    const std::string tag(name);
    return "<" + tag + ">" + Util::XMLEncode(value).str() + "</" + tag + ">";
}

Util::TString RecordId(std::int64_t record) {
    Util::TString id;
    id.Format("%08X", record);
    return id;
}

Util::TString ListId(std::int64_t record, std::int64_t created) {
    Util::TString id;
    id.Format("%lX-%ld", record, created);
    return id;
}

std::int32_t ExportableId(const CAbstractEdListElement& element) {
    std::int32_t id = 0;
    element.GetExportableID(id);
    return id;
}

Util::TString PickListText(const PickListTag* list, std::int32_t id) {
    char text[144] = "";
    PickListGetText(list, id, text, sizeof text);
    return text;
}

} // namespace workflow
