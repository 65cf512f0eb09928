#pragma once
// The step that shows a company.
#include "app/commands.h"

#include <string>

int ShowCompany(const Arguments& arguments);
void ShowPeople();
// Serves "vxw:employee_domain", the application's page of the employees, from which they are paid.
void ServeEmployeesCommand(const std::string& company);
