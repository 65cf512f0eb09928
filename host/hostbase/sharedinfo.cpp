#include "host/hostbase/sharedinfo.h"

#include "host/storehost/companyfile.h"
#include "host/windows/paths.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

// The folder of a company file in memory, as long as that is open.
class TemporaryFolder {
public:
    static const fs::path& Of(const CompanyFile& file) {
        static TemporaryFolder& folder = *new TemporaryFolder;
        folder.Use(file);
        return folder.path_;
    }

private:
    TemporaryFolder() {
        CompanyFile::OnIdle([this] {
            const CompanyFile* open = CompanyFile::Active();
            if (!open || open->Guid() != guid_) Remove();
        });
    }
    void Use(const CompanyFile& file) {
        if (guid_ == file.Guid()) return;
        Remove();
        guid_ = file.Guid();
        path_ = NativePath(TempFolder().c_str()) / ("SharedInfo-" + guid_);
    }
    void Remove() {
        if (path_.empty()) return;
        std::error_code ignored;
        fs::remove_all(path_, ignored);
        path_.clear();
        guid_.clear();
    }

    std::string guid_;
    fs::path path_;
};

}

CSharedInfo::CSharedInfo(std::int32_t, const void*) {
    const CompanyFile* file = CompanyFile::Active();
    if (!file) return;
    const bool inMemory = file->Path() == ":memory:";
    folder_ = HostPath(inMemory ? TemporaryFolder::Of(*file)
                                : NativePath(file->Path().c_str()).parent_path() / "SharedInfo");
}

Util::TString CSharedInfo::GetIniPath() const {
    return folder_.IsEmpty() ? folder_ : folder_ + "\\SharedInfo.ini";
}
