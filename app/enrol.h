#pragma once
#include <string>

// Throws if the record of the open company's payroll service cannot be read. Queries about the service and its features
// would take that for "none".
void RequireReadableService();

// The step that enrols the company for a service.
std::string EnrolCommand(const std::string& company, const char* service = "direct-deposit");

// Throws, with the step that enrols it, if the open company has no payroll service.
void RequireEnrolment(const std::string& company);
