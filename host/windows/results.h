#pragma once
// Result codes (negative means failure) and wide strings of COM-style calls.
#include <strings.h>
#include <cstdint>
#include <cstring>
#include <exception>
#include <string>
#include <string_view>
#include <vector>

#pragma GCC visibility push(default)

using HRESULT = std::int32_t;

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001u);
inline constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002u);
inline constexpr HRESULT E_POINTER = static_cast<HRESULT>(0x80004003u);
inline constexpr HRESULT E_ABORT = static_cast<HRESULT>(0x80004004u);
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005u);
inline constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057u);
inline constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000Eu);

constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }

// A system error code is kept in the low half of a failure.
enum SystemErrorCode : std::uint16_t {
    ErrorDownloadRefused = 411,
    ErrorCancelled = 1223,
    ErrorNoConnection = 12029,
    ErrorForeignPackage = 15299,
};
constexpr HRESULT ResultFromError(std::uint32_t code) { return static_cast<HRESULT>(0x80070000u + code); }
constexpr std::int32_t HRESULT_CODE(HRESULT result) { return result & 0xFFFF; }

// A failed call to an external object. Its message is only logged.
class _com_error : public std::exception {
public:
    explicit _com_error(HRESULT error);
    HRESULT Error() const { return m_error; }
    const char* ErrorMessage() const { return m_message.c_str(); }
    const char* what() const noexcept override { return m_message.c_str(); }

private:
    HRESULT m_error;
    std::string m_message;
};

// Throws a _com_error.
void RaiseComError(HRESULT error);

// Wide text is zero-terminated UTF-16. The receiver of a BSTR frees it.
using BSTR = char16_t*;
BSTR SysAllocString(const char16_t* text);
void SysFreeString(BSTR text);
std::int64_t OpenStrings(); // allocated and not yet freed

// Convert between UTF-8 and UTF-16; invalid input becomes U+FFFD.
std::u16string WideText(std::string_view text);
std::string NarrowText(std::u16string_view text);

// An owned BSTR, made from 8-bit text and readable as such.
class _bstr_t {
public:
    _bstr_t() = default;
    _bstr_t(const char* text) : _bstr_t(std::string(text ? text : "")) {}
    _bstr_t(const std::string& text) : m_wide(WideText(text)), m_narrow(text) {}

    operator const char*() const { return m_narrow.c_str(); }
    std::uint32_t length() const { return static_cast<std::uint32_t>(m_wide.size()); }
    BSTR copy() const { return SysAllocString(m_wide.c_str()); }
    bool operator==(const _bstr_t&) const = delete; // the conversion would compare pointers

private:
    std::u16string m_wide;
    std::string m_narrow;
};

using ByteArray = std::vector<std::uint8_t>;
using CString = std::string;

inline int _stricmp(const char* a, const char* b) { return strcasecmp(a, b); }

#pragma GCC visibility pop
