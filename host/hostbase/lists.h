#pragma once
// The list types in the interfaces of exported classes. The growth step that callers pass is ignored.
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

#pragma GCC visibility push(default)

// The operations that both list types share.
template <class T>
class ListItems {
public:
    std::int32_t GetCount() const { return static_cast<std::int32_t>(m_items.size()); }
    T& operator[](std::int32_t index) { return m_items[static_cast<std::size_t>(index)]; }
    const T& operator[](std::int32_t index) const { return m_items[static_cast<std::size_t>(index)]; }
    void Clear() { m_items.clear(); }
    auto begin() { return m_items.begin(); }
    auto end() { return m_items.end(); }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

protected:
    std::vector<T> m_items;
};

template <class T>
class UListType : public ListItems<T> {
public:
    explicit UListType(std::int32_t = 0) {}
    void Append(const T& item) { this->m_items.push_back(item); }
};

// Sorted by a comparison that returns less than 0, 0 or more than 0. A new element is inserted after the last one that
// does not compare greater, so the comparison need never return 0.
template <class T>
class USortListType : public ListItems<T> {
public:
    using Comparison = std::function<std::int32_t(const T&, const T&)>;
    explicit USortListType(Comparison compare, std::int32_t = 0) : m_compare(std::move(compare)) {}

    void Add(const T& item) {
        const auto place = std::find_if(
            this->m_items.rbegin(), this->m_items.rend(), [&](const T& other) { return m_compare(other, item) <= 0; });
        this->m_items.insert(place.base(), item);
    }

private:
    Comparison m_compare;
};

// Iterates over either list type; returns null at the end.
template <class List, class T>
class ListIterator {
public:
    explicit ListIterator(List& list) : m_list(list) {}
    virtual ~ListIterator() = default;
    T* First() {
        m_next = 0;
        return Next();
    }
    T* Next() { return m_next < m_list.GetCount() ? &m_list[m_next++] : nullptr; }

private:
    List& m_list;
    std::int32_t m_next = 0;
};
template <class T>
using USortListIterator = ListIterator<USortListType<T>, T>;

#pragma GCC visibility pop
