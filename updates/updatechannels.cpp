#include "updates/updatechannels.h"

#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/hostbase/product.h"
#include "host/hostshell/deliverymanager.h"
#include "host/small/remotesession.h"
#include "host/small/statereset.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/texts/itemsanddownloads.h"
#include "service/putils.h"

namespace {

Util::TString& KnownDownloadFolder() {
    static Util::TString folder;
    return folder;
}

std::int32_t Reset(const Util::TString& channel) { return DeliverySystemServiceManager().ResetChannel(channel); }

} // namespace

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

bool SetEFileBackground(bool on) { return SetChannelDownloadState(GetEFileChannelName().c_str(), on, true, false); }

std::int32_t ResetPayrollChannel() { return Reset(GetPayrollChannelName()); }
std::int32_t ResetCPSChannel() { return Reset(GetNewFeaturesChannelName()); }
std::int32_t ResetEFileChannel() { return Reset(GetEFileChannelName()); }

std::int32_t ResetVXFormsChannel(VXFChannelType type) {
    const Util::TString channel = GetVXFChanNameFromChanType(type);
    return channel.IsEmpty() ? S_OK : Reset(channel);
}

bool IsChannelDownloadSkipped() {
    return ReadSetting(GetVXDataIniFileName(), "debugging", "SkipChannelDownload").value_or("N").starts_with('Y');
}

std::int32_t DownloadChannelInForeground(const Util::TString& channels) {
    return IsChannelDownloadSkipped() ? 0 : DoForegroundDownload(channels, "", "", "");
}

void GetLabelsForDownload(const Util::TString& channel, Util::TString& first, Util::TString& second,
                          Util::TString& third) {
    const bool payroll = Util::CompareStrings(channel, GetPayrollChannelName(), Util::CaseIgnored) == 0;
    first = ResourceText(payroll ? text::GettingPayrollUpdate : text::GettingUpdate);
    second = payroll ? ResourceText(text::PayrollDownloadTitle) : Util::TString("Vexley Update");
    third = "Stop Updates";
}

Util::TString GetDownloadFolderPath() {
    Util::TString& folder = KnownDownloadFolder();
    char path[262] = {};
    std::int32_t unused = 0;
    if (folder.IsEmpty() && SUCCEEDED(DeliverySystemServiceManager().GetSharedDownloadDir(path, sizeof path, &unused)))
        folder = path;
    return folder;
}

void TrackUpdateEvent(const Util::TString& event) { TrackPayrollData("Event=PayrollUpdateTrackingEVENTTYPE=" + event); }

const StateReset stateReset([] { KnownDownloadFolder().Empty(); });
