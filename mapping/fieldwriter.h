#pragma once
// How an upload fills the objects of the exchange. An element gets its value when the payroll level lists it. When the
// level doesn't, but the object requires the element, it gets the "none" value. Otherwise it is left out.
//
//     auto wage = NEW_OFX(Wage);
//     if (!wage) return nullptr;
//     const FieldWriter write(*wage);
//     write.Text<&OEWage::SetPayrollItemID>(item.GetPayrollServiceID());
//     write.Amount<&OEWage::SetRate>(employee.GetEarningsAmount(i));
//
// A value that is expensive to fetch is passed as a function, which runs only when the value is needed:
//
//     write.Name<&OEPayroll::SetClass>([&] { return employee.GetClass(); });
#include "exchange/newofx.h"
#include "host/corekit/sourcecontext.h"
#include "host/corekit/tstring.h"
#include "host/ofxmodel/settertags.h"
#include "mapping/pscutil.h"
#include "mapping/uploadlevel.h"

#include <concepts>
#include <cstdint>
#include <memory>
#include <string>
#include <type_traits>

enum class FieldUse : std::uint8_t { LeftOut, None, Value };

class FieldRule {
public:
    explicit FieldRule(const OEDataObj& object);
    bool Sends(OETagID element) const { return m_level.Lists(m_aggregate, element); }
    FieldUse UseOf(OETagID element) const;

private:
    UploadLevel m_level;
    const OEDataObj& m_object;
    OETagID m_aggregate;
};

template <class Object>
class FieldWriter {
public:
    explicit FieldWriter(Object& object) : m_object(object), m_rule(object) {}

    // Whether the level lists the element.
    template <auto Setter>
    bool Sends() const {
        static_assert(OETagOf<Setter> != OE_ID_UNKNOWN);
        return m_rule.Sends(OETagOf<Setter>);
    }

    // Whether the element is written at all, with a value or as "none".
    template <auto Setter>
    bool Needs() const {
        return UseOf<Setter>() != FieldUse::LeftOut;
    }

    // A text, or a number that is sent as text.
    template <auto Setter, class Value>
    void Text(const Value& value) const {
        Put<Setter>([&] { return TextOf(Given(value)); }, [] { return OEString(ofx::NoValue); });
    }
    // The name of a list record.
    template <auto Setter, class Value>
    void Name(const Value& value) const {
        Put<Setter>([&] { return NameOf(Given(value)); }, [] { return OEString(ofx::NoValue); });
    }
    template <auto Setter, class Value>
    void Amount(const Value& value) const {
        Put<Setter>([&] { return VXBalTypeToOfxPayrollAmount(Given(value)); }, NoAmount);
    }
    template <auto Setter>
    void Hours(TimeType hours) const {
        Put<Setter>([&] { return VXBalTypeToOfxPayrollAmount(TimeType2BalType(hours)); }, NoAmount);
    }
    template <auto Setter>
    void Date(DateType32 date) const {
        Put<Setter>([&] { return VXDateToOfxPayrollDateTime(date); }, [] { return OEPayrollDateTime(); });
    }
    // Flags, numbers and codes have no "none" value: a required one gets its value, too.
    template <auto Setter, class Value>
    void Flag(const Value& value) const {
        if (Needs<Setter>()) (m_object.*Setter)(Given(value) != 0);
    }
    template <auto Setter, class Value>
    void Number(const Value& value) const {
        if (Needs<Setter>()) (m_object.*Setter)(Cast(Setter, Given(value)));
    }
    // Adds a child object. If the level doesn't list it, it is deleted or, if passed as a function, never created.
    // Returns false if the object is missing.
    template <auto Setter, class Part>
    bool Child(std::unique_ptr<Part> part) const {
        if (!Sends<Setter>()) return true;
        if (!part) return false;
        (m_object.*Setter)(part.release());
        return true;
    }
    template <auto Setter, std::invocable Make>
    bool Child(Make make) const {
        return !Sends<Setter>() || Child<Setter>(make());
    }
    // The same for a list, whose entries are created one by one.
    template <auto Setter, class Make>
    bool Children(std::int32_t count, Make make) const {
        if (!Sends<Setter>()) return true;
        for (std::int32_t i = 0; i < count; ++i) {
            if (!Child<Setter>(make(static_cast<std::int16_t>(i)))) return false;
        }
        return true;
    }

private:
    template <auto Setter>
    FieldUse UseOf() const {
        static_assert(OETagOf<Setter> != OE_ID_UNKNOWN);
        return m_rule.UseOf(OETagOf<Setter>);
    }
    template <auto Setter, class Value, class None>
    void Put(Value value, None none) const {
        const FieldUse use = UseOf<Setter>();
        if (use != FieldUse::LeftOut) (m_object.*Setter)(use == FieldUse::Value ? value() : none());
    }

    template <class Value>
    static decltype(auto) Given(const Value& value) {
        if constexpr (std::is_invocable_v<const Value&>) return value();
        else return value;
    }
    template <class Value>
    static OEString TextOf(const Value& value) {
        if constexpr (std::is_integral_v<Value>) return std::to_string(value);
        else return TextOrNoValue(value);
    }
    template <class Record>
    static OEString NameOf(const Record& record) {
        if constexpr (std::is_same_v<Record, CAccnt>) return VXAccountToOfxName(record);
        else return VXListElementToOfxName(record);
    }
    static OEPayrollAmount NoAmount() {
        OEPayrollAmount none;
        none.SetEmpty();
        return none;
    }
    template <class Owner, class Wanted, class Value>
    static Wanted Cast(void (Owner::*)(Wanted), Value value) {
        return static_cast<Wanted>(value);
    }

    Object& m_object;
    FieldRule m_rule;
};
