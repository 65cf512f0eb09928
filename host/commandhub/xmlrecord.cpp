#include "host/commandhub/xmlrecord.h"

#include "host/windows/paths.h"
#include "host/windows/xml.h"

#include <algorithm>

AnXMLHelpError AnXMLRecord::Fail(AnXMLHelpError error, const std::string& description) {
    description_ = description;
    lastError_ = error;
    return error;
}

AnXMLHelpError AnXMLRecord::ReadXMLFile() {
    description_ = {};
    lastError_ = XmlRecordError::None;
    const std::optional<std::string> text = ReadWholeFile(path.c_str());
    if (!text) return Fail(XmlRecordError::Unreadable, "The file cannot be read: " + path.str());
    XmlDocument document;
    if (document.loadXML(text->c_str()) != S_OK)
        return Fail(XmlRecordError::Malformed, "The file is not well-formed: " + path.str());
    const XmlNode root = document.documentElement();
    if (root.baseName() != element_.str())
        return Fail(XmlRecordError::FieldMissing, "The file has no " + element_.str());
    return lastError_ = ReadOne(root);
}

AnXMLHelpError AnXMLRecord::ReadOne(const XmlNode& node) {
    for (AnXMLField* field : fields_) field->Init();
    if (const AnXMLHelpError error = Begin()) return error;
    std::vector<const AnXMLField*> seen;
    if (const AnXMLHelpError error = ReadInner(node, seen)) return error;
    for (const AnXMLField* field : fields_)
        if (field->required_ && !std::ranges::count(seen, field))
            return Fail(XmlRecordError::FieldMissing, element_.str() + " has no " + field->element_.str());
    return End();
}

AnXMLHelpError AnXMLRecord::ReadInner(const XmlNode& node, std::vector<const AnXMLField*>& seen) {
    for (const XmlNode& child : node.children()) {
        const std::string name = child.baseName();
        for (AnXMLField* field : fields_) {
            if (field->element_.str() != name) continue;
            seen.push_back(field);
            Util::TString value(child.text());
            if (field->trim_) {
                value.TrimLeft();
                value.TrimRight();
            }
            if (const AnXMLHelpError error = field->Begin(value)) return error;
            if (const AnXMLHelpError error = field->End()) return error;
        }
        for (AnXMLRecord* record : records_) {
            if (record->element_.str() != name) continue;
            if (const AnXMLHelpError error = record->ReadOne(child)) {
                if (description_.IsEmpty()) description_ = record->description_;
                return error;
            }
        }
    }
    return XmlRecordError::None;
}
