// Factories, callables, remote values, folders, files and their monitor.
#include "host/corekit/factories.h"
#include "host/corekit/filemonitor.h"
#include "host/corekit/files.h"
#include "host/corekit/folders.h"
#include "host/corekit/functor.h"
#include "host/corekit/memory.h"
#include "host/corekit/remoteconfig.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>
#include <fstream>

namespace fs = std::filesystem;

namespace {

struct Beacon {
    explicit Beacon(std::int32_t& open) : open(open) { ++open; }
    virtual ~Beacon() { --open; }
    std::int32_t& open;
};
struct BeaconFactory : Util::IFactory {
    void* Create(Util::ArgumentPacket*) override { return returnsNull ? nullptr : new Beacon(open); }
    bool returnsNull = false;
    std::int32_t open = 0;
};
using Proxy = Util::DeferredProxy<Beacon>;

std::string Failure(Proxy& proxy) {
    try {
        proxy.Get();
    } catch (const std::exception& error) {
        return error.what();
    }
    return "";
}

class Folder : public testing::Test {
public:
    Folder() {
        char name[] = "/tmp/corekitXXXXXX";
        folder = mkdtemp(name);
        SetDrives({{"X:\\", folder}});
    }
    ~Folder() override {
        ResetPaths();
        fs::remove_all(folder);
    }
    void Put(const char* name, const std::string& text) const { std::ofstream(folder / name) << text; }

    fs::path folder;
};

} // namespace

TEST(Factories, ProxyCreatesItsObjectOnce) {
    BeaconFactory factory;
    {
        Proxy proxy("IBeacon", "Make()", "beacon.dll", new Util::ArgumentPacket0P<void>);
        EXPECT_EQ(Failure(proxy), "IBeacon -- Internal Factory Error");
        Util::FactoryRegistrar::Register("Make()", "beacon.dll", &factory);
        factory.returnsNull = true;
        EXPECT_EQ(Failure(proxy), "IBeacon -- Invalid output from client Factory method");
        factory.returnsNull = false;
        const Beacon* created = &proxy.Get();
        EXPECT_EQ(&proxy.Get(), created);
        EXPECT_EQ(factory.open, 1);
        Util::FactoryRegistrar::Register("Make()", "beacon.dll", nullptr);
        EXPECT_EQ(Failure(proxy), "IBeacon -- Internal Factory Error");
        EXPECT_EQ(factory.open, 0);
        Util::FactoryRegistrar::Register("Make()", "beacon.dll", &factory);
        proxy.Get();
    }
    EXPECT_EQ(factory.open, 0);
    Proxy bare("IBeacon", "Make()", "beacon.dll", nullptr);
    EXPECT_EQ(Failure(bare), "IBeacon -- Invalid Initialization Argument Packet");
    Util::FactoryRegistrar::Register("Make()", "beacon.dll", nullptr);
}

TEST(Functors, SiteNotifiesItsListeners) {
    struct Field {
        void Changed() {
            ++calls;
            if (site) site->Unadvise({other, &Field::Changed});
        }
        virtual void Other() { calls += 100; }
        virtual ~Field() = default;
        std::int32_t calls = 0;
        CSimpleAdvisorSite* site = nullptr;
        Field* other = nullptr;
    } a, b;
    const CBFunctor0 first(&a, &Field::Changed), second(&b, &Field::Changed);
    EXPECT_TRUE(first == CBFunctor0(&a, &Field::Changed));
    EXPECT_FALSE(first == second || first == CBFunctor0(&a, &Field::Other) || first == CBFunctor0());
    CBFunctor0()();

    CSimpleAdvisorSite site;
    site.Advise(first);
    site.Advise(second);
    site.Advise({&b, &Field::Other});
    site.AdviseAllExcept(first);
    EXPECT_EQ(a.calls, 0);
    EXPECT_EQ(b.calls, 101);
    a.site = &site;
    a.other = &b;
    site.AdviseAll(); // the first listener unregisters the second
    EXPECT_EQ(a.calls, 1);
    EXPECT_EQ(b.calls, 201);
}

TEST(RemoteConfig, Tree) {
    using FileSystem::DCE;
    FileSystem::SetRemoteValue({"W4Available"}, "0");
    FileSystem::SetRemoteValue({"Jobs", "Texas", "Cue"}, "1");
    FileSystem::SetRemoteValue({"Jobs", "Utah"}, "");
    const auto get = [](auto... path) {
        std::string out = "as it was";
        DCE::GetValue(path..., out);
        return out;
    };
    EXPECT_EQ(get("W4Available"), "0");
    EXPECT_EQ(get("W4"), "as it was");
    EXPECT_EQ(get("Jobs", "Texas", "Cue"), "1");
    EXPECT_EQ(get("Jobs", "Texas", "Other"), "as it was");
    EXPECT_EQ(get("Jobs", "Utah"), "");
    EXPECT_EQ(get("Jobs", "Iowa"), "as it was");
    std::string section;
    DCE::GetValue2("Jobs", "Texas", section);
    EXPECT_FALSE(section.empty());
    FileSystem::FailRemoteReads(1);
    EXPECT_THROW(get("W4Available"), std::exception);
    EXPECT_EQ(get("W4Available"), "0");
    FileSystem::ClearRemoteValues();
}

TEST(Memory, AllocationFailsOnDemand) {
    const std::int64_t before = Util::OpenBlocks();
    Util::RefuseAllocate(1);
    EXPECT_EQ(Util::GetMemoryManager()->Allocate(5), nullptr);
    void* block = Util::GetMemoryManager()->Allocate(5);
    EXPECT_EQ(Util::OpenBlocks(), before + 1);
    Util::GetMemoryManager()->Free(block);
    EXPECT_EQ(Util::OpenBlocks(), before);
}

TEST_F(Folder, FoldersByIdHaveDefaultsAndCanBeSet) {
    const auto& folders = Util::ReDirectFile::GetReDirectFileInstance();
    SetAppFolder("X:\\App");
    EXPECT_EQ(folders.GetDirectoryFromId(0), "X:\\App\\");
    EXPECT_EQ(folders.GetDirectoryFromId(1), "X:\\App\\");
    Util::SetFolder(1, "X:\\Parts");
    Util::SetFolder(9, "");
    EXPECT_EQ(folders.GetDirectoryFromId(1), "X:\\Parts\\");
    EXPECT_EQ(folders.GetDirectoryFromId(9), "");
    Util::SetFolder(1, nullptr);
    Util::SetFolder(9, nullptr);
    EXPECT_EQ(folders.GetDirectoryFromId(1), "X:\\App\\");
}

TEST_F(Folder, Copy) {
    Put("a.dat", "new");
    Put("b.dat", "old");
    EXPECT_FALSE(Util::_VXCopyFile("X:\\A.DAT", "X:\\b.dat", false));
    EXPECT_EQ(GetLastError(), ErrorAlreadyExists);
    EXPECT_EQ(ReadWholeFile("X:\\b.dat"), "old");
    Util::RefuseFile(Util::FileOperation::Copy, ErrorInUse, 1);
    EXPECT_FALSE(Util::_VXCopyFile("X:\\a.dat", "X:\\b.dat", true));
    EXPECT_EQ(GetLastError(), ErrorInUse);
    EXPECT_TRUE(Util::_VXCopyFile("X:\\A.DAT", "X:\\b.dat", true));
    EXPECT_EQ(ReadWholeFile("X:\\b.dat"), "new");
    EXPECT_FALSE(Util::_VXCopyFile("X:\\a.dat", "X:\\A.dat", true));
    EXPECT_EQ(ReadWholeFile("X:\\a.dat"), "new");
    EXPECT_FALSE(Util::_VXCopyFile("X:\\none.dat", "X:\\b.dat", true));
    EXPECT_EQ(GetLastError(), ErrorFileNotFound);
    EXPECT_FALSE(Util::_VXCopyFile("X:\\a.dat", "X:\\none\\b.dat", true));
    EXPECT_EQ(GetLastError(), ErrorPathNotFound);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2);

    chmod((folder / "b.dat").c_str(), 0444);
    EXPECT_TRUE(Util::_VXSetFileAttributes("X:\\b.dat", 128));
    EXPECT_NE(fs::status(folder / "b.dat").permissions() & fs::perms::owner_write, fs::perms::none);
    Util::_VXDeleteFile("X:\\b.dat");
    Util::_VXDeleteFile("X:\\b.dat");
    EXPECT_EQ(Util::_VXfopen("X:\\b.dat", "r"), nullptr);
}

TEST_F(Folder, MonitorReportsChanges) {
    struct Listener : FileSystem::FileMonitorListener {
        void FileChanged(const char* path) override { seen.emplace_back(path); }
        std::vector<std::string> seen;
    } listener;
    const auto message = [] {
        MessageQueue::Post([] {});
        MessageQueue::RunWaiting();
    };
    FileSystem::FileMonitor::BeginMonitoringFile("X:\\Services.dat", &listener);
    message();
    EXPECT_EQ(listener.seen.size(), 0u);
    Put("services.dat", "1");
    message();
    EXPECT_THAT(listener.seen, testing::ElementsAre("X:\\Services.dat"));
    message();
    EXPECT_EQ(listener.seen.size(), 1u);
    Put("other", "22");
    fs::rename(folder / "other", folder / "services.dat");
    message();
    EXPECT_EQ(listener.seen.size(), 2u);
    fs::remove(folder / "services.dat");
    message();
    EXPECT_EQ(listener.seen.size(), 3u);
    FileSystem::FileMonitor::EndMonitoring(&listener);
    FileSystem::FileMonitor::EndMonitoring(&listener);
    Put("services.dat", "3");
    message();
    EXPECT_EQ(listener.seen.size(), 3u);
    EXPECT_TRUE(FileSystem::FileMonitor::Watches().empty());
}
