#pragma once
// Adapts the update channels and workers compensation after the company's agreement subtype, its plan, has changed.
// This is done later than the change, outside the download or wizard that made it.
#include "api.h"
#include "host/hostshell/messages.h"
#include "service/fsfeatures.h"
#include "service/servicelevel.h"

#include <cstdint>
#include <vector>

class PAYROLL_API OpenUpgraderPageAppMsg : public SequencedAppMsg {
public:
    enum Request : std::uint32_t { SetUpChannels = 1, FeaturesChanged = 2 };
    struct FeatureChange {
        FSFeature feature = FeatureNone;
        std::int32_t status = 0;
        std::int32_t value = 0;
    };

    ~OpenUpgraderPageAppMsg() override;
    std::int32_t ProcessMsg() override;

    std::uint32_t requests = 0;
    std::uint32_t marks = 0; // like `paySup`, only stored
    std::int32_t oldSubtype = 0;
    std::int32_t newSubtype = 0;
    bool paySup = false;
    FSService service = 0;
    std::vector<FeatureChange> featureChanges;
};

// Returns the one pending message. A request that comes before it has run replaces the values of the earlier one.
OpenUpgraderPageAppMsg* PostOpenUpgraderPageAppMsg(FSService service, std::int32_t oldSubtype, std::int32_t newSubtype,
                                                   bool paySup);

// Posts the message if the company no longer has the subtype `oldSubtype`. Called after the commit of every change.
void FollowPlanChange(std::int32_t oldSubtype);

// What fails is repeated when the company is opened the next time.
void SetUpChannelsForServiceChange(const OpenUpgraderPageAppMsg& message, std::int32_t oldSubtype,
                                   std::int32_t newSubtype);
