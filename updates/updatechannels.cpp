#include "updates/updatechannels.h"

#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/small/remotesession.h"

bool IsChannelDownloadSkipped() {
    return ReadSetting(GetVXDataIniFileName(), "debugging", "SkipChannelDownload").value_or("N").starts_with('Y');
}

std::int32_t DownloadChannelInForeground(const Util::TString& channels) {
    return IsChannelDownloadSkipped() ? 0 : DoForegroundDownload(channels, "", "", "");
}
