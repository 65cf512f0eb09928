// The symbol table of libpayroll.so against the list in interface.cpp, and the symbols that a host finds at run time.
#include "host/hostbase/notify.h"
#include "service/enrolment.h"
#include "service/fileopen.h"
#include "tests/exports/interface.h"
#include "webservices/riskengineservice.h"
#include "webservices/wendravxcommandfactory.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>

namespace {

// Symbol types of nm. Weak data is 'V' or 'u', depending on the compiler.
constexpr char weakFunction = 'W';
// A set of letters to search with find, not a word.
constexpr std::string_view weakData = "Vu";

struct Symbol {
    char type;
    std::string name; // demangled
};

// Exported reads the dynamic symbol table, which the loader uses. All reads the full one, which
// also holds local symbols.
enum class Table { Exported, All };

std::vector<Symbol> ReadSymbols(Table table = Table::Exported) {
    // NM and LIBRARY are string literals from the build, joined here. The single quotes keep paths
    // with spaces whole in the shell.
    const std::string command = "'" NM "' --defined-only --demangle '" LIBRARY "'";
    std::FILE* const pipe = popen((table == Table::Exported ? command + " --dynamic" : command).c_str(), "r");
    std::string listing;
    // If popen fails, the loop ends at once and the listing stays empty. c is an int so that EOF
    // differs from every character.
    for (int c = 0; pipe && (c = std::fgetc(pipe)) != EOF;) listing += static_cast<char>(c);
    EXPECT_TRUE(pipe && pclose(pipe) == 0) << "nm has failed";

    std::vector<Symbol> symbols;
    std::istringstream lines(listing);
    Symbol symbol;
    // A line such as "0000000000001139 T Foo::Bar(int, char)" splits into address, letter and the
    // rest, since a demangled name may contain spaces. --defined-only matters here: undefined
    // symbols have no address, which would shift the fields.
    for (std::string address; lines >> address >> symbol.type >> std::ws && std::getline(lines, symbol.name);) {
        if (!symbol.name.starts_with("__odr_asan")) symbols.push_back(symbol); // the sanitizer adds these
    }
    return symbols;
}

// Matches whole names, not mere beginnings. A Class row "Foo" takes "vtable for Foo" and
// "Foo::Bar()" but not "FooBar()". A Symbol row "Foo" takes "Foo(int)" but not "Foo::Bar()".
// Parameters are ignored, so all overloads match the same row.
bool BelongsTo(std::string_view symbol, const Export& row) {
    for (const std::string_view prefix :
         {"vtable for ", "typeinfo for ", "typeinfo name for ", "non-virtual thunk to "}) {
        if (symbol.starts_with(prefix)) symbol.remove_prefix(prefix.size());
    }
    if (!symbol.starts_with(row.name)) return false;
    symbol.remove_prefix(row.name.size());
    if (row.kind != Export::Symbol) return symbol.empty() || symbol.starts_with("::");
    // An object ends right after its name, a function goes on with its parameters, and an ABI tag
    // such as [abi:cxx11] may stand before them.
    return symbol.empty() || symbol.starts_with('(') || symbol.starts_with("[abi:");
}

std::ptrdiff_t CountSymbolsOf(const Export& row, const std::vector<Symbol>& symbols) {
    return std::ranges::count_if(symbols, [&](const Symbol& symbol) { return BelongsTo(symbol.name, row); });
}

// The names, without their namespaces, of the classes that the public headers mark for export.
std::vector<std::string> MarkedClasses() {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(PUBLIC_HEADERS)) {
        if (!entry.is_regular_file()) continue;
        std::ifstream header(entry.path());
        for (std::string before, word; header >> word; before = word) {
            // Words are split at white space, so "class PAYROLL_API Foo" yields Foo. Marked
            // functions are passed over because neither class nor struct precedes the macro.
            if (word == "PAYROLL_API" && (before == "class" || before == "struct") && header >> word)
                names.push_back(word);
        }
    }
    return names;
}

} // namespace

TEST(Exports, NothingIsMissing) {
    const std::vector<Symbol> symbols = ReadSymbols();
    for (const Export& row : exports) {
        if (row.kind == Export::InlineClass) continue;
        // One symbol is enough for a class; this doesn't prove that every member is there.
        EXPECT_GT(CountSymbolsOf(row, symbols), 0) << row.name << " is not exported";
    }
}

TEST(Exports, NothingElseIsExported) {
    const std::vector<Symbol> symbols = ReadSymbols();
    for (const Symbol& symbol : symbols) {
        if (weakData.find(symbol.type) != weakData.npos)
            continue; // of templates, inline variables and exported classes
        const bool listed =
            std::ranges::any_of(exports, [&](const Export& row) { return BelongsTo(symbol.name, row); });
        // Applies to listed names too: a row doesn't excuse a weak function. ASSERT ends the test
        // at the first one, while the check below goes on to report every unlisted symbol.
        ASSERT_NE(symbol.type, weakFunction) << "The inline or template function " << symbol.name << " is exported";
        EXPECT_TRUE(listed) << symbol.name << " is exported, but not listed in interface.cpp";
    }
    for (const Export& row : exports) {
        if (row.kind != Export::Symbol) continue;
        // The list needs one row per overload, all with the same name. Two exported overloads of
        // Foo give 2 symbols for each of their rows, so the list must hold 2 rows named Foo.
        EXPECT_EQ(CountSymbolsOf(row, symbols), std::ranges::count(exports, row.name, &Export::name))
            << "Not all exported overloads of " << row.name << " are listed in interface.cpp";
    }
}

// A class whose members are all inline exports only weak data, so the headers have to show it.
TEST(Exports, EveryMarkedClassIsListed) {
    const std::vector<std::string> marked = MarkedClasses();
    // Without this, a header directory with no marked class would let the loop pass without
    // checking anything.
    EXPECT_FALSE(marked.empty());
    for (const std::string& name : marked) {
        // The headers give bare names, but rows may carry a namespace. With "::" in front, Foo
        // matches "Ns::Foo" and not "Ns::MyFoo".
        const auto isIt = [&](const Export& row) { return row.name == name || row.name.ends_with("::" + name); };
        EXPECT_TRUE(std::ranges::any_of(exports, isIt)) << name << " is exported, but not listed in interface.cpp";
    }
}

// dlsym doesn't mangle names, so these three need C linkage. The test also refers to them
// directly, and both ways must lead to the same address.
TEST(Exports, ThreeAreFoundByTheirBareNames) {
    const std::unique_ptr<void, int (*)(void*)> library(dlopen(LIBRARY, RTLD_NOW | RTLD_LOCAL), dlclose);
    ASSERT_TRUE(library) << dlerror();
    EXPECT_EQ(dlsym(library.get(), "getSessionId"), reinterpret_cast<void*>(&getSessionId));
    EXPECT_EQ(dlsym(library.get(), "GetVXCommandFactory"), reinterpret_cast<void*>(&GetVXCommandFactory));
    // Needs no cast because this is an object; a function pointer doesn't convert to void*
    // implicitly.
    EXPECT_EQ(dlsym(library.get(), "connectBankAccountAccessPoint"), &connectBankAccountAccessPoint);
}

TEST(Exports, HostAndLibraryShareTheHandlersOfANotification) {
    struct Listener : CNotify<CUpdatePayrollCalled> {
        void OnNotify(const CUpdatePayrollCalled*) override { ++calls; }
        std::int32_t calls = 0;
    } listener;
    // The listener lives in the test program, so the call arrives only if both sides use one
    // handler list. Exactly 1 also rules out a double delivery.
    CUpdatePayrollCalled().NotifyAll(); // defined in the library
    EXPECT_EQ(listener.calls, 1);
}

// With a hidden list, the library's handlers would never hear from the host, nor the host's from the library.
TEST(Exports, NoHandlerListIsHidden) {
    // The dynamic table would leave out the very lists this test looks for, so the full one is
    // read. A stripped library has no such table and fails the check for emptiness.
    std::vector<Symbol> lists = ReadSymbols(Table::All);
    std::erase_if(lists, [](const Symbol& symbol) { return !symbol.name.ends_with("::s_pNotifyList"); });
    EXPECT_FALSE(lists.empty());
    // Linking makes hidden symbols local, and nm then shows them with letters such as 'b' or 'd'
    // instead of the weak ones.
    for (const Symbol& list : lists) EXPECT_NE(weakData.find(list.type), weakData.npos) << list.name << " is hidden";
}
