#pragma once
// Deferred work that the host posts by creating one of these messages with new.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostshell/messages.h"

#include <cstdint>

// Switches the background download of the payroll channels on, once for each company file, and repeats what has failed
// after a change of the plan. Posted after a file opens.
class PAYROLL_API DelayedLaunchCheckPayrollSubAndDownloadChannels : public SequencedAppMsg {
public:
    std::int32_t ProcessMsg() override;

private:
    bool HasCheckedChannelStatus() const;
};

// Tells the user that electronic payments or filings have no reply yet.
class PAYROLL_API DelayedLaunchFilePayMissingTxnMsg : public SequencedAppMsg {
public:
    std::int32_t ProcessMsg() override;
};

// Gives the cloud bridge the settings with which it keeps the company's features in step, if the company takes part.
// Posted after a file opens.
class PAYROLL_API FeaturesSync : public SequencedAppMsg {
public:
    std::int32_t ProcessMsg() override;

private:
    void LoadBridgeDLL();
};

// Installs a newer component for electronic filing and payment, if one has been downloaded.
class PAYROLL_API RefreshFilePayComponents : public AppMsg {
public:
    std::int32_t ProcessMsg() override;
};

// Does nothing; hosts may still post it.
class PAYROLL_API DelayedStartPayrollCheckup : public SequencedAppMsg {
public:
    std::int32_t ProcessMsg() override { return 0; }
};

// The file, section and key that record that the open company's channels have been switched on, or that its service
// level gets no online updates.
PAYROLL_API Util::TString GetPayrollChannelsCheckFilename();
PAYROLL_API Util::TString GetPayrollChannelsCheckINISectionName();
PAYROLL_API Util::TString GetPayrollChannelsCheckINIDataId();

// Switches the channels on if the company's service level gets online updates, and records the outcome.
PAYROLL_API void SetPayrollChannelsForBGDownload();
