#pragma once
// The base of the records that are exchanged with the e-file engine, and lists of them. All are plain values.
#include "host/windows/results.h"

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

class FileAndPayComAdapter {
public:
    HRESULT GetHResult() const { return m_result; }
    void SetHResult(HRESULT result) { m_result = result; }

    HRESULT CreateSafeArrayFromCharArray(const std::uint8_t* bytes, std::int32_t length, ByteArray& out) const {
        if (length < 0 || (length > 0 && !bytes)) return E_INVALIDARG;
        out.assign(bytes, bytes + length);
        return S_OK;
    }

private:
    HRESULT m_result = S_OK;
};

template <class T>
class FileAndPayList : public FileAndPayComAdapter {
public:
    std::int32_t GetCount() const { return static_cast<std::int32_t>(m_items.size()); }
    // Indexes count from 0. On failure `out` is unchanged.
    HRESULT Item(std::int32_t index, T& out) const {
        if (index < 0 || index >= GetCount()) return E_INVALIDARG;
        const std::optional<T>& item = m_items[static_cast<std::size_t>(index)];
        if (!item) return E_FAIL;
        out = *item;
        return S_OK;
    }
    HRESULT Add(T item) {
        m_items.emplace_back(std::move(item));
        return S_OK;
    }
    // Adds an item that arrived but could not be understood; Item fails for it.
    void AddUnreadable() { m_items.emplace_back(); }

private:
    std::vector<std::optional<T>> m_items;
};

#pragma GCC visibility pop
