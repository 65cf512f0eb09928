#pragma once
// The lists that exported classes show. The growth step that callers name means nothing.
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

#pragma GCC visibility push(default)

template <class T>
class UListType {
public:
    explicit UListType(std::int32_t = 0) {}
    void Append(const T& item) { items_.push_back(item); }
    std::int32_t GetCount() const { return static_cast<std::int32_t>(items_.size()); }
    T& operator[](std::int32_t index) { return items_[static_cast<std::size_t>(index)]; }
    const T& operator[](std::int32_t index) const { return items_[static_cast<std::size_t>(index)]; }
    void Clear() { items_.clear(); }
    auto begin() { return items_.begin(); }
    auto end() { return items_.end(); }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

protected:
    std::vector<T> items_;
};

// Sorted by a comparison that answers below 0, 0 or above 0. A new element goes behind every one that does not
// compare greater, so a comparison that never answers "equal" does no harm.
template <class T>
class USortListType {
public:
    using Comparison = std::function<std::int32_t(const T&, const T&)>;
    explicit USortListType(Comparison compare, std::int32_t = 0) : compare_(std::move(compare)) {}

    void Add(const T& item) {
        const auto place = std::find_if(items_.rbegin(), items_.rend(),
                                        [&](const T& other) { return compare_(other, item) <= 0; });
        items_.insert(place.base(), item);
    }
    std::int32_t GetCount() const { return static_cast<std::int32_t>(items_.size()); }
    T& operator[](std::int32_t index) { return items_[static_cast<std::size_t>(index)]; }
    const T& operator[](std::int32_t index) const { return items_[static_cast<std::size_t>(index)]; }
    void Clear() { items_.clear(); }
    auto begin() { return items_.begin(); }
    auto end() { return items_.end(); }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

private:
    Comparison compare_;
    std::vector<T> items_;
};

// Walks either list; null at the end.
template <class List, class T>
class ListIterator {
public:
    explicit ListIterator(List& list) : list_(list) {}
    virtual ~ListIterator() = default;
    T* First() {
        next_ = 0;
        return Next();
    }
    T* Next() { return next_ < list_.GetCount() ? &list_[next_++] : nullptr; }

private:
    List& list_;
    std::int32_t next_ = 0;
};
template <class T> using UListIteratorType = ListIterator<UListType<T>, T>;
template <class T> using USortListIterator = ListIterator<USortListType<T>, T>;

#pragma GCC visibility pop
