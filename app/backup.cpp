#include "app/backup.h"

#include "app/commands.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/commandhub/runner.h"
#include "host/hostshell/application.h"
#include "host/small/hostinfo.h"
#include "host/windows/paths.h"
#include "host/windows/results.h"

#include <iostream>

void ServeBackupCommand() {
    SetHostCommand("vxw:backuponly_wizard", [](const CArguments&, const VXCommandMap*) {
        constexpr std::int32_t wholeFile = 3401;
        Terminal().EndLine();
        AuditTrailSave::BackupCompanyFile(GetVXCurDataFSSpec());
        if (!DoBackup(wholeFile)) {
            std::cout << "The company file could not be backed up. Check the free disk space, then use ./run command "
                         "backuponly_wizard "
                      << state::OpenCompanyName() << "\n";
            return E_FAIL;
        }
        std::cout << "The company file is backed up as " << NativePath(CreatedBackups().back().c_str()).string()
                  << "\n";
        return S_OK;
    });
}
