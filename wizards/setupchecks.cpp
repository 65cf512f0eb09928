#include "wizards/setupchecks.h"

#include "host/dialogkit/messages.h"
#include "host/dialogkit/wizard.h"
#include "host/ledgerentries/payitem.h"
#include "resources/texts/service.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr std::string_view nameSigns = " &-}";
constexpr std::string_view addressSigns = " %&-/";

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

bool IsLegal(char c, std::string_view signs) {
    return IsDigit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || signs.find(c) != signs.npos;
}

bool IsLegal(const char* text, std::string_view signs) {
    return std::ranges::all_of(std::string_view(text ? text : ""), [&](char c) { return IsLegal(c, signs); });
}

bool AcceptKey(const KeyEvent& key, std::string_view signs, TextId warning) {
    if (key.code < '!' || key.code > '~' || IsLegal(static_cast<char>(key.code), signs)) return true;
    WarnMsgO({HERE}, warning);
    return false;
}

// Returns 0 for a tax that only one side pays.
std::int16_t CounterpartOf(std::int16_t special) {
    if (const std::int16_t otherHalf = OtherHalfOf(special)) return otherHalf;
    switch (special) {
    case FederalWithholding:
    case FederalUnemployment:
    case AdvanceEarnedIncomeCredit: return 0;
    default: return special;
    }
}

} // namespace

bool IsLegalNameString(const char* text) { return IsLegal(text, nameSigns); }

bool IsLegalAddrString(const char* text) { return IsLegal(text, addressSigns); }

bool LegalNameCharsKey(const KeyEvent& key) { return AcceptKey(key, nameSigns, text::IllegalNameCharacter); }

bool LegalAddrCharsKey(const KeyEvent& key) { return AcceptKey(key, addressSigns, text::IllegalAddressCharacter); }

bool IsValidBankNumberFormat(const char* text) {
    constexpr std::ptrdiff_t minDigits = 5;
    const std::string_view number = text ? text : "";
    return number.find_first_not_of("0123456789-") == number.npos &&
           std::ranges::count_if(number, IsDigit) >= minDigits;
}

std::int16_t OtherHalfOf(std::int16_t special) {
    switch (special) {
    case MedicareCompany: return MedicareEmployee;
    case MedicareEmployee: return MedicareCompany;
    case SocialSecurityCompany: return SocialSecurityEmployee;
    case SocialSecurityEmployee: return SocialSecurityCompany;
    default: return 0;
    }
}

std::int32_t GetCounterpartTaxItemRecNum(const CCPayItem& item) {
    const std::int16_t type = item.GetPayItemType();
    if (type == FederalTaxItem) {
        const std::int16_t special = CounterpartOf(item.GetSpecial());
        return special == 0 ? 0 : CCPayItem().FindSpecialPayItem(special).GetRecNum();
    }
    if (type != StateDisabilityItem && type != StateUnemploymentItem) return 0;
    const CCPayItem::Payer other = item.GetIsEmployeeRec() ? CCPayItem::CompanyPaid : CCPayItem::EmployeePaid;
    return CCPayItem().FindStatePayItem(type, item.GetState(), other).GetRecNum();
}
