#pragma once
// What the company file tells its lock file: opened, closed, and that the outermost host transaction has ended.
#include <string>

void OpenLockFile(const std::string& companyFile, const std::string& user);
void CloseLockFile();
void FreeEndedHolds();
