#include "host/corekit/baltype.h"

#include "host/corekit/timetype.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>

namespace {

using Wide = __int128; // holds products and sums before they are narrowed to 64 bits

constexpr std::int64_t centsInOne = 100;
constexpr std::int64_t quantitiesInOne = 100000;
constexpr std::int64_t secondsInHour = 3600;
constexpr double largestInt64 = 9.2e18; // rounded down
constexpr Wide numbersInOne = 10000000; // fine enough for the hundredth of a quantity

constexpr std::int64_t UnitOf(BalType amount) { return amount.IsQuantity() ? quantitiesInOne : centsInOne; }

// The amount's value on a scale common to all kinds; a percentage is divided by 100.
Wide NumberOf(BalType amount) {
    if (!amount.HasValue()) return 0;
    const Wide number = amount.value * (numbersInOne / UnitOf(amount));
    return amount.IsPercentage() ? number / 100 : number;
}

Wide DivideRounded(Wide number, Wide divisor) {
    if (divisor < 0) {
        number = -number;
        divisor = -divisor;
    }
    const Wide whole = number / divisor;
    const Wide rest = number % divisor;
    const Wide size = rest < 0 ? -rest : rest;
    if (size < divisor - size) return whole;
    return number < 0 ? whole - 1 : whole + 1;
}

std::int64_t Clamp(Wide value) { return static_cast<std::int64_t>(std::clamp<Wide>(value, INT64_MIN, INT64_MAX)); }

std::uint8_t KindFlags(BalType amount) { return amount.flags & (BalType::Quantity | BalType::Percentage); }

BalType Product(BalType amount, Wide value) {
    if (value != Clamp(value)) return {static_cast<std::uint8_t>(KindFlags(amount) | BalType::NotValid), 0};
    return {KindFlags(amount), Clamp(value)};
}

Wide Gcd(Wide a, Wide b) {
    while (b != 0) {
        const Wide rest = a % b;
        a = b;
        b = rest;
    }
    return a < 0 ? -a : a;
}

std::uint64_t Magnitude(std::int64_t value) {
    return value < 0 ? 0 - static_cast<std::uint64_t>(value) : static_cast<std::uint64_t>(value);
}

} // namespace

void BalType::SetQty(std::int64_t whole, std::uint32_t fraction) {
    *this = {Quantity, Clamp(Wide{whole} * quantitiesInOne + (whole < 0 ? -Wide{fraction} : Wide{fraction}))};
}

std::int64_t BalToCents(BalType amount) {
    if (!amount.HasValue()) return 0;
    if (KindFlags(amount) == 0) return amount.value;
    return Clamp(DivideRounded(NumberOf(amount), numbersInOne / centsInOne));
}

std::int32_t BalPickyCompare(BalType a, BalType b, std::int32_t) {
    const Wide first = NumberOf(a);
    const Wide second = NumberOf(b);
    return first == second ? 0 : first < second ? -1 : 1;
}

// The sum saturates, so adding to BalType_MAX ("no limit") still gives "no limit".
BalType BalAdd(BalType a, BalType b) {
    if (!b.HasValue()) return a;
    if (!a.HasValue()) return b;
    const Wide added =
        a.IsQuantity() == b.IsQuantity() ? Wide{b.value} : DivideRounded(Wide{b.value} * UnitOf(a), UnitOf(b));
    return {KindFlags(a), Clamp(a.value + added)};
}

BalType BalSubtract(BalType a, BalType b) { return BalAdd(a, -b); }

void BalAddPtr(BalType* total, const BalType* amount) {
    if (total && amount) *total = BalAdd(*total, *amount);
}

void BalSubtractPtr(BalType* total, const BalType* amount) {
    if (total && amount) *total = BalSubtract(*total, *amount);
}

BalType operator-(BalType amount) {
    if (amount.HasValue()) amount.value = Clamp(-Wide{amount.value});
    return amount;
}

BalType BalAbs(BalType amount) { return amount.IsNegative() ? -amount : amount; }

BalType BalMultiply(BalType amount, BalType factor) {
    return BalMultiply(amount, BalRatio{factor, BalFromCents(centsInOne)});
}

BalType BalMultiply(BalType amount, BalRatio ratio) {
    if (!amount.HasValue()) return amount;
    Wide over = NumberOf(ratio.over);
    Wide under = NumberOf(ratio.under);
    const Wide common = Gcd(over, under);
    if (under == 0) return {static_cast<std::uint8_t>(KindFlags(amount) | BalType::NotValid), 0};
    over /= common;
    under /= common;
    Wide product;
    if (__builtin_mul_overflow(Wide{amount.value}, over, &product))
        return {static_cast<std::uint8_t>(KindFlags(amount) | BalType::NotValid), 0};
    return Product(amount, DivideRounded(product, under));
}

double Bal2Double(BalType amount) {
    if (!amount.HasValue()) return 0;
    const double number = static_cast<double>(amount.value) / static_cast<double>(UnitOf(amount));
    return amount.IsPercentage() ? number / 100 : number;
}

BalType Double2Bal(double value, BalKind kind) {
    const std::uint8_t flags = kind == BalDollar ? 0 : BalType::Quantity;
    const double scaled = value * static_cast<double>(kind == BalDollar ? centsInOne : quantitiesInOne);
    if (!(std::fabs(scaled) < largestInt64)) return {static_cast<std::uint8_t>(flags | BalType::NotValid), 0};
    // The double 1.005 is slightly below the intended half cent, so a tolerance is added before rounding.
    const double tolerance = std::min(std::fabs(scaled) * 4 * DBL_EPSILON, 1e-3);
    return {flags, std::llround(scaled + std::copysign(tolerance, scaled))};
}

BalType BalFromDecimal(std::int64_t digits, std::int32_t decimals, BalKind kind) {
    const BalType unit{kind == BalDollar ? std::uint8_t{0} : BalType::Quantity, 0};
    Wide divisor = 1;
    for (; decimals > 0; --decimals) divisor *= 10;
    return Product(unit, DivideRounded(Wide{digits} * UnitOf(unit), divisor));
}

void ExtractBal(BalType amount, std::int64_t& whole, std::uint32_t& fraction, BalKind& kind) {
    const std::uint64_t digits = amount.HasValue() ? Magnitude(amount.value) : 0;
    const auto unit = static_cast<std::uint64_t>(UnitOf(amount));
    whole = static_cast<std::int64_t>(digits / unit);
    fraction = static_cast<std::uint32_t>(digits % unit);
    kind = amount.IsQuantity() ? BalQuantity : BalDollar;
}

BalType QntyCreate(bool positive, std::int64_t whole, std::uint32_t hundredThousandths, bool percentage) {
    const Wide value = Wide{whole} * quantitiesInOne + hundredThousandths;
    return {static_cast<std::uint8_t>(BalType::Quantity | (percentage ? BalType::Percentage : 0)),
            Clamp(positive ? value : -value)};
}

void BalStore(BalType amount, std::uint8_t* at) {
    at[0] = amount.flags;
    std::memcpy(at + 1, &amount.value, sizeof amount.value);
}

BalType BalLoad(const std::uint8_t* at) {
    BalType amount{at[0], 0};
    std::memcpy(&amount.value, at + 1, sizeof amount.value);
    return amount;
}

BalType BalLoadOld(const std::uint8_t* at) {
    std::uint64_t digits = 0;
    std::memcpy(&digits, at + 1, balOldStoredSize - 1);
    const std::int64_t cents = static_cast<std::int64_t>(digits << 24) >> 24; // sign-extends from 40 bits
    return {static_cast<std::uint8_t>(at[0] & ~BalType::Quantity), cents};
}

BalType TimeType2BalType(TimeType time) {
    if (!time.HasValue()) return {BalType::Quantity | BalType::NoValue, 0};
    return {BalType::Quantity, Clamp(DivideRounded(Wide{time.seconds} * quantitiesInOne, secondsInHour))};
}

TimeType BalType2TimeType(BalType hours) {
    if (!hours.HasValue()) return {};
    const Wide seconds = DivideRounded(NumberOf(hours) * secondsInHour, numbersInOne);
    return {static_cast<std::int32_t>(std::clamp<Wide>(seconds, INT32_MIN, INT32_MAX)), 0};
}
