#pragma once
// Opens the printable documents of the payroll service. Without a suitable PDF reader the user gets a page that says
// where to find one.
#include "api.h"

#include <cstdint>
#include <string>

class CArguments;

// These open a document of the payroll channel in the reader, and return whether the reader was started. They need a
// printer. `document` is the entry of the service's texts that holds the file name.
PAYROLL_API std::uint8_t StartPDF(std::int32_t document);
PAYROLL_API std::uint8_t StartWelcomePacketForms();
PAYROLL_API std::uint8_t StartWelcomePacketDDForms();
// For the sign-up wizard. It finds the reader among the user's installed versions, and returns true if there is one.
std::uint8_t StartSignUpPDF(bool directDepositOnly);

// These show the document "FrameSrc" on a page with the optional title "ScreenTitle", and return whether a page was
// shown.
PAYROLL_API std::uint8_t StartEmploymentGuidePDF(const CArguments& arguments);
PAYROLL_API std::uint8_t StartHrOrganizerPDF(const CArguments& arguments);

std::string GetPdfReaderPath();                            // "" if none is registered
std::int32_t GetFileMajorVersion(const std::string& path); // -1 if it cannot be read
