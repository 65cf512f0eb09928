#pragma once
// An amount of money, a number of hours or pieces, or a rate: a count and a byte that says what is counted and
// whether there is a value at all.
#include <cstdint>

#pragma GCC visibility push(default)

struct BalType {
    static constexpr std::uint8_t Quantity = 0x01; // counts hundred-thousandths; without it cents
    static constexpr std::uint8_t NotValid = 0x04;
    static constexpr std::uint8_t Percentage = 0x08;
    static constexpr std::uint8_t NoValue = 0x10;    // travels as an empty amount, never printed as a number
    static constexpr std::uint8_t NotEntered = 0x20; // nobody has set it yet; reads as zero

    std::uint8_t flags = NotEntered;
    std::int64_t value = 0;

    constexpr bool IsEmpty() const { return (flags & NoValue) != 0; }
    constexpr bool HasValue() const { return (flags & (NotValid | NoValue | NotEntered)) == 0; }
    constexpr bool IsNonZero() const { return HasValue() && value != 0; }
    constexpr bool IsNegative() const { return HasValue() && value < 0; }
    constexpr bool IsQuantity() const { return (flags & Quantity) != 0; }
    constexpr bool IsPercentage() const { return (flags & Percentage) != 0; }

    // Becomes a plain quantity, whole + fraction hundred-thousandths.
    void SetQty(std::int64_t whole, std::uint32_t fraction);
};

inline constexpr BalType refBalEmptyDollar{BalType::NoValue | BalType::NotEntered, 0};
inline constexpr BalType BalType_ONE_DOLLAR{0, 100};
inline constexpr BalType BalType_MAX{0, INT64_MAX}; // as a wage limit: none

constexpr BalType BalFromCents(std::int64_t cents) { return {0, cents}; }
std::int64_t BalToCents(BalType amount); // rounded; 0 without a value

// Numbers are compared, whatever they count; an amount without a value counts as zero.
std::int32_t BalPickyCompare(BalType a, BalType b, std::int32_t unused = 1);
inline bool operator==(BalType a, BalType b) { return BalPickyCompare(a, b) == 0; }
inline bool operator<(BalType a, BalType b) { return BalPickyCompare(a, b) < 0; }
inline bool operator>(BalType a, BalType b) { return BalPickyCompare(a, b) > 0; }
inline bool operator<=(BalType a, BalType b) { return BalPickyCompare(a, b) <= 0; }
inline bool operator>=(BalType a, BalType b) { return BalPickyCompare(a, b) >= 0; }

// An amount without a value adds nothing, and the sum has a value as soon as one part has one.
BalType BalAdd(BalType a, BalType b);
BalType BalSubtract(BalType a, BalType b);
void BalAddPtr(BalType* total, const BalType* amount);
void BalSubtractPtr(BalType* total, const BalType* amount);

// Without a value the amount stays as it is.
BalType operator-(BalType amount);
BalType BalAbs(BalType amount);

// Both numbers of a division, so that only the product is rounded.
struct BalRatio {
    BalType over;
    BalType under;
};
constexpr BalRatio BalDivide(BalType a, BalType b) { return {a, b}; }

// In the amount's kind, rounded once, halves away from zero.
BalType BalMultiply(BalType amount, BalType factor);
BalType BalMultiply(BalType amount, BalRatio ratio);

enum BalKind : std::int32_t { BalDollar = 0, BalQuantity = 1 };

double Bal2Double(BalType amount); // dollars, not cents; a percentage as its hundredth
BalType Double2Bal(double value, BalKind kind);

// The digits without the sign: the whole part, and the fraction in as many places as the kind has.
void ExtractBal(BalType amount, std::int64_t& whole, std::uint32_t& fraction, BalKind& kind);
struct BaltypeLimits {
    // Decimal places of a limit: 8 dollars, 10 quantities.
    static constexpr std::int32_t GetLimit(std::int32_t limit) { return limit == 10 ? 5 : 2; }
};

BalType QntyCreate(bool positive, std::int64_t whole, std::uint32_t hundredThousandths, bool percentage);

// As files keep it: the flags and eight bytes, little-endian, at any address.
inline constexpr std::uint32_t balStoredSize = 9;
inline constexpr std::uint32_t balOldStoredSize = 6;
void BalStore(BalType amount, std::uint8_t* at);
BalType BalLoad(const std::uint8_t* at);
BalType BalLoadOld(const std::uint8_t* at); // old files: the flags and five bytes of cents

struct TimeType;

// Hours as a quantity and back, exact to the second; no value is an empty amount.
BalType TimeType2BalType(TimeType time);
TimeType BalType2TimeType(BalType hours);

#pragma GCC visibility pop
