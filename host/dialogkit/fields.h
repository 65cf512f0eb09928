#pragma once
// Bindings between the fields of a form and values. A binding names an object and the value that it shows and changes;
// the value's C++ type decides how typed text is parsed. Text is truncated to the field's capacity; amounts accept a
// sign, "$", "," and "%"; dates and records are parsed in the company file's format. Input that cannot be parsed is
// rejected.
#include "host/corekit/baltype.h"
#include "host/corekit/functor.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/typedamount.h"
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

class CAbstractEdListElement;
struct TableTag;

#pragma GCC visibility push(default)

// Formatting and parsing of single types. `percentage` is set for fields in percentage format.
std::string ShowAmount(const BalType& amount);
bool ReadDate(const std::string& text, DateType32& date);
// The start of a text that fits into `maxBytes` bytes without splitting a UTF-8 character.
std::string TruncateToBytes(const std::string& text, std::size_t maxBytes);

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

// Returns null for a value that is no record of a list.
template <class T>
std::shared_ptr<CAbstractEdListElement> CopyOfRecord([[maybe_unused]] const T& value) {
    if constexpr (std::is_base_of_v<CAbstractEdListElement, T>) return std::make_shared<T>(value);
    else return nullptr;
}

// The value bound to a field. A new value is prepared before it is stored, so that the form's procedure can inspect and
// reject it.
class FieldValue {
public:
    virtual ~FieldValue() = default;
    virtual std::string Text() const = 0;
    virtual bool Prepare(const std::string& text, bool percentage) = 0; // returns false if it cannot be parsed
    virtual const void* Prepared() const = 0;                           // in the value's own type
    virtual bool Store() = 0;                                           // returns false if the value is rejected
    virtual bool IsText() const { return false; }
    virtual bool TakesDate() const { return false; }
    virtual std::int64_t Room() const { return 0; } // of a text, in bytes; 0 = no limit
    virtual const void* Target() const = 0;         // equal for fields that share their value
    // A copy of the prepared value, if that is a record of a list.
    virtual std::shared_ptr<CAbstractEdListElement> PreparedRecord() const { return nullptr; }
    // The listener is called when the value changes elsewhere. An empty one unsubscribes.
    virtual void Listen(std::function<void()>) {}
};

template <class T>
class BoundValue final : public FieldValue {
public:
    BoundValue(T* target, std::int64_t maxBytes) : m_target(target), m_prepared(*target), m_maxBytes(maxBytes) {}
    std::string Text() const override { return ShowValue(*m_target); }
    bool Prepare(const std::string& text, bool percentage) override {
        m_prepared = *m_target;
        return ReadValue(isText && m_maxBytes > 0 ? TruncateToBytes(text, static_cast<std::size_t>(m_maxBytes)) : text,
                         percentage, m_prepared);
    }
    const void* Prepared() const override { return &m_prepared; }
    bool Store() override {
        *m_target = m_prepared;
        return true;
    }
    bool IsText() const override { return isText; }
    bool TakesDate() const override { return std::same_as<T, DateType32>; }
    std::int64_t Room() const override { return isText ? m_maxBytes : 0; }
    const void* Target() const override { return m_target; }
    std::shared_ptr<CAbstractEdListElement> PreparedRecord() const override { return CopyOfRecord(m_prepared); }

private:
    static constexpr bool isText = std::convertible_to<const T&, std::string>;
    T* m_target;
    T m_prepared;
    std::int64_t m_maxBytes;
};

// A character buffer whose size includes the terminator.
class BoundBuffer final : public FieldValue {
public:
    BoundBuffer(char* target, std::int64_t size) : m_target(target), m_size(static_cast<std::size_t>(size)) {}
    std::string Text() const override {
        return m_size ? std::string(m_target, strnlen(m_target, m_size)) : std::string();
    }
    bool Prepare(const std::string& text, bool) override {
        m_prepared = TruncateToBytes(text, m_size ? m_size - 1 : 0);
        return true;
    }
    const void* Prepared() const override { return m_prepared.c_str(); }
    bool Store() override {
        if (m_size) std::memcpy(m_target, m_prepared.c_str(), m_prepared.size() + 1);
        return true;
    }
    bool IsText() const override { return true; }
    std::int64_t Room() const override { return m_size ? static_cast<std::int64_t>(m_size) - 1 : 0; }
    const void* Target() const override { return m_target; }

private:
    char* m_target;
    std::size_t m_size;
    std::string m_prepared;
};

// Binds a field to getters and setters in place of a variable. The caller owns the binder; it must outlive the form.
// A field whose binder has `advise` reads the getter again whenever it is notified.
template <class T>
class FOBinder {
public:
    using Setter = std::function<std::int32_t(const T&, CBFunctor0 changed)>; // returns 0 on success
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
    explicit BinderValue(FOBinder<T>* binder) : m_binder(binder), m_prepared(binder->getter()) {}
    ~BinderValue() override {
        if (m_advised && m_binder->unadvise) m_binder->unadvise(Functor());
    }
    std::string Text() const override { return ShowValue(m_binder->getter()); }
    bool Prepare(const std::string& text, bool percentage) override {
        m_prepared = m_binder->getter();
        return ReadValue(text, percentage, m_prepared) && (!m_binder->validator || m_binder->validator(m_prepared));
    }
    const void* Prepared() const override { return &m_prepared; }
    bool TakesDate() const override { return std::same_as<T, DateType32>; }
    bool Store() override { return m_binder->setter(m_prepared, m_advised ? Functor() : CBFunctor0()) == 0; }
    const void* Target() const override { return m_binder; }
    std::shared_ptr<CAbstractEdListElement> PreparedRecord() const override { return CopyOfRecord(m_prepared); }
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
    T m_prepared;
    std::function<void()> m_listener;
    bool m_advised = false;
};

// The procedure of a table: see table.h.
using TableProc = std::function<std::int64_t(TableTag* table, std::int16_t message, std::int64_t value, void* row)>;

// Which records a choice field offers. Inactive records are never offered.
namespace ListFilter {
enum : std::int64_t { All = 0, BankAccounts = 1, Jobs = 1, Payees = 2 };
}

// Binds an object to its value. `extra` is the size of a text buffer, the maximum length of a string, the ListFilter of
// a record, or the row size of a table.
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
