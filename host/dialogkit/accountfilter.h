#pragma once
// Filters that limit the accounts which a choice field offers and takes.
#include "host/dialogkit/form.h"

#include <cstdint>

class CAccnt;

#pragma GCC visibility push(default)

// The arguments of FOEditRemoveFilter for the filter that an account field starts with.
namespace StandardAccountFilter {
enum : std::int32_t { Kind = 35, Number = 30000, Option = 1 };
}

// Lets through accounts in the home currency or in US dollars. An account does not record which foreign currency it is
// in, so where the home currency is not the dollar, every account passes.
struct HomeOrForeignCurrencyAccountFilter {
    bool operator()(const CAccnt& account) const;
};

// A null field is ignored.
void FOEditRemoveFilter(FormObjTag* field, std::int32_t kind, std::int32_t number, std::int32_t option);
void FOEditAddFilter(FormObjTag* field, HomeOrForeignCurrencyAccountFilter filter);

#pragma GCC visibility pop
