#pragma once
// Tokens that authenticate the application to services. They are secrets: no log line or error text may contain one.
#include "host/corekit/tstring.h"

#include <map>
#include <string>

#pragma GCC visibility push(default)

class SimpleAuthTokenStore {
public:
    static SimpleAuthTokenStore& GetInstance();

    // The token of "PayrollService" has two parts, the second of which is the key. Returns false if there is no such
    // token.
    bool GetSimpleAuthToken(const Util::TString& name, Util::TString& token);
    // "PayrollBankAccountUpdateService" has "KountURL" and "MerchantId".
    bool GetAttribute(const Util::TString& name, const Util::TString& attribute, Util::TString& value);

    // The program and tests fill the store.
    struct Entry {
        std::string token;
        std::map<std::string, std::string> attributes;
    };
    void Set(const std::string& name, Entry entry);
    void Fail(bool throws); // makes every read throw a standard exception
    void Reset();

private:
    const Entry* Find(const Util::TString& name) const;

    std::map<std::string, Entry> m_entries;
    bool m_throws = false;
};

#pragma GCC visibility pop
