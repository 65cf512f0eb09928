#include "app/output.h"

#include "host/corekit/log.h"
#include "host/windows/results.h"

#include <unistd.h>
#include <ext/stdio_sync_filebuf.h>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstdio>
#include <iostream>
#include <stdexcept>
#include <utility>

namespace {

constexpr char16_t replacement = u'\uFFFD';

bool IsControl(char16_t character) {
    return (character < u' ' && character != u'\n' && character != u'\t') ||
           (character >= u'\x7F' && character <= u'\x9F');
}

// How many bytes at the end begin a UTF-8 character without completing it.
std::size_t UnfinishedBytes(std::string_view text) {
    constexpr std::size_t longest = 4;
    for (std::size_t count = 1; count < longest && count <= text.size(); ++count) {
        const auto byte = static_cast<unsigned char>(text[text.size() - count]);
        const auto leadingOnes = static_cast<std::size_t>(std::countl_one(byte));
        if (leadingOnes != 1) return leadingOnes > count ? count : 0; // a single one marks a continuation byte
    }
    return 0;
}

bool WriteAll(int descriptor, std::string_view text) {
    while (!text.empty()) {
        const ssize_t count = write(descriptor, text.data(), text.size());
        if (count < 0 && errno != EINTR) return false;
        text.remove_prefix(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
    }
    return true;
}

struct FilteredStream {
    FilteredStream(int descriptor, int buffering)
        : descriptor(descriptor), file(fopencookie(this, "w", {.write = Write})), buffer(file) {
        if (!file) throw std::bad_alloc();
        std::setvbuf(file, nullptr, buffering, BUFSIZ);
    }

    static ssize_t Write(void* self, const char* bytes, std::size_t size) {
        auto& stream = *static_cast<FilteredStream*>(self);
        return WriteAll(stream.descriptor, stream.filter.Pass({bytes, size})) ? static_cast<ssize_t>(size) : 0;
    }

    int descriptor;
    TextFilter filter;
    std::FILE* file;
    __gnu_cxx::stdio_sync_filebuf<char> buffer;
};

} // namespace

std::string TextFilter::Pass(std::string_view bytes) {
    const std::string text = std::exchange(m_unfinished, {}).append(bytes);
    const std::size_t whole = text.size() - UnfinishedBytes(text);
    m_unfinished = text.substr(whole);
    std::u16string characters = WideText(std::string_view(text).substr(0, whole));
    std::erase(characters, u'\r');
    std::ranges::replace_if(characters, IsControl, replacement);
    return NarrowText(characters);
}

void FilterOutput() {
    // Never destroyed: the streams are flushed after the static objects are gone.
    static auto& out = *new FilteredStream(STDOUT_FILENO, _IOLBF);
    static auto& errors = *new FilteredStream(STDERR_FILENO, _IONBF);
    stdout = out.file;
    stderr = errors.file;
    std::cout.rdbuf(&out.buffer);
    std::cerr.rdbuf(&errors.buffer);
}

void RequireWrittenOutput() {
    if (std::fflush(stdout) != 0 || std::ferror(stdout) != 0)
        throw std::runtime_error("The step has ended, but its output could not be written.");
}

void ClearLine() {
    std::cout.flush();
    WriteAll(STDERR_FILENO, "\r\033[K");
}

void LogShownText(Util::LogLevel level, const std::string& text, Log::Place place) {
    Log::Plain(level, TextFilter().Pass(text), place);
}
