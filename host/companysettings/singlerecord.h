#pragma once
// A record of which a company has exactly one. Its members are read from the file and written to it one at a time,
// so that two users who change different ones don't undo each other's work.
#include "host/corekit/log.h"
#include "host/storehost/recordtable.h"
#include "host/storehost/transactionguards.h"

#include <exception>

template <class T>
class SingleRecord {
public:
    static constexpr std::uint32_t number = 1;

    explicit SingleRecord(const RecordTable<T>& table) : m_table(table) {}

    // Returns the member's default if the record was never written or no file is open.
    template <class Member>
    Member Read(Member T::*member) const {
        Member value{};
        if (!CompanyFile::Active() || !m_table.LoadMember(number, member, value)) return T().*member;
        return value;
    }

    // `change` sets members of the record, and those that differ are written. Returns false if the write fails.
    template <class Change>
    bool Write(Change change) const {
        if (!CompanyFile::Active()) return false;
        try {
            RollbackOnExit transaction;
            if (transaction && Store(change) && transaction.Commit()) return true;
            Log::Error(notWritten, m_table.Core().Name(), "refused");
        } catch (const StoreError& error) {
            CompanyFile::Report(error);
        } catch (const std::exception& e) {
            Log::Error(notWritten, m_table.Core().Name(), e.what());
        }
        return false;
    }

private:
    static constexpr const char* notWritten = "The company's %s were not written: %s";

    template <class Change>
    bool Store(Change& change) const {
        T before;
        const bool stored = m_table.Load(number, before);
        T now = before;
        change(now);
        return stored ? m_table.Update(number, before, now) : m_table.Insert(now, number) != 0;
    }

    const RecordTable<T>& m_table;
};
