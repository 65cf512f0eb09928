#pragma once
// Parses OFX text into a file of objects, in one pass. Values may have end tags; unknown elements are skipped and
// noted.
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/file.h"

#include <cstdint>
#include <optional>
#include <vector>

#pragma GCC visibility push(default)

// A problem that the parser found. Fields that do not apply are empty, 0 or nullopt.
struct OEParseException {
    OEString warning;
    OETagID aggregate = OE_ID_UNKNOWN;
    OEString invalidTag;
    OEString tag;
    OEString value; // secrets as x characters
    std::optional<std::uint32_t> offset;
};

// Whether parsers keep notes at all.
class OEParseLogger {
public:
    static bool IsOn();
    static void SetOn(bool on);
};

class OESimpleParser {
public:
    static constexpr std::uint32_t SizeLimit = 512u << 20;
    static constexpr std::uint32_t NoteLimit = 1000; // later notes are dropped

    OEParseStatus Parse(OEBuffer* text, OEFileRs* file);
    OEParseStatus Parse(OEBuffer* text, OEFileRq* file);

    void SetLogging(bool on) { m_logging = on; }
    OEDataObj* GetFailingObject() const { return m_failing; } // in the file; null after a good parse
    std::uint32_t GetNumException() const { return static_cast<std::uint32_t>(m_notes.size()); }
    const OEParseException* GetException(std::uint32_t index) const {
        return index < m_notes.size() ? &m_notes[index] : nullptr;
    }

private:
    OEParseStatus Run(const OEBuffer* text, OEFile& file, bool request);

    bool m_logging = true;
    OEDataObj* m_failing = nullptr;
    std::vector<OEParseException> m_notes;
};

#pragma GCC visibility pop
