#pragma once
// Records a finding of a data verification: information, a problem, or whether a problem was fixed. One object is
// created for each finding, with the source location that found it.
#include "host/corekit/format.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#pragma GCC visibility push(default)

class CAbstractEdListElement;

class ProblemCheckpoint {
public:
    enum class Kind : std::uint8_t { Information, Problem, Record, Fixed, NotFixed, NotFixable };

    // The numbered problems and their values.
    static constexpr std::uint32_t AccountNumberTooLong = 274;        // the account number
    static constexpr std::uint32_t WrongLastCheckDate = 0x40000089;   // stored, found, name, record number
    static constexpr std::uint32_t WrongLastCheckMaster = 0x4000008A; // the same
    static constexpr std::uint32_t WrongAddressLines = 0x400000AC;    // an AddressOutcome, record number, name
    enum AddressOutcome : std::int32_t { AddressFixed = 'Y', AddressNotFixed = 'N' };
    enum Repair : std::int32_t { RecordsRebuilt = 0, ValueReplaced = 75 }; // for ProblemFixed

    struct Finding {
        Kind kind{};
        std::uint32_t number = 0; // of a numbered finding
        std::string text;
        std::vector<std::string> values; // of a numbered finding
        std::int32_t list = 0;           // the record concerned
        std::uint32_t record = 0;
        std::string file, function, signature;
        std::int32_t line = 0;
    };

    ProblemCheckpoint(const char* file, std::int32_t line, const char* function, const char* signature);

    template <class... Values>
    void LogInformation(const char* format, const Values&... values) {
        AddText(Kind::Information, Util::FormatText(format, values...));
    }
    template <class... Values>
    void LogProblem(const char* format, const Values&... values) {
        AddText(Kind::Problem, Util::FormatText(format, values...));
    }
    // Logs a known problem by its number. Only the last four digits of an account number are kept.
    template <class... Values>
    void LogProblem(std::uint32_t number, const Values&... values) {
        AddNumbered(Kind::Problem, number, {Value(values)...});
    }
    void Record(const CAbstractEdListElement& record); // the record concerned
    template <class... Values>
    void ProblemFixed(const char* format, const Values&... values) {
        AddText(Kind::Fixed, Util::FormatText(format, values...));
    }
    void ProblemFixed(std::int32_t value, std::nullptr_t = nullptr);
    template <class... Values>
    void ProblemNotFixed(const char* format, const Values&... values) {
        AddText(Kind::NotFixed, Util::FormatText(format, values...));
    }
    void ProblemNotFixable();

    static const std::vector<Finding>& Findings();
    static void ClearFindings();

private:
    template <class V>
    static std::string Value(const V& value) {
        if constexpr (std::is_arithmetic_v<V> || std::is_enum_v<V>) return std::to_string(value);
        else return std::string(value);
    }
    void AddText(Kind kind, std::string text);
    void AddNumbered(Kind kind, std::uint32_t number, std::vector<std::string> values);

    Finding m_place;
};

#pragma GCC visibility pop
