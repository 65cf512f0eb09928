#pragma once
// All records of one kind, for a range-based for loop or a range algorithm:
//
//     for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive))
//
// They come by ascending record number. Each step loads the next one into the same object. Records may be written,
// locked or deleted meanwhile.
#include "host/recordstore/lists.h"

#include <cstddef>
#include <cstdint>
#include <iterator>

template <class Record>
class Records {
public:
    class Iterator {
    public:
        using value_type = Record;
        using difference_type = std::ptrdiff_t;

        explicit Iterator(Records* all = nullptr) : m_all(all) {}
        Record& operator*() const { return m_all->m_record; }
        Iterator& operator++() {
            m_all->m_list.Next(m_all->m_record);
            return *this;
        }
        void operator++(int) { ++*this; }
        bool operator==(std::default_sentinel_t) const { return !m_all->m_record.IsValid(); }

    private:
        Records* m_all;
    };

    Records(EdListView view, EdListHideType hide) : m_list(EdListTypeToList(m_record.GetListType()), view, hide) {}

    Iterator begin() {
        m_list.First(m_record);
        return Iterator(this);
    }
    std::default_sentinel_t end() const { return {}; }
    std::int32_t GetTotal() const { return m_list.GetTotal(); }

private:
    Record m_record;
    EdListViewIter m_list;
};
