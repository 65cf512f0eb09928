#include "service/constrictor.h"

#include "host/commandhub/constrictors.h"
#include "host/hostshell/application.h"
#include "host/small/statereset.h"
#include "service/flexsubs.h"

#include <utility>

namespace {

CDirectDepositConstrictorManager* theInstance = nullptr;

} // namespace

CDirectDepositConstrictorManager::CDirectDepositConstrictorManager() {
    GetVXConstrictorManager()->Register(m_name, "Send Direct Deposit data is supported in this version of Vexley",
                                        "Send Direct Deposit data is not supported in this version of Vexley", &m_id);
}

CDirectDepositConstrictorManager* CDirectDepositConstrictorManager::GetInstance() {
    if (!theInstance) theInstance = new CDirectDepositConstrictorManager;
    return theInstance;
}

std::uint8_t CDirectDepositConstrictorManager::SetConstrictors() {
    constexpr std::int32_t domain = 1;
    SetConstrictor(FindSectionByWellKnownID(MenuSectionId::VendorDirectDeposit), m_name, domain);
    UpdateConstrictorStatus();
    return 0;
}

void CDirectDepositConstrictorManager::UpdateConstrictorStatus() {
    GetVXConstrictorManager()->SetStatus(m_name, m_id, SystemIsOpen() && IsDD4VActive());
}

const StateReset CDirectDepositConstrictorManager::m_stateReset([] { delete std::exchange(theInstance, nullptr); });
