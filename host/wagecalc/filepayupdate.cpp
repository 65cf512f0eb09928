#include "host/wagecalc/filepayupdate.h"

#include "host/hostshell/delivery.h"

namespace {
constexpr char channel[] = "efile";
}

bool HasNewFilePayUpdate(bool) { return !DeliveryService::Pending(channel).empty(); }

std::int32_t DoFilePayUpdate(bool, bool) {
    std::int32_t result = S_OK;
    for (const std::string& package : DeliveryService::Pending(channel)) {
        if (const std::int32_t status = DeliveryService::InstallPackage(package, channel); FAILED(status))
            result = status;
    }
    return result;
}
