#pragma once
// An amount of money, a number of hours or pieces, or a rate: an integer value and flags that give its unit and say
// whether it is set.
#include <compare>
#include <cstdint>

#pragma GCC visibility push(default)

struct BalType {
    static constexpr std::uint8_t Quantity = 0x01; // the unit is 1/100000; without this flag it is cents
    static constexpr std::uint8_t NotValid = 0x04;
    static constexpr std::uint8_t Percentage = 0x08;
    static constexpr std::uint8_t NoValue = 0x10;    // sent as an empty amount, never printed as a number
    static constexpr std::uint8_t NotEntered = 0x20; // not set yet; reads as zero

    std::uint8_t flags = NotEntered;
    std::int64_t value = 0;

    constexpr bool IsEmpty() const { return (flags & NoValue) != 0; }
    constexpr bool HasValue() const { return (flags & (NotValid | NoValue | NotEntered)) == 0; }
    constexpr bool IsNonZero() const { return HasValue() && value != 0; }
    constexpr bool IsNegative() const { return HasValue() && value < 0; }
    constexpr bool IsQuantity() const { return (flags & Quantity) != 0; }
    constexpr bool IsPercentage() const { return (flags & Percentage) != 0; }

    // Makes this a plain quantity; `fraction` is in hundred-thousandths.
    void SetQty(std::int64_t whole, std::uint32_t fraction);
};

inline constexpr BalType refBalEmptyDollar{BalType::NoValue | BalType::NotEntered, 0};
inline constexpr BalType BalType_ONE_DOLLAR{0, 100};
inline constexpr BalType BalType_MAX{0, INT64_MAX}; // as a wage limit, this means "no limit"

constexpr BalType BalFromCents(std::int64_t cents) { return {0, cents}; }
std::int64_t BalToCents(BalType amount); // rounded; 0 without a value

// Compares the numeric values, whatever their kinds; an amount without a value counts as zero.
std::int32_t BalPickyCompare(BalType a, BalType b, std::int32_t unused = 1);
inline bool operator==(BalType a, BalType b) { return BalPickyCompare(a, b) == 0; }
inline std::weak_ordering operator<=>(BalType a, BalType b) { return BalPickyCompare(a, b) <=> 0; }

// An amount without a value adds nothing, and the sum has a value as soon as one part has one.
BalType BalAdd(BalType a, BalType b);
BalType BalSubtract(BalType a, BalType b);
void BalAddPtr(BalType* total, const BalType* amount);
void BalSubtractPtr(BalType* total, const BalType* amount);

// Both return an amount that has no value unchanged.
BalType operator-(BalType amount);
BalType BalAbs(BalType amount);

// A division that is not carried out yet, so that only the final product is rounded.
struct BalRatio {
    BalType over;
    BalType under;
};
constexpr BalRatio BalDivide(BalType a, BalType b) { return {a, b}; }

// The product has the kind of `amount` and is rounded once, halves away from zero.
BalType BalMultiply(BalType amount, BalType factor);
BalType BalMultiply(BalType amount, BalRatio ratio);

enum BalKind : std::int32_t { BalDollar = 0, BalQuantity = 1 };

double Bal2Double(BalType amount); // dollars, not cents; a percentage is divided by 100
BalType Double2Bal(double value, BalKind kind);
// Returns digits / 10^decimals, for up to 18 decimals: 1005 with 3 decimals is 1.01 dollars.
BalType BalFromDecimal(std::int64_t digits, std::int32_t decimals, BalKind kind);

// Splits the magnitude into the whole part and the fraction, which has as many decimal places as the kind.
void ExtractBal(BalType amount, std::int64_t& whole, std::uint32_t& fraction, BalKind& kind);
struct BaltypeLimits {
    enum : std::int32_t { DollarDecimals = 8, QuantityDecimals = 10 }; // selectors for GetLimit

    // Returns the number of decimal places of dollars or quantities.
    static constexpr std::int32_t GetLimit(std::int32_t limit) { return limit == QuantityDecimals ? 5 : 2; }
};

BalType QntyCreate(bool positive, std::int64_t whole, std::uint32_t hundredThousandths, bool percentage);

// The file format: the flags and eight bytes, little-endian, unaligned.
inline constexpr std::uint32_t balStoredSize = 9;
inline constexpr std::uint32_t balOldStoredSize = 6;
void BalStore(BalType amount, std::uint8_t* at);
BalType BalLoad(const std::uint8_t* at);
BalType BalLoadOld(const std::uint8_t* at); // old files: the flags and five bytes of cents

struct TimeType;

// Convert to and from a quantity of hours, exact to the second. A time without a value is an empty amount.
BalType TimeType2BalType(TimeType time);
TimeType BalType2TimeType(BalType hours);

#pragma GCC visibility pop
