#pragma once
// The outcome of an operation: a code and, for display, a message with named values. Codes from 0 up mean success.
#include "host/corekit/sourcecontext.h"
#include "host/corekit/tstring.h"

#include <boost/any.hpp>

#include <concepts>
#include <cstdint>
#include <memory>
#include <type_traits>

#pragma GCC visibility push(default)

namespace Util {

class Status {
public:
    static constexpr std::int32_t Done = 0;
    static constexpr std::int32_t NotUsed = 1;      // there was nothing to run on
    static constexpr std::int32_t NothingToDo = 3;  // or nothing found
    static constexpr std::int32_t NotStored = 6042; // nothing is stored under that number
    static constexpr std::int32_t NoActionRequired = 20000;
    static constexpr std::int32_t Failure = -1;
    static constexpr std::int32_t UnknownKind = -8;
    static constexpr std::int32_t IllegalActivationDate = -20002;

    Status(std::int32_t code = Done) : m_code(code) {}

    std::int32_t GetCode() const { return m_code; }
    void SetCode(std::int32_t code) { m_code = code; }

    // "%name%" in the message is replaced by the attribute of that name. A message is never used as a format.
    void SetMessage(const TString& message);
    TString GetStatusMessage() const;

    // Integers and enumerations are stored and returned as std::int64_t.
    void SetAttribute(const char* name, const boost::any& value);
    template <class T>
        requires(!std::same_as<T, boost::any>)
    void SetAttribute(const char* name, const T& value) {
        if constexpr ((std::integral<T> && !std::same_as<T, bool>) || std::is_enum_v<T>) {
            SetAttribute(name, boost::any(static_cast<std::int64_t>(value)));
        } else if constexpr (std::convertible_to<const T&, TextView>) {
            SetAttribute(name, boost::any(TString(TextView(value))));
        } else {
            SetAttribute(name, boost::any(value));
        }
    }
    boost::any GetAttribute(const char* name) const; // empty when there is none
    bool GetBoolAttribute(const char* name) const;

    bool Succeeded() const { return m_code >= 0; }
    static bool Succeeded(const Status& status) { return status.m_code >= 0; }
    static bool Failed(const Status& status) { return status.m_code < 0; }

    static Status GetSucceeded() { return Done; }
    static Status GetFailed() { return Failure; }
    static Status GetNotUsed() { return NotUsed; }

    bool operator==(const Status& other) const { return m_code == other.m_code; }

private:
    struct Details;
    Details& OwnDetails();

    std::int32_t m_code;
    std::shared_ptr<Details> m_details; // usually null; copy-on-write
};

// The last status reported in this process.
class StatusHistory {
public:
    Status GetLastStatus() const { return m_last; }
    void SetLastStatus(const Status& status) { m_last = status; }

private:
    Status m_last;
};
StatusHistory& GetStatusHistory();

// Reports the outcomes of an operation with its source location.
class LocalOps {
public:
    explicit LocalOps(const SourceContext& place) : m_place(place) {}
    void ReportStatus(const Status& status) const; // stores it as the last status, and logs a failure

private:
    SourceContext m_place;
};

} // namespace Util

#pragma GCC visibility pop
