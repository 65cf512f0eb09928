#pragma once
// Update delivery: components of the application come through named channels. What a channel brings is one signed
// file, a package; nothing is installed without a good signature. What is known of the channels is kept in
// "Channels.ini" in the application's own folder.
#include "host/corekit/tstring.h"
#include "host/windows/results.h"

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// The state behind the calls of deliverymanager.h. Statuses are negative for failures.
class DeliveryService {
public:
    static constexpr std::int32_t foreignPackage = ResultFromError(ErrorForeignPackage);

    // Checks a package for this channel and puts its files in place, below the application's own folder; then, or
    // when it is refused, the package is deleted and no longer pending.
    static std::int32_t InstallPackage(const std::string& path, const std::string& channel);
    static void AddPending(const std::string& path, const std::string& channel); // downloaded, to be installed
    static std::vector<std::string> Pending(const std::string& channel);         // "" = of all channels
    static std::string PendingChannel(const std::string& path);
    static std::string DownloadFolder(); // shared by all channels; without a backslash at the end

    // The edition to ask updates for: the installed one, "" when all is to be fetched again.
    static std::string KnownEdition(const std::string& channel);
    static void SetUpdatedToday(const std::string& channel);
    static std::string Value(const std::string& channel, const std::string& key); // "Edition", "Background" ...
    static void SetValue(const std::string& channel, const std::string& key, const std::string& value);
    static void SetPatchChannel(const std::string& name);

    // What is under way.
    struct Work {
        std::int32_t imports = 0;
        bool background = true; // downloads in the background, as set and not yet committed
    };
    static Work& GetWork();

    // For tests.
    struct Script {
        std::map<std::string, std::int32_t> failures; // by operation: the status that it answers
        std::map<std::string, std::int32_t> pending;  // by channel: counts that fall by one with each question
        std::map<std::string, std::int32_t> errors;   // by channel: import errors
        std::int32_t busyAnswers = 0;                 // so many questions are answered with busy
        std::vector<std::string> calls;               // "ResetChannel Payroll", in order
    };
    static Script& GetScript();
    static void Reset();
};

class DeliverySystemChannelMap {
public:
    static DeliverySystemChannelMap& Instance();
    Util::TString GetPatchChannelName() const;
    // Names joined by "~"; "Patch" becomes the patch channel of this installation.
    Util::TString MapPatchNameInChannelList(const Util::TString& list) const;
};

#pragma GCC visibility pop
