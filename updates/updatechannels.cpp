#include "updates/updatechannels.h"

#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/hostshell/deliverymanager.h"
#include "host/small/remotesession.h"
#include "host/windows/results.h"

Util::TString GetVXFChanNameFromChanType(VXFChannelType type) {
    switch (type) {
    case VXFViewerChannel: return GetVXFViewerChannelName();
    case VXFFedChannel: return GetVXFFedChannelName();
    case VXFStateChannel: return GetVXFStateChannelName();
    }
    return {};
}

bool SetChannelDownloadState(const char* channel, bool background, bool active, bool hidden) {
    DeliverySystemServiceManagerChannel service;
    if (FAILED(service.SetCurrentChannel(channel)) || FAILED(service.SetChannelBackgroundDownloadEnabled(background)))
        return false;
    if (background) {
        service.SetChannelActive(active);
        service.SetChannelHidden(hidden);
    }
    return SUCCEEDED(service.SetCommitService(channel));
}

bool IsChannelDownloadSkipped() {
    return ReadSetting(GetVXDataIniFileName(), "debugging", "SkipChannelDownload").value_or("N").starts_with('Y');
}

std::int32_t DownloadChannelInForeground(const Util::TString& channels) {
    return IsChannelDownloadSkipped() ? 0 : DoForegroundDownload(channels, "", "", "");
}
