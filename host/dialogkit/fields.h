#pragma once
// What the fields of a form stand for. A binding names an object and the value it shows and changes; the value's C++
// type says how a typed text is read. A text is cut to its room; amounts take a sign, "$", "," and "%"; dates and
// records are read as the company file writes them. What cannot be read is refused.
#include "host/corekit/baltype.h"
#include "host/corekit/functor.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/wageassets/picklist.h"

#include <charconv>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

struct TableTag;

#pragma GCC visibility push(default)

// How one type is shown and read; `percentage` for fields of that format.
std::string ShowAmount(const BalType& amount);
bool ReadAmount(const std::string& text, bool percentage, BalType& amount);
bool ReadDate(const std::string& text, DateType32& date);
// The start of a text that fits into `room` bytes without splitting a UTF-8 character.
std::string CutToRoom(const std::string& text, std::size_t room);

template <class T>
concept RecordObject = requires(T& record, const char* name) {
    { record.StringToItem(name) } -> std::convertible_to<bool>;
    record.SetRecNum(0);
};

template <class T>
std::string ShowValue(const T& value) {
    if constexpr (std::same_as<T, BalType>) {
        return ShowAmount(value);
    } else if constexpr (std::same_as<T, DateType32>) {
        return DateToString(value, FourDigitYear);
    } else if constexpr (RecordObject<T>) {
        return value.IsValid() ? value.GetQualifiedName().str() : std::string();
    } else if constexpr (std::integral<T>) {
        return std::to_string(value);
    } else {
        return std::string(Util::TextView(value));
    }
}

template <class T>
bool ReadValue(const std::string& text, bool percentage, T& value) {
    if constexpr (std::same_as<T, BalType>) {
        return ReadAmount(text, percentage, value);
    } else if constexpr (std::same_as<T, DateType32>) {
        return ReadDate(text, value);
    } else if constexpr (RecordObject<T>) {
        if (!text.empty()) return value.StringToItem(text.c_str());
        value.SetRecNum(0);
        return true;
    } else if constexpr (std::same_as<T, bool>) {
        value = text == "1";
        return text == "1" || text == "0";
    } else if constexpr (std::integral<T>) {
        T number = 0;
        const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
        if (!text.empty() && (read.ec != std::errc() || read.ptr != text.data() + text.size())) return false;
        value = number;
        return true;
    } else {
        value = text;
        return true;
    }
}

// The value behind a field. A new one is first made ready, so that the form's procedure can look at it and refuse.
class FieldValue {
public:
    virtual ~FieldValue() = default;
    virtual std::string Text() const = 0;
    virtual bool MakeReady(const std::string& text, bool percentage) = 0; // false = cannot be read
    virtual const void* Ready() const = 0;                                // in the value's own type
    virtual bool Store() = 0;                                             // false = refused
    virtual bool IsText() const { return false; }
    virtual void Listen(std::function<void()>) {} // hears of changes made elsewhere; empty = no longer
};

template <class T>
class BoundValue final : public FieldValue {
public:
    BoundValue(T* target, std::int64_t room) : m_target(target), m_ready(*target), m_room(room) {}
    std::string Text() const override { return ShowValue(*m_target); }
    bool MakeReady(const std::string& text, bool percentage) override {
        m_ready = *m_target;
        return ReadValue(
            isText && m_room > 0 ? CutToRoom(text, static_cast<std::size_t>(m_room)) : text, percentage, m_ready);
    }
    const void* Ready() const override { return &m_ready; }
    bool Store() override {
        *m_target = m_ready;
        return true;
    }
    bool IsText() const override { return isText; }

private:
    static constexpr bool isText = std::convertible_to<const T&, std::string>;
    T* m_target;
    T m_ready;
    std::int64_t m_room;
};

// A buffer of so many bytes, terminator included.
class BoundBuffer final : public FieldValue {
public:
    BoundBuffer(char* target, std::int64_t size) : m_target(target), m_size(static_cast<std::size_t>(size)) {}
    std::string Text() const override {
        return m_size ? std::string(m_target, strnlen(m_target, m_size)) : std::string();
    }
    bool MakeReady(const std::string& text, bool) override {
        m_ready = CutToRoom(text, m_size ? m_size - 1 : 0);
        return true;
    }
    const void* Ready() const override { return m_ready.c_str(); }
    bool Store() override {
        if (m_size) std::memcpy(m_target, m_ready.c_str(), m_ready.size() + 1);
        return true;
    }
    bool IsText() const override { return true; }

private:
    char* m_target;
    std::size_t m_size;
    std::string m_ready;
};

// Binds a field to getters and setters in place of a variable. The caller owns the binder; it must outlive the form.
// A field whose binder has `advise` reads the getter again whenever it is told to.
template <class T>
class FOBinder {
public:
    using Setter = std::function<std::int32_t(const T&, CBFunctor0 changed)>; // 0 = stored
    using Getter = std::function<T&()>;
    using Validator = std::function<bool(const T&)>;
    using Subscriber = std::function<void(CBFunctor0)>;

    FOBinder(Setter setter, Getter getter, Validator validator = {}, Subscriber advise = {}, Subscriber unadvise = {})
        : setter(std::move(setter)),
          getter(std::move(getter)),
          validator(std::move(validator)),
          advise(std::move(advise)),
          unadvise(std::move(unadvise)) {}

    Setter setter;
    Getter getter;
    Validator validator;
    Subscriber advise;
    Subscriber unadvise;
};

template <class T>
class BinderValue final : public FieldValue {
public:
    explicit BinderValue(FOBinder<T>* binder) : m_binder(binder), m_ready(binder->getter()) {}
    ~BinderValue() override {
        if (m_advised && m_binder->unadvise) m_binder->unadvise(Functor());
    }
    std::string Text() const override { return ShowValue(m_binder->getter()); }
    bool MakeReady(const std::string& text, bool percentage) override {
        m_ready = m_binder->getter();
        return ReadValue(text, percentage, m_ready) && (!m_binder->validator || m_binder->validator(m_ready));
    }
    const void* Ready() const override { return &m_ready; }
    bool Store() override { return m_binder->setter(m_ready, m_advised ? Functor() : CBFunctor0()) == 0; }
    void Listen(std::function<void()> listener) override {
        m_listener = std::move(listener);
        if (!m_advised && m_listener && m_binder->advise) {
            m_advised = true;
            m_binder->advise(Functor());
        }
    }

private:
    void Changed() {
        if (m_listener) m_listener();
    }
    CBFunctor0 Functor() { return CBFunctor0(this, &BinderValue::Changed); }

    FOBinder<T>* m_binder;
    T m_ready;
    std::function<void()> m_listener;
    bool m_advised = false;
};

// The procedure of a table: see table.h.
using TableProc = std::function<std::int64_t(TableTag* table, std::int16_t message, std::int64_t value, void* row)>;

// An object with its value; a text buffer takes its size as `extra`, a string its longest length, a table the size of
// a row.
struct FormBind {
    template <class T>
    FormBind(std::int16_t object, T* target, std::int64_t extra = 0) : object(object), extra(extra) {
        if constexpr (std::same_as<T, char>) value = std::make_shared<BoundBuffer>(target, extra);
        else value = std::make_shared<BoundValue<T>>(target, extra);
    }
    template <class T>
    FormBind(std::int16_t object, FOBinder<T>* binder, std::int64_t extra = 0)
        : object(object), value(std::make_shared<BinderValue<T>>(binder)), extra(extra) {}
    FormBind(std::int16_t object, TableProc table, std::int64_t rowSize = 0)
        : object(object), table(std::move(table)), extra(rowSize) {}

    std::int16_t object;
    std::shared_ptr<FieldValue> value;
    TableProc table;
    std::int64_t extra = 0;
};
using FormBinds = std::vector<FormBind>;

#pragma GCC visibility pop
