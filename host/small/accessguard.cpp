/*
 * Answers whether a list type is ruled and whether one of its records is refused, both from one
 * shared rule set that SetRules replaces as a whole.
 */
#include "host/small/accessguard.h"

#include "host/small/statereset.h"

namespace {

AccessRules& Rules() {
    static AccessRules rules;
    return rules;
}

} // namespace

bool DLPEngine::ISDLPApplicableForType(std::int32_t listType, std::int32_t, Util::TString* reason) {
    // Default rules have type 0, so without the first test a query for type 0 would count as
    // ruled.
    const bool applies = listType != 0 && listType == Rules().listType;
    if (applies && reason) *reason = Util::TString(Rules().reason);
    return applies;
}

DLPEngine* DLPEngine::getInstance() {
    static DLPEngine engine;
    return Rules().available ? &engine : nullptr;
}

bool DLPEngine::IsAccessAllowed(std::int32_t listType, std::int32_t record, std::int32_t) {
    return listType != Rules().listType || !Rules().refused.contains(record);
}

void DLPEngine::SetRules(AccessRules rules) { Rules() = std::move(rules); }

const StateReset stateReset([] { Rules() = {}; });
