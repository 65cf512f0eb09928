#include "host/commandhub/xmlrecord.h"

#include "host/windows/paths.h"
#include "host/windows/xml.h"

#include <algorithm>

AnXMLHelpError AnXMLRecord::Fail(AnXMLHelpError error, const std::string& description) {
    m_description = description;
    m_lastError = error;
    return error;
}

AnXMLHelpError AnXMLRecord::ReadXMLFile() {
    m_description = {};
    m_lastError = XmlRecordError::None;
    const std::optional<std::string> text = ReadWholeFile(m_path.c_str());
    if (!text) return Fail(XmlRecordError::Unreadable, "The file cannot be read: " + m_path.str());
    XmlDocument document;
    if (document.loadXML(text->c_str()) != S_OK)
        return Fail(XmlRecordError::Malformed, "The file is not well-formed: " + m_path.str());
    const XmlNode root = document.documentElement();
    if (root.baseName() != m_element.str())
        return Fail(XmlRecordError::FieldMissing, "The file has no " + m_element.str());
    return m_lastError = ReadOne(root);
}

AnXMLHelpError AnXMLRecord::ReadOne(const XmlNode& node) {
    for (AnXMLField* field : m_fields) field->Init();
    if (const AnXMLHelpError error = Begin()) return error;
    std::vector<const AnXMLField*> seen;
    if (const AnXMLHelpError error = ReadInner(node, seen)) return error;
    for (const AnXMLField* field : m_fields)
        if (field->m_required && !std::ranges::count(seen, field))
            return Fail(XmlRecordError::FieldMissing, m_element.str() + " has no " + field->m_element.str());
    return End();
}

AnXMLHelpError AnXMLRecord::ReadInner(const XmlNode& node, std::vector<const AnXMLField*>& seen) {
    for (const XmlNode& child : node.children()) {
        const std::string name = child.baseName();
        for (AnXMLField* field : m_fields) {
            if (field->m_element.str() != name) continue;
            seen.push_back(field);
            Util::TString value(child.text());
            if (field->m_trim) {
                value.TrimLeft();
                value.TrimRight();
            }
            if (const AnXMLHelpError error = field->Begin(value)) return error;
            if (const AnXMLHelpError error = field->End()) return error;
        }
        for (AnXMLRecord* record : m_records) {
            if (record->m_element.str() != name) continue;
            if (const AnXMLHelpError error = record->ReadOne(child)) {
                if (m_description.IsEmpty()) m_description = record->m_description;
                return error;
            }
        }
    }
    return XmlRecordError::None;
}
