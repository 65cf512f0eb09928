#pragma once
// Reads the two stores of a company, its file and its account at the local service, field by field.
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace stores {

// A record's values by field name. The name of a record or field does not depend on record numbers.
using Fields = std::map<std::string, std::string>;
using Records = std::map<std::string, Fields>;

// The company information, employees, and numbered payroll items and transactions of the open company.
Records OfFile();
Records OfAccount(const std::string& path);

// The records of an account that were changed after `token`, as an update carries them.
std::vector<std::string> TextsSince(const std::string& path, std::int64_t token);
// Splits such a text before each tag.
std::vector<std::string> Elements(const std::string& text);

// Returns each field that differs, with an example. A record that one side lacks is listed under its own name.
std::map<std::string, std::string> Differences(const Records& first, const Records& second);

} // namespace stores
