#pragma once
// The form in which the user chooses the description file of an update disk.
#include "host/dialogkit/form.h"

#include <cstdint>
#include <string>

enum CheckDriveRetType : std::int32_t { DriveStop = 1, DriveDiskDeclined = 2, DriveReady = 3, DriveUnusable = 4 };

class CInstallUpdateDlg {
public:
    // Looks for the file on the CD-ROM drives, then in the folder of the last install. Works without the form too.
    bool OnCreate();
    bool Show(); // returns true if the user chose OK

    bool WasFound() const { return m_found; }
    std::string Path() const; // "" if it is too long

private:
    std::int64_t OnEvent(FormWinTag* form, FormEventType event, std::int16_t object);
    std::int64_t OnOKButton(std::int16_t button);
    void OnFieldChanged(std::int16_t field);
    bool Accept();
    void Browse();
    bool TakeIfFound(const std::string& folder);
    static CheckDriveRetType CheckDriveAndAllowAlternate(const std::string& folder, Window window);
    static bool CheckDriveAndDisplayError(const std::string& folder, Window window);

    std::string m_fileName;
    std::string m_folder;
    bool m_found = false;
    FormWinTag* m_form = nullptr; // while it is open
};

void EnsureDatExtension(std::string& fileName);
