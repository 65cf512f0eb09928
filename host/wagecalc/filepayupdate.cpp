#include "host/wagecalc/filepayupdate.h"

#include "host/hostshell/delivery.h"

std::int32_t DoFilePayUpdate(bool, bool) {
    constexpr char channel[] = "efile";
    std::int32_t result = S_OK;
    for (const std::string& package : DeliveryService::Pending(channel)) {
        if (const std::int32_t status = DeliveryService::InstallPackage(package, channel); FAILED(status))
            result = status;
    }
    return result;
}
