// Which file may include which header.
#include "tests/house/sources.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <sstream>

namespace {

namespace fs = std::filesystem;

// Headers that are mutual by nature, each with the lower subsystems that may include it. Before adding one, see
// whether what is needed can simply move down.
const std::map<std::string, std::set<std::string>> mutualHeaders = {
    // The exchange has the mapping and the sync manager fill its requests and read its responses.
    {"mapping/payitemofline.h", {"exchange"}},
    {"mapping/pscprefs.h", {"exchange"}},
    {"mapping/pscptxdownload.h", {"exchange"}},
    {"mapping/pscutil.h", {"exchange"}},
    {"mapping/recordids.h", {"exchange"}},
    {"mapping/recorduse.h", {"exchange"}},
    {"sync/psmanage.h", {"service", "exchange", "mapping"}},

    // A developer switch of the exchange turns the verification of service IDs off.
    {"exchange/psqueuedebug.h", {"service"}},

    // Whether and what a company uploads depends on its marking state.
    {"sync/nonddentitiesprocessor.h", {"exchange"}},
    {"sync/nonddhelper.h", {"service", "exchange"}},
    {"sync/nonddstatehelper.h", {"exchange"}},
    {"sync/paycheckonlinedata.h", {"service", "exchange"}},
    {"sync/usagereportingpaycheckmarkinghandler.h", {"exchange"}},

    // Features that take part in a send.
    {"efile/vendordatarequestsummary.h", {"exchange"}},
    {"efile/vendorpaymenthandler.h", {"exchange"}},
    {"rules/latepayments.h", {"exchange"}},
    {"updates/updatechannels.h", {"exchange"}},
    {"updates/updatepayrollinfo.h", {"service", "exchange"}},
    {"updates/upgraderpagemsg.h", {"service", "mapping"}},
    {"webservices/psppostprocesscontroller.h", {"exchange"}},
    {"webservices/riskengineservice.h", {"sync"}},
    {"wizards/applywizarddata.h", {"mapping"}},

    // The dump for support lists the stored paystub messages.
    {"updates/paystubstore.h", {"service"}},

    // A change of the plan initializes workers compensation.
    {"rules/workerscompmanager.h", {"updates"}},

    // Payroll setup is refused while the company file is out of step with the service.
    {"rules/editchecks.h", {"updates"}},

    // A command starts the first upload of the sign-up.
    {"wizards/initialsend.h", {"webservices"}},

    // The save hooks and the eligibility check apply the edit rules.
    {"rules/employeemandatoryfieldhelper.h", {"sync"}},
    {"rules/paycheckrules.h", {"sync"}},
    {"rules/restrictiongate.h", {"sync"}},
};

struct Include {
    std::string file;   // "include/sync/nonddhelper.h"
    std::string header; // as it is written: "service/fsfeatures.h"
};

std::vector<Include> IncludesIn(const std::vector<std::string>& folders) {
    std::vector<Include> found;
    for (const fs::path& path : Sources(folders)) {
        std::istringstream text(Read(path));
        for (std::string line; std::getline(text, line);) {
            if (!line.starts_with("#include")) continue;
            const std::size_t begin = line.find_first_of("\"<") + 1;
            found.push_back({NameOf(path), line.substr(begin, line.find_first_of("\">", begin) - begin)});
        }
    }
    return found;
}

// The first folder of a name; a public header counts for its subsystem.
std::string FolderOf(std::string_view name) {
    constexpr std::string_view publicFolder = "include/";
    if (name.starts_with(publicFolder)) name.remove_prefix(publicFolder.size());
    return std::string(name.substr(0, name.find('/')));
}

// The position in `subsystems`; -1 for any other folder.
std::ptrdiff_t LevelOf(std::string_view name) {
    const auto found = std::ranges::find(subsystems, FolderOf(name));
    return found == subsystems.end() ? -1 : found - subsystems.begin();
}

bool IsPrivate(const std::string& header) { return LevelOf(header) >= 0 && !fs::exists(top / "include" / header); }

bool IsOfProgramOrTests(const std::string& header) {
    const std::string folder = FolderOf(header);
    return folder == "app" || folder == "tests" || folder == "benchmarks";
}

} // namespace

TEST(Includes, NameTheSubsystemAndNoOtherPath) {
    for (const auto& [file, header] : IncludesIn(LibraryAnd({"host", "app", "examples", "tests", "benchmarks"}))) {
        EXPECT_FALSE(header.starts_with("include/") || header.starts_with(".")) << file << " includes " << header;
    }
}

TEST(Includes, TheHostLayerIncludesNothingOfTheLibrary) {
    for (const auto& [file, header] : IncludesIn({"host"})) {
        const bool ofLibrary = LevelOf(header) >= 0 || fs::is_regular_file(top / "include" / header);
        EXPECT_FALSE(ofLibrary || IsOfProgramOrTests(header)) << file << " includes " << header;
    }
}

// A file in host/small/ belongs to the folder that begins its name.
TEST(Includes, AHostFolderIncludesOnlyThoseListedBeforeIt) {
    std::vector<std::string> folders;
    std::ifstream list(top / "cmake/folders.txt");
    for (std::string folder; std::getline(list, folder);) folders.push_back(folder);
    const std::string small = "host/small/";
    const auto positionOf = [&](const std::string& name) {
        const std::string rest = name.starts_with(small) ? name.substr(small.size()) : name.substr(5);
        const auto owns = [&](const std::string& folder) {
            return name.starts_with(small) ? rest.starts_with(folder) : FolderOf(rest) == folder;
        };
        EXPECT_EQ(std::ranges::count_if(folders, owns), 1) << name << " belongs to no folder, or to several";
        return std::ranges::find_if(folders, owns);
    };
    for (const auto& [file, header] : IncludesIn({"host"})) {
        if (!header.starts_with("host/")) continue;
        EXPECT_TRUE(positionOf(header) <= positionOf(file)) << file << " includes " << header << " of a later folder";
    }
}

TEST(Includes, PublicHeadersAndTheProgramIncludeNoPrivateHeader) {
    for (const auto& [file, header] : IncludesIn({"include", "app", "examples", "tests/exports"})) {
        EXPECT_FALSE(IsPrivate(header)) << file << " includes " << header << ", which is not in include/";
    }
}

TEST(Includes, OnlyMutualHeadersAreIncludedFromBelow) {
    auto unused = mutualHeaders;
    for (const auto& [file, header] : IncludesIn(LibraryAnd({}))) {
        EXPECT_FALSE(IsOfProgramOrTests(header)) << file << " includes " << header;
        if (LevelOf(header) <= LevelOf(file)) continue;
        const auto mutual = mutualHeaders.find(header);
        EXPECT_TRUE(mutual != mutualHeaders.end() && mutual->second.contains(FolderOf(file)))
            << file << " includes " << header << " of a higher subsystem";
        unused[header].erase(FolderOf(file));
    }
    for (const auto& [header, folders] : unused) {
        for (const std::string& folder : folders) {
            ADD_FAILURE() << folder << " no longer includes " << header << ": remove it from mutualHeaders";
        }
    }
}

TEST(Includes, OnlyPublicHeadersExport) {
    for (const fs::path& path : Sources(subsystems)) {
        EXPECT_EQ(Read(path).find("PAYROLL_API"), std::string::npos) << NameOf(path) << " is not in include/";
    }
}
