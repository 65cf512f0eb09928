#pragma once
// Reads an XML file into objects: a record for each element that holds others, a field for each that holds a text. For
// every occurrence of its element a record gets Begin, then its fields and inner records in the order of the document,
// then End. A result other than 0 from any of them stops the reading and is returned.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>
#include <vector>

class XmlNode;

#pragma GCC visibility push(default)

using AnXMLHelpError = std::int32_t; // derived classes have numbers of their own from 16 on
namespace XmlRecordError {
enum : AnXMLHelpError { None = 0, Unreadable = 1, Malformed = 2, FieldMissing = 3 };
}

class AnXMLField {
public:
    AnXMLField(const Util::TString& element, bool, bool required, std::int32_t trim = 1)
        : m_element(element), m_required(required), m_trim(trim != 0) {}
    virtual ~AnXMLField() = default;
    virtual void Init() { m_value = {}; }
    virtual AnXMLHelpError Begin(const Util::TString& value) {
        m_value = value;
        return XmlRecordError::None;
    }
    virtual AnXMLHelpError End() { return XmlRecordError::None; }
    virtual Util::TString Describe() const { return m_element; }

    // The text in the current occurrence of the enclosing record; "" when the element is absent there.
    Util::TString Value(std::int32_t = 0) const { return m_value; }

private:
    friend class AnXMLRecord;
    Util::TString m_element;
    bool m_required;
    bool m_trim;
    Util::TString m_value;
};

class AnXMLRecord {
public:
    explicit AnXMLRecord(const Util::TString& element) : m_element(element) {}
    virtual ~AnXMLRecord() = default;
    virtual AnXMLHelpError ReadXMLFile(); // the file named in `m_path`
    virtual AnXMLHelpError Begin() { return XmlRecordError::None; }
    virtual AnXMLHelpError End() { return XmlRecordError::None; }
    // Neither takes ownership.
    virtual void Add(AnXMLField* field) { m_fields.push_back(field); }
    virtual void Add(AnXMLRecord* record) { m_records.push_back(record); }
    virtual Util::TString Describe() const { return m_description; } // what went wrong
    virtual AnXMLHelpError LastError() const { return m_lastError; }

protected:
    Util::TString m_path;

private:
    AnXMLHelpError Fail(AnXMLHelpError error, const std::string& description);
    AnXMLHelpError ReadOne(const XmlNode& node);
    AnXMLHelpError ReadInner(const XmlNode& node, std::vector<const AnXMLField*>& seen);

    Util::TString m_element;
    std::vector<AnXMLField*> m_fields;
    std::vector<AnXMLRecord*> m_records;
    Util::TString m_description;
    AnXMLHelpError m_lastError = XmlRecordError::None;
};

#pragma GCC visibility pop
