/*
 * Packs a memory image into gapless bytes and back by walking its dictionary, a flat table in
 * which the fields of an array or list follow its entry up to an end-of-element entry. PackFields
 * and Reader recurse into those fields for each element, and EndOf finds where the walk continues.
 * Unpack first converts a record of an old layout to the current one, then runs Reader twice: as a
 * trial on scratch memory and, only if that used up the bytes exactly, on the caller's image.
 */
#include "host/hostbase/datadict.h"

#include "host/corekit/baltype.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

namespace {
// A positive length overrides the default width of the kind. Packing, reading and converting all
// take widths from here, so a change alters the stored format.
std::size_t WidthOf(const VXDataDict& entry) {
    if (entry.length > 0) return static_cast<std::size_t>(entry.length);
    switch (entry.kind) {
    case dictInteger: return 2;
    case dictOldAmount:
    case dictAmount: return balStoredSize;
    case dictFlag:
    case dictByte: return 1;
    default: return 4;
    }
}

bool IsAmount(const VXDataDict& entry) { return entry.kind == dictOldAmount || entry.kind == dictAmount; }

bool Ends(const VXDataDict& entry) { return entry.kind == dictEnd || entry.kind == dictEndOfElement; }

bool HasElements(const VXDataDict& entry) { return entry.kind == dictArray || entry.kind == dictList; }

// Returns the entry that ends the fields beginning at `entry`, skipping nested elements.
const VXDataDict* EndOf(const VXDataDict* entry) {
    while (!Ends(*entry)) entry = HasElements(*entry) ? EndOf(entry + 1) + 1 : entry + 1;
    return entry;
}

// The image is packed to 2 bytes, so numbers and pointers in it are only ever copied.
template <class T>
T Get(const char* image, std::int64_t offset) {
    T value;
    std::memcpy(&value, image + offset, sizeof value);
    return value;
}

bool PackFields(std::string& out, const VXDataDict* entry, const char* image) {
    for (; !Ends(*entry); ++entry) {
        if (entry->kind == dictAllocator) continue;
        if (!HasElements(*entry)) {
            out.append(image + entry->offset, WidthOf(*entry));
            continue;
        }
        const bool list = entry->kind == dictList;
        // For a list, `length` is the offset of the count within the image; for an array it is the
        // count itself.
        const std::int64_t count = list ? Get<std::int32_t>(image, entry->length) : entry->length;
        const char* element = list ? Get<const char*>(image, entry->offset) : image + entry->offset;
        if (count > 0 && !element) return false;
        const VXDataDict* fields = entry + 1;
        // Moves on to the end-of-element entry, whose length is the element size used as the
        // stride below; the outer loop then steps past it.
        entry = EndOf(fields);
        for (std::int64_t i = 0; i < count; ++i, element += entry->length) {
            if (!PackFields(out, fields, element)) return false;
        }
    }
    return true;
}

// Unpacks stored bytes. A trial run writes into a scratch buffer and allocates no lists, so that the caller's image is
// unchanged if the bytes do not fit the dictionary.
class Reader {
public:
    Reader(std::string_view bytes, bool trial) : m_bytes(bytes), m_trial(trial) {}

    bool Fields(const VXDataDict* entry, char* image) {
        // Applies to the lists that follow on this level. A nested call starts with none, so lists
        // inside elements need an allocator entry of their own.
        DataDictAllocator allocate = nullptr;
        for (; !Ends(*entry); ++entry) {
            if (entry->kind == dictAllocator) {
                allocate = reinterpret_cast<DataDictAllocator>(static_cast<std::uintptr_t>(entry->length));
            } else if (!HasElements(*entry)) {
                if (!Field(*entry, image)) return false;
            } else {
                const bool read = entry->kind == dictList ? List(*entry, image, allocate)
                                                          : Elements(entry + 1, image + entry->offset, entry->length);
                if (!read) return false;
                entry = EndOf(entry + 1);
            }
        }
        return true;
    }
    bool AtEnd() const { return m_bytes.empty(); }

private:
    bool Field(const VXDataDict& entry, char* image) {
        const std::size_t width = WidthOf(entry);
        if (width > m_bytes.size()) return false;
        char* to = image + entry.offset;
        std::memcpy(to, m_bytes.data(), width);
        // Stored text may fill its whole width, so the last byte is forced to be a terminator.
        if (entry.kind == dictText) to[width - 1] = '\0';
        m_bytes.remove_prefix(width);
        return true;
    }

    bool Elements(const VXDataDict* fields, char* element, std::int64_t count) {
        const std::int64_t size = EndOf(fields)->length;
        for (std::int64_t i = 0; i < count; ++i, element += size) {
            if (!Fields(fields, element)) return false;
        }
        return true;
    }

    bool List(const VXDataDict& entry, char* image, DataDictAllocator allocate) {
        // The count is not stored with the list: it was read into the image as a field of its own,
        // so the dictionary must name it before the list.
        const auto count = Get<std::int32_t>(image, entry.length);
        // A count larger than the number of bytes left is refused before anything is allocated for
        // it. A list without an allocator fails even when it is empty.
        if (!allocate || (count > 0 && static_cast<std::size_t>(count) > m_bytes.size())) return false;
        if (m_trial) {
            // The trial reads all elements into this one scratch element, because only the bytes
            // used matter.
            std::string element(static_cast<std::size_t>(EndOf(&entry + 1)->length), '\0');
            for (std::int32_t i = 0; i < count; ++i) {
                if (!Fields(&entry + 1, element.data())) return false;
            }
            return true;
        }
        // The allocator receives the old pointer to free, so the image must hold null or a list
        // that this allocator can release. New elements are zeroed, which gives nested lists a
        // null old pointer.
        void* list = allocate(count, Get<void*>(image, entry.offset));
        std::memcpy(image + entry.offset, &list, sizeof list);
        return count < 1 || (list && Elements(&entry + 1, static_cast<char*>(list), count));
    }

    std::string_view m_bytes;
    bool m_trial;
};

// The size is the furthest byte that a field reaches, so gaps are included and the order of the
// entries does not matter.
std::size_t ImageSize(const VXDataDict* entry) {
    std::size_t size = 0;
    const auto reaches = [&](std::int64_t offset, std::size_t width) {
        size = std::max(size, static_cast<std::size_t>(offset) + width);
    };
    for (; !Ends(*entry); ++entry) {
        if (entry->kind == dictAllocator) continue;
        if (entry->kind == dictList) {
            // A list takes up only its count and its pointer in the image; the elements lie
            // elsewhere.
            reaches(entry->length, sizeof(std::int32_t));
            reaches(entry->offset, sizeof(void*));
        } else if (entry->kind == dictArray) {
            reaches(entry->offset, static_cast<std::size_t>(entry->length * EndOf(entry + 1)->length));
        } else {
            reaches(entry->offset, WidthOf(*entry));
        }
        if (HasElements(*entry)) entry = EndOf(entry + 1);
    }
    return size;
}

std::string ConvertField(const VXDataDict& from, std::string_view bytes, const VXDataDict& to) {
    std::string field(WidthOf(to), '\0');
    // Amounts in the old form have a different encoding and are converted by value; copying their
    // bytes would garble them.
    if (IsAmount(from) && IsAmount(to) && bytes.size() == balOldStoredSize && field.size() == balStoredSize) {
        BalStore(BalLoadOld(reinterpret_cast<const std::uint8_t*>(bytes.data())),
                 reinterpret_cast<std::uint8_t*>(field.data()));
        return field;
    }
    // Bytes are little-endian, so the last one holds the sign. The 2-byte integer -2, FE FF,
    // becomes FE FF FF FF in a 4-byte field; other kinds are filled with zeros.
    const bool negative = from.kind == dictInteger && !bytes.empty() && (bytes.back() & 0x80) != 0;
    if (negative) std::fill(field.begin(), field.end(), '\xFF');
    std::copy_n(bytes.begin(), std::min(bytes.size(), field.size()), field.begin());
    return field;
}

// Old records are flat: their fields are matched one by one.
std::optional<std::string> Convert(const VXDataDict* from, std::string_view bytes, const VXDataDict* to) {
    std::string converted;
    for (; !Ends(*from) && !Ends(*to); ++from, ++to) {
        const std::size_t width = WidthOf(*from);
        if (HasElements(*from) || HasElements(*to) || width > bytes.size()) return std::nullopt;
        converted += ConvertField(*from, bytes.substr(0, width), *to);
        bytes.remove_prefix(width);
    }
    // Both dictionaries and the bytes must end together; otherwise the record does not have the
    // old layout.
    if (!bytes.empty() || !Ends(*from) || !Ends(*to)) return std::nullopt;
    return converted;
}
} // namespace

std::optional<std::string> DataDictRecordBuffer::Pack() const {
    std::string bytes;
    if (!PackFields(bytes, m_layout->Table(), static_cast<const char*>(m_image))) return std::nullopt;
    return bytes;
}

bool DataDictRecordBuffer::Unpack(std::string_view bytes) const {
    // Declared out here because `bytes` becomes a view of it and both readers below still use that
    // view.
    std::optional<std::string> converted;
    if (m_stored) {
        converted = Convert(m_stored->Table(), bytes, m_layout->Table());
        if (!converted) return false;
        bytes = *converted;
    }
    const VXDataDict* fields = m_layout->Table();
    std::string spare(ImageSize(fields), '\0');
    Reader trial(bytes, true);
    // Bytes left over count as a mismatch too, not only missing ones.
    if (!trial.Fields(fields, spare.data()) || !trial.AtEnd()) return false;
    return Reader(bytes, false).Fields(fields, static_cast<char*>(m_image));
}
