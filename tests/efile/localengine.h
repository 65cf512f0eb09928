#pragma once
// For tests that pay taxes through the host layer, with the local service as the e-file engine.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/localservice.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/small/cloudgate.h"
#include "host/windows/webaddress.h"

#include <gtest/gtest.h>

#include <string>

// Creates a small bookshop with last month's taxes due, leaves it open, and subscribes it at `engine`.
inline void MakeEFilingBookshop(const std::string& path, host::LocalService& engine) {
    example::MakeBookshop(path, {.employees = 3, .payDates = 8, .newest = {}});
    example::GiveServices();
    example::GiveEFiling();
    engine.SubscribeToEFile(example::bookshopSubscription.userId, example::bookshopSubscription.key);
    CloudGate::User().header = "Authorization: Bearer heather";
    engine.SignIn(CloudGate::User().header);
    EXPECT_TRUE(_UtilWritePrivateProfileString("Addresses", "EFileHost", HttpsServerOf(engine.Address()).c_str(),
                                               GetVXDataIniFileName().c_str(), __FILE__, __LINE__));
}
