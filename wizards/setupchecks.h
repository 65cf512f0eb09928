#pragma once
// Checks of what the user enters in the checkup and the sign-up.

#include <cstdint>

class CCPayItem;
struct KeyEvent;

// Whether the text has only characters that the tax agencies accept in a legal name, or in an address.
bool IsLegalNameString(const char* text);
bool IsLegalAddrString(const char* text);
// The same for one key; these warn if they refuse it. Keys that print nothing pass.
bool LegalNameCharsKey(const KeyEvent& key);
bool LegalAddrCharsKey(const KeyEvent& key);
// Digits and hyphens, with at least five digits.
bool IsValidBankNumberFormat(const char* text);
// Returns the special kind of the other half of Social Security or Medicare; 0 for any other kind.
std::int16_t OtherHalfOf(std::int16_t special);
// Returns the item with which the other side, employee or company, pays the same tax; 0 if there is none.
std::int32_t GetCounterpartTaxItemRecNum(const CCPayItem& item);
