#pragma once
// Tokens by which services know the application. They are secrets: no log line and no error text may hold one.
#include "host/corekit/tstring.h"

#include <map>
#include <string>

#pragma GCC visibility push(default)

class SimpleAuthTokenStore {
public:
    static SimpleAuthTokenStore& GetInstance();

    // "PayrollService" gives two words, the second of which is the key. False = there is no such entry.
    bool GetSimpleAuthToken(const Util::TString& name, Util::TString& token);
    // "PayrollBankAccountUpdateService" has "KountURL" and "MerchantId".
    bool GetAttribute(const Util::TString& name, const Util::TString& attribute, Util::TString& value);

    // What the program and tests put there.
    struct Entry {
        std::string token;
        std::map<std::string, std::string> attributes;
    };
    void Set(const std::string& name, Entry entry);
    void Fail(bool throws); // every reading throws a standard exception
    void Reset();

private:
    const Entry* Find(const Util::TString& name) const;

    std::map<std::string, Entry> m_entries;
    bool m_throws = false;
};

#pragma GCC visibility pop
