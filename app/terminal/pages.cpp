#include "app/terminal/pages.h"

#include "app/output.h"
#include "app/terminal/words.h"
#include "host/windows/html.h"
#include "host/windows/http.h"
#include "host/windows/paths.h"
#include "host/windows/webaddress.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <optional>
#include <set>
#include <sstream>
#include <vector>

namespace terminal {

namespace {

namespace fs = std::filesystem;

constexpr char windowName[] = "page";
constexpr char resultPrefix[] = "vxw:payroll_page_result?";
constexpr std::int32_t maxRedirects = 5;
constexpr std::uint64_t maxPageBytes = 4 << 20;

struct Link {
    std::string text;
    std::string target;
};

// A single letter before the colon is a drive.
bool HasScheme(const std::string& address) {
    const std::size_t end = address.find_first_of(":/\\?#");
    return end != address.npos && end > 1 && address[end] == ':';
}

std::string WithoutQuery(const std::string& address) { return address.substr(0, address.find_first_of("?#")); }

// --- local files

bool IsRelative(const PageDriver& page) {
    return std::ranges::any_of(page.Arguments(), [](const auto& argument) {
        return LowerCase(argument.first) == "relativeurl" && LowerCase(argument.second).starts_with('y');
    });
}

bool IsBelow(const fs::path& folder, const fs::path& file) {
    std::error_code missing;
    const fs::path real = fs::canonical(folder, missing);
    return !missing && std::ranges::mismatch(real, file).in1 == real.end();
}

bool IsOnUpdateDisk(const fs::path& file) {
    return std::ranges::any_of(Drives().value_or(std::vector<Drive>()), [&](const Drive& drive) {
        return drive.type == DriveCdRom && IsBelow(drive.folder, file);
    });
}

// Returns nothing for a file that is neither below the application's folder nor on an update disk.
std::optional<std::string> ReadLocalPage(const PageDriver& page) {
    std::string path = WithoutQuery(page.Address());
    if (IsRelative(page) && !path.starts_with(AppFolder())) path = AppFolder() + path; // a promotion's path is complete
    std::error_code noFile;
    const fs::path file = fs::canonical(NativePath(path.c_str()), noFile);
    if (noFile || !(IsBelow(NativePath(AppFolder().c_str()), file) || IsOnUpdateDisk(file))) return std::nullopt;
    return ReadWholeFile(file.c_str());
}

// --- requests

HttpReply Fetch(const PageDriver& page, const PageSignIn& signIn) {
    HttpRequest request;
    request.url = page.Address();
    request.body = page.Body();
    request.method = request.body.empty() ? "GET" : "POST";
    request.replyLimit = maxPageBytes;
    const bool showsWait = isatty(STDERR_FILENO) != 0;
    if (showsWait) std::cerr << "Waiting for the page..." << std::flush;
    request.progress = [](HttpPhase, std::uint64_t, std::uint64_t) { return !Interrupted(); };
    std::istringstream headers(page.Headers()); // their lines end in CR LF or in LF
    for (std::string line; std::getline(headers, line);) {
        if (!Trimmed(line).empty()) request.headers += Trimmed(line) + "\r\n";
    }
    if (HttpsServerOf(request.url) == signIn.server) request.headers += signIn.header + "\r\n";
    HttpReply reply = HttpClient::Send(request);
    if (showsWait) ClearLine();
    return reply;
}

std::optional<std::string> RedirectOf(const HttpReply& reply) {
    constexpr std::int32_t firstRedirect = 300, lastRedirect = 399;
    return reply.status >= firstRedirect && reply.status <= lastRedirect ? reply.Header("Location") : std::nullopt;
}

// --- text and links

std::string OnOneLine(const std::string& text) {
    std::istringstream words(text);
    std::string line;
    for (std::string word; words >> word;) line += (line.empty() ? "" : " ") + word;
    return line;
}

std::vector<Link> LinksOf(const std::string& html) {
    HtmlDocument document;
    document.write(html.c_str());
    std::vector<Link> links;
    for (const HtmlElement& element : document.Elements()) {
        const std::optional<std::string> target = element.Name() == "a" ? element.Attribute("href") : std::nullopt;
        if (target) links.push_back({OnOneLine(element.InnerText()), Trimmed(*target)});
    }
    return links;
}

// A link that has a line to itself appears in the list only.
void PrintContent(const std::string& html, const std::vector<Link>& links) {
    std::set<std::string> linkTexts;
    for (const Link& link : links) linkTexts.insert(link.text);
    std::istringstream text(HtmlToPlainText(html));
    for (std::string line; std::getline(text, line);) {
        if (!linkTexts.contains(line)) std::cout << line << "\n";
    }
    for (std::size_t i = 0; i < links.size(); ++i) std::cout << "  " << i + 1 << " " << links[i].text << "\n";
    std::cout << "\n";
}

// The link that a line such as "2", "apply" or "follow Apply" selects.
const Link* FindLink(const std::vector<Link>& links, std::string line) {
    if (std::string rest = line; LowerCase(TakeWord(rest)) == "follow") line = rest;
    if (const std::optional<std::int32_t> number = ToNumber(line))
        return *number >= 1 && *number <= std::ssize(links) ? &links[static_cast<std::size_t>(*number - 1)] : nullptr;
    std::vector<std::string> texts;
    for (const Link& link : links) texts.push_back(link.text);
    const std::optional<std::int32_t> named = line.empty() ? std::nullopt : FindName(texts, line, true);
    return named ? &links[static_cast<std::size_t>(*named)] : nullptr;
}

// One window, from its first page until it closes.
class Viewer {
public:
    Viewer(PageDriver& page, Answers& answers, const PageSignIn& signIn)
        : m_page(page), m_answers(answers), m_signIn(signIn) {}

    PageEnd Run() {
        if (!Load()) return PageEnd::Failed;
        if (m_page.IsOpen() && !m_links.empty() && !m_answers.OpenOrCancel(windowName, "this page is closed"))
            return PageEnd::ClosedByUser;
        while (m_page.IsOpen() && !m_links.empty()) {
            const std::optional<std::string> line = m_answers.Line(windowName, "page (a link's number, or close)> ");
            const std::string word = LowerCase(line.value_or("close"));
            if (word == "close" || word == "cancel" || word == "esc") break;
            const Link* const link = FindLink(m_links, *line);
            if (!link) m_answers.Refuse("Type the number or the text of a link, or close.");
            else if (!Follow(link->target)) return PageEnd::Failed;
        }
        return m_page.IsOpen() ? PageEnd::ClosedByUser : PageEnd::ClosedByOwner;
    }

private:
    // These return false when a page could not be shown, and print why.
    bool Follow(const std::string& link) {
        const std::string from = m_page.Address();
        const bool local = !HasScheme(from);
        const std::string folder = from.substr(0, WithoutQuery(from).find_last_of("/\\") + 1);
        const std::string target = local && !HasScheme(link) ? folder + link : ResolveLink(from, link);
        const bool allowed = (local || HasScheme(target)) && m_page.GoTo(target); // a server opens no local file
        if (!m_page.IsOpen()) return true;
        if (!allowed) m_answers.Refuse("This link cannot be followed from here.");
        return !allowed || m_page.Address() != target || Load(); // a command leaves the page where it is
    }

    bool Load() {
        m_links.clear();
        const std::string address = m_page.Address();
        if (!HasScheme(address)) return LoadFile();
        if (!HttpsServerOf(address).empty()) return LoadFromServer();
        if (!address.starts_with("help:")) return Fail("Its address is not a secure one.");
        std::cout << "Help topics cannot be shown at the terminal.\n";
        return false;
    }

    bool LoadFile() {
        const std::optional<std::string> html = ReadLocalPage(m_page);
        m_page.Ready(html.value_or(""));
        // What the window's owner writes into a page, such as a warning of the service, is only read.
        if (const std::string written = m_page.Content(); written.size() > html.value_or("").size()) {
            PrintContent(written, {});
            return true;
        }
        if (!html) return Fail("Its file is missing, or is not in the application's folder.");
        Show(*html, "");
        return true;
    }

    bool LoadFromServer() {
        for (std::int32_t redirects = 0; m_page.IsOpen(); ++redirects) {
            const HttpReply reply = Fetch(m_page, m_signIn);
            if (reply.failure == HttpCancelled) ClearInterrupt();
            if (reply.failure != HttpReplied)
                return Fail(reply.failure == HttpCancelled ? "Cancelled." : reply.message);
            const std::optional<std::string> location = RedirectOf(reply);
            if (!location) return ShowReply(reply);
            if (redirects == maxRedirects) return Fail("It leads to other pages without end.");
            const std::string target = ResolveLink(m_page.Address(), *location);
            const bool secure = !HttpsServerOf(target).empty();
            const bool allowed = (secure || target.starts_with(resultPrefix)) && m_page.GoTo(target);
            if (m_page.IsOpen() && !(allowed && secure)) return Fail("It leads to an address that is not allowed.");
        }
        return true;
    }

    bool ShowReply(const HttpReply& reply) {
        if (reply.status != HttpStatusOk) {
            const std::string reason = OnOneLine(HtmlToPlainText(reply.body));
            return Fail("The server responded with status " + std::to_string(reply.status) + ". " + reason);
        }
        const std::string host = HttpsHostOf(m_page.Address());
        m_page.Ready(reply.body);
        Show(reply.body, host);
        return true;
    }

    void Show(const std::string& html, const std::string& host) {
        const std::string title = m_page.Title().empty() ? "Page" : m_page.Title();
        std::cout << "\n[" << title << (host.empty() ? "" : " at " + host) << "]\n";
        m_links = LinksOf(html);
        PrintContent(html, m_links);
    }

    bool Fail(const std::string& why) const {
        const std::string host = HttpsHostOf(m_page.Address());
        std::cout << "The page " << (host.empty() ? "" : "of " + host + " ") << "cannot be shown. " << Trimmed(why)
                  << "\n";
        return false;
    }

    PageDriver& m_page;
    Answers& m_answers;
    const PageSignIn& m_signIn;
    std::vector<Link> m_links;
};

} // namespace

PageEnd ShowPage(PageDriver& page, Answers& answers, const PageSignIn& signIn) {
    const PageEnd end = Viewer(page, answers, signIn).Run();
    page.Close();
    return end;
}

} // namespace terminal
