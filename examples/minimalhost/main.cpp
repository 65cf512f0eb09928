// The smallest host: it creates a company in memory, starts the library, and logs a deleted employee for the next
// upload. app/host/ shows everything that a complete host does.
#include "foundation/deletedlogs.h"
#include "foundation/moduleinit.h"
#include "host/storehost/companyfile.h"

#include <iostream>

int main() {
    CompanyFile::Create(":memory:");
    VXPSInitModule();

    constexpr std::int16_t serviceId = 7;
    const bool logged = CWendraDeletedItemsLog().AppendEmp(serviceId);
    const bool found = CWendraDeletedItemsLog().FirstEmp() == serviceId;

    CompanyFile::Close();
    UnloadHelper::UnloadAll();
    std::cout << (logged && found ? "The payroll library works.\n" : "The deletion was not logged.\n");
    return logged && found ? 0 : 1;
}
