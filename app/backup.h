#pragma once
// The command that backs up the company file.

// Serves "vxw:backuponly_wizard": it writes a copy beside the open company file and prints its name.
void ServeBackupCommand();
