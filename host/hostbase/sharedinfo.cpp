#include "host/hostbase/sharedinfo.h"

#include "host/storehost/companyfile.h"
#include "host/windows/paths.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

// The shared folder of an in-memory company file; it is removed when the file closes.
class TemporaryFolder {
public:
    static const fs::path& Of(const CompanyFile& file) {
        static TemporaryFolder& folder = *new TemporaryFolder;
        folder.Use(file);
        return folder.m_path;
    }

private:
    TemporaryFolder() {
        CompanyFile::OnIdle([this] {
            const CompanyFile* open = CompanyFile::Active();
            if (!open || open->Guid() != m_guid) Remove();
        });
    }
    void Use(const CompanyFile& file) {
        if (m_guid == file.Guid()) return;
        Remove();
        m_guid = file.Guid();
        m_path = NativePath(TempFolder().c_str()) / ("SharedInfo-" + m_guid);
    }
    void Remove() {
        if (m_path.empty()) return;
        std::error_code ignored;
        fs::remove_all(m_path, ignored);
        m_path.clear();
        m_guid.clear();
    }

    std::string m_guid;
    fs::path m_path;
};

} // namespace

CSharedInfo::CSharedInfo(std::int32_t, const void*) {
    const CompanyFile* file = CompanyFile::Active();
    if (!file) return;
    const bool inMemory = file->Path() == ":memory:";
    m_folder =
        HostPath(inMemory ? TemporaryFolder::Of(*file) : NativePath(file->Path().c_str()).parent_path() / "SharedInfo");
}

Util::TString CSharedInfo::GetIniPath() const { return m_folder.IsEmpty() ? m_folder : m_folder + "\\SharedInfo.ini"; }
