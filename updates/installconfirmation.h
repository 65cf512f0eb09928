#pragma once
// The forms that come before an install from an update disk.
#include "updates/updatedescription.h"

#include <string>

std::string GetInstalledTaxTableText();                   // its version, or a word for "none"
std::string GetDiskTaxTableText(const CProduct& product); // "" without a payroll channel
std::string GetLastUpdateDiskDate();

// Shows what is installed beside what the product brings.
InstallChoice ConfirmInstall(const CUpdateDataType& update, const CProduct& product);

// Offers the folder's "What's New" page, if it has one.
void OfferNewInfoPage(const std::string& folder);
