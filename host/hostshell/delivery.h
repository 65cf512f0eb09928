#pragma once
// Update delivery: components of the application come through named channels. A channel delivers one signed file, a
// package; nothing is installed without a valid signature. What is known of the channels is kept in "Channels.ini" in
// the application's own folder.
#include "host/corekit/tstring.h"
#include "host/windows/results.h"

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

struct PackageFile;

#pragma GCC visibility push(default)

// The state behind the calls of deliverymanager.h. Statuses are negative for failures.
class DeliveryService {
public:
    static constexpr std::int32_t foreignPackage = ResultFromError(ErrorForeignPackage);

    // Only an update disk may bring an edition below the installed one: the user has confirmed that.
    enum class Source : std::uint8_t { Download, Disk };

    // Verifies a package for this channel and installs its files under the application's folder. A download that was
    // installed or rejected is deleted and no longer pending; after a failure such as a full disk it is kept. The copy
    // of an update disk's package always is.
    static std::int32_t InstallPackage(const std::string& path, const std::string& channel,
                                       Source source = Source::Download);
    // Returns nullopt unless the package has a valid signature, is for this channel and holds the file.
    static std::optional<std::string> ReadPackedFile(const std::string& package, const std::string& channel,
                                                     const std::string& name);
    // Returns whether the channel's installed package has a valid signature and holds exactly this file.
    static bool HasDelivered(const std::string& channel, const PackageFile& file);
    static std::int32_t ResetChannel(const std::string& channel); // the next download fetches everything again
    static std::int32_t AddPending(const std::string& path, const std::string& channel); // downloaded, to be installed
    static std::vector<std::string> Pending(const std::string& channel);                 // "" selects all channels
    static std::string PendingChannel(const std::string& path);
    static std::string DownloadFolder(); // shared by all channels; without a backslash at the end

    // Returns the edition to request updates for: the installed one, or "" if everything must be fetched again,
    // which is the case after a reset and when a delivered file is missing or was changed.
    static std::string KnownEdition(const std::string& channel);
    static std::int32_t SetUpdatedToday(const std::string& channel);
    static std::string Value(const std::string& channel, const std::string& key); // "Edition", "Background" ...
    static std::int32_t SetValue(const std::string& channel, const std::string& key, const std::string& value);
    static void SetPatchChannel(const std::string& name);

    // The work in progress.
    struct Work {
        std::int32_t imports = 0;
        std::map<std::string, std::int32_t> importErrors; // by channel
        bool background = true;                           // downloads in the background, as set and not yet committed
    };
    static Work& GetWork();

    // For tests.
    struct Script {
        std::map<std::string, std::int32_t> failures; // by operation: the status that it returns
        std::map<std::string, std::int32_t> pending;  // by channel: pending counts, decremented by each call
        std::map<std::string, std::int32_t> errors;   // by channel: import errors
        std::int32_t busyPolls = 0;                   // how many more calls of GetUpdateNowBusy report busy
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
