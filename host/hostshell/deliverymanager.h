#pragma once
// The calls to the update delivery service. Their objects are created for one call each.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class DeliverySystemServiceManager {
public:
    std::int32_t ResetChannel(const Util::TString& name); // the next update fetches everything again
    std::int32_t GetLastUpdate(const Util::TString& name, char* text, std::int32_t size); // "2024_03_09"
    std::int32_t GetInstallPending(const Util::TString& name, std::int32_t* count);
    std::int32_t Install();
    std::int32_t GetEdition(const Util::TString& name, char* text, std::int32_t size);
    std::int32_t GetSharedDownloadDir(char* path, std::int32_t size, std::int32_t* unused);
    std::int32_t GetGlobalBackgroundDownloadEnabled(bool* on);
    std::int32_t SetGlobalBackgroundDownloadEnabled(bool on); // takes effect with the commit
    std::int32_t SetCommitBackgroundState();
    std::int32_t CancelUpdates();
    // Deletes the channel's packages in the component folder, except those with the given paths.
    std::int32_t DeleteOtherCopies(const Util::TString& name, const std::vector<std::string>& kept);
    // The command is "cmd=importvxcfileonly~" followed by a channel. Posts a message that imports the newest package of
    // that channel in the component folder.
    std::int32_t UpdateNow(const Util::TString& command);
    std::int32_t GetUpdateNowBusy(bool* busy);
    // Of the last import; 0 and 15203 mean success.
    std::int32_t GetError(const Util::TString& name, std::int32_t* error);
};

class DeliverySystemServiceManagerChannel {
public:
    std::int32_t SetCurrentChannel(const Util::TString& name);
    std::int32_t SetChannelBackgroundDownloadEnabled(bool on);
    std::int32_t SetChannelActive(bool on);
    std::int32_t SetChannelHidden(bool on);
    std::int32_t SetCommitService(const Util::TString& name);

private:
    std::int32_t Set(const char* operation, const char* key, bool on);

    std::string m_channel;
    std::map<std::string, std::string> m_changes; // until the commit
};

#pragma GCC visibility pop
