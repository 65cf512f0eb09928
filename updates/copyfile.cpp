#include "updates/copyfile.h"

#include "host/corekit/inifile.h"
#include "host/hostbase/files.h"
#include "host/hostbase/product.h"
#include "updates/updatechannels.h"

#include <string>
#include <vector>

namespace {

bool CreateAnew(const GlueFSSpecTag& file) {
    if (GlueDelete(file) == static_cast<std::int32_t>(ErrorAccessDenied) && GlueForceDelete(file) == 0)
        TrackUpdateEvent("FORCEDELETE_SUCCESS");
    Util::TString folder, name;
    GlueSplitIntoPathAndFilename(file.GetPath().c_str(), folder, name);
    GlueCreateDir(folder.c_str()); // without the folder, the file cannot be created either
    return GlueCreate(file, 0) == 0;
}

// The mask, unless it is empty, starts again with each block.
bool CopyBlocks(const GlueFile& from, const GlueFile& to, const std::string& mask) {
    constexpr std::uint32_t blockSize = 32768;
    std::vector<char> block(blockSize);
    for (std::uint32_t count = blockSize; count == blockSize;) {
        if (GlueRead(from.Handle(), block.data(), count) != 0) return false;
        for (std::uint32_t i = 0; i < count && !mask.empty(); ++i) block[i] ^= mask[i % mask.size()];
        std::uint32_t written = count;
        if (GlueWrite(to.Handle(), block.data(), written) != 0 || written != count) return false;
    }
    return true;
}

} // namespace

bool DoCopyFileEx(const GlueFSSpecTag* source, const GlueFSSpecTag* target, ControlParamType mode) {
    constexpr std::size_t maskSize = 6;
    const std::string mask =
        mode == CopyScrambled ? ReadSetting(GetVXDataIniFileName(), "CopyFile", "ScrambleText").value_or("") : "";
    if (!source || !target || (mode == CopyScrambled && mask.size() != maskSize)) return false;
    const GlueFile from(*source, GlueOpenForReading);
    if (!from || !CreateAnew(*target)) return false;
    const GlueFile to(*target, GlueOpenForWriting);
    const bool known = mode == CopyPlain || mode == CopyScrambled || mode == CopyUnchanged;
    return to && known && CopyBlocks(from, to, mask);
}
