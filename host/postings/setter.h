#pragma once
// The body of CTransaction::Set, for the files that define setters.
#include "host/journalengine/faults.h"
#include "host/postings/transaction.h"

template <class Change>
std::int32_t CTransaction::Set(const char* setter, Change change) {
    if (const std::int32_t refused = TakeRefusal(setter); refused != 0) return refused;
    change();
    return 0;
}

template <class Member, class Value>
std::int32_t CTransaction::Set(const char* setter, Member TransRecord::*member, const Value& value) {
    return Set(setter, [&] { Own().SetField(member, value); });
}
