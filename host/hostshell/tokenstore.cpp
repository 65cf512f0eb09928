#include "host/hostshell/tokenstore.h"

#include "host/small/statereset.h"

#include <stdexcept>

SimpleAuthTokenStore& SimpleAuthTokenStore::GetInstance() {
    static SimpleAuthTokenStore store;
    return store;
}

const SimpleAuthTokenStore::Entry* SimpleAuthTokenStore::Find(const Util::TString& name) const {
    if (m_throws) throw std::runtime_error("The token store cannot be read.");
    const auto found = m_entries.find(name.str());
    return found == m_entries.end() ? nullptr : &found->second;
}

bool SimpleAuthTokenStore::GetSimpleAuthToken(const Util::TString& name, Util::TString& token) {
    const Entry* entry = Find(name);
    if (!entry || entry->token.empty()) return false;
    token = Util::TString(entry->token);
    return true;
}

bool SimpleAuthTokenStore::GetAttribute(const Util::TString& name, const Util::TString& attribute,
                                        Util::TString& value) {
    const Entry* entry = Find(name);
    if (!entry) return false;
    const auto found = entry->attributes.find(attribute.str());
    if (found == entry->attributes.end()) return false;
    value = Util::TString(found->second);
    return true;
}

void SimpleAuthTokenStore::Set(const std::string& name, Entry entry) { m_entries[name] = std::move(entry); }

void SimpleAuthTokenStore::Fail(bool throws) { m_throws = throws; }

void SimpleAuthTokenStore::Reset() {
    m_entries.clear();
    m_throws = false;
}

const StateReset stateReset([] { SimpleAuthTokenStore::GetInstance().Reset(); });
