#pragma once
// Reads an XML file into objects: a record for each element that holds others, a field for each that holds a text.
// For every occurrence of its element a record gets Begin, then its fields and inner records in the order of the
// document, then End. A result other than 0 from any of them stops the reading and is its answer.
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
        : element_(element), required_(required), trim_(trim != 0) {}
    virtual ~AnXMLField() = default;
    virtual void Init() { value_ = {}; }
    virtual AnXMLHelpError Begin(const Util::TString& value) {
        value_ = value;
        return XmlRecordError::None;
    }
    virtual AnXMLHelpError End() { return XmlRecordError::None; }
    virtual Util::TString Describe() const { return element_; }

    // The text in the current occurrence of the enclosing record; "" when the element is absent there.
    Util::TString Value(std::int32_t = 0) const { return value_; }

private:
    friend class AnXMLRecord;
    Util::TString element_;
    bool required_;
    bool trim_;
    Util::TString value_;
};

class AnXMLRecord {
public:
    explicit AnXMLRecord(const Util::TString& element) : element_(element) {}
    virtual ~AnXMLRecord() = default;
    virtual AnXMLHelpError ReadXMLFile(); // the file named in `path`
    virtual AnXMLHelpError Begin() { return XmlRecordError::None; }
    virtual AnXMLHelpError End() { return XmlRecordError::None; }
    // Neither takes ownership.
    virtual void Add(AnXMLField* field) { fields_.push_back(field); }
    virtual void Add(AnXMLRecord* record) { records_.push_back(record); }
    virtual Util::TString Describe() const { return description_; } // what went wrong
    virtual AnXMLHelpError LastError() const { return lastError_; }

protected:
    Util::TString path;

private:
    AnXMLHelpError Fail(AnXMLHelpError error, const std::string& description);
    AnXMLHelpError ReadOne(const XmlNode& node);
    AnXMLHelpError ReadInner(const XmlNode& node, std::vector<const AnXMLField*>& seen);

    Util::TString element_;
    std::vector<AnXMLField*> fields_;
    std::vector<AnXMLRecord*> records_;
    Util::TString description_;
    AnXMLHelpError lastError_ = XmlRecordError::None;
};

#pragma GCC visibility pop
